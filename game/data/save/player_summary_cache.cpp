/*
 * Looks up public player summaries in memory first and reads them from blob storage when they are
 * absent or too old. Each blob read is parsed into a CustomPlayerInfo, which replaces the player's
 * entry in infos_. Age counts from the moment the object was built and is checked only on lookup,
 * so an expired entry stays in the map until a successful read replaces it. Failed reads are not
 * remembered, and the next call asks the storage again.
 */
#include "game/data/save/player_summary_cache.h"

#include "base/tasks/clock.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/save_values.h"
#include "sdk/core/json.h"

namespace game {

CustomPlayerInfo::CustomPlayerInfo(sdk::Pid playerId, const std::string& summaryBlobString)
    : PlayerId(playerId), fetched_(base::utcNow()) {
  const base::Value summary = sdk::Json::Deserialize(summaryBlobString);
  if (!summary.isMap()) throw base::WrongType("The summary of a player is not an object.");
  Name = SaveValues::ExtractString(summary, "PlayerName").value_or("");
  Avatar = SaveValues::ExtractString(summary, "AvatarCode").value_or("");
  Locale = SaveValues::ExtractString(summary, "Loc").value_or("");
  // Bad entries are not ignored here: one stat that does not convert to int32_t makes the whole
  // constructor throw.
  SaveValues::PopulateDictionary(
      summary, PlayerStats, "ProfileStats", [](std::string_view key) { return std::string(key); },
      [](const base::Value& value, const std::string&) { return sdk::Convert<int32_t>(value); });
  LastLogin = SaveValues::ExtractDateTimeOffset(summary, "SessionTimestamp").value_or(base::OffsetDate());
}

// The limit itself still counts as fresh: with 300 seconds, an info aged exactly 300 is kept.
bool CustomPlayerInfo::IsExpired(int32_t expireSeconds) const {
  return (base::utcNow() - fetched_).totalSeconds() > expireSeconds;
}

int32_t PlayerSummaryCache::GetSummaryExpirationSeconds() const {
  return db_.SettingAsInt("PlayerSummaryExpireSeconds");
}

// The result points into infos_, so callers copy the shared pointer at once, before an await lets
// other calls change the map.
const CustomPlayerInfoPtr* PlayerSummaryCache::findUnexpired(sdk::Pid playerId, int32_t expireSeconds) const {
  const CustomPlayerInfoPtr* info = infos_.find(playerId);
  return info && !(*info)->IsExpired(expireSeconds) ? info : nullptr;
}

// With `checkCache` false the stored entry is passed over, but the fresh one is still put into the
// cache.
base::Task<CustomPlayerInfoPtr> PlayerSummaryCache::GetPlayerSummary(sdk::Pid playerId, bool checkCache) {
  if (const auto* info = checkCache ? findUnexpired(playerId, GetSummaryExpirationSeconds()) : nullptr) co_return *info;
  const sdk::BlobId id(playerId, PlayerBlob::kSummaryBlobName);
  const auto reading = storage_.GetBlob(id, sdk::BlobType::Regular, std::nullopt);
  const sdk::BlobDataResult read = co_await base::within(life_, reading);
  if (!read.IsSuccessful()) co_return nullptr;
  const auto info = std::make_shared<CustomPlayerInfo>(playerId, read.SuccessValue().Blob.value_or(""));
  infos_.set(playerId, info);
  co_return info;
}

// The ids are taken by value because a coroutine keeps its own copy across the await, while a
// reference could outlive the caller's list.
base::Task<PlayerSummaryCache::Summaries> PlayerSummaryCache::GetPlayerSummaries(std::vector<sdk::Pid> playerIds,
                                                                                 bool checkCache) {
  const int32_t expireSeconds = GetSummaryExpirationSeconds();
  Summaries found;
  std::vector<sdk::BlobId> missing;
  for (const sdk::Pid id : playerIds) {
    if (const auto* info = checkCache ? findUnexpired(id, expireSeconds) : nullptr)
      found.add(id, *info);
    else
      missing.emplace_back(id, PlayerBlob::kSummaryBlobName);
  }
  if (missing.empty()) co_return found;
  const auto reading = storage_.GetBlobs(std::move(missing));
  const sdk::MultiBlobDataResult read = co_await base::within(life_, reading);
  // If the whole request fails, the caller still gets the players found in the cache.
  if (!read.IsSuccessful()) co_return found;
  for (const auto& [id, result] : read.SuccessValue()) {
    // One player's failed read leaves out that player and does not affect the others.
    if (!result.IsSuccessful()) continue;
    const auto info = std::make_shared<CustomPlayerInfo>(id.UserId, result.SuccessValue().Blob.value_or(""));
    found.set(id.UserId, info);
    infos_.set(id.UserId, info);
  }
  co_return found;
}

}  // namespace game
