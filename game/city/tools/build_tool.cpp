/*
 * Turns taps and strokes into changes of a plan, which Apply hands over for building if there are
 * enough coins. Before a tap or stroke the planned changes are copied, and the copy goes into
 * history_ if the plan differs afterwards, so Undo takes back a whole gesture. BeginStroke, Stroke
 * and EndStroke belong together in this order: lastStrokeTile_ is set only while a stroke runs,
 * and the other two do nothing without it. What can't be placed is reported through Refused with a
 * reason.
 */
#include "game/city/tools/build_tool.h"

#include "base/data/random.h"
#include "game/city/board/road_access.h"
#include "game/data/records/building.h"
#include "game/data/records/currencies.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/buildings.h"

namespace game {

void BuildTool::SelectTool(BuildModeType mode, ZoneType zone) {
  lastStrokeTile_.reset();
  // The stored steps are states of the plan that is dropped here, so they go with it.
  history_.clear();
  plan_.ClearPlanning();
  plan_.BuildZone.SetValue(zone);
  plan_.BuildMode.SetValue(mode);
}

bool BuildTool::mayPlace() const {
  if (mode() == BuildModeType::ROAD) return true;
  const int32_t limit = board_.GetZoneLimit(zone());
  // A negative limit means there is none. With a limit of 3, the third building may still be
  // placed, but not a fourth.
  return limit < 0 || plan_.GetZoneCount(zone()) < limit;
}

const ProtoBuilding* BuildTool::building() const {
  return mode() == BuildModeType::ROAD ? ProtoBuilding::GetCakeRoads(db_)
                                       : ProtoBuilding::GetCakeRandom(db_, zone(), 0, 0);
}

std::shared_ptr<TileData> BuildTool::makeTile(const ProtoBuilding& building, int32_t rotation) const {
  const auto tileData = std::make_shared<TileData>(building.id, base::random().between(0, TileData::kSeedLimit));
  tileData->Rotation = rotation;
  return tileData;
}

void BuildTool::addUndoStep(BuildModeModel::Changes before) {
  const BuildModeModel::Changes& now = plan_.Planned();
  // With equal sizes it is enough to find each old entry unchanged, as a tile added in place of
  // another would leave one missing.
  const bool isSame = before.size() == now.size() && std::ranges::all_of(before, [&](const auto& entry) {
                        const TilePtr* found = now.find(entry.first);
                        return found && *found == entry.second;
                      });
  if (!isSame) history_.push_back(std::move(before));
}

void BuildTool::Undo() {
  if (history_.empty()) return;
  // Ends a running stroke, or EndStroke would add a step for it after the undo.
  lastStrokeTile_.reset();
  plan_.Restore(std::move(history_.back()));
  history_.pop_back();
  RaiseAudio("PlanErase");
}

void BuildTool::Tap(TileCoordinates tile) {
  lastStrokeTile_.reset();  // the same touch, on a road, has begun a stroke: it would be undone twice
  const BuildModeModel::Changes before = plan_.Planned();
  applyTool(tile);
  addUndoStep(before);
}

void BuildTool::applyTool(TileCoordinates tile) {
  const TilePtr shownTile = plan_.Get(tile);
  if (!shownTile || !land_.IsUnlocked(tile.index)) return;
  switch (mode()) {
    case BuildModeType::ERASE:
      if (shownTile->ZoneType(db_) == ZoneType::EMPTY) return;
      if (IsUnknown(db_, *shownTile)) return Refused.raise(Refusal::Taken, tile);
      plan_.Erase(tile);
      return RaiseAudio("PlanErase");
    case BuildModeType::ROAD:
      return tapRoad(tile, *shownTile);
    case BuildModeType::ZONE:
      return tapZone(tile, *shownTile);
    default:
      return;
  }
}

void BuildTool::tapRoad(TileCoordinates tile, const TileData& shownTile) {
  const ZoneType zone = shownTile.ZoneType(db_);
  // A planned change is taken back first, so a second tap undoes the first, be it a new road or a
  // removed one.
  if (plan_.AnyChanges(tile)) {
    plan_.Revert(tile);
  } else if (zone == ZoneType::ROAD) {
    plan_.Erase(tile);
  } else if (zone == ZoneType::EMPTY) {
    plan_.Set(tile, makeTile(*building(), 0));
  } else {
    return Refused.raise(Refusal::Taken, tile);
  }
  // `zone` is what was shown before the tap. Taking back the removal of a road therefore sounds
  // like laying one.
  if (zone == ZoneType::EMPTY) RaiseAudio("PlanRoad");
  if (zone == ZoneType::ROAD) RaiseAudio("PlanErase");
}

void BuildTool::tapZone(TileCoordinates tile, const TileData& shownTile) {
  const ZoneType shownZone = shownTile.ZoneType(db_);
  // What stands on the board can't be built over; only a tile with a planned change may be tapped
  // again.
  if (shownZone != ZoneType::EMPTY && !plan_.AnyChanges(tile)) return Refused.raise(Refusal::Taken, tile);
  if (shownZone != ZoneType::ROAD && shownZone != ZoneType::FROSTING) {
    // Looks at the plan, so a road that is only planned will do.
    if (!HasRequiredNeighbour(plan_, db_, tile, AdjacencyRule::ROAD)) return Refused.raise(Refusal::NoRoad, tile);
    const TilePtr onBoard = board_.Get(tile);
    // Open land and a plan for another zone both get the new zone, if the board itself is empty
    // there. A tile that already shows this zone goes on to the removal below.
    if (shownZone != zone() && onBoard && onBoard->ZoneType(db_) == ZoneType::EMPTY) {
      const ProtoBuilding* kind = building();
      if (!kind) return;
      if (!mayPlace()) return Refused.raise(Refusal::AtZoneLimit, tile);
      plan_.Set(tile, makeTile(*kind, -1));
      plan_.OnBuildTap.raise();
      return RaiseAudio("PlanZone");
    }
  }
  if (shownZone == zone() && plan_.AnyChanges(tile)) {
    plan_.Erase(tile);
    RaiseAudio("PlanErase");
  }
}

bool BuildTool::BeginStroke(TileCoordinates tile) {
  const TilePtr shownTile = plan_.Get(tile);
  const ZoneType shownZone = shownTile ? shownTile->ZoneType(db_) : ZoneType::EMPTY;
  const bool matches = (mode() == BuildModeType::ROAD && shownZone == ZoneType::ROAD) ||
                       (mode() == BuildModeType::ZONE && shownZone == zone() && shownZone != ZoneType::EMPTY);
  // A stroke has to start on a tile that already shows what the tool lays. Otherwise this stays
  // empty and the moves that follow are ignored.
  lastStrokeTile_ = matches ? std::optional(tile) : std::nullopt;
  beforeStroke_ = plan_.Planned();
  reportedRefusals_.clear();
  return matches;
}

void BuildTool::EndStroke() {
  // If a tap or an undo has ended the stroke, there is nothing left to store.
  if (lastStrokeTile_) addUndoStep(std::move(beforeStroke_));
  lastStrokeTile_.reset();
}

// Fingers move faster than frames, so the tiles in between are laid too: from the new tile backwards, first along x.
void BuildTool::Stroke(TileCoordinates tile) {
  if (!lastStrokeTile_ || *lastStrokeTile_ == tile) return;
  const TileCoordinates from = std::exchange(lastStrokeTile_, tile).value();
  const auto towardsZero = [](int32_t& distance) { distance += distance < 0 ? 1 : -1; };
  // From (2, 2) to (4, 3), the step starts as (2, 1), and (4, 3), (3, 3) and (2, 3) are planned.
  // The loop ends before the tile where the stroke came from.
  for (TileCoordinates step = tile - from; !(step == TileCoordinates::zero);) {
    planTile(from + step);
    int32_t dx = step.x, dy = step.y;
    // The condition picks the variable itself, not a copy, so the call changes dx or dy.
    towardsZero(dx != 0 ? dx : dy);
    step = TileCoordinates(dx, dy);
  }
}

void BuildTool::refuse(Refusal refusal, TileCoordinates tile) {
  // A stroke may meet the same obstacle on many tiles, but each reason is raised once until the
  // next BeginStroke.
  if (reportedRefusals_.insert(refusal).second) Refused.raise(refusal, tile);
}

void BuildTool::planTile(TileCoordinates tile) {
  const TilePtr shownTile = plan_.Get(tile);
  // Occupied tiles are passed over without a refusal, so a stroke can cross them.
  if (!shownTile || shownTile->ZoneType(db_) != ZoneType::EMPTY) return;
  // An empty set blocks the tile silently, while one with other tiles gives the lesson as the
  // reason.
  if (plan_.EnabledTiles && !plan_.EnabledTiles->contains(tile.index))  // a lesson allows only some tiles
    return plan_.EnabledTiles->empty() ? void() : refuse(Refusal::Lesson, tile);
  if (!mayPlace()) return refuse(Refusal::AtZoneLimit, tile);
  const ProtoBuilding* kind = building();
  if (!kind) return;
  if (!land_.IsUnlocked(tile.index)) return refuse(Refusal::Locked, tile);
  const AdjacencyRule rule = kind->ZoneData ? kind->ZoneData->Rule : AdjacencyRule::FREE;
  if (!HasRequiredNeighbour(board_, db_, tile, rule)) return refuse(Refusal::NoRoad, tile);
  // A tile that shows as empty despite a change is planned to be cleared, so that change is taken
  // back and nothing new is laid.
  if (plan_.AnyChanges(tile))
    plan_.Revert(tile);
  else
    plan_.Set(tile, makeTile(*kind, -1));
  plan_.OnBuildScribble.raise();
}

bool BuildTool::Apply(BuildModeModel::Done onDone, bool preserveConstructionTime) {
  RaiseAudio("BuildConfirm");
  // A plan that costs exactly the coins at hand goes through. On refusal the plan stays as it was
  // and onDone is not passed on.
  if (board_.GetInventoryObservable(kCoin).Value() < plan_.GetPlanningCost()) {
    Refused.raise(Refusal::CannotAfford, {});
    return false;
  }
  plan_.ApplyPlanning(std::move(onDone), {.preserveConstruction = preserveConstructionTime});
  return true;
}

}  // namespace game
