/*
 * Stacks panels at the lower edge and slides one stack out before the next comes in. `Show` and
 * `Register` only note what is wanted and switch updates on; the next `onUpdate` places new
 * panels, swaps the chains and switches updates off again. A chain follows the `parent` ids from
 * the top panel down, looked up afresh each time, so a panel added later can still join it.
 */
#include "game/play/hud/hud_panels.h"

#include "engine/scene/world.h"
#include "engine/ui/rect.h"

namespace game {

HUDPanels* HUDPanels::Instance() { return engine::singleton<HUDPanels>.get(); }

// Several calls before the next update leave only the last id. Without an instance the call does
// nothing.
void HUDPanels::Show(const std::string& id) {
  if (HUDPanels* panels = Instance()) {
    panels->nextId_ = id;
    panels->setUpdates(Updates::Update);
  }
}

void HUDPanels::onCreated() { engine::singleton<HUDPanels> = this; }

float HUDPanels::bottom() const { return object().get<engine::Rect>()->corners()[0].y; }

HUDPanel* HUDPanels::Find(const std::string& id) const {
  const auto found = panels_.find(id);
  return found == panels_.end() ? nullptr : found->second.get();
}

// Ends at an id that is not registered. The limit on the size keeps parents that form a circle
// from looping forever.
std::vector<HUDPanel*> HUDPanels::chain(HUDPanel* top) const {
  std::vector<HUDPanel*> found;
  for (HUDPanel* panel = top; panel && found.size() < panels_.size(); panel = Find(panel->parent))
    found.push_back(panel);
  return found;
}

bool HUDPanels::Showing(const std::string& id) const {
  const auto panels = chain(top_.get());
  return std::any_of(panels.begin(), panels.end(), [&](const HUDPanel* panel) { return panel->id == id; });
}

void HUDPanels::Register(HUDPanel& panel) {
  engine::Ref<HUDPanel>& entry = panels_[panel.id];
  if (entry && entry.get() != &panel) entry->cleanUp();
  entry = panel;
  newPanels_.emplace_back(panel);
  panel.object().setParent(&object());
  setUpdates(Updates::Update);
}

// All panels of a chain move together; a panel in both chains stays where it is.
float HUDPanels::hideChain() {
  const auto panels = chain(top_.get());
  if (panels.empty()) return 0;
  // Far enough for the top panel to end just below the edge: with the edge at 0, a top panel 100
  // high whose bottom is at 60 moves by 160.
  const float distance = panels.front()->bottom() - (bottom() - panels.front()->height());
  for (HUDPanel* panel : panels)
    panel->slide(panel->bottom() - distance, std::abs(distance) / OutSpeed, EaseOutType, HUDPanel::Way::Out);
  return std::abs(distance) / OutSpeed;
}

void HUDPanels::showChain(float delaySeconds) {
  const auto panels = chain(top_.get());
  float totalHeight = 0, above = 0;
  for (const HUDPanel* panel : panels) totalHeight += panel->height();
  if (panels.empty()) return;
  const float distance = totalHeight;
  for (HUDPanel* panel : panels) {
    above += panel->height();
    // With the edge at 0, a panel 100 high on one 60 high gets its bottom at 60, and the lower one
    // at 0.
    const float panelBottom = bottom() + totalHeight - above;
    if (!panel->object().activeSelf()) panel->setBottom(panelBottom - distance);
    panel->object().setActive(true);
    panel->slide(panelBottom, distance / InSpeed, EaseInType, HUDPanel::Way::In, delaySeconds);
  }
}

void HUDPanels::onUpdate() {
  for (const auto& panel : std::exchange(newPanels_, {})) {
    if (!panel) continue;
    // Draw each panel behind the one below it.
    const auto line = chain(panel.get());
    // Goes from the edge upwards, so that each panel is compared with a parent that already has
    // its final place.
    for (size_t index = line.size(); index-- > 1;) {
      const int siblingIndex = line[index]->object().siblingIndex();
      if (siblingIndex < line[index - 1]->object().siblingIndex())
        line[index - 1]->object().setSiblingIndex(siblingIndex);
    }
    panel->setBottom(bottom() - panel->height());
    panel->object().setActive(false);
  }
  if (!nextId_.empty()) {  // even for the same id: one of its panels may have been added or replaced
    const float leaveSeconds = hideChain();
    topId_ = nextId_;
    top_ = Find(topId_);
    showChain(leaveSeconds);
    Changed.raise();
  }
  setUpdates(Updates::None);
}

// ---- a single panel -------------------------------------------------------------------------------------------------

void HUDPanel::onCreated() {
  HUDPanels* panels = HUDPanels::Instance();
  if (!panels || object().parent() == &panels->object()) {
    if (panels) panels->Register(*this);
    return;
  }
  // Has to be read before `Register`, which makes the panels' object the parent.
  owner_ = object().parent();
  panels->Register(*this);
}

float HUDPanel::bottom() const { return object().get<engine::Rect>()->corners()[0].y; }
float HUDPanel::height() const {
  const auto corners = object().get<engine::Rect>()->corners();
  return corners[2].y - corners[0].y;
}

void HUDPanel::setBottom(float y) {
  glm::vec3 position = transform().position();
  position.y += y - bottom();
  transform().setPosition(position);
}

void HUDPanel::slide(float to, float seconds, Ease ease, Way way, float delaySeconds) {
  const bool leaves = way == Way::Out;
  const float from = bottom();
  slide_.Reset();
  // `hideChain` may just have sent this panel out. The reset above cancels that, so a panel of
  // both chains need not move.
  if (!leaves && to <= from) return;  // already there
  slide_.Number(
      object(), from, to, seconds, ease, [this](float y) { setBottom(y); }, delaySeconds,
      [this, leaves] {
        if (!leaves) return;
        object().setActive(false);
        cleanUp();
      });
}

void HUDPanel::cleanUp() {
  // An owner that was set and is gone differs from one never set: a panel declared directly under
  // `HUDPanels` has none and stays.
  if (!object().activeSelf() && owner_.id() != engine::Ref<engine::SceneObject>().id() && !owner_)
    engine::destroy(engine::Ref<engine::SceneObject>(object()));
}

}  // namespace game
