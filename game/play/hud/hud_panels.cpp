#include "game/play/hud/hud_panels.h"

#include "engine/scene/world.h"
#include "engine/ui/rect.h"

namespace game {

HUDPanels* HUDPanels::Instance() { return engine::singleton<HUDPanels>.get(); }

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

std::vector<HUDPanel*> HUDPanels::chain(HUDPanel* top) const {
  std::vector<HUDPanel*> found;
  for (HUDPanel* at = top; at && found.size() < panels_.size(); at = Find(at->parent)) found.push_back(at);
  return found;
}

bool HUDPanels::Showing(const std::string& id) const {
  const auto shown = chain(top_.get());
  return std::any_of(shown.begin(), shown.end(), [&](const HUDPanel* panel) { return panel->id == id; });
}

void HUDPanels::Register(HUDPanel& panel) {
  engine::Ref<HUDPanel>& place = panels_[panel.id];
  if (place && place.get() != &panel) place->cleanUp();
  place = panel;
  newPanels_.emplace_back(panel);
  panel.object().setParent(&object());
  setUpdates(Updates::Update);
}

// All panels of a chain move together; a panel in both chains stays where it is.
float HUDPanels::hideChain() {
  const auto panels = chain(top_.get());
  if (panels.empty()) return 0;
  const float way = panels.front()->bottom() - (bottom() - panels.front()->height());
  for (HUDPanel* panel : panels) panel->slide(panel->bottom() - way, std::abs(way) / OutSpeed, EaseOutType, true);
  return std::abs(way) / OutSpeed;
}

void HUDPanels::showChain(float after) {
  const auto panels = chain(top_.get());
  float all = 0, above = 0;
  for (const HUDPanel* panel : panels) all += panel->height();
  if (panels.empty()) return;
  const float way = all;
  for (HUDPanel* panel : panels) {
    above += panel->height();
    const float place = bottom() + all - above;
    if (!panel->object().activeSelf()) panel->setBottom(place - way);
    panel->object().setActive(true);
    panel->slide(place, way / InSpeed, EaseInType, false, after);
  }
}

void HUDPanels::onUpdate() {
  for (const auto& panel : std::exchange(newPanels_, {})) {
    if (!panel) continue;
    // Draw each panel behind the one below it.
    const auto line = chain(panel.get());
    for (size_t below = line.size(); below-- > 1;) {
      const int place = line[below]->object().siblingIndex();
      if (place < line[below - 1]->object().siblingIndex()) line[below - 1]->object().setSiblingIndex(place);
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
  owner_ = object().parent();
  panels->Register(*this);
}

float HUDPanel::bottom() const { return object().get<engine::Rect>()->corners()[0].y; }
float HUDPanel::height() const {
  const auto corners = object().get<engine::Rect>()->corners();
  return corners[2].y - corners[0].y;
}

void HUDPanel::setBottom(float y) {
  glm::vec3 at = transform().position();
  at.y += y - bottom();
  transform().setPosition(at);
}

void HUDPanel::slide(float to, float seconds, Ease ease, bool leaves, float after) {
  const float from = bottom();
  slide_.Reset();
  if (!leaves && to <= from) return;  // already there
  slide_.Number(
      object(), from, to, seconds, ease, [this](float y) { setBottom(y); }, after,
      [this, leaves] {
        if (!leaves) return;
        object().setActive(false);
        cleanUp();
      });
}

void HUDPanel::cleanUp() {
  if (!object().activeSelf() && owner_.id() != engine::Ref<engine::SceneObject>().id() && !owner_)
    engine::destroy(engine::Ref<engine::SceneObject>(object()));
}

}  // namespace game
