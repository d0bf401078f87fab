// Products and purchases under the names of the first versions: transactions as a shop sees them, created by a factory
// for each store.
#pragma once

#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk::forms {

// A store's keys for the parts of a product.
struct StoreProductKeySchema {
  // The pointers are not owned, so the texts must outlive the schema, as string literals do.
  // DefaultKeySchema fills them by position: a key that is added or moved here must be added or
  // moved there too.
  const char *ProductIdKey, *NameKey, *DescriptionKey, *DisplayPriceKey, *CurrencyKey, *PriceAmountKey;
};
// Adds no fields and declares no constructor, so `StoreProduct{one}` can wrap a payments record by
// braces, as FetchStoreProductsResult::ToString() does.
struct StoreProduct : payments::StoreProduct {
  static constexpr StoreProductKeySchema DefaultKeySchema{"productId",    "name",     "description",
                                                          "displayPrice", "currency", "priceAmount"};
  base::Value ToDictionary(const StoreProductKeySchema& keys = DefaultKeySchema) const;
  // A map that was written with other keys has to be read with the same schema.
  static StoreProduct FromDictionary(const base::Value& map, const StoreProductKeySchema& keys = DefaultKeySchema);
  std::string ToString() const;
};

// One thing on offer.
struct PurchasableItem : payments::PurchasableItem {
  using payments::PurchasableItem::PurchasableItem;
  // Sets the store's product id alone. ProductCode stays as the base class initialises it, so Id()
  // does not return the text given here.
  explicit PurchasableItem(std::string productId) { ProductId = std::move(productId); }
  // The game's product code, not the store's ProductId; PurchasableItemsById() sorts by the same
  // text. The reference is valid as long as the item.
  const std::string& Id() const { return ProductCode; }
  base::Value ToDictionary() const { return ToJson<payments::PurchasableItem>(*this); }
  // The result points to the payments record, so Id() and ToDictionary() of this struct cannot be
  // called on it.
  static payments::PurchasableItemPtr FromDictionary(const base::Value& map) {
    return payments::ReadPurchasableItem(map);
  }
};

struct PurchaseRequest : payments::PurchaseRequest {
  static constexpr int32_t REQUEST_EXPIRATION_IN_DAYS = 30;
  using payments::PurchaseRequest::PurchaseRequest;
};

// The data that a shop attached to its purchase request.
struct PurchaseRequestInfo {
  PurchaseRequestInfo(std::string requestId, base::Value metadata, payments::PurchasableItemPtr item);
  std::string ToString() const;
  // The members are const, so an info can be copied but not assigned to; a holder that needs a new
  // one must construct it again.
  const std::string RequestId;
  const base::Value Metadata;
  const payments::PurchasableItemPtr PurchasableItem;
};

// A shop's event about a purchase.
struct PurchaseEventArgs : payments::PurchaseEventArgs {
  // Not explicit on purpose of use: a payments event converts by itself wherever this type is
  // expected. It is taken by value and moved, so a temporary event is not copied.
  PurchaseEventArgs(payments::PurchaseEventArgs told) : payments::PurchaseEventArgs(std::move(told)) {}
  const std::string& ProductId() const { return Transaction.ProductId; }
  std::optional<PurchaseRequestInfo> RequestInfo() const;  // empty if the request is no longer known
  std::string ToString() const;
};
struct PurchaseCompleteEventArgs : PurchaseEventArgs {
  using PurchaseEventArgs::PurchaseEventArgs;
  struct GooglePlayData {
    std::string Signature;
  };
  std::string TransactionId() const { return Transaction.TransactionId(); }
  // A transaction without a purchase part, such as a cancelled one, gives an empty text here
  // instead of an access to an empty optional. Date() does the same.
  std::string ReceiptData() const { return Transaction.Purchase ? Transaction.Purchase->ReceiptData : ""; }
  std::string Date() const { return Transaction.Purchase ? Transaction.Purchase->Date : ""; }
  std::optional<GooglePlayData> GooglePlay() const;  // empty without a signature
  std::string ToString() const;                      // shortens receipt and signature
};
struct PurchasePendingEventArgs : PurchaseCompleteEventArgs {
  // The base constructor accepts just the common event record, so WillComplete has to be copied
  // separately.
  PurchasePendingEventArgs(const payments::PurchasePendingEventArgs& told)
      : PurchaseCompleteEventArgs(told), WillComplete(told.WillComplete) {}
  bool WillComplete;
};

// Includes the errors of card payments in a browser; two of them have other names today.
struct PurchaseFailedEventArgs : PurchaseEventArgs {
  // Error() and EventArgErrorType() carry the number over by a cast, without a table. The numbers
  // must therefore stay equal to those of payments::PurchaseError; the names may differ.
  enum class ErrorType : int32_t {
    NotInitialized = -1000,
    RiskScreenFailed = -3000,
    PrePurchaseAuthFailed = -3001,
    PurchaseAlreadyInProgress = -3100,
    ReceiptValidationError = -4000,
    PurchaseError = -5000,
    FinishRetryExceeded = -6000,
    StripeAuthenticationError = -7001,
    StripeKeyNotFound = -7002,
    InvalidStripeRequest = -7003,
    InvalidStripeResponse = -7004,
    StripeJsError = -7005,
    StripePurchaseFailed = -7006
  };
  using PurchaseEventArgs::PurchaseEventArgs;
  // Casts without a check: -4000 becomes ReceiptValidationError, while a number that is not listed
  // above gives a value without a name. FailedData::EventArgErrorType() throws for undeclared
  // errors instead.
  ErrorType Error() const { return ErrorType(failure().Error); }
  // Returns a copy because failure() returns a temporary; a reference into it would dangle.
  std::string ErrorMessage() const { return failure().ErrorMessage; }
  std::string ToString() const;

 private:
  // Without a recorded failure, a default one takes its place, so the getters above work for such
  // a transaction too.
  payments::TransactionData::Failure failure() const {
    return Transaction.Failed.value_or(payments::TransactionData::Failure());
  }
};
struct FailedData : payments::TransactionData::Failure {
  PurchaseFailedEventArgs::ErrorType EventArgErrorType() const {
    // The test is against payments::PurchaseError, the source of the number, before it is cast to
    // the event's enum.
    if (!base::isDeclared(payments::PurchaseError(Error))) throw base::OutOfRange("There is no such error.");
    return PurchaseFailedEventArgs::ErrorType(Error);
  }
};

// A transaction together with the request that led to it.
class Transaction {
 public:
  explicit Transaction(payments::TransactionData data, payments::Passthrough passthrough = {})
      : Data(std::move(data)), PassthoughData(std::move(passthrough)) {}
  // Both parts are const: a transaction is a fixed snapshot, and a new state needs a new object.
  // An empty passthrough means that no request is known.
  const payments::TransactionData Data;
  const payments::Passthrough PassthoughData;

  std::string RequestId() const { return payments::RequestIdOf(PassthoughData); }
  payments::PurchasableItemPtr PurchasableItem() const {
    return PassthoughData ? PassthoughData->PurchasableItem : nullptr;
  }
  const std::string& ProductId() const { return Data.ProductId; }
  std::string SanitizedProductId() const { return GetSanitizedProductId(Data.ProductId); }
  static std::string GetSanitizedProductId(std::string_view id) { return payments::sanitizedProductId(id); }
  std::string TransactionId() const { return Data.TransactionId(); }
  std::string ReceiptData() const { return Data.Purchase ? Data.Purchase->ReceiptData : ""; }
  std::string Date() const { return Data.Purchase ? Data.Purchase->Date : ""; }
  payments::TransactionState State() const { return Data.State; }
  // Without a request this is a map and not a null value, so callers can treat both cases alike.
  base::Value Metadata() const { return PassthoughData ? PassthoughData->Metadata : base::Value::map(); }
  std::optional<payments::TransactionError> Error() const { return Data.Error(); }
  std::string ErrorMessage() const { return Data.Failed ? Data.Failed->ErrorMessage : ""; }
  std::string RecoveryMessage() const { return {}; }
  static constexpr int32_t RetryCount = 0;                                  // retries are counted by the saver
  void SetPurchaseRequest(const payments::PurchaseRequest& request) const;  // changes nothing any more
  std::string ToString() const;
  // Compares the ids alone: a pending and a completed record with the same id are equal. The hash
  // at the end of this header uses the same id, which unordered containers need; change both
  // together.
  friend bool operator==(const Transaction& a, const Transaction& b) { return a.TransactionId() == b.TransactionId(); }
};
struct GooglePlayTransaction : Transaction, payments::TransactionData::GooglePlayData {
  // Copies the store's part out of the purchase so that its fields can be read directly on the
  // transaction, or uses defaults if there is none. `data` is a const reference, so it is still
  // whole after the first base has copied it.
  explicit GooglePlayTransaction(const payments::TransactionData& data, payments::Passthrough passthrough = {})
      : Transaction(data, std::move(passthrough)),
        GooglePlayData(data.Purchase && data.Purchase->GooglePlay ? *data.Purchase->GooglePlay : GooglePlayData()) {}
};
struct AmazonTransaction : Transaction, payments::TransactionData::AmazonData {
  explicit AmazonTransaction(const payments::TransactionData& data, payments::Passthrough passthrough = {})
      : Transaction(data, std::move(passthrough)),
        AmazonData(data.Purchase && data.Purchase->Amazon ? *data.Purchase->Amazon : AmazonData()) {}
};
// Adds no store fields. IOSTransactionFactory creates this type as well.
struct SimulationTransaction : Transaction {
  using Transaction::Transaction;
};

// Creates the records of a store. They are saved by `payments::TransactionSaver`.
struct TransactionFactoryBase {
  using Data = payments::TransactionData;
  using State = payments::TransactionState;
  static Data CreateCancelled(std::string productId) { return {std::move(productId), State::Cancelled}; }
  static Data CreateUnknown(std::string productId) { return {std::move(productId), State::Unknown}; }
  // The optional purchase lets a failed record keep its receipt, for a failure after the store has
  // delivered one.
  static Data CreateFailed(std::string productId, payments::PurchaseError error, std::string message,
                           std::optional<Data::PurchaseData> purchase = {}) {
    return {std::move(productId), State::Failed, Data::Failure{error, std::move(message)}, std::move(purchase)};
  }
  // The values go in by position: product id, state, failure, purchase. The `{}` is the empty
  // failure and must stay, or the purchase would land in its place.
  static Data CreateComplete(std::string productId, Data::PurchaseData purchase) {
    return {std::move(productId), State::Completed, {}, std::move(purchase)};
  }
  // Holds the same parts as a completed record, so State alone tells the two apart.
  static Data CreatePending(std::string productId, Data::PurchaseData purchase) {
    return {std::move(productId), State::Pending, {}, std::move(purchase)};
  }
  static Data CreatePendingApproval(std::string productId, Data::PurchaseData purchase) {
    return {std::move(productId), State::PendingApproval, {}, std::move(purchase)};
  }
  static payments::PassthroughData CreatePassthroughData(const payments::PurchaseRequest& request) {
    return payments::PassthroughData(request);
  }
};
template <class T>
struct TransactionFactoryOf : TransactionFactoryBase {
  // Works with a type T that can be constructed from the data and a passthrough, in this order.
  static T Create(const Data& data, payments::Passthrough passthrough = {}) { return T(data, std::move(passthrough)); }
};
using IOSTransactionFactory = TransactionFactoryOf<SimulationTransaction>;
struct GooglePlayTransactionFactory : TransactionFactoryOf<GooglePlayTransaction> {
  // Many neighbouring parameters are plain texts, so the compiler does not notice two that are
  // swapped.
  static Data CreateGooglePlayComplete(std::string productId, std::string transactionId, std::string receiptData,
                                       std::string date, std::string signature, std::string packageName,
                                       int64_t purchaseTime, std::string purchaseToken);
};
struct AmazonTransactionFactory : TransactionFactoryOf<AmazonTransaction> {
  static Data CreateAmazonComplete(std::string productId, std::string transactionId, std::string receiptData,
                                   std::string date, std::string userId, bool sandbox);
};
struct SimulationTransactionFactory : TransactionFactoryOf<SimulationTransaction> {
  static Data CreateSimulatorComplete(std::string productId, std::string transactionId, std::string receiptData,
                                      std::string date, base::Date delayedUntil);
};

// Hashes a record by the text that identifies it.
template <class T, auto Id>
struct HashOf {
  // std::invoke accepts a pointer to a field and one to a method alike, so Id may be a stored
  // ProductId or a computed TransactionId().
  size_t operator()(const T& record) const { return std::hash<std::string>()(std::invoke(Id, record)); }
};

}  // namespace sdk::forms

// Must be used outside the namespaces above, since it specialises a template of std. The record
// has to be complete, because the macro takes the address of its member.
#define SDK_HASH(Record, Id) \
  template <>                \
  struct std::hash<Record> : sdk::forms::HashOf<Record, &Record::Id> {}
// A specialisation holds for exactly this type: the struct of the same name in sdk::forms does not
// inherit it.
SDK_HASH(sdk::payments::PurchasableItem, ProductId);
SDK_HASH(sdk::payments::PurchaseRequest, RequestId);
SDK_HASH(sdk::payments::StoreProduct, ProductId);
// Transactions of one product share a hash. That is allowed, but a container must still tell them
// apart by comparison.
SDK_HASH(sdk::payments::TransactionData, ProductId);
SDK_HASH(sdk::forms::Transaction, TransactionId);
#undef SDK_HASH
