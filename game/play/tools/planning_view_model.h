// Shared by the screens that change the city: the current tool, its name, and the cost of the plan. Templates bind to
// it by name.
#pragma once

#include "game/city/planning/build_mode_model.h"
#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

class CitySystems;
struct ProtoBuilding;

std::string ZoneTextName(std::string_view zone);  // as in text keys: "Home" for HOME
// The text key of the current tool with this prefix, for example "BuildModeTip"; empty if it has none.
std::string ToolTextKey(const BuildModeModel& plan, std::string_view prefix);
// A pulsing light from 0 to 1; `frequency` in pulses per second.
float GlowAt(double seconds, float frequency);

class PlanningViewModel : public ViewModelBase {
 public:
  enum class State : int32_t { UNCHANGED, CHANGES };
  float GlowFrequency = 1;
  Observable<bool> Frosting{false};  // a building is held
  Observable<int32_t> PlanningCost{0};

  virtual State GetState() const;  // whether anything is planned
  int32_t GetCost() const { return PlanningCost.Value(); }
  BuildModeType GetSelectedTool() const;
  ZoneType GetSelectedZone() const;
  std::string GetSelectedModeTitleLocKey() const;
  std::string GetToolNameKey() const;
  std::string GetToolTipKey() const;
  const ProtoBuilding* LastTargetProtoData() const;  // the last picked-up building
  bool IsFrosting() const { return Frosting.Value(); }
  float GetGlow() const;

  virtual void StartFrosting() { Frosting.SetValue(true); }
  virtual void StopFrosting() { Frosting.SetValue(false); }

 protected:
  void attach(const CitySystems& systems);
  virtual void changed();  // the plan has changed
  const CitySystems* systems_ = nullptr;
};

}  // namespace game

template <>
struct base::Names<game::PlanningViewModel::State> {
  using S = game::PlanningViewModel::State;
  static constexpr EnumName list[] = {{"UNCHANGED", S::UNCHANGED}, {"CHANGES", S::CHANGES}};
};
BINDABLE(PlanningViewModel, ViewModelBase, GlowFrequency, GetState, GetCost, GetSelectedTool, GetSelectedZone,
         GetSelectedModeTitleLocKey, GetToolNameKey, GetToolTipKey, IsFrosting, GetGlow, StartFrosting, StopFrosting);
