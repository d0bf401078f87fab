// The sheet of the toolbox: first the choice of tools, then the plan and its cost.
#pragma once

#include "engine/motion/color.h"
#include "game/city/planning/build_mode_model.h"
#include "game/play/hud/tool_shake.h"
#include "game/play/tools/planning_view_model.h"
#include "game/ui/binding/view_model.h"

namespace game {

class BuildAllController;
class GameController;
struct CityRoot;

class BuildModeViewModel final : public PlanningViewModel {
 public:
  enum class Page : int32_t { TOOLS, PLAN };
  enum class ZoneDrawerState : int32_t { CLOSED, OPEN };
  engine::Color32 EraseModeColor, RoadModeColor, HomeModeColor, ShopModeColor, OfficeModeColor, FactoryModeColor;

  using ViewModelBase::Initialize;
  void Initialize(BuildAllController& screen, const CitySystems& systems);
  void ShowCannotAfford();
  void ShowPaidPlan(bool on);  // shows the paid plan until the sheet has left
  bool IsPaid() const { return stateWhenPaid_.has_value(); }

  Page GetPage() const;
  State GetState() const override;
  int32_t GetZoneCost() const;
  ZoneDrawerState GetZoneDrawerState() const { return ZoneDrawerState::OPEN; }
  std::string GetSelectedModeColor() const;  // hex, for rich text: "F2694F"
  std::string GetToolIcon() const;
  bool ShowZoneLimits() const { return GetSelectedTool() == BuildModeType::ZONE; }
  int32_t GetZoneCount() const;
  int32_t GetZoneLimit() const;
  bool AtZoneLimit() const { return GetZoneCount() >= GetZoneLimit(); }
  std::string GetPlanned() const;  // "5 homes, 2 roads"
  int32_t GetMissing() const;      // missing coins; 0 if affordable
  bool CannotAfford() const { return GetMissing() > 0; }

  // ---- buttons ----
  void OnApplyButton();
  void OnApplySwap();       // keeps the progress of running constructions
  void OnNothingPlanned();  // a tap on the pale button
  void OnCloseButton();
  void OnUndoButton();
  void OnToolsButton();  // back to the choice of tools

 protected:
  void changed() override;

 private:
  BuildAllController* screen() const;
  std::weak_ptr<GameController> screen_;
  std::optional<State> stateWhenPaid_;  // the state in which it was paid
};

// One tool in the box: what it builds, its cost, and how many more are allowed.
class BuildToolCell final : public ViewModelBase {
 public:
  enum class State : int32_t { Locked, Active, New, Max };
  BuildModeType mode = BuildModeType::ZONE;
  ZoneType zone = ZoneType::EMPTY;

  State GetState() const;
  bool IsLocked() const { return GetState() == State::Locked; }
  std::string GetNameKey() const;
  std::string GetModel() const;
  int32_t GetCost() const;
  std::string GetCount() const;  // "6/8"
  int32_t GetStored() const;
  bool HasStored() const { return GetStored() > 0; }
  BuildToolShake GetShake() const;
  void Take();

  void onStarted() override;

 private:
  const CityRoot* root_ = nullptr;
};

}  // namespace game

template <>
struct base::Names<game::BuildModeViewModel::ZoneDrawerState> {
  using S = game::BuildModeViewModel::ZoneDrawerState;
  static constexpr EnumName list[] = {{"CLOSED", S::CLOSED}, {"OPEN", S::OPEN}};
};
template <>
struct base::Names<game::BuildModeViewModel::Page> {
  using P = game::BuildModeViewModel::Page;
  static constexpr EnumName list[] = {{"TOOLS", P::TOOLS}, {"PLAN", P::PLAN}};
};
template <>
struct base::Names<game::BuildToolCell::State> {
  using S = game::BuildToolCell::State;
  static constexpr EnumName list[] = {{"Locked", S::Locked}, {"Active", S::Active}, {"New", S::New}, {"Max", S::Max}};
};
BINDABLE(BuildModeViewModel, PlanningViewModel, EraseModeColor, RoadModeColor, HomeModeColor, ShopModeColor,
         OfficeModeColor, FactoryModeColor, GetPage, GetZoneCost, GetZoneDrawerState, GetSelectedModeColor, GetToolIcon,
         ShowZoneLimits, GetZoneCount, GetZoneLimit, AtZoneLimit, GetPlanned, GetMissing, CannotAfford, OnApplyButton,
         OnApplySwap, OnNothingPlanned, OnCloseButton, OnUndoButton, OnToolsButton);
BINDABLE(BuildToolCell, ViewModelBase, mode, zone, GetState, IsLocked, GetNameKey, GetModel, GetCost, GetCount,
         GetStored, HasStored, GetShake, Take);
