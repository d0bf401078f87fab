// The forms in which the maker's services answer, and the errors that end a call in one of them.
#pragma once

#include "backend/front/message.h"
#include "base/data/value.h"
#include "base/error/error.h"

namespace backend {

Reply plain(const base::Value& value);    // the value itself
Reply envelope(const base::Value& data);  // {"success":true,"http_code":200,"status_code":0,"data":…}
Reply status(const std::optional<base::Value>& data = std::nullopt);  // {"status":0,"data":…}

// The same three forms for failures. Throw a Refusal from any depth of a service: it becomes the answer.
Reply plainError(int httpStatus, const std::string& category, const std::string& message);
Reply envelopeError(int httpCode, int code, const std::string& category, const std::string& message,
                    const base::Value& detail = {});
Reply statusError(int code, const std::string& message);

class Refusal : public base::Error {
 public:
  explicit Refusal(Reply reply) : Error("refused with " + std::to_string(reply.status)), reply(std::move(reply)) {}
  std::string_view name() const noexcept override { return "Refusal"; }
  Reply reply;
};

// Of what players send: it is kept and shown inside of other things, and all of that must be readable again.
constexpr int kDeepest = 64;

// A list that a player has sent, when something is done for each entry while everybody else waits.
const base::ValueList& few(const base::Value& list, size_t most = 1000);  // a 400 for more
const base::ValueList& few(const base::Value&& list, size_t most = 1000) = delete;

// The same for entries that each take a while: `one` gets their numbers, some milliseconds at a time, and others are
// served in between. It ends when the caller hangs up.
Reply oneByOne(size_t count, std::function<void(size_t)> one, std::function<Reply()> answer);

// What the game reacts to beyond the single call.
enum class Auth { Expired, NetworkTokenInvalid, AccountNotFound };
Reply authError(Auth why);

}  // namespace backend
