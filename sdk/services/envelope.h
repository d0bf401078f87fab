// Reads answers in the envelope {"http_code":200,"data":…} or {"http_code":404,"error_data":…}, where errors are
// records:
//
//   return readEnvelope<ProfileErrorData>(operation, [](const base::Value& data) { return *FromJson<Profile>(data); },
//                                         [](Trouble trouble, std::string text) { return ProfileErrorData{…}; });
#pragma once

#include "sdk/services/call.h"

namespace sdk {

// Failures without an error from the service. Each has its own text.
enum class Trouble { Refused, Cancelled, Faulted, NoAnswer, Unreadable };

// `read` gets the data, or null; if it throws, the answer counts as unreadable. `own(trouble, text)` creates an error
// for failures without one from the service. With `complete`, an answer without "data" is unreadable, too, but not one
// with null.
template <class TError, class F, class G>
auto readEnvelope(const ServiceRequest& request, F read, G own, bool complete = false)
    -> Task<Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>> {
  using R = Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>;
  if (!request.allowed()) co_return R::Error(own(Trouble::Refused, request.Checks.ErrorMessage()));
  const auto sent = request.sendText();
  co_await AtEnd(sent);
  if (sent.outcome() == base::Outcome::Cancelled) co_return R::Error(own(Trouble::Cancelled, "Task was canceled."));
  if (sent.outcome() == base::Outcome::Faulted)
    co_return R::Error(own(Trouble::Faulted, "Task was faulted."), {}, nullptr, sent.errors().front());
  const WebResponsePtr& response = sent.value().Response;
  sent.value().DiscardErrors();
  if (!response || response->Text.value_or("").empty())
    co_return R::Error(own(Trouble::NoAnswer, "No Internet connection."));
  try {
    JsonReader reader(*response->Text);
    auto envelope = ServiceEnvelope::Read(reader);
    if (!envelope) throw base::BadFormat("The answer is empty.");
    const auto part = [complete](std::optional<JsonReader>& at) {
      if (!at && complete) throw base::BadFormat("The answer lacks its main object.");
      return at ? at->ReadObject(true) : base::Value();
    };
    if (envelope->IsSuccess()) co_return R::Success(read(part(envelope->Data)));
    auto error = FromJson<TError>(part(envelope->ErrorData));
    co_return R::Error(error ? std::move(*error) : own(Trouble::Unreadable, "The service gave no reason."));
  } catch (const std::exception&) {
    co_return R::Error(own(Trouble::Unreadable, "Failed to parse result."), {}, nullptr, std::current_exception());
  }
}

}  // namespace sdk
