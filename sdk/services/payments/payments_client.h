// The client of the publisher's payments service. The service checks purchases before they are made, validates the
// receipts of finished ones and keeps the history; the device only passes on what a store gave it. Subscriptions are in
// subscriptions.cpp, shops in a browser in web_shop.cpp.
#pragma once

#include "sdk/services/payments/responses.h"
#include "sdk/services/payments/settings.h"
#include "sdk/services/payments/transactions.h"

namespace sdk::payments {

// The values are the service's status codes; all other failures count as NetworkFailure.
enum class CreateTransactionResult {
  NoUserAuth = 1,
  Successful = 200,
  Pending = 202,
  InvalidTransaction = 428,  // the receipt is forged, or belongs to another player
  NetworkFailure = 500
};
enum class ConsumeResult { Successful = 200, Unfulfilled = 403, BadRequest = 422, Failed = 500 };
enum class FetchUnconsumedError : int32_t {
  NoUserAuth = 1,
  UnsupportedStore = 403,
  RequestFailed = -2100,
  EmptyResponse = -2110,
  InvalidResponse = -2120  // not returned by `InAppPurchaseService`
};

struct UnconsumedTransaction {
  std::string TransactionId, TransactionDate, RequestId;
  base::Date RequestDate;
  std::string ProductId;
  base::Value Metadata = base::Value::map();
};
struct TransactionHistoryRequest {
  int32_t Page = 1, PerPage = 100;
};
struct SubscriptionInfo {
  int64_t GameSkuId = -1;
  base::Date CancelledAt, CreatedAt, ExpiresAt, RenewedAt, StartedAt, UpdatedAt;  // the default date means never
  std::string OriginalTransactionIdentifier, PlayerId, Qid, ProductId, VendorId;
  // Throws if it is unclear whether it is still active.
  static SubscriptionInfo FromDictionary(const base::Value& json);
  friend bool operator==(const SubscriptionInfo& a, const SubscriptionInfo& b) {
    return a.ProductId == b.ProductId && a.OriginalTransactionIdentifier == b.OriginalTransactionIdentifier &&
           a.VendorId == b.VendorId && a.PlayerId == b.PlayerId;
  }
};

// A saved card, for shops in a browser.
struct WebStoreCardInfo {
  std::string Id, Brand, CardNumber;  // the number as the service shows it

  // The service and the page's scripts use different keys.
  struct Keys {
    const char *IdKey, *BrandKey, *CardNumber;
  };
  static constexpr Keys ServerKeySchema{"id", "brand", "card_number"}, JsKeySchema{"id", "brand", "cardNumber"};
  static WebStoreCardInfo FromDictionary(const base::Value& card, const Keys& keys);
  base::Value ToDictionary(const Keys& keys) const;
};
struct StripeDisplayParameters {
  std::vector<WebStoreCardInfo> SavedCards;
  std::string Email, DisplayPrice, TaxDescription, IconUrl;  // the icon is set by the page
  bool IsZipRequired = false, IsEmailRequired = false;
};
StripeDisplayParameters ReadDisplayParameters(const base::Value& screeningResponse);
struct WebPurchase {
  std::string Id;  // the id of a saved card or of a new payment method
  std::string Email, RequestId, ProductId;
  bool IsUsingSavedCard = false, ShouldSaveCard = false;
  base::Value Metadata;
};
// The HTTP status of successful responses.
inline constexpr int32_t kWebPurchaseInReview = 201, kWebPurchaseNeedsProof = 202;

class InAppPurchaseService {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.InAppPurchaseService";
  InAppPurchaseService(ServiceClientPtr client, InAppPurchaseSettingsPtr settings);
  const ServiceClientPtr& Client() const { return client_; }

  // Asks before the purchase whether this player may buy. Empty texts mean the default language and currency.
  Task<PaymentsResponse> InitializePurchase(const PurchaseRequest& request, const std::string& locale,
                                            const std::string& currency) const;
  // For the simulated store. Waits for the first login.
  Task<PaymentsResponse> FetchProducts(std::vector<std::string> productIds, std::string currency = "USD",
                                       std::string locale = "en_US") const;
  Task<CreateTransactionResult> CreateTransaction(const TransactionData& transaction, const Passthrough& request) const;
  Task<PaymentsResponse> FailedTransaction(const TransactionData& transaction, const Passthrough& request) const;
  Task<PaymentsResponse> FetchTransactionHistory(TransactionHistoryRequest page) const;
  Task<Result<std::vector<UnconsumedTransaction>, FetchUnconsumedError>> FetchUnconsumed() const;
  Task<ConsumeResult> Consume(const std::string& transactionId) const;

  Task<Result<>> SubscriptionReclaim(const std::string& appReceipt) const;
  Task<Result<>> SubscriptionReclaim(const base::Value& receipts) const;  // a list: a store may know several
  Task<PaymentsResponse> GetSubscriptionIntroductoryPricingStatus() const;
  using Subscriptions = base::OrderedMap<std::string, SubscriptionInfo>;  // by product
  Task<Result<Subscriptions, std::string>> GetUserSubscriptionsInformation(bool active) const;

  Task<PaymentsResponse> MakeWebPurchase(const WebPurchase& purchase) const;
  Task<Result<base::OptText, std::string>> GetWebConfig() const;  // the shop's public key, if there is one
  Task<std::optional<std::vector<WebStoreCardInfo>>> DeleteSavedCard(const std::vector<std::string>& cards) const;

 private:
  using Call = ServiceOperation<TransportError>;
  template <class... P>
  Call call(WebMethod method, const std::string& path, const P&... parts) const {
    return addressed(Call(client_, method, serviceName() + "/v3/" + path, parts...));
  }
  std::string serviceName() const;
  Call addressed(Call call) const;
  Call transaction(const std::string& path, const TransactionData& transaction, const Passthrough& request) const;
  Task<Result<>> reclaim(const char* store, const char* key, const base::Value& receipts) const;
  base::Value device() const;
  bool hasPlayer() const { return client_ && client_->HasUserAuth(); }

  const ServiceClientPtr client_;
  const InAppPurchaseSettingsPtr settings_;
  ServicesSettingsPtr developerSettings_;  // used if a developer runs a service elsewhere
};

std::string GetUserAgent();  // identifies this SDK to the service
// In the service's format: "2024-01-02T03:04:05Z".
std::string ToServiceDate(const base::Date& date);

}  // namespace sdk::payments

template <>
struct base::Names<sdk::payments::CreateTransactionResult> {
  using enum sdk::payments::CreateTransactionResult;
  static constexpr EnumName list[] = {{"NoUserAuth", NoUserAuth},
                                      {"Successful", Successful},
                                      {"Pending", Pending},
                                      {"InvalidTransaction", InvalidTransaction},
                                      {"NetworkFailure", NetworkFailure}};
};
template <>
struct base::Names<sdk::payments::ConsumeResult> {
  using enum sdk::payments::ConsumeResult;
  static constexpr EnumName list[] = {
      {"Successful", Successful}, {"Unfulfilled", Unfulfilled}, {"BadRequest", BadRequest}, {"Failed", Failed}};
};
template <>
struct base::Names<sdk::payments::FetchUnconsumedError> {
  using enum sdk::payments::FetchUnconsumedError;
  static constexpr EnumName list[] = {{"NoUserAuth", NoUserAuth},
                                      {"UnsupportedStore", UnsupportedStore},
                                      {"RequestFailed", RequestFailed},
                                      {"EmptyResponse", EmptyResponse},
                                      {"InvalidResponse", InvalidResponse}};
};
