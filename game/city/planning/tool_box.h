// What the player may build now: which tools are open, what each costs, how many more buildings of its kind the city
// takes, and what is in the store. Quests open and lock tools here.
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
  float GetZonePercent(ZoneType zone) const;  // of the buildings that the city takes, 0 to 1
  int32_t CakeCost(ZoneType zone) const;      // in coins, of the first level
  // Locks a tool, or marks it as new until it is chosen, whatever the city takes.
  void ForceLockZone(ZoneType zone, bool locked);
  void Choose(ZoneType zone);

  // ---- the store ----
  int32_t Placed(const std::string& id) const;  // of what the player owns: in his cities, in the plan and in his hand
  int32_t NumBuildingsStored() const;           // all others
  bool HasStorageBuilding() const;              // false while a quest blocks the store
  void SetBlockStorage(bool blocked);
  bool BlocksStorage() const { return storageBlocked_; }
  std::function<base::OptText()> HeldFromStore;  // the building in the player's hand, until a city has it

  base::Event<> ZonesChanged;  // the player may build more, or something else

 private:
  const CitySession& session_;
  const GameboardModel& board_;
  const BuildModeModel& plan_;
  std::unordered_map<ZoneType, bool> forced_;
  bool storageBlocked_ = false;
  base::Subscriptions following_;
};

}  // namespace game

template <>
struct base::Names<game::ToolBox::Status> {
  using E = game::ToolBox::Status;
  static constexpr EnumName list[] = {{"Locked", E::Locked}, {"Active", E::Active}, {"New", E::New}, {"Max", E::Max}};
};
