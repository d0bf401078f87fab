/*
 * Switches tab pages, and keeps one chosen id per group in a store that the view models share.
 * `Force` stores the id and raises one event for all groups, on which each listening view model
 * reports `GetState` as changed.
 */
#include "game/ui/widgets/button_groups.h"

#include "base/data/per_run.h"
#include "engine/scene/world.h"

namespace game {

void TabControl::onCreated() {
  for (const TabPage& page : TabPages) {
    if (page.Tab) listen(page.Tab->clicked, [this, page] { OnTabClicked(page); });
  }
}

void TabControl::OnTabClicked(const TabPage& chosen) {
  for (const TabPage& page : TabPages) {
    // Pages are compared, not tabs, so a page shared by two tabs stays active.
    if (page.Page) page.Page->setActive(page.Page == chosen.Page);
  }
}

namespace {
struct Choices {
  std::unordered_map<std::string, std::string> chosen;
  base::Event<> changed;
};
Choices& choices() {
  static base::PerRun<Choices> choices;
  return *choices;
}
}  // namespace

void ButtonGroupViewModel::Force(const std::string& group, const std::string& id) {
  std::string& chosen = choices().chosen[group];
  if (chosen == id) return;
  chosen = id;
  choices().changed.raise();
}

bool ButtonGroupViewModel::GetState() const {
  const auto found = choices().chosen.find(group);
  return found != choices().chosen.end() && found->second == id;
}

void ButtonGroupViewModel::onStarted() {
  Initialize();
  NotifyAllPropertiesChanged();
  if (group.empty()) return engine::destroy(engine::Ref<engine::Component>(*this));
  listen(choices().changed, [this] { NotifyPropertyChanged("GetState"); });
  // Comes after `listen`, so this object hears its own choice. It replaces whatever the group had
  // chosen before.
  if (defaultToSelected) Force(group, id);
}

}  // namespace game
