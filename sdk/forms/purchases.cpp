#include "sdk/forms/purchases.h"

#include "sdk/core/collections_util.h"

namespace sdk::forms {

using base::Value;
using Util = CollectionsUtil;

PurchaseRequestInfo::PurchaseRequestInfo(std::string requestId, Value metadata, payments::PurchasableItemPtr item)
    : RequestId(std::move(requestId)), Metadata(std::move(metadata)), PurchasableItem(std::move(item)) {
  Preconditions::NotNull(PurchasableItem,
                         "PurchasableItem is null when constructing PurchaseRequestInfo. RequestId={0}", RequestId);
}
std::string PurchaseRequestInfo::ToString() const {
  return "RequestId: " + RequestId + ", Metadata: " + jsonText(Metadata) +
         ", PurchasableItem: " + (PurchasableItem ? PurchasableItem->ProductId : "");
}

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

// ---- products ----

Value StoreProduct::ToDictionary(const StoreProductKeySchema& keys) const {
  const auto text = [](const base::OptText& one) { return one ? Value(*one) : Value(); };
  return Value::map({{keys.ProductIdKey, ProductId},
                     {keys.NameKey, text(Name)},
                     {keys.DescriptionKey, text(Description)},
                     {keys.DisplayPriceKey, text(DisplayPrice)},
                     {keys.CurrencyKey, Currency},
                     {keys.PriceAmountKey, PriceAmount.toDouble()}});
}

StoreProduct StoreProduct::FromDictionary(const Value& map, const StoreProductKeySchema& keys) {
  StoreProduct product;
  product.ProductId = Util::GetString(map, keys.ProductIdKey);
  product.Name = Util::GetNullableString(map, keys.NameKey);
  product.Description = Util::GetNullableString(map, keys.DescriptionKey);
  product.DisplayPrice = Util::GetNullableString(map, keys.DisplayPriceKey);
  if (std::string currency = Util::GetString(map, keys.CurrencyKey); !currency.empty())
    product.Currency = std::move(currency);
  product.PriceAmount = Util::GetDecimal(map, keys.PriceAmountKey);
  return product;
}

// "Name, Description" as words about each.
static std::string aboutEach(const std::string& missing, const char* words) {
  std::string all;
  for (const std::string& name : base::split(missing, ", ", true)) all += name + words;
  return all;
}
std::string StoreProduct::GetErrorReasonString() const {
  std::string reasons = aboutEach(Missing(), " is invalid. ");
  if (!DisplayPrice) reasons.pop_back();  // nothing follows it
  return reasons;
}
std::string StoreProduct::ValidationErrorInfo() const {
  std::string lines = aboutEach(Missing(), " was null.\n");
  if (ProductId.empty()) lines.insert(sizeof("Product") - 1, " ");
  return lines;
}

// ---- transactions ----

void Transaction::SetPurchaseRequest(const payments::PurchaseRequest&) const {
  Log<Transaction>::Warn("Transaction is no longer Mutable. SetPurchaseRequest is no Obsolete.");
}
std::string Transaction::ToString() const {
  const auto item = PurchasableItem();
  return "[RequestId=" + RequestId() + ", PurchasableItem=" + (item ? item->ProductId : "") +
         ", ProductId=" + ProductId() + ", TransactionId=" + TransactionId() + ", State=" + base::nameOf(State()) + "]";
}

}  // namespace sdk::forms
