#pragma once

#include <optional>
#include <string>

#include "base/data/event.h"
#include "base/text/date.h"
#include "sdk/net/player_ids.h"

namespace sdk {

// The logged-in player; sent along with every call.
class ServiceSession {
 public:
  // A missing account id is logged and leaves the session empty.
  ServiceSession(base::OptText password, sdk::Qid qid, sdk::Snid snid, sdk::Snuid snuid,
                 std::optional<int64_t> deviceIdentifier = std::nullopt);

  const base::OptText& Password() const { return password_; }
  sdk::Qid Qid() const { return qid_; }
  sdk::Snid Snid() const { return snid_; }
  const sdk::Snuid& Snuid() const { return snuid_; }
  std::optional<int64_t> DeviceIdentifier() const { return deviceIdentifier_; }

  bool HasToken() const { return token_.has_value(); }
  std::string Token() const { return token_.value_or(""); }
  base::Date Expires() const { return expiresAt_; }
  bool Ready() const;  // has a token that is valid by the device's clock; only the server knows for sure
  void SetToken(base::OptText token, base::Date expires);

  bool HasPlayerId() const { return playerId_.has_value(); }
  Pid PlayerId() const { return playerId_.value_or(Pid()); }
  void SetPlayerId(Pid playerId);

  base::Event<> TokenSet, PidChanged;

 private:
  base::OptText password_, token_;
  sdk::Qid qid_;
  sdk::Snid snid_{};
  sdk::Snuid snuid_;
  std::optional<int64_t> deviceIdentifier_;
  base::Date expiresAt_;
  std::optional<Pid> playerId_;
};
using ServiceSessionPtr = std::shared_ptr<ServiceSession>;

}  // namespace sdk
