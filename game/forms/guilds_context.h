// Looks up the teams of the players that an action needs, for callers that build such a context themselves.
#pragma once

#include "base/tasks/life.h"
#include "game/data/save/operation_log.h"
#include "sdk/services/guilds/guilds_service.h"

namespace game {

class GuildsContext {
 public:
  struct GuildInfo {
    std::optional<sdk::GuildId> GuildId;                    // set if found
    sdk::GuildError GuildError = sdk::GuildError::Unknown;  // otherwise the reason
  };
  GuildsContext(OperationLog& log, sdk::IGuildsService& service) : log_(log), service_(service) {}

  void RequestGuildInfoForPlayer(sdk::Pid player) { PlayerToGuildInfoMap.add(player, GuildInfo()); }
  void SetGuildInfoForPlayer(sdk::Pid player, GuildInfo info) { PlayerToGuildInfoMap.set(player, std::move(info)); }
  base::Task<> FetchRequestedData();  // sends one request after the other

  base::OrderedMap<sdk::Pid, GuildInfo> PlayerToGuildInfoMap;

 private:
  OperationLog& log_;
  sdk::IGuildsService& service_;
  base::Life life_;
};

}  // namespace game
