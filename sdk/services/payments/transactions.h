// The outcome of a purchase, as reported by a store and as passed to the game.
#pragma once

#include "sdk/services/payments/products.h"

namespace sdk::payments {

enum class TransactionState { Unknown, Failed, Pending, PendingApproval, Cancelled, Completed };

enum class PurchaseError : int32_t {
  NotInitialized = -1000,
  RiskScreenFailed = -3000,
  PrePurchaseAuthFailed = -3001,
  PurchaseAlreadyInProgress = -3100,
  ReceiptValidationError = -4000,  // the service refused the receipt
  PurchaseError = -5000,           // the store refused the purchase
  FinishRetryExceeded = -6000,     // the service was not reached in time
  StripeAuthenticationError = -7001,
  StripeKeyNotFound = -7002,
  InvalidWebRequest = -7003,
  InvalidWebResponse = -7004,
  StripeJsError = -7005,
  StripePurchaseFailed = -7006
};

// The same errors in the simpler form for players, without checks and web pages.
enum class TransactionError : int32_t {
  NotInitialized = -1000,
  RiskScreenFailed = -3000,
  PurchaseAlreadyInProgress = -3100,
  ReceiptValidationError = -4000,
  PurchaseError = -5000,
  FinishRetryExceeded = -6000
};

struct TransactionData {
  struct Failure {
    PurchaseError Error{};
    std::string ErrorMessage;
    friend bool operator==(const Failure&, const Failure&) = default;
  };
  struct AmazonData {
    std::string UserId;
    bool Sandbox = false;
    friend bool operator==(const AmazonData&, const AmazonData&) = default;
  };
  struct GooglePlayData {
    std::string Signature, PackageName;
    int64_t PurchaseTime = 0;  // milliseconds since 1970
    std::string PurchaseToken;
    friend bool operator==(const GooglePlayData&, const GooglePlayData&) = default;
  };
  struct SimulatorData {
    base::Date DelayedUntil;
    friend bool operator==(const SimulatorData&, const SimulatorData&) = default;
  };
  struct PurchaseData {
    std::string TransactionId, ReceiptData, Date;  // as given by the store
    std::optional<AmazonData> Amazon = {};
    std::optional<GooglePlayData> GooglePlay = {};
    std::optional<SimulatorData> Simulator = {};
    friend bool operator==(const PurchaseData&, const PurchaseData&) = default;
  };

  std::string ProductId;
  TransactionState State = TransactionState::Unknown;
  std::optional<Failure> Failed = {};
  std::optional<PurchaseData> Purchase = {};  // once the store has sold something

  std::string TransactionId() const { return Purchase ? Purchase->TransactionId : std::string(); }
  std::optional<TransactionError> Error() const;
  TransactionData ToCompleted() const;  // unchanged if nothing was sold
  std::string ToString() const;         // for the log: shortens receipts, signatures and tokens
  friend bool operator==(const TransactionData&, const TransactionData&) = default;
};

// Turns "com.example.gems.pack1" into "pack1.gems.example.com", so that the important part survives the limit of 45
// characters.
std::string sanitizedProductId(std::string_view productId);

// What the game attached to a purchase; kept on the device until the purchase is settled.
struct PassthroughData {
  std::string PurchaseRequestId, ProductId;
  base::Date StartTime;
  base::Value Metadata = base::Value::map();
  PurchasableItemPtr PurchasableItem;

  PassthroughData() = default;
  PassthroughData(std::string requestId, std::string productId, base::Date startTime, base::Value metadata,
                  PurchasableItemPtr item);
  explicit PassthroughData(const PurchaseRequest& request)
      : PassthroughData(request.RequestId, request.ProductId, request.StartTime, request.Metadata,
                        request.PurchasableItem) {}
  int64_t MillisecondsSinceStart() const;
  std::string ToString() const;
  friend bool operator==(const PassthroughData& a, const PassthroughData& b) {
    return a.PurchaseRequestId == b.PurchaseRequestId && a.ProductId == b.ProductId;
  }
};
using Passthrough = std::optional<PassthroughData>;
std::string RequestIdOf(const Passthrough& request);  // empty without a request
std::string BeginningOf(const std::string& secret);   // a complete receipt or token could be used again

struct PurchaseEventArgs {
  TransactionData Transaction;
  Passthrough Request;  // null if the request is no longer known
  std::string ToString() const { return Transaction.ToString() + ", RequestId: " + RequestIdOf(Request); }
};
struct PurchasePendingEventArgs : PurchaseEventArgs {
  bool WillComplete = false;
};

// Receives the outcomes from stores and the transaction saver, and answers their questions.
class IPurchaseOutcomes {
 public:
  virtual ~IPurchaseOutcomes() = default;
  virtual const std::string& SessionId() const = 0;
  virtual PurchasableItemPtr ItemByProductId(const std::string& productId) const = 0;
  virtual void GetSubscriptionIntroductoryPricingEligibility() = 0;

  virtual void OnPurchaseWarning(const TransactionData& transaction, const Passthrough& request,
                                 const std::string& message) = 0;
  virtual void OnPurchaseCompleted(const TransactionData& transaction, const Passthrough& request) = 0;
  virtual void OnPurchaseCancelled(const TransactionData& transaction, const Passthrough& request) = 0;
  virtual void OnPurchaseFailed(const TransactionData& transaction, const Passthrough& request) = 0;
  virtual void OnPurchasePendingApproval(const TransactionData& transaction, const Passthrough& request) = 0;
  virtual void OnPurchasePending(const TransactionData& transaction, const Passthrough& request, bool willComplete) = 0;
  virtual void OnPurchaseRestored(bool restored) = 0;
};

// A step of a purchase, counted under "inAppPurchase" by the tracking service.
struct PurchaseCount {
  std::string kingdom;
  base::OptText phylum = {}, class_ = {}, family = {}, genus = {}, attribute = {};
  std::optional<int64_t> value = 1;
};
using CountPurchase = std::function<void(const PurchaseCount&)>;

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::TransactionState> {
  using enum sdk::payments::TransactionState;
  static constexpr EnumName list[] = {{"Unknown", Unknown},     {"Failed", Failed},
                                      {"Pending", Pending},     {"PendingApproval", PendingApproval},
                                      {"Cancelled", Cancelled}, {"Completed", Completed}};
};
template <>
struct base::Names<sdk::payments::TransactionError> {
  using E = sdk::payments::TransactionError;
  static constexpr EnumName list[] = {{"NotInitialized", E::NotInitialized},
                                      {"RiskScreenFailed", E::RiskScreenFailed},
                                      {"PurchaseAlreadyInProgress", E::PurchaseAlreadyInProgress},
                                      {"ReceiptValidationError", E::ReceiptValidationError},
                                      {"PurchaseError", E::PurchaseError},
                                      {"FinishRetryExceeded", E::FinishRetryExceeded}};
};
template <>
struct base::Names<sdk::payments::PurchaseError> {
  using E = sdk::payments::PurchaseError;
  static constexpr EnumName list[] = {{"NotInitialized", E::NotInitialized},
                                      {"RiskScreenFailed", E::RiskScreenFailed},
                                      {"PrePurchaseAuthFailed", E::PrePurchaseAuthFailed},
                                      {"PurchaseAlreadyInProgress", E::PurchaseAlreadyInProgress},
                                      {"ReceiptValidationError", E::ReceiptValidationError},
                                      {"PurchaseError", E::PurchaseError},
                                      {"FinishRetryExceeded", E::FinishRetryExceeded},
                                      {"StripeAuthenticationError", E::StripeAuthenticationError},
                                      {"StripeKeyNotFound", E::StripeKeyNotFound},
                                      {"InvalidWebRequest", E::InvalidWebRequest},
                                      {"InvalidWebResponse", E::InvalidWebResponse},
                                      {"StripeJsError", E::StripeJsError},
                                      {"StripePurchaseFailed", E::StripePurchaseFailed}};
};
