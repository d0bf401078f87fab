/*
 * Turns calls to the payments service into PaymentsResponse values. RequestJson and RequestText
 * pass through toResponse, which catches base::Error, so LogProblems and WithErrorText can wrap
 * the resulting task and inspect the response instead of handling exceptions. An Outcome other
 * than Done means that the call threw; an error reported by the service leaves it at Done with
 * IsSuccessful false.
 */
#include "sdk/services/payments/responses.h"

#include "sdk/core/collections_util.h"
#include "sdk/services/payments/payments_client.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using ServiceLog = Log<InAppPurchaseService>;

namespace {

template <class T>
Task<PaymentsResponse> toResponse(Task<ServiceClientResult<T>> requestTask) {
  PaymentsResponse response;
  try {
    const ServiceClientResult<T> result = co_await requestTask;
    response.IsSuccessful = result.IsSuccessful();
    if (result.Response) response.Status = result.Response->Status;
    // Only JSON requests fill the body; for text requests it stays null.
    if constexpr (std::is_same_v<T, base::Value>) response.Body = result.ResponseValue;
    if (!response.IsSuccessful) response.Error = result.ErrorInfo()->Message;
  } catch (const base::Error& error) {
    response.Error = error.message();
    // Cancellation arrives as a kind of base::Error, so the cast is needed to tell it from a
    // fault.
    response.Outcome = dynamic_cast<const base::Cancelled*>(&error) ? base::Outcome::Cancelled : base::Outcome::Faulted;
    response.Exception = std::current_exception();
  }
  co_return response;
}

}  // namespace

Task<PaymentsResponse> RequestJson(ServiceRequest request) { return toResponse(request.SendJson()); }
Task<PaymentsResponse> RequestText(ServiceRequest request) { return toResponse(request.SendText()); }
Task<PaymentsResponse> ResponseWithoutRequest(const char* reason) {
  return base::finished(PaymentsResponse{.Error = reason});
}

Task<PaymentsResponse> LogProblems(const char* operation, Task<PaymentsResponse> requestTask) {
  const PaymentsResponse response = co_await requestTask;
  if (response.Outcome == base::Outcome::Faulted)
    LogFailure(ServiceLog::Instance(), operation, {&response.Exception, 1});
  else if (response.Outcome == base::Outcome::Cancelled)
    LogFailure(ServiceLog::Instance(), operation, {});
  else if (!response.IsSuccessful)
    ServiceLog::Warn("Encountered a ServiceClient error: {0}", response.Error);
  co_return response;
}

Task<PaymentsResponse> WithErrorText(Task<PaymentsResponse> requestTask, const char* missingText) {
  PaymentsResponse response = co_await requestTask;
  // An error reported by the service keeps its own text.
  if (response.Outcome != base::Outcome::Done) response.Error = missingText;
  co_return response;
}

// The result is normalised to UTC, so 09:00 at -03:00 gives 12:00.
std::optional<base::Date> DateIn(const base::Value& json, std::string_view key) {
  base::OffsetDate date;
  if (base::parse(CollectionsUtil::GetString(json, key), date) != base::Parse::Ok) return std::nullopt;
  return base::Date{date.utcTicks(), base::DateKind::Utc};
}

}  // namespace sdk::payments
