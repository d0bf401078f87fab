// The bubbles beside what is planned or held: its buttons, and what letting go would make of it.
#pragma once

#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

class MergeHandleViewModel;

// Over the tile that was planned last: how many more the city may have.
class ZoningToolViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { MORE, NOMORE };
  void SetState(bool shown);
  bool ShowZoneLimits() const;
  int32_t GetZoneCount() const;
  int32_t GetZoneLimit() const;
  bool AtZoneLimit() const { return GetZoneCount() >= GetZoneLimit(); }
  int32_t GetAmountLeft() const { return GetZoneLimit() - GetZoneCount(); }
  State GetState() const { return shown_ && ShowZoneLimits() && !AtZoneLimit() ? State::MORE : State::NOMORE; }

 private:
  bool shown_ = false;
};

// Beside a building that rests in the hand.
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
  void onDestroyed() override;

 private:
  engine::Ref<MergeHandleViewModel> handle_;
  base::Subscriptions following_;
};

// Over a building that hangs above its twin.
class MergingToolViewModel final : public ViewModelBase {
 public:
  enum class CanAffordState : int32_t { NONE, ONE, MANY };
  using ViewModelBase::Initialize;
  void Initialize(MergeHandleViewModel& handle);

  int32_t GetNumTargets() const;
  CanAffordState GetCanAffordState() const;
  int32_t GetUpgradeCost() const;  // of the group; of one step while there is none
  bool CannotAfford() const { return GetCanAffordState() == CanAffordState::NONE; }
  std::string GetBuilding() const;
  std::string GetBetter() const;
  bool MakesMany() const;
  std::string GetResult() const;  // "×3"
  void onDestroyed() override;

 private:
  engine::Ref<MergeHandleViewModel> handle_;
  base::Subscriptions following_;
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
BINDABLE(FrostingToolViewModel, ViewModelBase, CanConfirm, CanSwap, CanConfirmAny, CanRotate, CanAfford, CanStore,
         CanCancel, ConfirmIcon, RotateButton, CancelButton, StoreButton, ConfirmButton);
BINDABLE(MergingToolViewModel, ViewModelBase, GetNumTargets, GetCanAffordState, GetUpgradeCost, CannotAfford,
         GetBuilding, GetBetter, MakesMany, GetResult);
