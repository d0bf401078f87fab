#include "sdk/services/payments/purchaser/purchaser.h"

#include "base/data/hash.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using PurchaserLog = Log<InAppPurchaser>;

base::OptText UserHashOf(const ServiceClientPtr& client) {
  if (!Preconditions::NotNull(client, "Invalid service client input - service client cannot be null"))
    return std::nullopt;
  const auto session = client->Session();
  if (!Preconditions::NotNull(session, "Invalid service client input - session cannot be null")) return std::nullopt;
  return "u-" + base::hex(base::sha1(session->Qid().ToString()));
}

// ---- buying ----

Task<Result<>> InAppPurchaser::Purchase(PurchaseRequest request) {
  MultiPreconditions checks;
  checks.NotNullOrEmpty(request.ProductId, "productId");
  checks.NotNullOrEmpty(request.RequestId, "requestId");
  checks.False(IsDisposed(), "isDisposed");
  if (!checks.IsSuccessful()) return base::finished(FailedResult(checks.ErrorMessage()));
  if (!request.PurchasableItem) request.PurchasableItem = ItemByProductId(request.ProductId);
  return screenAndPurchase(std::move(request));
}

Task<Result<>> InAppPurchaser::screenAndPurchase(PurchaseRequest request) {
  const std::string product = sanitizedProductId(request.ProductId);
  count("purchase", {"initiated", product, settings_->GameVersion}, request.RequestId);
  count("purchase", {"initiated_detail", product, request.RequestId});
  PurchaserLog::Info("purchasing productId={0} requestId={1} sessionId={2}", product, request.RequestId, sessionId_);
  const bool isMobile = settings_->IsActiveStoreMobile();
  const auto screening =
      service_->InitializePurchase(request, isMobile ? "" : webLocale_, isMobile ? "" : webCurrency_);
  const PaymentsResponse screeningResponse = co_await base::within(life_, screening);
  if (failIfRefused(screeningResponse, request)) co_return Result<>::Success();
  if (std::string url = Util::GetString(screeningResponse.Body, "product_url"); !url.empty())
    request.ProductUrl = std::move(url);

  if (starting_) starting_->ForceRetryNow();
  const Task<StoreState> waiting = waitForStore();
  const StoreState state = co_await base::within(life_, waiting);
  if (state == StoreState::TimedOut) {
    PurchaserLog::Warn("Timed out after {0}s waiting for store to initialize during purchase.",
                       settings_->StoreInitTimeout.totalSeconds());
    fail(request, PurchaseError::NotInitialized, "Store init timed out.");
    co_return Result<>::Success();
  }
  if (state == StoreState::Failed) {
    PurchaserLog::Warn("Store failed to initialize. Could not screen purchase. request_id={0}", request.RequestId);
    fail(request, PurchaseError::NotInitialized, "Store failed to initialize.");
    co_return Result<>::Success();
  }
  if (store().CanAccessInflightPurchases()) {
    if (failIfInflight(request)) co_return Result<>::Success();
    store().PruneNonInflightPassthroughData();
  }
  // Saved before the store is asked, as it may answer only in a later run of the game.
  requests_->Add(PassthroughData(request));
  const base::OptText user = settings_->DetectIrregularActivity ? UserHashOf(needs_.Client) : std::nullopt;
  count("purchase", {"store_purchase_started", product, "", user.value_or("UserHashingDisabled")}, request.RequestId);
  const Value body = screeningResponse.Body.isMap() ? screeningResponse.Body : Value::map();
  const Task<Result<>> buying = store().Purchase(request, {user, ReadDisplayParameters(body)});
  co_return co_await base::within(life_, buying);
}

bool InAppPurchaser::failIfInflight(const PurchaseRequest& request) {
  if (!store().IsPurchaseInflight(request.ProductId)) return false;
  PurchaserLog::Trace("Purchase already inflight. Failing purchase attempt.");
  const Passthrough earlier = requests_->FindAssociated(request.ProductId);
  if (earlier) {
    PurchaserLog::Info("Found an existing purchase request in progress for product id {0}. requestId={1}",
                       request.ProductId, earlier->PurchaseRequestId);
  }
  count("purchase",
        {"synchronized", sanitizedProductId(request.ProductId),
         earlier ? earlier->PurchaseRequestId : "unknown_purchase_request"},
        request.RequestId);
  fail(request, PurchaseError::PurchaseAlreadyInProgress, "Found an existing purchase request in progress.");
  return true;
}

static void logUnscreened(const PaymentsResponse& screeningResponse) {
  if (screeningResponse.Outcome == base::Outcome::Faulted) {
    PurchaserLog::Warn(screeningResponse.Exception,
                       "InitializePurchase task encountered an exception. initialize_purchase_task=exception");
  } else if (screeningResponse.Outcome == base::Outcome::Cancelled) {
    PurchaserLog::Info(
        "InitializePurchase task was cancelled. Moving forward with purchase. initialize_purchase_task=cancelled");
  } else {
    for (const char* check : {"Risk Check", "PrePurhcase Check"}) {
      PurchaserLog::Info(
          "{0} - Initialize purchase task was unsuccessful. Moving forward with purchase. "
          "initialize_purchase_task=unsuccessful",
          check);
    }
  }
}

// Whether the service refuses the purchase. If it cannot be reached the purchase continues, as the receipt is checked
// anyway.
bool InAppPurchaser::failIfRefused(const PaymentsResponse& screeningResponse, const PurchaseRequest& request) {
  if (!screeningResponse.IsSuccessful) {
    logUnscreened(screeningResponse);
    return false;
  }
  struct Check {
    const char *part, *logged, *unexplained;
    PurchaseError error{};  // unset: a failure does not refuse the purchase
    const char *family = nullptr, *why = nullptr;
  };
  static constexpr Check checks[] = {
      {"location_result", "Initialize Purchase Location - Failed msg={0}",
       "location result not present in initialize purchase result"},
      {"custom_attributes_result", "Initialize Purchase Metadata - Failed msg={0}",
       "metadata result not present in initialize purchase result"},
      {"screen_result", "Risk rejected transactions. code=risk_rejected_transaction method=purchase message={0}",
       "screen error message not present in initialize purchase result", PurchaseError::RiskScreenFailed,
       "risk_rejected", "Risk rejected transactions"},
      {"auth_result", "Unauthorized transaction. code=unauthorized_transaction method=purchase message={0}",
       "auth error message not present in initialize purchase result", PurchaseError::PrePurchaseAuthFailed,
       "pre_purchase_unauthorized", "Pre-Purchase Unauthorized"}};
  if (!screeningResponse.Body["screen_result"].isMap()) {
    PurchaserLog::Warn(
        "Initialize Purchase Screen - Warning msg=screen result not present in initialize purchase result");
  }
  for (const Check& check : checks) {
    const Value& part = screeningResponse.Body[check.part];
    if (!part.isMap() || Util::GetBool(part, "success")) continue;
    PurchaserLog::LogLevel(check.family ? LogLevel::Error : LogLevel::Warn, check.logged,
                           Util::GetString(part, "error", check.unexplained));
    if (!check.family) continue;
    count("purchase", {"risk_rejected", sanitizedProductId(request.ProductId), check.family}, request.RequestId);
    fail(request, check.error, check.why);
    return true;
  }
  return false;
}

void InAppPurchaser::fail(const PurchaseRequest& request, PurchaseError error, const char* reason) {
  OnPurchaseFailed({request.ProductId, TransactionState::Failed, TransactionData::Failure{error, reason}},
                   PassthroughData(request));
}

// ---- questions to the payments service ----

Task<Result<std::vector<TransactionHistory>, std::string>> InAppPurchaser::FetchTransactionHistory(
    TransactionHistoryRequest page) {
  using R = Result<std::vector<TransactionHistory>, std::string>;
  const Task<PaymentsResponse> historyTask = service_->FetchTransactionHistory(page);
  const PaymentsResponse response = co_await base::within(life_, historyTask);
  const bool hasList = response.Body["transaction_history"].isList();
  if (!response.IsSuccessful || !hasList) {
    PurchaserLog::Warn("Failed to retrieve transaction history");
    co_return R::Error(response.IsSuccessful ? "History list could not be found in response" : response.Error);
  }
  std::vector<TransactionHistory> history;
  for (const Value& object : response.Body["transaction_history"].asList()) {
    if (!object.isMap()) continue;
    TransactionHistory entry{Util::GetString(object, "transaction_identifier"), Util::GetString(object, "product_id"),
                             Util::GetString(object, "os")};
    const std::string date = Util::GetString(object, "occurred_at");
    if (base::parse(date, entry.Date) != base::Parse::Ok) {
      PurchaserLog::Warn("Transaction date {0} is not in an acceptable format", date);
      entry.Date = base::OffsetDate::utc(TimeUtil::CurrentDateTime());
    }
    history.push_back(std::move(entry));
  }
  std::stable_sort(history.begin(), history.end(), [](const auto& a, const auto& b) { return a.Date > b.Date; });
  co_return R::Success(std::move(history));
}

void InAppPurchaser::GetSubscriptionIntroductoryPricingEligibility() { LogExceptions(askIntroPricing()); }

Task<> InAppPurchaser::askIntroPricing() {
  using Known = Result<Value, std::string>;
  const char* const step = "GetSubscriptionIntroductoryPricingStatus";
  const Retry<Known> retry(
      {PurchaserLog::Instance(), step},
      [this, life = life_.ref()]() -> Task<Known> {
        if (!life) throw base::Cancelled("The purchaser has ended.");
        const auto statusTask = service_->GetSubscriptionIntroductoryPricingStatus();
        const PaymentsResponse response = co_await statusTask.inlined();
        co_return response.IsSuccessful ? Known::Success(response.Body) : Known::Error(response.Error);
      },
      settings_->IntroPricing, settings_->ThreadDispatcher);
  try {
    const Task<Known> running = retry.Run();
    const Known result = co_await base::within(life_, running);
    if (!result.IsSuccessful()) {
      co_return PurchaserLog::Info("{0}:: Result is not successful. Message = {1}.", step, result.ErrorInfo()->Message);
    }
    introPricing_ = result.SuccessValue();
    PurchaserLog::Info("{0}:: Result is successful. Response dictionary = {1}, count = {2}", step, introPricing_,
                       introPricing_.size());
  } catch (const base::Error&) {
    PurchaserLog::Info("{0}:: Either Faulted or cancelled", step);
  }
}

}  // namespace sdk::payments
