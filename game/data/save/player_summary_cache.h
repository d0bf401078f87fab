// Public information about players: read from storage for many players at once, and cached for a while.
#pragma once

#include "base/tasks/life.h"
#include "base/text/date.h"
#include "game/data/observable/observable_dictionary.h"
#include "sdk/services/storage/storage_service.h"

namespace game {

class IProtoDatabase;

class CustomPlayerInfo {
 public:
  CustomPlayerInfo(sdk::Pid playerId, const std::string& summaryBlobString);  // throws if the text is malformed

  base::Event<> DataUpdated;
  sdk::Pid PlayerId;
  std::string Name, Avatar, Locale;
  ObservableDictionary<std::string, int32_t> PlayerStats;
  base::OffsetDate LastLogin;
  // The player's team; filled in by code that looks it up.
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
  PlayerSummaryCache(sdk::IStorageService& storage, const IProtoDatabase& db) : storage_(storage), db_(db) {}

  int32_t GetSummaryExpirationSeconds() const;
  // Null for players without a summary, or if the storage does not answer.
  base::Task<CustomPlayerInfoPtr> GetPlayerSummary(sdk::Pid playerId, bool checkCache = true);
  // Players without a summary are left out.
  base::Task<Summaries> GetPlayerSummaries(std::vector<sdk::Pid> playerIds, bool checkCache = true);

 private:
  const CustomPlayerInfoPtr* findUnexpired(sdk::Pid playerId, int32_t expireSeconds) const;

  sdk::IStorageService& storage_;
  const IProtoDatabase& db_;
  Summaries infos_;
  base::Life life_;
};

}  // namespace game
