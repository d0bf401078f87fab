#include "sdk/net/service_session.h"

#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/net/services_settings.h"

namespace sdk {

std::shared_ptr<const ServicesSettings> ServicesSettings::Build() const {
  Preconditions::NotNull(QorvaneAppId, "ServicesSettings.QorvaneAppId");
  if (Preconditions::False(QorvaneServiceUrl.empty(), "QorvaneServiceUrl is null/empty."))
    Preconditions::True(QorvaneServiceUrl.ends_with('/'), "QorvaneServiceUrl must end with \"/\".");
  Preconditions::True(ServiceTimeoutTimeSpan.ticks >= 0, "ServiceTimeoutTimeSpan is negative.");
  return std::make_shared<const ServicesSettings>(*this);
}

ServiceSession::ServiceSession(base::OptText password, sdk::Qid qid, sdk::Snid snid, sdk::Snuid snuid,
                               std::optional<int64_t> deviceIdentifier) {
  if (!Preconditions::False(qid == sdk::Qid(), "The Qid passed in cannot be a default Qid")) return;
  password_ = std::move(password);
  qid_ = qid;
  snid_ = snid;
  snuid_ = std::move(snuid);
  deviceIdentifier_ = deviceIdentifier;
}

bool ServiceSession::Ready() const { return HasToken() && expiresAt_ >= TimeUtil::CurrentDateTime(); }

void ServiceSession::SetToken(base::OptText token, base::Date expires) {
  if (!Preconditions::NotNull(token, "token")) return;
  token_ = std::move(token);
  expiresAt_ = expires;
  TokenSet.raise();
}

void ServiceSession::SetPlayerId(Pid playerId) {
  const Pid before = PlayerId();
  playerId_ = playerId;
  if (before != playerId) PidChanged.raise();
}

}  // namespace sdk
