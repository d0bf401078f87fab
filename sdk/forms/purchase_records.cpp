#include "sdk/forms/purchase_records.h"

#include "sdk/core/collections_util.h"

namespace sdk::forms {

using base::Value;
using Util = CollectionsUtil;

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

std::string StoreProduct::ToString() const {
  return "[ ProductId=" + ProductId + ", Name=" + Name.value_or("") + ", Description=" + Description.value_or("") +
         ", DisplayPrice=" + DisplayPrice.value_or("") + ", Currency=" + Currency +
         ", PriceAmount=" + PriceAmount.text();
}

// ---- wishes ----

std::string PurchaseRequest::ToString() const {
  return "[RequestId=" + RequestId + ", PurchasableItem=" + (PurchasableItem ? PurchasableItem->ProductId : "") +
         ", ProductId=" + ProductId + ", StartTime=" + base::toText(StartTime) + ", Metadata=" + jsonText(Metadata) +
         ", Expires=" + std::to_string(REQUEST_EXPIRATION_IN_DAYS) + ".00:00:00, ProductUrl=" + ProductUrl + "]";
}

PurchaseRequestInfo::PurchaseRequestInfo(std::string requestId, Value metadata, payments::PurchasableItemPtr item)
    : RequestId(std::move(requestId)), Metadata(std::move(metadata)), PurchasableItem(std::move(item)) {
  Preconditions::NotNull(PurchasableItem,
                         "PurchasableItem is null when constructing PurchaseRequestInfo. RequestId={0}", RequestId);
}
std::string PurchaseRequestInfo::ToString() const {
  return "RequestId: " + RequestId + ", Metadata: " + jsonText(Metadata) +
         ", PurchasableItem: " + (PurchasableItem ? PurchasableItem->ProductId : "");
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
