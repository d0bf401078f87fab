/*
 * Finds the tile on the board that a quest is about, and how long its building still takes. Both
 * public functions first search the building sites; PlaceOfQuest then falls back to the minigame's
 * building, or to a landmark that drops the wanted points. Nothing is stored, so an answer holds
 * only for the board at the time of the call.
 */
#include "game/play/quests/quest_place.h"

#include <algorithm>
#include <cmath>

#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/quest.h"
#include "game/neighbours/players/player_name_cache.h"

namespace game {

// Where the building that the quest asks for is under construction, or waits for a tap to unwrap it. A contest may have
// brought another one: the first that is ready counts.
static std::optional<TileCoordinates> siteOfQuest(const ProtoQuest& quest, const IProtoDatabase& db,
                                                  const BoardTiles& board) {
  constexpr int32_t kHourSeconds = 3600;
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
  // The full duration from the record decides, not the time left: a building of 3599 seconds is
  // ignored, one of 3600 counts until it is unwrapped.
  if (quest.goalType != QuestGoalType::BUILD || !building ||
      building->ConstructionData.ConstructionSeconds < kHourSeconds)
    return {};
  std::optional<TileCoordinates> first;
  for (const int32_t site : board.constructing) {
    const TilePtr tileData = board.Get(site);
    // `ConstructionTime` is the moment when the work ends, so the smallest one is ready first. On
    // a tie the earlier entry stays.
    if (tileData && tileData->Id == building->id &&
        (!first || tileData->ConstructionTime < board.Get(*first)->ConstructionTime))
      first = TileCoordinates(site);
  }
  return first;
}

std::optional<int32_t> MinutesUntilBuilt(const ProtoQuest& quest, const IProtoDatabase& db, const BoardTiles& board) {
  const auto site = siteOfQuest(quest, db, board);
  if (!site) return {};
  const double secondsLeft = (board.Get(*site)->ConstructionTime - base::offsetNow()).totalSeconds();
  // Rounds up, so 61 seconds give 2 minutes. A building that is already finished gives 0, which
  // differs from the empty result for no site.
  return std::max(0, static_cast<int32_t>(std::ceil(secondsLeft / 60)));
}

std::optional<TileCoordinates> PlaceOfQuest(const ProtoQuest& quest, const IProtoDatabase& db,
                                            const BoardTiles& board) {
  if (const auto site = siteOfQuest(quest, db, board)) return site;
  if (quest.goalType == QuestGoalType::MINIGAME) return board.TryFindBuilding(PlayerNameCache::kMinigameBuilding);
  if (!QuestHelper::AsksForPoints(quest)) return {};
  for (const ProtoBuilding& landmark : db.GetDataByType<ProtoBuilding>()) {
    const auto& drops = landmark.OutingData.LootDrops;
    // Buildings with zone data are passed over even if they drop the item. Among the others, the
    // first record that also stands on the board wins, not the nearest one.
    if (landmark.ZoneData || std::ranges::find(drops, quest.goalItemId, &ProtoCityLootDrop::ItemId) == drops.end())
      continue;
    if (const auto tile = board.TryFindBuilding(landmark.id)) return tile;
  }
  return {};
}

}  // namespace game
