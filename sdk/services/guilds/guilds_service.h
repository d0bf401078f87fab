// Teams of players, as far as the player's actions ask for them.
#pragma once

#include "base/data/names.h"
#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/net/player_ids.h"

namespace sdk {

struct GuildId {
  int64_t Value = 0;
  std::string ToString() const { return std::to_string(Value); }
  friend auto operator<=>(const GuildId&, const GuildId&) = default;
};

enum class GuildError : int32_t {
  Unknown,
  Internal,
  Exception,
  ApplicationNotFound,
  PlayerNotFound,
  GuildIsInactive,
  GuildNotFound,
  PlayerInAnotherGuild,
  PermissionDenied,
  InvalidAuthRolesMismatch,
  InvalidParameters,
  GuildNameInUse,
  PlayerWasNotRequested,
  PlayerWasNotInvited,
  PlayerNotInGuild,
  GuildInvalidRole,
  PlayerAlreadyInGuild,
  GuildMemberNotFound,
  PlayerWasBanned,
  PlayerIsNotBanned,
  InvalidArgument,
  GuildIsFull,
  ValueTestError,
  PlayerAlreadyInvited,
  PlayerAlreadyRequested
};

class IGuildsService {
 public:
  virtual ~IGuildsService() = default;
  virtual base::Task<Result<GuildId, GuildError>> PlayerGuildId(Pid playerId) = 0;
};

}  // namespace sdk
