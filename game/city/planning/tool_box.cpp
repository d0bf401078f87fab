/*
 * Answers what the build tools may offer by comparing the board's counts and limits with the save,
 * the plan and the building in hand. Nothing is cached but the forced locks and the storage block,
 * so each question reads the current data. `ZonesChanged` tells the view when to ask again.
 */
#include "game/city/planning/tool_box.h"

#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"

namespace game {

ToolBox::ToolBox(const CitySession& session, GameboardModel& board, const BuildModeModel& plan)
    : session_(session), board_(board), plan_(plan) {
  subscriptions_ += board.OnGameboardInitialized.on([this] { ZonesChanged.raise(); });
  subscriptions_ += board.TilesChanged.on([this] { ZonesChanged.raise(); });
  subscriptions_ += session.LocalBlob.CompletedQuest.Changed.on([this] { ZonesChanged.raise(); });
}

ToolBox::Status ToolBox::GetZoneStatus(ZoneType zone) const {
  // A forced state takes precedence over the limits, so even a zone with a limit of 0 shows as new
  // if it was forced open.
  if (const auto forced = forcedLocks_.find(zone); forced != forcedLocks_.end())
    return forced->second ? Status::Locked : Status::New;
  if (board_.GetZoneLimit(zone) == 0) return Status::Locked;
  return ZoneCountRemaining(zone) > 0 ? Status::Active : Status::Max;
}

// Negative if more is built than the limit allows; `GetZoneStatus` then gives `Max`.
int32_t ToolBox::ZoneCountRemaining(ZoneType zone) const {
  return board_.GetZoneLimit(zone) - board_.GetZoneCount(zone);
}

float ToolBox::GetZonePercent(ZoneType zone) const {
  const auto limit = static_cast<float>(board_.GetZoneLimit(zone));
  const auto count = static_cast<float>(board_.GetZoneCount(zone));
  // 3 of 4 gives 0.75. Without a limit to divide by, any building counts as full.
  return limit > 0 ? std::clamp(count / limit, 0.0f, 1.0f) : count > 0 ? 1.0f : 0.0f;
}

int32_t ToolBox::CakeCost(ZoneType zone) const {
  const ProtoBuilding* building = ProtoBuilding::GetCake2(session_.ProtoDB, zone, 0);
  if (!building) return 0;
  return BuffHelper::Apply(session_.ProtoDB, session_.LocalBlob, BuffType::ZONE_COST, building->ConstructionData.Cost,
                           zone);
}

void ToolBox::ForceLockZone(ZoneType zone, bool isLocked) {
  forcedLocks_[zone] = isLocked;
  ZonesChanged.raise();
}

void ToolBox::Choose(ZoneType zone) {
  // `erase` returns how many entries it removed, so choosing a tool without a forced state raises
  // nothing.
  if (forcedLocks_.erase(zone)) ZonesChanged.raise();
}

int32_t ToolBox::Placed(const std::string& id) const {
  // The comparison adds 1 if the building in hand is of this kind.
  int32_t placed = HeldNewBuildingId && HeldNewBuildingId() == id;
  const std::string& shownCityId = board_.CityId.Value();
  // The blob must be there; the storage methods below check it before they call this.
  for (const auto& [cityId, city] : board_.Blob()->Cities.Items()) {
    placed += city->Placed.Items().valueOr(id, 0);
    // The plan covers the shown city only, so it is counted with that one.
    if (cityId == shownCityId) placed += plan_.GetPlanningCount(id);
  }
  return placed;
}

int32_t ToolBox::NumBuildingsStored() const {
  int32_t total = 0;
  if (!board_.Blob()) return total;
  for (const auto& [id, owned] : board_.Blob()->Storage.Items()) total += owned - Placed(id);
  return total;
}

bool ToolBox::HasStorageBuilding() const {
  if (isStorageBlocked_ || !board_.Blob()) return false;
  const auto& owned = board_.Blob()->Storage.Items();
  // Compared kind by kind: 3 owned and 2 placed is enough, whatever the other kinds are.
  return std::ranges::any_of(owned, [this](const auto& entry) { return entry.second > Placed(entry.first); });
}

void ToolBox::SetBlockStorage(bool isBlocked) {
  isStorageBlocked_ = isBlocked;
  ZonesChanged.raise();
}

}  // namespace game
