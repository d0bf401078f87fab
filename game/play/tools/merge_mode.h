// The interface over the city while a building is held or the storage is open: the tray with stored buildings, and
// labels at the edges of the screen that point to matching buildings.
#pragma once

#include "game/play/tools/build_tip.h"
#include "game/play/tools/planning_view_model.h"

namespace game {

class GameController;
class MergeController;

// One kind of building in the storage.
struct StorageModel {
  TilePtr Data;  // as it would be placed
  int32_t Placed = 0, Owned = 0;
  friend bool operator==(const StorageModel& a, const StorageModel& b) {
    return a.Data->Id == b.Data->Id && a.Placed == b.Placed && a.Owned == b.Owned;
  }
};
base::OptText HeldNewBuildingId();  // a held building that is in no city yet
// What the player owns but has not placed.
std::vector<StorageModel> StoredBuildings(const CitySystems& systems);

class MergeModeViewModel final : public PlanningViewModel {
 public:
  using ViewModelBase::Initialize;
  void Initialize(MergeController& screen, const CitySystems& systems);
  MergeController* Screen() const;
  void StartFrosting() override;  // removes the held building from the tray
  void StopFrosting() override;

  bool HasStorage() const { return !inventory_.empty(); }
  bool ShowsStorage() const;
  std::vector<StorageModel> GetInventory() const { return inventory_; }
  void RefreshStorage();

  // ---- the last picked-up building ----
  bool IsMergeMode() const { return GetSelectedTool() == BuildModeType::MERGE; }
  bool CanMerge() const { return outlook().canMerge; }
  bool IsMaxLevel() const { return outlook().isMaxLevel; }
  bool NoMergeTargets() const { return IsMergeMode() && outlook().hasNoTargets; }
  bool CanAffordMerge() const { return outlook().canAfford; }
  bool ShowCenterText() const { return IsMergeMode() && outlook().IsHopeless(); }

  void OnApplyButton();
  void OnApplySwap();  // keeps the progress of running constructions
  void OnCloseButton();

 private:
  MergeOutlook outlook() const { return systems_ ? MergeOutlook(*systems_) : MergeOutlook(); }
  std::weak_ptr<GameController> screen_;
  std::vector<StorageModel> inventory_;
};

}  // namespace game

BINDABLE(MergeModeViewModel, PlanningViewModel, HasStorage, ShowsStorage, GetInventory, IsMergeMode, CanMerge,
         IsMaxLevel, NoMergeTargets, CanAffordMerge, ShowCenterText, OnApplyButton, OnApplySwap, OnCloseButton);
