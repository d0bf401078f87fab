// The bubbles beside a planned or held building: its buttons, and what releasing it would do.
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

class BuildModeViewModel;
class CitySystems;
struct ProtoBuilding;
class MergeHandleViewModel;

// Over the last planned tile: how many more are allowed.
class ZoningToolViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { MORE, NOMORE };
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems);
  void SetState(bool isShown);
  bool ShowZoneLimits() const;
  int32_t GetZoneCount() const;
  int32_t GetZoneLimit() const;
  bool AtZoneLimit() const { return GetZoneCount() >= GetZoneLimit(); }
  int32_t GetAmountLeft() const { return GetZoneLimit() - GetZoneCount(); }
  State GetState() const { return isShown_ && ShowZoneLimits() && !AtZoneLimit() ? State::MORE : State::NOMORE; }

 private:
  const CitySystems* systems_ = nullptr;
  bool isShown_ = false;
};

// The cost of the plan, for templates. The toolbox shows no button in the city: it would be where the next tap goes.
class CakeToolViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(BuildModeViewModel* sheet, const IObservable<bool>* canConfirm);  // both outlive this, or are null

  bool CanConfirm() const { return canConfirm_ && canConfirm_->Value(); }
  int32_t GetCost() const { return planningCost_ ? planningCost_->Value() : 0; }
  bool HasCost() const { return GetCost() != 0; }
  void ConfirmButton();
  void CancelButton() {}  // the sheet has a button for this
  void onDestroyed() override;

 private:
  engine::Ref<BuildModeViewModel> sheet_;
  const IObservable<bool>* canConfirm_ = nullptr;
  const IObservable<int32_t>* planningCost_ = nullptr;
  base::Subscriptions subscriptions_;
};

// Beside a held building at rest.
class FrostingToolViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(MergeHandleViewModel& handle);

  bool CanConfirm() const;
  bool CanSwap() const;
  bool CanConfirmAny() const { return CanConfirm() || CanSwap(); }
  bool CanRotate() const;
  bool CanAfford() const;
  bool CanStore() const;
  bool CanCancel() const;
  std::string ConfirmIcon() const;
  void RotateButton();
  void CancelButton();
  void StoreButton();
  void ConfirmButton();

 private:
  engine::Ref<MergeHandleViewModel> handle_;
};

// Over a building held above a matching one.
class MergingToolViewModel final : public ViewModelBase {
 public:
  enum class CanAffordState : int32_t { NONE, ONE, MANY };
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, MergeHandleViewModel& handle);

  int32_t GetNumTargets() const;
  CanAffordState GetCanAffordState() const;
  int32_t GetUpgradeCost() const;  // for the whole group, or for one merge if there is no group
  bool CannotAfford() const { return GetCanAffordState() == CanAffordState::NONE; }
  std::string GetBuilding() const;
  std::string GetBetter() const;
  std::string GetPalette() const;  // of the held building
  // The seeds of the held building and of the one below, whose place and colours the result takes; and these colours.
  int32_t GetSeed() const;
  int32_t GetBetterSeed() const;
  std::string GetBetterPalette() const;
  bool MakesMany() const;
  std::string GetResult() const;  // "×3"

 private:
  const ProtoBuilding* heldBuilding() const;  // null once the merge has begun
  const CitySystems* systems_ = nullptr;
  engine::Ref<MergeHandleViewModel> handle_;
};

// What the building below would become.
class MergePanelViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, MergeHandleViewModel& handle, TileCoordinates tile);

  TilePtr GetMergeData() const;
  std::string GetTypeName() const;
  std::string GetNextName() const;  // name of the result
  int32_t GetDensity() const;       // its level
  int32_t GetNextDensity() const { return GetDensity() + 1; }
  std::string GetHintColor() const { return "0095FF"; }
  int32_t GetUpgradeCost() const;
  std::string GetPromise() const;  // its name and level; for an expensive merge, what it will earn
  void OnUpgradButtonPressed();

 private:
  const ProtoBuilding* building() const;
  const CitySystems* systems_ = nullptr;
  engine::Ref<MergeHandleViewModel> mergeHandle_;
  TileCoordinates mergeCoords_;
};

}  // namespace game

template <>
struct base::Names<game::ZoningToolViewModel::State> {
  using S = game::ZoningToolViewModel::State;
  static constexpr EnumName list[] = {{"MORE", S::MORE}, {"NOMORE", S::NOMORE}};
};
template <>
struct base::Names<game::MergingToolViewModel::CanAffordState> {
  using S = game::MergingToolViewModel::CanAffordState;
  static constexpr EnumName list[] = {{"NONE", S::NONE}, {"ONE", S::ONE}, {"MANY", S::MANY}};
};
BINDABLE(ZoningToolViewModel, ViewModelBase, ShowZoneLimits, GetZoneCount, GetZoneLimit, AtZoneLimit, GetAmountLeft,
         GetState);
BINDABLE(CakeToolViewModel, ViewModelBase, CanConfirm, GetCost, HasCost, ConfirmButton, CancelButton);
BINDABLE(MergePanelViewModel, ViewModelBase, GetTypeName, GetNextName, GetDensity, GetNextDensity, GetHintColor,
         GetUpgradeCost, GetPromise, OnUpgradButtonPressed);
BINDABLE(FrostingToolViewModel, ViewModelBase, CanConfirm, CanSwap, CanConfirmAny, CanRotate, CanAfford, CanStore,
         CanCancel, ConfirmIcon, RotateButton, CancelButton, StoreButton, ConfirmButton);
BINDABLE(MergingToolViewModel, ViewModelBase, GetNumTargets, GetCanAffordState, GetUpgradeCost, CannotAfford,
         GetBuilding, GetBetter, GetPalette, GetSeed, GetBetterSeed, GetBetterPalette, MakesMany, GetResult);
