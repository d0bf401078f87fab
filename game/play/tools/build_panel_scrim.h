// Tells the interface which mode the city is in. The board's tiles are visible while planning.
#pragma once

#include "game/ui/binding/view_model.h"

namespace game {

class BuildPanelScrim final : public ViewModelBase {
 public:
  enum class State : int32_t { SHOW_NORMAL, SHOW_BUILD, SHOW_NONE, SHOW_MERGE, SHOW_POST_MERGE };  // NONE: minigame
  State GetState() const;
  bool IsBuildPanel() const { return GetState() == State::SHOW_BUILD; }
  bool IsMergePanel() const { return GetState() == State::SHOW_MERGE; }
  void onStarted() override;
};

// For objects that only developers may see: deactivates them at once.
class BuildEnabled final : public engine::Component {
 public:
  bool IsEnabledForCITest = false;  // unused, but templates still set it
  bool IsEnabledForProduction = false;
  void onCreated() override { object().setActive(IsEnabledForProduction); }
};

}  // namespace game

template <>
struct base::Names<game::BuildPanelScrim::State> {
  using S = game::BuildPanelScrim::State;
  static constexpr EnumName list[] = {{"SHOW_NORMAL", S::SHOW_NORMAL},
                                      {"SHOW_BUILD", S::SHOW_BUILD},
                                      {"SHOW_NONE", S::SHOW_NONE},
                                      {"SHOW_MERGE", S::SHOW_MERGE},
                                      {"SHOW_POST_MERGE", S::SHOW_POST_MERGE}};
};
BINDABLE(BuildPanelScrim, ViewModelBase, GetState, IsBuildPanel, IsMergePanel);
AUTHORED(BuildEnabled, IsEnabledForCITest, IsEnabledForProduction);
