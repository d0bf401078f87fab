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

std::string StoreProduct::ToString() const {
  return "[ ProductId=" + ProductId + ", Name=" + Name.value_or("") + ", Description=" + Description.value_or("") +
         ", DisplayPrice=" + DisplayPrice.value_or("") + ", Currency=" + Currency +
         ", PriceAmount=" + PriceAmount.text();
}

// ---- requests ----

PurchaseRequestInfo::PurchaseRequestInfo(std::string requestId, Value metadata, payments::PurchasableItemPtr item)
    : RequestId(std::move(requestId)), Metadata(std::move(metadata)), PurchasableItem(std::move(item)) {
  Preconditions::NotNull(PurchasableItem,
                         "PurchasableItem is null when constructing PurchaseRequestInfo. RequestId={0}", RequestId);
}
std::string PurchaseRequestInfo::ToString() const {
  return "RequestId: " + RequestId + ", Metadata: " + JsonText(Metadata) +
         ", PurchasableItem: " + (PurchasableItem ? PurchasableItem->ProductId : "");
}

// ---- events of a shop ----

std::optional<PurchaseRequestInfo> PurchaseEventArgs::RequestInfo() const {
  if (!Request) return std::nullopt;
  return std::optional<PurchaseRequestInfo>(std::in_place, Request->PurchaseRequestId, Request->Metadata,
                                            Request->PurchasableItem);
}
std::string PurchaseEventArgs::ToString() const {
  const auto info = RequestInfo();
  return "ProductId: " + ProductId() + ", PurchaseRequestInfo: " + (info ? info->ToString() : "");
}
auto PurchaseCompleteEventArgs::GooglePlay() const -> std::optional<GooglePlayData> {
  const auto* google =
      Transaction.Purchase && Transaction.Purchase->GooglePlay ? &*Transaction.Purchase->GooglePlay : nullptr;
  return google && !google->Signature.empty() ? std::optional(GooglePlayData{google->Signature}) : std::nullopt;
}
std::string PurchaseCompleteEventArgs::ToString() const {
  const auto google = GooglePlay();
  return PurchaseEventArgs::ToString() + ", TransactionId: " + TransactionId() +
         ", ReceiptData: " + payments::BeginningOf(ReceiptData()) + ", Date: " + Date() +
         ", GooglePlay: " + (google ? payments::BeginningOf(google->Signature) : "");
}
std::string PurchaseFailedEventArgs::ToString() const {
  return PurchaseEventArgs::ToString() + ", Error: " + base::nameOf(failure().Error) +
         ", ErrorMessage: " + ErrorMessage();
}

// ---- transactions ----

void Transaction::SetPurchaseRequest(const payments::PurchaseRequest& request) const {
  Log<Transaction>::Trace("Entered Transaction.SetPurchaseRequest() request = {0}", request);
  Log<Transaction>::Warn("Transaction is no longer Mutable. SetPurchaseRequest is no Obsolete.");
}
std::string Transaction::ToString() const {
  const auto item = PurchasableItem();
  return "[RequestId=" + RequestId() + ", PurchasableItem=" + (item ? item->ProductId : "") +
         ", ProductId=" + ProductId() + ", TransactionId=" + TransactionId() + ", State=" + base::nameOf(State()) + "]";
}

auto GooglePlayTransactionFactory::CreateGooglePlayComplete(std::string productId, std::string transactionId,
                                                            std::string receiptData, std::string date,
                                                            std::string signature, std::string packageName,
                                                            int64_t purchaseTime, std::string purchaseToken) -> Data {
  Data sold = CreateComplete(std::move(productId), {std::move(transactionId), std::move(receiptData), std::move(date)});
  sold.Purchase->GooglePlay = {std::move(signature), std::move(packageName), purchaseTime, std::move(purchaseToken)};
  return sold;
}
auto AmazonTransactionFactory::CreateAmazonComplete(std::string productId, std::string transactionId,
                                                    std::string receiptData, std::string date, std::string userId,
                                                    bool sandbox) -> Data {
  Data sold = CreateComplete(std::move(productId), {std::move(transactionId), std::move(receiptData), std::move(date)});
  sold.Purchase->Amazon = {std::move(userId), sandbox};
  return sold;
}
auto SimulationTransactionFactory::CreateSimulatorComplete(std::string productId, std::string transactionId,
                                                           std::string receiptData, std::string date,
                                                           base::Date delayedUntil) -> Data {
  Data sold = CreateComplete(std::move(productId), {std::move(transactionId), std::move(receiptData), std::move(date)});
  sold.Purchase->Simulator = {delayedUntil};
  return sold;
}

}  // namespace sdk::forms
