/*
 * Plans and commits the rotation of a building around its first tile, which stays the first tile.
 * PlanRotation only reads the board and returns the tile changes, or none if the tile has no data.
 * RotateBuilding sends them as one ModifyCity action, then records the use.
 */
#include "game/play/inspect/rotation.h"

#include "game/city/board/footprint.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/hud/building_stat.h"
#include "game/transactions/processor/detached.h"

namespace game {

static bool fits(const GameboardModel& board, TileCoordinates origin, const Footprint& ground) {
  for (int32_t i = 0; i < ground.size(); ++i) {
    const TileCoordinates tile = origin + ground.OffsetAt(i);
    // The building does not block itself. Other tiles must exist, have the EMPTY zone and, where
    // the board has an IsUnlocked test, pass it.
    if (board.GetOriginTile(tile) == origin) continue;
    if (!board.Get(tile) || board.ZoneAt(tile.index) != ZoneType::EMPTY) return false;
    if (board.IsUnlocked && !board.IsUnlocked(tile.index)) return false;
  }
  return true;
}

std::vector<ModifyCityAction> PlanRotation(const IProtoDatabase& db, const GameboardModel& board,
                                           TileCoordinates origin) {
  const TilePtr tileData = board.Get(origin);
  if (!tileData) return {};
  const ProtoBuilding& building = tileData->Building(db);
  const Footprint before(building, tileData->Rotation), after(building, tileData->Rotation + 1);
  const auto turnedTile = tileData->Clone();
  if (before == after || !fits(board, origin, after)) {
    // An unchanged footprint, such as a square one, needs just a quarter turn. If the ground is
    // blocked, two quarters cover the same tiles again, so a single change is enough either way.
    turnedTile->Rotation += before == after ? 1 : 2;
    return {{origin.x, origin.y, turnedTile}};
  }
  turnedTile->Rotation += 1;
  std::vector<ModifyCityAction> changes;
  const auto addChange = [&](TileCoordinates tile, std::shared_ptr<TileData> data) {
    changes.push_back({tile.x, tile.y, std::move(data)});
  };
  const ProtoBuilding* lawn = ProtoBuilding::GetCakeEmpty(db);
  // Clears the tiles that the building leaves. Turning 2x1 into 1x2, part (1, 0) has x >= 1 and
  // becomes lawn, while (0, 0) lies in both footprints and is kept.
  for (int32_t i = 0; i < before.size(); ++i) {
    const TileCoordinates part = before.OffsetAt(i), tile = origin + part;
    if (part.x >= after.x || part.y >= after.z)
      addChange(tile, std::make_shared<TileData>(lawn ? lawn->id : TileData::kEmptyPlotId, tile.index));
  }
  addChange(origin, turnedTile);
  // Starts at 1 because part 0 is the origin, which has just received the cloned data. The other
  // parts hold the building's id and their part number.
  for (int32_t i = 1; i < after.size(); ++i)
    addChange(origin + after.OffsetAt(i), std::make_shared<TileData>(building.id, after.PartAt(i)));
  return changes;
}

void RotateBuilding(const CitySystems& systems, TileCoordinates tile) {
  const GameboardModel& board = *systems.GameboardModel;
  std::vector<ModifyCityAction> changes = PlanRotation(systems.Session.ProtoDB, board, tile);
  if (changes.empty()) return;
  // A plan with changes proves that the tile has data, so Get is not null here. The id is read
  // before the commit changes the board.
  const std::string id = board.Get(tile)->Id.value_or("");
  CommitDetached(systems.Session.Processor, std::make_shared<ModifyCity>(board.CityId.Value(), std::move(changes)));
  TrackBuildingUse(systems.Session, id, "rotate");
}

}  // namespace game
