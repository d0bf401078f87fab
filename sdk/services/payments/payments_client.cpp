#include "sdk/services/payments/payments_client.h"

#include "sdk/core/collections_util.h"
#include "sdk/tasks/remote_log/package_info.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using ServiceLog = Log<InAppPurchaseService>;

namespace {

// The status as a member of the enumeration, or `otherwise` if there is none.
template <class E>
E statusOf(const PaymentsResponse& response, E otherwise) {
  return base::isDeclared(E(response.Status)) && response.Status != 1 ? E(response.Status) : otherwise;
}

}  // namespace

std::string GetUserAgent() { return "IAP/" + std::string(PackageInfo::kPaymentsVersion); }
std::string ToServiceDate(const base::Date& date) {
  return base::toText(date.kind == base::DateKind::Local ? date.toUtc() : date, "yyyy-MM-ddTHH:mm:ss") + "Z";
}

InAppPurchaseService::InAppPurchaseService(ServiceClientPtr client, InAppPurchaseSettingsPtr settings)
    : client_(std::move(client)), settings_(std::move(settings)) {
  if (!client_ || settings_->Environment != Environment::Local || settings_->LocalEnvironmentIp.empty()) return;
  ServicesSettings localSettings = *client_->Settings();
  localSettings.QorvaneServiceUrl = settings_->LocalEnvironmentIp;
  developerSettings_ = localSettings.Build();
}

std::string InAppPurchaseService::serviceName() const {
  static constexpr const char* names[] = {"iap",         "iap-staging", "iap-smoke", "iap-smoke-2",
                                          "iap-smoke-3", "iap-smoke-4", "iap"};
  return names[std::min(static_cast<size_t>(settings_->Environment), std::size(names) - 1)];
}
auto InAppPurchaseService::addressed(Call call) const -> Call {
  call.Headers({{"IAP-User-Agent", GetUserAgent()}});
  if (developerSettings_) call.WithSettings(developerSettings_);
  return call;
}

Value InAppPurchaseService::device() const {
  const Platform platform = DeviceInfo::Platform();
  return Value::map({{"device_id", DeviceInfo::DeviceUniqueIdentifier()},
                     {"os", platform == Platform::Amazon ? "android" : base::nameOf(platform)},
                     {"os_version", DeviceInfo::OperatingSystem()},
                     {"form_factor", base::nameOf(DeviceInfo::FormFactor())},
                     {"manufacturer", base::lowerInvariant(DeviceInfo::Manufacturer())},
                     {"model", DeviceInfo::DeviceModel()},
                     {"game_version", settings_->GameVersion},
                     {"sdk_version", PackageInfo::kPaymentsVersion},
                     {"store", settings_->ActiveStoreName()}});
}

Task<PaymentsResponse> InAppPurchaseService::InitializePurchase(const PurchaseRequest& request,
                                                                const std::string& locale,
                                                                const std::string& currency) const {
  ServiceLog::Trace("Entered InAppPurchaseService.InitializePurchase() request = {0}", request);
  if (!hasPlayer()) {
    constexpr const char* reason = "No session is available to screen the user for risk.";
    ServiceLog::Warn(reason);
    return ResponseWithoutRequest(reason);
  }
  Call call = this->call(WebMethod::Post, "transactions/initialize");
  call.With("store", settings_->ActiveStoreName())
      .With("product_id", request.ProductId)
      .With("request_id", request.RequestId)
      .With("request_date", ToServiceDate(request.StartTime))
      .With("custom_attributes", request.Metadata)
      .With("client_id", static_cast<int32_t>(DeviceInfo::ClientId()))
      .WithNonEmpty("locale", locale)
      .WithNonEmpty("localized_currency", currency);
  ServiceLog::Debug("Calling Initialize Purchase Request {0} with args {1}", call.Path(),
                    [&] { return call.LogText(); });
  return LogProblems("InitializePurchase", RequestJson(call));
}

static Task<PaymentsResponse> jsonWhenReady(Task<bool> login, ServiceRequest request) {
  co_await WaitForEnd(login);
  if (!login.succeeded()) co_return PaymentsResponse{.Error = "No player is logged in.", .Outcome = login.outcome()};
  const Task<PaymentsResponse> requestTask = RequestJson(request);
  const PaymentsResponse response = co_await requestTask;
  co_return response;
}

Task<PaymentsResponse> InAppPurchaseService::FetchProducts(std::vector<std::string> productIds, std::string currency,
                                                           std::string locale) const {
  ServiceLog::Trace("Entered InAppPurchaseService.FetchProducts() productIds = {0}", productIds);
  if (!client_) return ResponseWithoutRequest("There is no client to ask for products.");
  Call call = this->call(WebMethod::Post, "products");
  call.With("product_ids", productIds).With("locale", locale).With("currency", currency).With("device", device());
  if (!settings_->GameSkuLabel.empty()) call.With("game_sku", settings_->GameSku());
  return LogProblems("FetchProducts", jsonWhenReady(client_->WaitForReady(), call));
}

auto InAppPurchaseService::transaction(const std::string& path, const TransactionData& transaction,
                                       const Passthrough& request) const -> Call {
  Call call = this->call(WebMethod::Post, path);
  call.With("game_sku", settings_->GameSku())
      .With("product_id", transaction.ProductId)
      .With("device", device())
      .With("client_id", static_cast<int32_t>(DeviceInfo::ClientId()));
  if (const auto& purchase = transaction.Purchase) {
    call.With("transaction_identifier", purchase->TransactionId)
        .With("receipt_data", purchase->ReceiptData)
        .With("transaction_date", purchase->Date);
  }
  if (const auto& failed = transaction.Failed)
    call.With("error_code", base::nameOf(failed->Error)).With("error_message", failed->ErrorMessage);
  if (request) {
    call.With("request_id", request->PurchaseRequestId).With("metadata", request->Metadata);
    if (const auto& item = request->PurchasableItem) {
      call.With("game_sku_id", item->GameSkuId)
          .With("localized_amount", item->PriceAmount.toDouble())
          .With("localized_currency", item->Currency);
    }
  }
  if (!transaction.Purchase) return call;
  if (const auto& google = transaction.Purchase->GooglePlay) call.With("receipt_signature", google->Signature);
  if (const auto& amazon = transaction.Purchase->Amazon)
    call.With("receipt_user_id", amazon->UserId).With("sandbox", amazon->Sandbox);
  if (const auto& simulated = transaction.Purchase->Simulator)
    call.With("delayed_until", ToServiceDate(simulated->DelayedUntil));
  return call;
}

static Task<CreateTransactionResult> transactionResultIn(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  if (response.Exception) ServiceLog::Info("Create Transaction Exception Handled. Exception={0}", response.Error);
  co_return statusOf(response, CreateTransactionResult::NetworkFailure);
}

Task<CreateTransactionResult> InAppPurchaseService::CreateTransaction(const TransactionData& transaction,
                                                                      const Passthrough& request) const {
  ServiceLog::Trace("Entered InAppPurchaseService.CreateTransaction() transactionData = {0}, passthroughData = {1}",
                    transaction, request);
  if (!hasPlayer()) return base::finished(CreateTransactionResult::NoUserAuth);
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no receipt to judge."))
    return base::finished(CreateTransactionResult::InvalidTransaction);
  const Call call = this->transaction("transactions", transaction, request);
  ServiceLog::Debug("Calling Create Transaction {0}", call.Path());
  return transactionResultIn(RequestText(call));
}

Task<PaymentsResponse> InAppPurchaseService::FailedTransaction(const TransactionData& transaction,
                                                               const Passthrough& request) const {
  ServiceLog::Trace("Entered InAppPurchaseService.Failed() transactionData = {0}, passthroughData = {1}", transaction,
                    request);
  constexpr const char* reason = "The transaction has not failed.";
  if (!Preconditions::True(transaction.State == TransactionState::Failed, reason))
    return ResponseWithoutRequest(reason);
  if (!hasPlayer()) return ResponseWithoutRequest("No session is available to fail the transaction.");
  return LogProblems("Failed", RequestJson(this->transaction("failed_transactions", transaction, request)));
}

Task<PaymentsResponse> InAppPurchaseService::FetchTransactionHistory(TransactionHistoryRequest page) const {
  ServiceLog::Trace("Entered InAppPurchaseService.FetchTransactionHistory() page = {0}, perPage = {1}", page.Page,
                    page.PerPage);
  if (!hasPlayer())
    return ResponseWithoutRequest("No session is available with a user to get transaction history for.");
  const auto session = client_->Session();
  if (!session || !session->HasPlayerId())
    return ResponseWithoutRequest("User does not have a player ID to get transaction history for.");
  if (page.Page < 1) {
    ServiceLog::Warn("Page cannot be less than 1 - changed value to 1.");
    page.Page = 1;
  }
  if (page.PerPage < 0 || page.PerPage > 100) {
    ServiceLog::Warn("PerPage cannot be less than 0 or greater than 100 - changed value to 100");
    page.PerPage = 100;
  }
  Call call = this->call(WebMethod::Get, "transactions");
  call.Query("page", page.Page).Query("per_page", page.PerPage);
  return LogProblems("FetchTransactionHistory", RequestJson(call));
}

namespace {

using Unconsumed = Result<std::vector<UnconsumedTransaction>, FetchUnconsumedError>;

Task<Unconsumed> unconsumedIn(Task<PaymentsResponse> requestTask, std::string store) {
  using enum FetchUnconsumedError;
  const PaymentsResponse response = co_await requestTask;
  if (response.Status == 403)
    co_return Unconsumed::Error(UnsupportedStore, "FetchUnconsumed Unsupported Store - " + store);
  if (!response.IsSuccessful) {
    co_return Unconsumed::Error(RequestFailed, "FetchUnconsumed Task Unsuccessful",
                                std::make_shared<ErrorInfo<>>(base::Any(response.Status), response.Error));
  }
  if (response.Body.isNull()) co_return Unconsumed::Error(EmptyResponse, "FetchUnconsumed Empty Response");
  if (!response.Body["transactions"].isList())
    co_return Unconsumed::Error(EmptyResponse, "FetchUnconsumed Response missing transactions");
  std::vector<UnconsumedTransaction> list;
  for (const Value& transaction : response.Body["transactions"].asList()) {
    UnconsumedTransaction read{.TransactionId = Util::GetString(transaction, "transaction_id"),
                               .TransactionDate = Util::GetString(transaction, "transaction_date"),
                               .RequestId = Util::GetString(transaction, "purchase_request_id"),
                               .RequestDate = DateIn(transaction, "purchase_request_date").value_or(base::Date()),
                               .ProductId = Util::GetString(transaction, "product_id"),
                               .Metadata = Util::GetDictionaryOrDefault(transaction, "custom_attributes")};
    const bool isComplete = !read.TransactionId.empty() && !read.TransactionDate.empty() && !read.RequestId.empty() &&
                            !Util::GetString(transaction, "purchase_request_date").empty() && !read.ProductId.empty();
    if (isComplete)
      list.push_back(std::move(read));
    else if (transaction.isMap())
      ServiceLog::Warn(
          "FetchUnconsumed - a transaction is missing keys or values in list of unconsumed transactions. "
          "unconsumed_transaction={0}",
          LogText(transaction));
  }
  co_return Unconsumed::Success(std::move(list));
}

}  // namespace

Task<Unconsumed> InAppPurchaseService::FetchUnconsumed() const {
  ServiceLog::Trace("Entered InAppPurchaseService.FetchUnconsumed()");
  if (!hasPlayer()) return base::finished(Unconsumed::Error(FetchUnconsumedError::NoUserAuth));
  Call call = this->call(WebMethod::Get, "transactions/unconsumed");
  call.Query("store", settings_->ActiveStoreName());
  ServiceLog::Debug("Calling Fetch Unconsumed {0}", call.Path());
  return unconsumedIn(RequestJson(call), settings_->ActiveStoreName());
}

static Task<ConsumeResult> consumeResultOf(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  co_return statusOf(response, ConsumeResult::Failed);
}

Task<ConsumeResult> InAppPurchaseService::Consume(const std::string& transactionId) const {
  Call call = this->call(WebMethod::Post, "transactions/unconsumed/{}/consume", transactionId);
  if (!hasPlayer()) return base::finished(ConsumeResult::Failed);
  ServiceLog::Debug("Calling Consume {0}", call.Path());
  call.Body(Value::map());
  return consumeResultOf(RequestText(call));
}

}  // namespace sdk::payments
