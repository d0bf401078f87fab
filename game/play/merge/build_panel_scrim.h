// Which of its screens the city shows, for whatever in the interface depends on it. The tiles of the board are seen
// while one plans on them.
#pragma once

#include "game/ui/binding/view_model.h"

namespace game {

class BuildPanelScrim final : public ViewModelBase {
 public:
  enum class State : int32_t { SHOW_NORMAL, SHOW_BUILD, SHOW_NONE, SHOW_MERGE, SHOW_POST_MERGE };  // none: a game
  State GetState() const;
  bool IsBuildPanel() const { return GetState() == State::SHOW_BUILD; }
  bool IsMergePanel() const { return GetState() == State::SHOW_MERGE; }
  void onStarted() override;
};

// Stands on what only developers see: it is gone before a player could see it.
class BuildEnabled final : public engine::Component {
 public:
  bool IsEnabledForCITest = false;  // nobody asks any more; templates still say it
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
