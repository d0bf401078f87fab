// Buttons that belong together: tabs with their pages, and groups in which one is chosen.
#pragma once

#include "engine/ui/widgets/button.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct TabPage {
  engine::Ref<engine::Button> Tab;
  engine::Ref<engine::SceneObject> Page;
};

// Each tab shows its page and hides the others.
class TabControl final : public engine::Component {
 public:
  std::vector<TabPage> TabPages;
  void OnTabClicked(const TabPage& page);
  void onCreated() override;
};

// One choice of a group; all screens that show the group share the selection.
class ButtonGroupViewModel final : public ViewModelBase, public engine::IClickHandler {
 public:
  std::string group, id;
  bool defaultToSelected = false;
  static void Force(const std::string& group, const std::string& id);

  bool GetState() const;
  void OnPointerClicked(engine::PointerEvent&) override { Force(group, id); }
  void onStarted() override;
};

}  // namespace game

AUTHORED(TabPage, Tab, Page);
AUTHORED(TabControl, TabPages);
BINDABLE(ButtonGroupViewModel, ViewModelBase, group, id, defaultToSelected, GetState);
