// What others may know of a player: read from storage in one request for many, and kept for a while.
#pragma once

#include "base/tasks/life.h"
#include "game/data/save/player_blob.h"

namespace game {

class CustomPlayerInfo {
 public:
  CustomPlayerInfo(sdk::Pid playerId, const std::string& summaryBlobString);  // throws for a text in a wrong form

  base::Event<> DataUpdated;
  sdk::Pid PlayerId;
  std::string Name, Avatar, Locale;
  ObservableDictionary<std::string, int32_t> PlayerStats;
  base::OffsetDate LastLogin;
  // His team, for whoever looks it up.
  int64_t GuildId = 0;
  base::OptText GuildName, GuildIcon;

  void RaiseDataUpdated() { DataUpdated.raise(); }
  bool IsExpired(int32_t expireSeconds) const;

 private:
  base::Date fetched_;
};
using CustomPlayerInfoPtr = std::shared_ptr<CustomPlayerInfo>;

class PlayerSummaryCache {
 public:
  using Summaries = base::OrderedMap<sdk::Pid, CustomPlayerInfoPtr>;
  PlayerSummaryCache(sdk::IStorageService& storage, const IProtoDatabase& protodata)
      : storage_(storage), proto_(protodata) {}

  int32_t GetSummaryExpirationSeconds() const;
  // Null for players without a summary, and when storage does not answer.
  base::Task<CustomPlayerInfoPtr> GetPlayerSummary(sdk::Pid playerId, bool checkCache = true);
  // Players of whom nothing is known are missing.
  base::Task<Summaries> GetPlayerSummaries(std::vector<sdk::Pid> playerIds, bool checkCache = true);

 private:
  const CustomPlayerInfoPtr* fresh(sdk::Pid playerId, int32_t expireSeconds) const;

  sdk::IStorageService& storage_;
  const IProtoDatabase& proto_;
  Summaries infos_;
  base::Life life_;
};

}  // namespace game
