#include "sdk/forms/purchases.h"

#include "sdk/core/collections_util.h"

namespace sdk::forms {

using base::Value;
using Util = CollectionsUtil;

// ---- what is kept ----

Result<payments::CachedCatalog, CatalogSerializerError> JsonCatalogSerializerCommon::Load() const {
  using Loaded = Result<payments::CachedCatalog, CatalogSerializerError>;
  using enum CatalogSerializerError;
  if (!storage_->Exists(id_)) return Loaded::Error(NoCacheFound, "No cache found for the catalog.");
  auto catalog = CatalogCache::Load();
  return catalog ? Loaded::Success(std::move(*catalog))
                 : Loaded::Error(Unknown, "Exception while loading the catalog.");
}

Result<PassthroughData, std::string> PassthroughData::FromJsonDict(const Value& map,
                                                                   const PassthroughDataKeySchema& keys) {
  using Read = Result<PassthroughData, std::string>;
  try {
    return Read::Success(PassthroughData(payments::readRequest(map, keys)));
  } catch (const base::Error& error) {
    return Read::Error(error.what(),
                       "PassthroughData JSON parsing. Unable to create an object from json. json=" + jsonText(map));
  }
}

payments::Passthrough PassthroughDataRepository::Select(const Matcher& matcher) const {
  for (const auto& [id, request] : requests_) {
    if (matcher(request, transactions_.find(id))) return request;
  }
  return std::nullopt;
}
std::vector<payments::PassthroughData> PassthroughDataRepository::SelectMany(const Matcher& matcher) const {
  std::vector<payments::PassthroughData> found;
  for (const auto& [id, request] : requests_) {
    if (matcher(request, transactions_.find(id))) found.push_back(request);
  }
  return found;
}

WebConfigResult WebConfigResult::FromDictionary(const Value& map) {
  const std::string key = Util::GetString(map["stripe"], "pub_key");
  return {key.empty() ? std::nullopt : base::OptText(key)};
}

}  // namespace sdk::forms
