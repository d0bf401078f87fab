// Reads responses in the envelope {"http_code":200,"data":…} or {"http_code":404,"error_data":…}, where errors are
// records:
//
//   return ReadEnvelope<ProfileErrorData>(operation, [](const base::Value& data) { return *FromJson<Profile>(data); },
//                                         [](CallFailure failure, std::string text) { return ProfileErrorData{…}; });
#pragma once

#include "sdk/services/call.h"

namespace sdk {

// Failures without an error from the service. Each has its own text.
enum class CallFailure { Refused, Cancelled, Faulted, NoResponse, Unreadable };

enum class MissingData : uint8_t { IsNull, IsError };

// `read` gets the data, or null; if it throws, the response counts as unreadable. `makeError(failure, text)` creates an
// error for failures without one from the service. With `MissingData::IsError`, a response without "data" is
// unreadable, too, but not one with null.
template <class TError, class F, class G>
auto ReadEnvelope(const ServiceRequest& request, F read, G makeError, MissingData missing = MissingData::IsNull)
    -> Task<Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>> {
  using R = Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>;
  if (!request.IsAllowed()) co_return R::Error(makeError(CallFailure::Refused, request.Checks.ErrorMessage()));
  const auto sendTask = request.SendText();
  co_await WaitForEnd(sendTask);
  if (sendTask.outcome() == base::Outcome::Cancelled)
    co_return R::Error(makeError(CallFailure::Cancelled, "Task was canceled."));
  if (sendTask.outcome() == base::Outcome::Faulted)
    co_return R::Error(makeError(CallFailure::Faulted, "Task was faulted."), {}, nullptr, sendTask.errors().front());
  const WebResponsePtr& response = sendTask.value().Response;
  const auto cause = sendTask.value().ErrorInfo();
  if (!response || response->Text.value_or("").empty())
    co_return R::Error(makeError(CallFailure::NoResponse, "No Internet connection."), {}, cause);
  try {
    JsonReader reader(*response->Text);
    auto envelope = ServiceEnvelope::Read(reader);
    if (!envelope) throw base::BadFormat("The response is empty.");
    const auto part = [missing](std::optional<JsonReader>& object) {
      if (!object && missing == MissingData::IsError) throw base::BadFormat("The response lacks its main object.");
      return object ? object->ReadObject(true) : base::Value();
    };
    if (envelope->IsSuccess()) co_return R::Success(read(part(envelope->Data)));
    auto error = FromJson<TError>(part(envelope->ErrorData));
    co_return R::Error(error ? std::move(*error) : makeError(CallFailure::Unreadable, "The service gave no reason."));
  } catch (const std::exception&) {
    co_return R::Error(makeError(CallFailure::Unreadable, "Failed to parse result."), {}, nullptr,
                       std::current_exception());
  }
}

}  // namespace sdk
