/*
 * Builds error details and reports failures to a process-wide event. `ErrorInfo` settles its
 * message once, at construction, while a failed `Result` announces itself from its constructor,
 * before the caller has it.
 */
#include "sdk/core/result.h"

#include "base/error/error.h"

namespace sdk {

ErrorInfo<>::ErrorInfo(base::Any error, base::OptText message, Inner innerError, std::exception_ptr exception)
    : Error(std::move(error)), Exception(std::move(exception)), InnerError(std::move(innerError)) {
  // The first source present wins: the given message, the error, the inner error, then the
  // exception.
  if (message) {
    Message = std::move(*message);
  } else if (Error) {
    Message = Error.text();
  } else if (InnerError) {
    Message = InnerError->Message;
  } else if (Exception) {
    Message = base::messageOf(Exception);
  }
}

std::string ErrorInfo<>::ToString() const {
  std::string text = "Error=" + (Error ? Error.text() : std::string()) + ", Message=" + Message;
  if (Exception) {
    return text + ", Exception Type=" + base::nameOf(Exception) + ", Exception Message=" + base::messageOf(Exception) +
           ", Stack Trace: " + StackOf(Exception);
  }
  text += '.';
  return InnerError ? text + "  Inner Error: \n" + InnerError->ToString() : text;
}

base::Any Result<>::ErrorValue() const {
  // A success returns here without being marked as checked; `ErrorInfo` below marks a failure.
  if (!Preconditions::False(PeekSuccessful())) return {};
  const sdk::ErrorInfo<>::Inner& info = ErrorInfo();
  return info ? info->Error : base::Any();
}

base::Event<const Result<>&>& Result<>::AnyError() {
  // Never deleted, so it can still be used while other statics are destroyed.
  static auto* event = new base::Event<const Result<>&>;
  return *event;
}

// The copy shares its state, so a handler that checks it also marks the original as checked.
// Copying does not announce again.
void Result<>::announce() const {
  // Handlers get a copy, which they may keep.
  if (!AnyError().empty()) AnyError().raise(Result<>(*this));
}

}  // namespace sdk
