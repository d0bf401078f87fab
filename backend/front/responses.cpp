/*
 * Builds JSON replies in three formats, for success and failure. Just the plain errors and the
 * login errors made from them show a failure in the HTTP status; the other two formats go through
 * `plainResponse`, so they are sent with status 200 and carry their error codes in the body.
 */
#include "backend/front/responses.h"

#include "base/data/json.h"

namespace backend {

using base::Value;

Response plainResponse(const Value& value) { return {200, base::writeJson(value)}; }

Response envelopeResponse(const Value& data) {
  return plainResponse(Value::map({{"success", true}, {"http_code", 200}, {"status_code", 0}, {"data", data}}));
}

// Without a value the "data" key is left out altogether.
Response statusResponse(const std::optional<Value>& data) {
  return plainResponse(data ? Value::map({{"status", 0}, {"data", *data}}) : Value::map({{"status", 0}}));
}

Response plainError(int httpStatus, const std::string& category, const std::string& message) {
  Response response{httpStatus, "{}"};
  response.headers = {{"ERROR-CATEGORY", category}, {"ERROR-MESSAGE", message}};
  return response;
}

Response envelopeError(int httpCode, int code, const std::string& category, const std::string& message,
                       const Value& detail) {
  auto error = Value::map({{"code", code}, {"category", category}, {"message", message}});
  // Clients see the key only if the caller gave a detail.
  if (!detail.isNull()) error.asMap().set("detail", detail);
  return plainResponse(Value::map({{"success", false}, {"http_code", httpCode}, {"error_data", error}}));
}

Response statusError(int code, const std::string& message) {
  return plainResponse(Value::map({{"status", 1}, {"error", Value::map({{"code", code}, {"message", message}})}}));
}

// Exactly `maxCount` items still pass: by default 1000 are accepted and 1001 throw. The result
// refers into `list`, which must outlive it.
const base::ValueList& limitedList(const Value& list, size_t maxCount) {
  if (list.asList().size() > maxCount) throw base::BadArgument("The call contains too many items.");
  return list.asList();
}

Response authError(Auth reason) {
  switch (reason) {
    case Auth::Expired:
      return plainError(403, "pbr.auth.Expired", "The token has expired.");
    case Auth::NetworkTokenInvalid:
      return plainError(403, "pbr.auth.NetworkTokenInvalid", "The token is not valid.");
    case Auth::AccountNotFound:
      return plainError(403, "pbr.auth.Exception", "qis.account.accountNotFound");
  }
  // Reached only with a value outside the enum, as each named reason returns above.
  return {403, ""};
}

}  // namespace backend
