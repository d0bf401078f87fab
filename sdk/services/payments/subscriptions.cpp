// Requests about subscriptions.
#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/services/payments/payments_client.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using ServiceLog = Log<InAppPurchaseService>;

// ---- subscriptions found on this device ----

static Task<Result<>> reclaimResultIn(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  const std::string step = "InAppPurchaseService.HandleSubscriptionReclaimTask:: ";
  // Logs step and reason in every case; the caller gets the same text unless a separate message is
  // given. Status 404 returns the logged text, while 418 logs "Not handled case for code = 418"
  // but returns "Unhandled Status code."
  const auto failed = [&](const std::string& reason, base::OptText message = {}) {
    ServiceLog::Error(response.Exception, "{0}", step + reason);
    return Result<>::Error(base::Any(response.Status), message.value_or(step + reason), nullptr, response.Exception);
  };
  // Outcome is checked before Status, so that a faulted or cancelled request is not reported as an
  // empty response.
  if (response.Outcome == base::Outcome::Faulted) co_return failed("Task is faulted.");
  if (response.Outcome == base::Outcome::Cancelled) co_return failed("Task is cancelled.");
  if (response.Status == 0) co_return failed("Task Result Response is null.", "Task result response is null");
  ServiceLog::Debug("{0}Task Result Response = {1}", step, response.Status);
  switch (response.Status) {
    case 200:
      ServiceLog::Info("{0}Succeeded.", step);
      co_return Result<>::Success();
    case 403:
    case 404:
    case 422:
    case 500:
      co_return failed(base::format("Something went wrong with code = {0} ", response.Status));
    default:
      co_return failed(base::format("Not handled case for code = {0}", response.Status), "Unhandled Status code.");
  }
}

// Shared by both SubscriptionReclaim overloads, which differ in the store's name in the path and
// in the key that carries the receipts. Refusals are finished results, so no request is sent for
// them.
Task<Result<>> InAppPurchaseService::reclaim(const char* store, const char* key, const Value& receipts) const {
  const auto refuse = [](const char* error, const char* message) {
    return base::finished(Result<>::Error(base::Any(error), message));
  };
  if (!hasPlayer()) return refuse("Not Authorized", "Client does not have user authentication.");
  // Only a receipt given as text is checked for being empty; a list or map goes to the service as
  // it is.
  if (receipts.isText() && !Preconditions::NotNullOrEmpty(receipts.asText(), "Receipt cannot be Null or Empty"))
    return refuse("Invalid Receipt", "Receipt is invalid. Receipt = ");
  // The store fills the placeholder: "ios" gives subscriptions/ios/reclaim.
  Call call = this->call(WebMethod::Post, "subscriptions/{}/reclaim", store);
  ServiceLog::Debug("SubscriptionReclaim:: Calling Reclaim endpoint = {0}", call.Path());
  call.With("gameSku", settings_->GameSku())
      .With(key, receipts)
      .With("device", device())
      .With("clientId", static_cast<int32_t>(DeviceInfo::ClientId()));
  return reclaimResultIn(RequestText(call));
}
Task<Result<>> InAppPurchaseService::SubscriptionReclaim(const std::string& appReceipt) const {
  // Logs the word "hidden" in place of the receipt, to keep its contents out of the log. The other
  // overload does the same.
  ServiceLog::Trace("SubscriptionReclaim:: Entered InAppPurchaseService.SubscriptionReclaim() receipt = {0}", "hidden");
  return reclaim("ios", "receipt", appReceipt);
}
Task<Result<>> InAppPurchaseService::SubscriptionReclaim(const Value& receipts) const {
  ServiceLog::Trace("SubscriptionReclaim:: Entered InAppPurchaseService.SubscriptionReclaim() receiptsData = {0}",
                    "hidden");
  return reclaim("google_play", "receipts", receipts);
}

// ---- introductory prices ----

static Task<PaymentsResponse> introPricesIn(Task<PaymentsResponse> requestTask) {
  PaymentsResponse response = co_await requestTask;
  const std::string step = "GetSubscriptionIntroductoryPricingStatus:: ";
  // Replaces the flag set by the request: only 200 counts as success here, so a 204 becomes a
  // failure with an Error text. Status and Body stay as they came.
  response.IsSuccessful = response.Status == 200;
  if (response.IsSuccessful) {
    ServiceLog::Trace("{0}Intro price dictionary = {1}", step, response.Body);
    co_return response;
  }
  // The outcome is tested first, then a missing status, then the number. A finished request with
  // status 503 gives "GetSubscriptionIntroductoryPricingStatus:: Default case with response status
  // = 503".
  response.Error =
      step + (response.Outcome != base::Outcome::Done ? "Task is either cancelled or faulted."
              : response.Status == 0                  ? "Task response was null."
                                     : base::format("Default case with response status = {0}", response.Status));
  ServiceLog::Error("{0}", response.Error);
  co_return response;
}

Task<PaymentsResponse> InAppPurchaseService::GetSubscriptionIntroductoryPricingStatus() const {
  ServiceLog::Trace(
      "GetSubscriptionIntroductoryPricingStatus:: Entered "
      "InAppPurchaseService.GetSubscriptionIntroductoryPricingStatus()");
  return introPricesIn(
      RequestJson(call(WebMethod::Get, "subscriptions/{}/getSubscriptionIntroPriceEligible", settings_->GameSku())));
}

// ---- the player's subscriptions ----

SubscriptionInfo SubscriptionInfo::FromDictionary(const Value& json) {
  // A missing cancellation becomes the default date below. An unreadable one would become the same
  // value and make a cancelled subscription look active, so it throws instead.
  if (!json["cancelled_at"].isNull() && !DateIn(json, "cancelled_at"))
    throw base::BadFormat("\"cancelled_at\" is not a date.");
  // For the other dates, missing and unreadable are not told apart: both give the default date.
  const auto date = [&](std::string_view key) { return DateIn(json, key).value_or(base::Date()); };
  // The keys mix two spellings, such as created_at and updatedAt, and are looked up literally;
  // making them uniform here would lose values. A missing appId gives -1.
  return {.GameSkuId = Util::GetLong(json, "appId", -1),
          .CancelledAt = date("cancelled_at"),
          .CreatedAt = date("created_at"),
          .ExpiresAt = date("expires_at"),
          .RenewedAt = date("renewed_at"),
          .StartedAt = date("started_at"),
          .UpdatedAt = date("updatedAt"),
          .OriginalTransactionIdentifier = Util::GetString(json, "original_transaction_id"),
          .PlayerId = Util::GetString(json, "playerId"),
          .Qid = Util::GetString(json, "qid"),
          .ProductId = Util::GetString(json, "product_id"),
          .VendorId = Util::GetString(json, "vendor_id")};
}

namespace {

using Subscribed = Result<InAppPurchaseService::Subscriptions, std::string>;

// Turns the answer into subscriptions keyed by product id. The checks run from the outside in: the
// outcome of the task, the success flag, the status, the type of the list, then each entry.
Task<Subscribed> subscriptionsIn(Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  if (response.Outcome != base::Outcome::Done) {
    ServiceLog::Info("GetUserSubscriptionsInformation:: Either Faulted or cancelled");
    co_return Subscribed::Error("Task faulted or cancelled.");
  }
  ServiceLog::Trace("GetUserSubscriptionsInformation:: Result ResponseValue is {0}", response.Body);
  if (!response.IsSuccessful) {
    ServiceLog::Info("GetUserSubscriptionsInformation:: Result is not successful. Message = {0}.", response.Error);
    co_return Subscribed::Error("status " + std::to_string(response.Status), response.Error);
  }
  // Reached only when the request itself counts as successful, so this catches codes such as 204.
  if (response.Status != 200) {
    const std::string reason =
        base::format("GetUserSubscriptionsInformation:: Default case with response status = {0}", response.Status);
    ServiceLog::Error("{0}", reason);
    co_return Subscribed::Error(reason);
  }
  ServiceLog::Info("GetUserSubscriptionsInformation:: Result is successful. Response dictionary = {0}, count = {1}",
                   response.Body, response.Body.size());
  InAppPurchaseService::Subscriptions subscriptions;
  const Value& list = response.Body["subscriptions"];
  // A missing or null list passes and gives an empty result, as for a player without
  // subscriptions. Any other type, such as a map, is an error.
  if (!list.isNull() && !list.isList()) {
    constexpr const char* reason = "Could not parse subscription array. Array is null.";
    ServiceLog::Error(reason);
    co_return Subscribed::Error(reason);
  }
  for (const Value& object : Util::GetListOrDefault<Value>(response.Body, "subscriptions")) {
    ServiceLog::Trace("GetUserSubscriptionsInformation:: Item = {0}", object);
    // Stricter than the handling of unreadable maps below: an entry of another type ends the whole
    // call with an error, and the subscriptions read so far are dropped.
    if (!object.isMap()) co_return Subscribed::Error("A subscription is not an object.");
    SubscriptionInfo subscription;
    // A record that FromDictionary rejects, for example for its cancelled_at, costs only itself;
    // the loop goes on with the next one.
    try {
      subscription = SubscriptionInfo::FromDictionary(object);
    } catch (const base::Error& error) {
      ServiceLog::Warn(error, "A subscription cannot be read and is skipped.");
      continue;
    }
    // A renewed subscription leaves a second record.
    if (!subscriptions.add(std::string(subscription.ProductId), subscription))
      ServiceLog::Warn("There are several subscriptions to {0}; only the first is used.", subscription.ProductId);
  }
  co_return Subscribed::Success(std::move(subscriptions));
}

}  // namespace

Task<Subscribed> InAppPurchaseService::GetUserSubscriptionsInformation(bool active) const {
  ServiceLog::Trace(
      "GetUserSubscriptionsInformation:: Entered InAppPurchaseService.GetUserSubscriptionsInformation(active = {0})",
      active);
  Call call = this->call(WebMethod::Get, "subscriptions/getUserSubscriptions");
  // The flag travels as the capitalized text "True" or "False", not as a JSON boolean.
  call.Query("active", std::string(active ? "True" : "False"));
  return subscriptionsIn(RequestJson(call));
}

}  // namespace sdk::payments
