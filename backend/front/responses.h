// The response formats of the publisher's services, and errors that end a call with one of them.
#pragma once

#include "backend/front/message.h"
#include "base/data/value.h"
#include "base/error/error.h"

namespace backend {

Response plainResponse(const base::Value& value);    // the value itself
Response envelopeResponse(const base::Value& data);  // {"success":true,"http_code":200,"status_code":0,"data":…}
Response statusResponse(const std::optional<base::Value>& data = std::nullopt);  // {"status":0,"data":…}

// The same three forms for failures. Throw a Refusal from any depth of a service: it becomes the response.
Response plainError(int httpStatus, const std::string& category, const std::string& message);
Response envelopeError(int httpCode, int code, const std::string& category, const std::string& message,
                       const base::Value& detail = {});
Response statusError(int code, const std::string& message);

class Refusal : public base::Error {
 public:
  explicit Refusal(Response response)
      : Error("refused with " + std::to_string(response.status)), response(std::move(response)) {}
  std::string_view name() const noexcept override { return "Refusal"; }
  Response response;
};

// Maximum nesting of JSON from players: it is stored and sent inside other JSON, which must stay readable too.
constexpr int kMaxJsonLevels = 64;

// Checks the length of a list from a player, if something is done for each entry while all other calls wait.
const base::ValueList& limitedList(const base::Value& list, size_t maxCount = 1000);  // 400 if it is longer
const base::ValueList& limitedList(const base::Value&& list, size_t maxCount = 1000) = delete;

// Errors that change the game's login state, not just the result of a call.
enum class Auth { Expired, NetworkTokenInvalid, AccountNotFound };
Response authError(Auth reason);

}  // namespace backend
