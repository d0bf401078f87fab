// What both screens know in which the player changes his city: the tool in his hand, what it is called, and what the
// plan costs. Templates bind to it by name.
#pragma once

#include "game/city/planning/build_mode_model.h"
#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct ModelRoot;
struct ProtoBuilding;

// The text about the tool in the hand that begins so, "BuildModeTip" for example; empty where it has none.
std::string ZoneWord(std::string_view name);  // "Home" for HOME, as the texts know it
std::string ToolTextKey(const BuildModeModel& plan, std::string_view beginning);
// Light that comes and goes, from 0 to 1, so often a second.
float GlowAt(double seconds, float frequency);

class PlanningViewModel : public ViewModelBase {
 public:
  enum class State : int32_t { UNCHANGED, CHANGES };
  float GlowFrequency = 1;
  Observable<bool> Frosting{false};  // a building hangs in the hand
  Observable<int32_t> PlanningCost{0};

  virtual State GetState() const;  // anything planned?
  int32_t GetCost() const { return PlanningCost.Value(); }
  BuildModeType GetSelectedTool() const;
  ZoneType GetSelectedZone() const;
  std::string GetSelectedModeTitleLocKey() const;
  std::string GetToolNameKey() const;
  std::string GetToolTipKey() const;
  const ProtoBuilding* LastTargetProtoData() const;  // that was taken up last
  bool IsFrosting() const { return Frosting.Value(); }
  float GetGlow() const;

  virtual void StartFrosting() { Frosting.SetValue(true); }
  virtual void StopFrosting() { Frosting.SetValue(false); }
  void onDestroyed() override;

 protected:
  void follow(ModelRoot& root);
  virtual void changed();  // the plan
  const ModelRoot* root_ = nullptr;
  base::Subscriptions following_;
};

}  // namespace game

template <>
struct base::Names<game::PlanningViewModel::State> {
  using S = game::PlanningViewModel::State;
  static constexpr EnumName list[] = {{"UNCHANGED", S::UNCHANGED}, {"CHANGES", S::CHANGES}};
};
BINDABLE(PlanningViewModel, ViewModelBase, GlowFrequency, GetState, GetCost, GetSelectedTool, GetSelectedZone,
         GetSelectedModeTitleLocKey, GetToolNameKey, GetToolTipKey, IsFrosting, GetGlow, StartFrosting, StopFrosting);
