/*
 * Forwards requests for summaries that carry extra arguments to the inherited methods, which do
 * the reading. Each overload here drops the arguments it has no use for and passes on the rest,
 * and the using declarations keep the inherited overloads visible beside the new ones. The class
 * adds no state of its own.
 */
#pragma once

#include <utility>
#include <vector>

#include "game/data/save/player_summary_cache.h"

namespace sdk {
class IGuildsService;
struct GuildBlob;
}  // namespace sdk

namespace game::forms {

// For callers that pass the players' teams. They are ignored, as summaries are always read from storage.
class PlayerSummaryCache : public game::PlayerSummaryCache {
 public:
  using Pids = std::vector<sdk::Pid>;
  static constexpr const char* kSummaryExpirationSecondsKey = "PlayerSummaryExpireSeconds";
  PlayerSummaryCache(sdk::IStorageService& storage, const IProtoDatabase& protodata, sdk::IGuildsService*)
      : game::PlayerSummaryCache(storage, protodata) {}

  using game::PlayerSummaryCache::GetPlayerSummaries;
  using game::PlayerSummaryCache::GetPlayerSummary;
  base::Task<CustomPlayerInfoPtr> GetPlayerSummary(sdk::Pid playerId, bool checkCache, const sdk::GuildBlob*) {
    return GetPlayerSummary(playerId, checkCache);
  }
  // Passes true for `checkCache`, as this form gives the caller no choice.
  base::Task<Summaries> GetPlayerSummaries(Pids playerIds, const sdk::GuildBlob*) {
    return GetPlayerSummaries(std::move(playerIds), true);
  }
  base::Task<Summaries> GetPlayerSummaries(Pids playerIds, bool checkCache, const sdk::GuildBlob*, const Pids&) {
    return GetPlayerSummaries(std::move(playerIds), checkCache);
  }
};

}  // namespace game::forms
