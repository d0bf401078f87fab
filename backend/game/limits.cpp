/*
 * Measures a loaded save against fixed ceilings and answers yes at the first one exceeded. Tiles
 * are judged city by city and kinds of goods pile by pile, while the small collections share one
 * ceiling for their sum.
 */
#include "backend/game/limits.h"

#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"

namespace backend {

constexpr int32_t kMaxEntries = 3000;
constexpr size_t kMaxKinds = 500;            // kinds of goods that wait on one tile, or were won in one minigame
constexpr int32_t kMaxTilesPerLandTile = 2;  // a later release may have less land than the one the player built on

static bool isOvergrown(const game::PlayerBlob& blob) {
  const game::IProtoDatabase* db = blob.ProtoDB();
  return std::ranges::any_of(blob.Cities, [&](const auto& entry) {
    const auto& [id, city] = entry;
    const std::string cityRecordId = game::CityData::GetCityProtoDataIdFromCityId(id);
    const auto* cityRecord = db ? db->GetDataByTypeAndId<game::ProtoCity>(cityRecordId) : nullptr;
    // With a land of 24 by 24 tiles, 1152 may be used and 1153 are too many. A city whose record
    // is not found is not judged here.
    return cityRecord && city->TileDict.Count() > kMaxTilesPerLandTile * cityRecord->Width * cityRecord->Height;
  });
}

static bool hasManyKinds(const game::PlayerBlob& blob) {
  const auto isLong = [](const auto& entry) { return entry.second->size() > kMaxKinds; };
  const auto hasLong = [](const auto& entry) {
    return std::ranges::any_of(entry.second->TapToCollect,
                               [](const auto& tap) { return tap.second->Payload.size() > kMaxKinds; });
  };
  return std::ranges::any_of(blob.Minigames, isLong) || std::ranges::any_of(blob.Cities, hasLong);
}

bool hasTooManyEntries(const game::PlayerBlob& blob) {
  if (isOvergrown(blob) || hasManyKinds(blob)) return true;
  // Only the sum counts: 2900 flags leave room for 100 entries in the other five collections
  // together.
  return blob.Flags.Count() + blob.PlayerStats.Count() + blob.Inventory.Count() + blob.Storage.Count() +
             blob.DiscoveredIds.Count() + blob.CompletedFTUEs.Count() >
         kMaxEntries;
}

}  // namespace backend
