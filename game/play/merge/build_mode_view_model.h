// The sheet of the tool box: first which tool, then what is planned with it, and what that costs.
#pragma once

#include "game/city/planning/build_mode_model.h"
#include "game/play/hud/hud_root.h"
#include "game/ui/binding/view_model.h"

namespace game {

class BuildAllController;
class GameController;
struct ModelRoot;

// Supplies the sheet with values through getters. The inline ones are derived from other getters
// when asked, so they need no state that would have to be kept in step.
class BuildModeViewModel final : public ViewModelBase {
 public:
  // The names are repeated as text in base::Names below; a new value needs its entry there, too.
  enum class State : int32_t { UNCHANGED, CHANGES };
  enum class Page : int32_t { TOOLS, PLAN };

  void Show(BuildAllController& screen, ModelRoot& root);
  void ShowCannotAfford();

  Page GetPage() const;
  State GetState() const;  // anything planned?
  int32_t GetCost() const;
  int32_t GetZoneCost() const;
  BuildModeType GetSelectedTool() const;
  ZoneType GetSelectedZone() const;
  std::string GetSelectedModeTitleLocKey() const;
  std::string GetToolNameKey() const { return toolKey("BuildModeTool"); }
  std::string GetToolTipKey() const;
  std::string GetToolIcon() const;
  // Limits are shown for the zone tool and hidden for the other ones.
  bool ShowZoneLimits() const { return GetSelectedTool() == BuildModeType::ZONE; }
  int32_t GetZoneCount() const;
  int32_t GetZoneLimit() const;
  // Also true above the limit: 8 of 8 and 9 of 8 count as reached, 7 of 8 does not.
  bool AtZoneLimit() const { return GetZoneCount() >= GetZoneLimit(); }
  std::string GetPlanned() const;  // "5 homes, 2 roads"
  int32_t GetMissing() const;      // coins; 0: the player can pay
  // Follows from the missing coins, so the two cannot disagree: 250 missing gives true, 0 gives
  // false.
  bool CannotAfford() const { return GetMissing() > 0; }
  bool CanUndo() const;

  // ---- buttons ----
  void OnApplyButton();
  void OnCloseButton();
  void OnUndoButton();
  void OnToolsButton();  // another tool
  void OnStorageButton();

  void onDestroyed() override;

 private:
  void changed();
  std::string toolKey(const char* prefix) const;
  BuildAllController* screen() const;

  // Weak, so that the sheet does not keep a closed screen alive; it can expire between two calls.
  std::weak_ptr<GameController> screen_;
  // Not owned, and null at first.
  const ModelRoot* root_ = nullptr;
  base::Subscriptions following_;
};

// One tool in the box: what it builds, what that costs, and how many more the city may have.
class BuildToolCell final : public ViewModelBase {
 public:
  enum class State : int32_t { Locked, Active, New, Max };
  // With `zone`, this tells which tool the cell stands for. Both are bound as plain fields, while
  // the state, the cost and the counts are asked through getters.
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
  const ModelRoot* root_ = nullptr;
  base::Subscriptions following_;
};

}  // namespace game

template <>
struct base::Names<game::BuildModeViewModel::State> {
  using S = game::BuildModeViewModel::State;
  static constexpr EnumName list[] = {{"UNCHANGED", S::UNCHANGED}, {"CHANGES", S::CHANGES}};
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
// Members are listed by name: after renaming one in the class, rename it here as well.
BINDABLE(BuildModeViewModel, ViewModelBase, GetPage, GetState, GetCost, GetZoneCost, GetSelectedTool, GetSelectedZone,
         GetSelectedModeTitleLocKey, GetToolNameKey, GetToolTipKey, GetToolIcon, ShowZoneLimits, GetZoneCount,
         GetZoneLimit, AtZoneLimit, GetPlanned, GetMissing, CannotAfford, CanUndo, OnApplyButton, OnCloseButton,
         OnUndoButton, OnToolsButton);
BINDABLE(BuildToolCell, ViewModelBase, mode, zone, GetState, IsLocked, GetNameKey, GetModel, GetCost, GetCount,
         GetStored, HasStored, GetShake, Take);
