/*
 * Reads products from JSON, combines a catalogue entry with the store's data and creates purchase
 * requests. The readers first fill a record through the field tables, which convert values with
 * the `Read` functions here, and then set the product code by hand, as it may stand under either
 * of two keys. Many bad values just leave a default behind, so an item is checked for its ids once
 * it has been read.
 */
#include "sdk/services/payments/products.h"

#include "base/data/guid.h"
#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::payments {

using base::Value;
using ItemLog = Log<PurchasableItem>;

namespace {

template <class T>
void convert(const Value& json, T& value) {
  if (auto read = CollectionsUtil::ConvertValue<T>(json)) value = std::move(*read);
}

// Older files use "id" for the product's code. A code that is not a text is ignored.
std::string codeIn(const Value& json) {
  // Only a null code falls back: {"id": "gems"} gives "gems", but {"product_code": 5, "id":
  // "gems"} gives an empty text.
  const Value& code = json["product_code"].isNull() ? json["id"] : json["product_code"];
  return code.isText() ? std::string(code.asText()) : std::string();
}

}  // namespace

void Lenient::Read(const Value& json, std::string& value) { convert(json, value); }
// Null keeps the old value, but another value that does not convert clears it, which
// `StoreProduct` then counts as missing.
void Lenient::Read(const Value& json, base::OptText& value) {
  if (!json.isNull()) value = CollectionsUtil::ConvertValue<std::string>(json);
}
void Lenient::Read(const Value& json, int32_t& value) { convert(json, value); }
void Lenient::Read(const Value& json, double& value) { convert(json, value); }
void Lenient::Read(const Value& json, bool& value) { convert(json, value); }
void Lenient::Read(const Value& json, std::vector<std::string>& value) {
  value = CollectionsUtil::ListObjectToListT<std::string>(json);
}
// Adds to what the map holds: {"gems": 5, "gold": null} sets gems and skips gold.
void Lenient::Read(const Value& json, base::OrderedMap<std::string, int64_t>& value) {
  if (!json.isMap()) return;
  for (const auto& [key, item] : json.asMap()) {
    const auto number = item.isNull() ? std::nullopt : CollectionsUtil::ConvertValue<int64_t>(item);
    if (number) value.set(std::string(std::string_view(key)), *number);
  }
}
void Price::Read(const Value& json, base::Decimal& price) {
  const auto text = CollectionsUtil::ConvertValue<std::string>(json);
  if (!text || base::parse(*text, price) != base::Parse::Ok) ItemLog::Error("Could not convert {0} to decimal", text);
}

CatalogProduct ReadCatalogProduct(const Value& json) {
  CatalogProduct product = FromJson<CatalogProduct>(json).value();
  // Overrides the field table, which takes the code from "product_code" and skips "id".
  product.ProductCode = codeIn(json);
  return product;
}

PurchasableItemPtr ReadPurchasableItem(const Value& json) {
  ItemLog::Trace("Entered PurchasableItem.FromDictionary() itemMap = {0}", json);
  if (!Preconditions::True(json.isMap(), "itemMap")) return nullptr;
  const auto item = std::make_shared<PurchasableItem>(FromJson<PurchasableItem>(json).value());
  item->ProductCode = codeIn(json);
  // The nested entry was read by its field table alone, so its code needs the same step.
  if (item->CatalogInfo) item->CatalogInfo->ProductCode = codeIn(json["catalog_info"]);
  if (item->StoreInfo && item->StoreInfo->Currency.empty()) item->StoreInfo->Currency = StoreProduct().Currency;
  // Both ids are needed; if either is empty the caller gets null.
  if (!item->ProductCode.empty() && !item->ProductId.empty()) return item;
  ItemLog::Warn("PurchasableItem is not valid. PurchasableItem={0}", json);
  return nullptr;
}

// Appends the name of each missing value and `words`, in this order, so an empty result means
// valid. The id must not be empty, while the others need only be present.
static std::string describeMissing(const StoreProduct& product, const char* nameOfId, const char* words) {
  std::string text;
  const std::pair<const char*, bool> needed[] = {{nameOfId, !product.ProductId.empty()},
                                                 {"Name", product.Name.has_value()},
                                                 {"Description", product.Description.has_value()},
                                                 {"DisplayPrice", product.DisplayPrice.has_value()}};
  for (const auto& [name, isPresent] : needed) {
    if (!isPresent) text.append(name).append(words);
  }
  return text;
}
std::string StoreProduct::GetErrorReasonString() const {
  std::string reasons = describeMissing(*this, "ProductId", " is invalid. ");
  // The price is checked last, so without it the text is not empty and `pop_back` is allowed: no
  // name and no price give "Name is invalid. DisplayPrice is invalid."
  if (!DisplayPrice) reasons.pop_back();  // removes the trailing space
  return reasons;
}
std::string StoreProduct::ValidationErrorInfo() const { return describeMissing(*this, "Product Id", " was null.\n"); }

PurchasableItem::PurchasableItem(const CatalogProduct& product, const std::optional<StoreProduct>& storeProduct)
    : ProductCode(product.ProductCode),
      Name(product.Name),
      DisplayPrice(product.UsdAmount.text("C", base::Culture::named("en-US"))),
      PriceAmount(product.UsdAmount),
      Currency("USD"),
      GameSkuId(product.GameSkuId),
      ProductId(product.ProductId),
      Category(product.Category),
      Priority(product.Priority),
      Tags(product.Tags),
      Metadata(product.Metadata),
      Adjustments(product.Adjustments),
      Subscription(product.Subscription),
      BillingPeriod(product.BillingPeriod),
      StoreInfo(storeProduct),
      CatalogInfo(product) {
  if (!storeProduct) return;
  // The store's values replace the catalogue's even where the store gave none: a missing name
  // becomes empty. Amount, currency and displayed price change together, so they describe the same
  // price.
  Name = storeProduct->Name.value_or("");
  Description = storeProduct->Description.value_or("");
  DisplayPrice = storeProduct->DisplayPrice.value_or("");
  PriceAmount = storeProduct->PriceAmount;
  Currency = storeProduct->Currency;
  ProductId = storeProduct->ProductId;
}

bool operator==(const PurchasableItem& a, const PurchasableItem& b) {
  const auto comparedFields = [](const PurchasableItem& item) {
    // Description, category and the two source records are left out; items that differ just there
    // are equal.
    return std::tie(item.ProductCode, item.Name, item.DisplayPrice, item.Currency, item.ProductId, item.GameSkuId,
                    item.Priority, item.PriceAmount, item.Subscription, item.Tags, item.Metadata, item.Adjustments,
                    item.BillingPeriod);
  };
  return comparedFields(a) == comparedFields(b);
}

PurchaseRequest::PurchaseRequest(std::string productId, Value metadata)
    : RequestId(base::Guid::random().text()),
      ProductId(std::move(productId)),
      Metadata(std::move(metadata)),
      StartTime(TimeUtil::CurrentDateTime()) {}
// A null item is accepted and gives an empty product id.
PurchaseRequest::PurchaseRequest(PurchasableItemPtr item, Value metadata)
    : PurchaseRequest(item ? item->ProductId : std::string(), std::move(metadata)) {
  PurchasableItem = std::move(item);
}
std::string PurchaseRequest::ToString() const {
  return base::format(
      "[RequestId={0}, PurchasableItem={1}, ProductId={2}, StartTime={3}, Metadata={4}, Expires={5}, ProductUrl={6}]",
      RequestId, PurchasableItem ? PurchasableItem->ProductId : "", ProductId, StartTime, LogText(Metadata), Expires,
      ProductUrl);
}
bool PurchaseRequest::HasExpired() const { return TimeUtil::CurrentDateTime() - StartTime > Expires; }

}  // namespace sdk::payments
