// The rules behind the build tools: which are open, what each costs, how many more buildings the city takes, and what
// is left in the player's storage. Quests lock and unlock tools here.
//
//   if (root.ToolBox->ZoneCountRemaining(ZoneType::HOME) > 0) offerHome(root.ToolBox->CakeCost(ZoneType::HOME));
#pragma once

#include <functional>
#include <unordered_map>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/text/text.h"
#include "game/data/records/zones.h"

namespace game {

class BuildModeModel;
class GameboardModel;
struct CitySession;

class ToolBox {
 public:
  enum class Status : int32_t { Locked, Active, New, Max };

  ToolBox(const CitySession& session, GameboardModel& board, const BuildModeModel& plan);

  // ---- tools ----
  Status GetZoneStatus(ZoneType zone) const;
  int32_t ZoneCountRemaining(ZoneType zone) const;
  float GetZonePercent(ZoneType zone) const;  // share of the limit that is built, 0 to 1
  int32_t CakeCost(ZoneType zone) const;      // coins for a building of the first level
  // Shows the tool as locked, or else as new, until the player chooses it.
  void ForceLockZone(ZoneType zone, bool isLocked);
  void Choose(ZoneType zone);

  // ---- the storage ----
  int32_t Placed(const std::string& id) const;  // in the player's cities, the plan and the hand
  int32_t NumBuildingsStored() const;           // owned, but not placed
  bool HasStorageBuilding() const;              // false while a quest blocks the storage
  void SetBlockStorage(bool isBlocked);
  bool BlocksStorage() const { return isStorageBlocked_; }
  std::function<base::OptText()> HeldNewBuildingId;  // in the player's hand; set by `ConnectMergeScreens`

  base::Event<> ZonesChanged;  // a status, a limit or the storage may have changed

 private:
  const CitySession& session_;
  const GameboardModel& board_;
  const BuildModeModel& plan_;
  std::unordered_map<ZoneType, bool> forcedLocks_;
  bool isStorageBlocked_ = false;
  base::Subscriptions subscriptions_;
};

}  // namespace game

template <>
struct base::Names<game::ToolBox::Status> {
  using E = game::ToolBox::Status;
  static constexpr EnumName list[] = {{"Locked", E::Locked}, {"Active", E::Active}, {"New", E::New}, {"Max", E::Max}};
};
