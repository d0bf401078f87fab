#include "sdk/net/service_utils.h"

#include "sdk/net/log_text.h"

namespace sdk {

using UtilsLog = Log<ServiceUtilsLog>;

namespace detail {

HeaderErrors::HeaderErrors(const BasicWebResponse& response)
    : category(response.GetHeader("ERROR-CATEGORY")), message(response.GetHeader("ERROR-MESSAGE")) {
  combined = category.value_or("") + "|" + message.value_or("");
}

ServiceErrorObject ServiceErrorOf(const base::Value& response) {
  base::Value error = CollectionsUtil::GetDictionary(response, "error");
  if (error.isNull()) error = CollectionsUtil::GetDictionary(response, "error_data");
  if (error.isNull()) {
    throw base::NotFound(R"(The given dictionary does not have valid values for neither key "error" nor "error_data")");
  }
  const int32_t code = CollectionsUtil::GetIntOrThrow(error, "code");
  return {code > 0 ? -code : code, CollectionsUtil::GetStringOrThrow(error, "message")};
}

void LogUnknownCode(int32_t code) {
  UtilsLog::Warn("Received error with unknown code: {0}. Defaulting to GraphServiceError.Unknown.", code);
}

void LogMapping(LogLevel level, std::string_view text, const std::function<std::string()>& result,
                std::exception_ptr error, const std::string& headers) {
  const auto resultText = [&result] { return WithoutWireSecrets(result()); };
  const LogArg args[] = {LogArg(resultText), LogArg(headers)};
  if (UtilsLog::Instance().IsEnabled(level)) UtilsLog::Instance().Write(level, text, args, std::move(error));
}

}  // namespace detail

bool ServiceUtils::IsNetworkConnectionProblemOrInternetIsUnreachable(const ErrorInfo<>::Inner& error) {
  const auto* web = error && error->InnerError ? error->InnerError->Error.as<WebErrorInfo<WebError>>() : nullptr;
  if (!web) return false;
  const WebError type = web->ErrorType;
  return type == WebError::NoInternet || type == WebError::NoDns || type == WebError::Timeout ||
         type == WebError::NetworkingError;
}

}  // namespace sdk
