#include "sdk/services/payments/catalog.h"

#include "base/data/hash.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using CatalogLog = Log<CatalogService>;

std::string catalogDigest(const Value& list, const std::string& sharedKey) {
  return base::hex(base::hmacSha256(sharedKey, Json::Serialize(list)));
}

CatalogResult parseCatalog(const base::OptText& text, const std::string& sharedKey) {
  using enum CatalogError;
  if (!text || text->empty()) return CatalogResult::Error(EmptyResponse, "The catalogue is empty.");
  Value file;
  try {
    file = Json::Deserialize(*text);
  } catch (const base::Error&) {
    // No better than what is no object.
  }
  if (!file.isMap()) return CatalogResult::Error(InvalidResponse, "The catalogue cannot be read.");
  const Value list = file["catalog"];
  if (!list.isList()) return CatalogResult::Error(EmptyResponse, "The catalogue has no list.");
  const std::string digest = CollectionsUtil::GetString(file, "digest");
  // The right seal stands in no log: it would open the door to an altered catalogue.
  if (sharedKey.empty() || !base::equalIgnoringCase(digest, catalogDigest(list, sharedKey)))
    return CatalogResult::Error(InvalidDigest,
                                "Invalid catalog digest. category=s3_catalog_invalid_digest digest=" + digest);

  CatalogProducts found;
  const auto seconds = CollectionsUtil::GetNullableLong(file, "generatedTimestamp");
  found.Timestamp =
      seconds ? TimeUtil::TimestampToDateTime(static_cast<double>(*seconds)) : TimeUtil::CurrentDateTime();
  for (const Value& one : list.asList()) {
    try {
      CatalogProduct product = one.isMap() ? readCatalogProduct(one) : CatalogProduct();
      if (product.IsValid()) {
        found.Products.push_back(std::move(product));
        continue;
      }
      CatalogLog::Warn("The catalogue holds what is no product: {0}", one);
    } catch (const base::Error& error) {
      CatalogLog::Warn(error, "The catalogue holds a product that cannot be understood: {0}", one);
    }
  }
  if (found.Products.empty()) return CatalogResult::Error(NoProducts);
  return CatalogResult::Success(std::move(found));
}

namespace {

Task<CatalogResult> parsedWhenThere(Task<WebResult> loading, InAppPurchaseSettingsPtr settings) {
  const WebResult loaded = co_await loading;
  if (!loaded.IsSuccessful()) {
    co_return CatalogResult::Error(CatalogError::RequestFailed,
                                   "The catalogue could not be loaded. category=s3_request_failed", loaded.ErrorInfo());
  }
  co_return parseCatalog(loaded.Response ? loaded.Response->Text : std::nullopt, settings->ClientSharedKey);
}

}  // namespace

Task<CatalogResult> CatalogService::FetchProducts() const {
  const Retry<WebResult> loading(
      "load the catalogue",
      [client = std::weak_ptr(web_), settings = settings_] {  // which itself holds what it still loads
        const auto web = client.lock();
        if (!web) return base::cancelled<WebResult>();
        const WebRequestPtr request = web->CreateRequest(WebMethod::Get, settings->CatalogUrl(), std::nullopt);
        if (!request) return base::finished(WebResult(nullptr, nullptr, true, WebError::UnknownError));
        request->Call.TimeoutTimeSpan = settings->CatalogTimeout;
        return request->Send();
      },
      settings_->Catalog);
  return parsedWhenThere(loading.Run(), settings_);
}

std::optional<CachedCatalog> CatalogCache::Load() const {
  const auto text = storage_->Exists(id_) ? storage_->Load(id_) : std::nullopt;
  if (!text) return std::nullopt;
  try {
    const Value file = Json::Deserialize(*text);
    CachedCatalog catalog;
    catalog.CatalogTimestamp =
        TimeUtil::TimestampToDateTime(static_cast<double>(CollectionsUtil::GetLongOrThrow(file, "timestamp")));
    for (const Value& one : CollectionsUtil::GetListOrThrow<Value>(file, "catalog")) {
      if (auto item = readPurchasableItem(one)) catalog.Items.push_back(std::move(item));
    }
    return catalog;
  } catch (const base::Error& error) {
    CatalogLog::Warn(error, "The kept catalogue cannot be read.");
    return std::nullopt;
  }
}

std::string CatalogCache::Save(const CachedCatalog& catalog) const {
  Value items = Value::list();
  for (const auto& item : catalog.Items) items.asList().push_back(toJson(*item));
  const Value file =
      Value::map({{"timestamp", TimeUtil::DateTimeToTimestamp(catalog.CatalogTimestamp)}, {"catalog", items}});
  return storage_->Save(id_, Json::Serialize(file)) ? "" : "Exception while trying to save the catalog.";
}

}  // namespace sdk::payments
