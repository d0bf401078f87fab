#include "sdk/services/payments/answers.h"

#include "sdk/core/collections_util.h"
#include "sdk/services/payments/payments_client.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using ServiceLog = Log<InAppPurchaseService>;

namespace {

template <class T>
Task<PaymentsAnswer> toAnswer(Task<ServiceClientResult<T>> sending) {
  PaymentsAnswer answer;
  try {
    const ServiceClientResult<T> sent = co_await sending;
    answer.Good = sent.IsSuccessful();
    if (sent.Response) answer.Status = sent.Response->Status;
    if constexpr (std::is_same_v<T, base::Value>) answer.Body = sent.ResponseValue;
    if (!answer.Good) answer.Error = sent.ErrorInfo()->Message;
  } catch (const base::Error& error) {
    answer.Error = error.message();
    answer.End = dynamic_cast<const base::Cancelled*>(&error) ? base::Outcome::Cancelled : base::Outcome::Faulted;
    answer.Fault = std::current_exception();
  }
  co_return answer;
}

}  // namespace

Task<PaymentsAnswer> askJson(ServiceRequest request) { return toAnswer(request.sendJson()); }
Task<PaymentsAnswer> askText(ServiceRequest request) { return toAnswer(request.sendText()); }
Task<PaymentsAnswer> unsentRequest(const char* why) { return base::finished(PaymentsAnswer{.Error = why}); }

Task<PaymentsAnswer> logProblems(const char* operation, Task<PaymentsAnswer> asking) {
  const PaymentsAnswer answer = co_await asking;
  if (answer.End == base::Outcome::Faulted)
    logFailure(ServiceLog::Instance(), operation, {&answer.Fault, 1});
  else if (answer.End == base::Outcome::Cancelled)
    logFailure(ServiceLog::Instance(), operation, {});
  else if (!answer.Good)
    ServiceLog::Warn("Encountered a ServiceClient error: {0}", answer.Error);
  co_return answer;
}

Task<PaymentsAnswer> withErrorText(Task<PaymentsAnswer> asking, const char* neverCame) {
  PaymentsAnswer answer = co_await asking;
  if (answer.End != base::Outcome::Done) answer.Error = neverCame;
  co_return answer;
}

std::optional<base::Date> dateIn(const base::Value& json, std::string_view key) {
  base::OffsetDate date;
  if (base::parse(CollectionsUtil::GetString(json, key), date) != base::Parse::Ok) return std::nullopt;
  return base::Date{date.utcTicks(), base::DateKind::Utc};
}

}  // namespace sdk::payments
