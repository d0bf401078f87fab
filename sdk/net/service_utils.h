// Converts the outcome of a service call to the service's own typed result. Each service has its own enumeration of
// errors, with one member for unknown errors and one for failures on the way. It may also have a table of errors: an
// entry matches if its key occurs in "<ERROR-CATEGORY>|<ERROR-MESSAGE>", and the first match wins.
#pragma once

#include <vector>

#include "sdk/core/collections_util.h"
#include "sdk/net/service_response.h"
#include "sdk/net/service_result.h"

namespace sdk {

template <class TError>
using ServiceErrorTable = std::vector<std::pair<std::string, TError>>;

namespace detail {

// The error headers of a response.
struct HeaderErrors {
  explicit HeaderErrors(const BasicWebResponse& response);
  bool HasAny() const { return (category && !category->empty()) || (message && !message->empty()); }
  template <class TError>
  const TError* find(const ServiceErrorTable<TError>& table) const {
    for (const auto& [key, error] : table) {
      if (combined.find(key) != std::string::npos) return &error;
    }
    return nullptr;
  }
  base::OptText category, message;
  std::string combined;
};

struct ServiceErrorObject {
  int32_t code;  // 0 or less
  std::string message;
};
ServiceErrorObject ServiceErrorOf(const base::Value& response);  // throws if there is none
void LogUnknownCode(int32_t code);

// Logs for the mapping by headers: {0} is the result without secrets, {1} the headers.
void LogMapping(LogLevel level, std::string_view text, const std::function<std::string()>& result,
                std::exception_ptr error = nullptr, const std::string& headers = {});

}  // namespace detail

class ServiceUtils {
  template <class S, class TContent, class TError>
  using ResultOf = Result<std::decay_t<std::invoke_result_t<S&, const TContent&>>, TError>;

 public:
  // ---- callbacks for a finished result ----------------------------------------------------------------------------

  // Calls `success(value)` or `error(ErrorInfo<TError>)`, depending on headers, table and network state, and logs it.
  template <class TContent, class TError, class S, class E>
  static auto ExtractResponse(const ServiceClientResult<TContent>& result, const ServiceErrorTable<TError>& table,
                              TError unknownError, TError internalError, S&& success, E&& error);

  // Calls `success(value)` or `error(info, isRetryable)`; only looks at the transport's result.
  template <class TContent, class S, class E>
  requires(std::is_invocable_v<E&, ErrorInfo<>::Inner, bool>) static auto ExtractResponse(
      const ServiceClientResult<TContent>& result, S&& success, E&& error) {
    if (!result.IsSuccessful()) return error(result.ErrorInfo(), result.IsRetryable);
    try {
      return success(result.ResponseValue);
    } catch (...) {
      return error(
          std::make_shared<const ErrorInfo<>>(base::Any(), "Unexpected response.", nullptr, std::current_exception()),
          false);
    }
  }
  template <class TContent, class S, class E>
  requires std::is_invocable_v<E&, ErrorInfo<>::Inner>
  static auto ExtractResponse(const ServiceClientResult<TContent>& result, S&& success, E&& error) {
    return ExtractResponse(result, std::forward<S>(success),
                           [&](ErrorInfo<>::Inner info, bool) { return error(std::move(info)); });
  }

  // ---- for a running call -----------------------------------------------------------------------------------------

  // Returns a Result with the return value of `success(value)`. Without a table, the headers are not read.
  template <class TContent, class TError, class S>
  static Task<ResultOf<S, TContent, TError>> ExtractResponse(Task<ServiceClientResult<TContent>> call,
                                                             ServiceErrorTable<TError> table, TError unknownError,
                                                             TError internalError, S success) {
    return extractAtEnd(call, byHeaders<TContent>(std::move(table), unknownError, internalError), unknownError,
                        std::move(success));
  }
  template <class TContent, class TError, class S>
  static Task<ResultOf<S, TContent, TError>> ExtractResponse(Task<ServiceClientResult<TContent>> call,
                                                             TError unknownError, TError internalError, S success) {
    return extractAtEnd(call, byResult<TContent>(internalError), unknownError, std::move(success));
  }

  // For responses with {"status":0} on success, otherwise {"error":{"code":12,"message":"…"}}.
  template <class TError>
  static Task<Result<TError>> CheckIfResponseSuccessful(Task<JsonResult> call, TError unknownError,
                                                        TError internalError);
  // An error header counts as a failure, even if the response arrived.
  template <class TContent, class TError>
  static Task<Result<TError>> CheckIfResponseSuccessful(Task<ServiceClientResult<TContent>> call,
                                                        ServiceErrorTable<TError> table, TError unknownError,
                                                        TError internalError) {
    using R = Result<TError>;
    co_await WaitForEnd(call);
    if (!call.succeeded()) co_return R::Error(interruptedFault(call, internalError, "CheckIfResponseSuccessful"));
    const auto& result = call.value();
    const bool isClean = result.Response && result.IsSuccessful() && !detail::HeaderErrors(*result.Response).HasAny();
    co_return isClean ? R::Success() : R::Error(faultFromHeaders(result, table, unknownError, internalError));
  }

  // The service's own error object in a response; throws if there is none.
  template <base::Named TError>
  static typename Result<TError>::Info GetErrorInfo(const base::Value& response, TError unknownError) {
    const detail::ServiceErrorObject error = detail::ServiceErrorOf(response);
    const auto code = static_cast<TError>(error.code);
    if (base::isDeclared(code)) return std::make_shared<const ErrorInfo<TError>>(code, error.message);
    detail::LogUnknownCode(error.code);
    return std::make_shared<const ErrorInfo<TError>>(
        unknownError, "[Unknown Error Code: " + std::to_string(error.code) + "] " + error.message);
  }

  static bool IsNetworkConnectionProblemOrInternetIsUnreachable(const ErrorInfo<>::Inner& error);

  // ---- envelopes and lists ------------------------------------------------------------------------------------------

  // Also parses a failed call if its response has an envelope; throws without a response. Empty for the text null.
  template <class S, class E>
  static auto ParseQsr(const StringResult& result, S&& dataParser, E&& errorDataParser) {
    using TSuccess = std::decay_t<std::invoke_result_t<S&, JsonReader*>>;
    using TError = std::decay_t<std::invoke_result_t<E&, JsonReader*>>;
    if (!result.Response || !result.Response->Text) throw base::NoObject("The service did not answer.");
    JsonReader reader(*result.Response->Text);
    return QorvaneServiceResponse<TSuccess, TError>::Parse(reader, dataParser, errorDataParser);
  }
  template <class S, class E>
  static auto ParseQsr(Task<StringResult> call, S dataParser, E errorDataParser)
      -> Task<decltype(ParseQsr(std::declval<const StringResult&>(), dataParser, errorDataParser))> {
    const StringResult response = co_await call.inlined();
    co_return ParseQsr(response, dataParser, errorDataParser);
  }

  // Lists and objects whose values the parser reads; empty for null.
  template <class F>
  static auto ParseReadOnlyCollection(JsonReader& reader, F elementParser) {
    return JsonReaderUtils::ParseList(reader, std::move(elementParser));
  }
  template <class F>
  static auto ParseReadOnlyDictionary(JsonReader& reader, F valueParser) {
    return JsonReaderUtils::ParseDictionary(reader, std::move(valueParser));
  }

  // For calls whose result does not matter.
  template <class R>
  static void DiscardErrors(const Task<R>& call) {
    IgnoreErrors(call);
  }
  template <class R>
  static void IgnoreErrors(const Task<R>& call) {
    if (!call) return;
    call.onEnd([call] {
      (void)call.errors();
      if (call.succeeded()) call.value().PreventUncheckedError();
    });
  }

 private:
  // Returns why a finished call gave no value, or null if it did. Compiled once per error type, not once per response
  // type: a service has up to sixty of those.
  template <class TError>
  using Fault = typename Result<TError>::Info;
  template <class TContent, class TError>
  using FindFault = std::function<Fault<TError>(const Task<ServiceClientResult<TContent>>&)>;

  template <class TContent, class TError>
  static FindFault<TContent, TError> byHeaders(ServiceErrorTable<TError> table, TError unknownError,
                                               TError internalError) {
    return [table = std::move(table), unknownError, internalError](const auto& call) -> Fault<TError> {
      if (!call.succeeded()) return interruptedFault(call, internalError, "ExtractResponse");
      if (call.value().IsSuccessful()) return nullptr;
      return faultFromHeaders(call.value(), table, unknownError, internalError);
    };
  }
  template <class TContent, class TError>
  static FindFault<TContent, TError> byResult(TError internalError) {
    return [internalError](const auto& call) -> Fault<TError> {
      if (!call.succeeded()) return interruptedFault(call, internalError, "ExtractResponse");
      if (call.value().IsSuccessful()) return nullptr;
      return makeFault(internalError, "ExtractResponse antecedent was not successful.", call.value().ErrorInfo());
    };
  }

  template <class TError>
  static Fault<TError> makeFault(TError code, base::OptText message, ErrorInfo<>::Inner inner = nullptr,
                                 std::exception_ptr exception = nullptr) {
    return std::make_shared<const ErrorInfo<TError>>(code, std::move(message), std::move(inner), std::move(exception));
  }
  template <class T, class TError>
  static Fault<TError> interruptedFault(const Task<T>& call, TError internalError, const std::string& operation) {
    if (call.outcome() == base::Outcome::Cancelled)
      return makeFault(internalError, operation + " antecedent was canceled.");
    return makeFault(internalError, operation + " antecedent was faulted.", nullptr, call.errors().front());
  }
  template <class TContent, class TError>
  static Fault<TError> faultFromHeaders(const ServiceClientResult<TContent>& result,
                                        const ServiceErrorTable<TError>& table, TError unknownError,
                                        TError internalError) {
    if (!result.Response) return makeFault(internalError, "No response.", result.ErrorInfo());
    const detail::HeaderErrors headers(*result.Response);
    if (const TError* knownError = headers.find(table)) return makeFault(*knownError, headers.message);
    if (headers.HasAny()) return makeFault(unknownError, "Error unrecognized: " + headers.combined, result.ErrorInfo());
    return makeFault(internalError, "Error occured, but no error headers were provided.", result.ErrorInfo());
  }

  template <class TContent, class TError, class S>
  static auto extractAtEnd(const Task<ServiceClientResult<TContent>>& call, FindFault<TContent, TError> findFault,
                           TError unknownError, S success) {
    using R = ResultOf<S, TContent, TError>;
    TaskSource<R> source;
    const Task<R> extracted = source.task();
    call.onEnd([call, source = std::move(source), findFault = std::move(findFault), unknownError,
                success = std::move(success)]() mutable {
      Fault<TError> failed = findFault(call);
      std::optional<R> result;
      try {
        if (!failed) result = R::Success(success(call.value().ResponseValue));
      } catch (...) {
        failed = makeFault(unknownError, "An exception occured while parsing the response.", nullptr,
                           std::current_exception());
      }
      source.tryDone(failed ? R::Error(std::move(failed)) : std::move(*result));
    });
    return extracted;
  }
};

// ---- implementation -------------------------------------------------------------------------------------------------

template <class TContent, class TError, class S, class E>
auto ServiceUtils::ExtractResponse(const ServiceClientResult<TContent>& result, const ServiceErrorTable<TError>& table,
                                   TError unknownError, TError internalError, S&& success, E&& error) {
  const std::function<std::string()> resultText = [&result] { return result.ToString(); };
  const auto fail = [&](TError code, base::OptText message, ErrorInfo<>::Inner inner,
                        std::exception_ptr exception = nullptr) {
    return error(ErrorInfo<TError>(code, std::move(message), std::move(inner), std::move(exception)));
  };
  if (result.IsSuccessful()) {
    detail::LogMapping(LogLevel::Trace, "Returning successResult object", resultText);
    try {
      return success(result.ResponseValue);
    } catch (...) {
      detail::LogMapping(LogLevel::Error, "Could not create successResult object.  Result: {0}", resultText,
                         std::current_exception());
      return fail(unknownError, "Unexpected response.", nullptr, std::current_exception());
    }
  }
  detail::LogMapping(LogLevel::Trace, "content is not successful for some reason.", resultText);
  const typename ServiceClientResult<TContent>::Info transport = result.ErrorInfo();
  if (!result.Response) {
    const bool isTimeout = transport->Error.ErrorType == TransportError::Timeout;
    detail::LogMapping(isTimeout ? LogLevel::Trace : LogLevel::Error,
                       isTimeout ? "Timeout: null response. Result: {0}" : "Null response.  Result: {0}", resultText);
    return fail(internalError, "No response.", transport);
  }
  const detail::HeaderErrors headers(*result.Response);
  if (const TError* knownError = headers.find(table)) {
    detail::LogMapping(LogLevel::Error, "error {1} contains error.  Result: {0}", resultText, nullptr,
                       headers.combined);
    return fail(*knownError, headers.message, nullptr);
  }
  if (IsNetworkConnectionProblemOrInternetIsUnreachable(transport)) {
    detail::LogMapping(LogLevel::Info, "Network connection problem or Internet is unreachable.  Result: {0}",
                       resultText);
  } else if (headers.HasAny()) {
    detail::LogMapping(
        LogLevel::Error,
        "Service reported some kind of error, but we don't know what it is.  Reporting as unknown error.  "
        "Result: {0}",
        resultText);
    return fail(unknownError, headers.message, nullptr);
  } else {
    detail::LogMapping(LogLevel::Error,
                       "Some other transport error occurred.  Forwarding along original error.  Result: {0}",
                       resultText);
  }
  return fail(internalError, transport->Message, transport);
}

template <class TError>
Task<Result<TError>> ServiceUtils::CheckIfResponseSuccessful(Task<JsonResult> call, TError unknownError,
                                                             TError internalError) {
  using R = Result<TError>;
  co_await WaitForEnd(call);
  if (!call.succeeded()) co_return R::Error(interruptedFault(call, internalError, "CheckIfResponseSuccessful"));
  const JsonResult& result = call.value();
  if (!result.IsSuccessful())
    co_return R::Error(makeFault(internalError, result.ErrorInfo()->Message, result.ErrorInfo()));
  auto status = CollectionsUtil::GetNullableInt(result.ResponseValue, "status");
  if (!status) status = CollectionsUtil::GetNullableInt(result.ResponseValue, "status_code");
  if (!status) co_return R::Error(internalError, "Unable to parse status/status_code from response data.");
  if (*status == 0) co_return R::Success();
  try {
    co_return R::Error(GetErrorInfo(result.ResponseValue, unknownError));
  } catch (...) {
    co_return R::Error(internalError, "Unable to parse error info", nullptr, std::current_exception());
  }
}

}  // namespace sdk
