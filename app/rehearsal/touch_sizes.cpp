/*
 * Finds widgets that are too small for a finger and letters that are too small to read, and throws
 * with their names. Widgets are measured by simulated taps instead of by their rectangles: from
 * the middle outwards, pressedAt tells who would get a tap at each point, so whatever lies on top
 * makes a target smaller.
 */
#include "app/rehearsal/touch_sizes.h"

#include <algorithm>
#include <cmath>

#include "app/rehearsal/places.h"
#include "base/error/error.h"
#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/input/input_system.h"
#include "game/input/lets_clicks_pass.h"
#include "game/play/markers/guitar_pick.h"
#include "game/ui/widgets/taps.h"

namespace app {

// The widget that a tap at the point of the screen presses; null: none.
static const engine::SceneObject* pressedAt(const glm::vec2& point) {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  for (const engine::Hit& hit : hits) {
    // Disabled widgets do not stop the search; the next hit gets its chance.
    if (!game::InputSystem::Instance().CheckEnabledUI(hit.object.get())) continue;
    if (hit.object->get<engine::IClickHandler>()) return hit.object.get();
    // Something that can be dragged swallows the tap, unless it is marked to let clicks pass.
    // Clicks are tested first, so an object that handles both counts as pressed.
    if (hit.object->get<engine::IDragMoveHandler>() && !hit.object->get<game::LetsClicksPass>()) return nullptr;
  }
  return nullptr;
}

// What is partly hidden does not count, as in lists. Bubbles over the city never count: they move.
static void checkTargets() {
  // The screen is 800 units wide. At 1600 pixels a unit is 2 pixels and a finger 208.
  const float unit = static_cast<float>(engine::screenSize().x) / 800;
  const float finger = 104 * unit;  // 107 units are 9 mm; the steps are coarse
  std::string smallTargets;
  for (engine::Graphic* graphic : engine::World::current().all<engine::Graphic>()) {
    engine::SceneObject& object = graphic->object();
    const auto* button = object.get<engine::Button>();
    if (!graphic->touchTarget || !object.get<engine::IClickHandler>() || object.above<game::GuitarPick>()) continue;
    if ((button && button->tapped.empty()) || object.get<game::TapForwarder>()) continue;
    const engine::Rect& rect = *object.get<engine::Rect>();
    const glm::vec2 middle = middleOf(rect), half = rect.size() * 0.45f * unit;
    const auto answers = [&](const glm::vec2& away) { return pressedAt(middle + away) == &object; };
    // The probes lie at 90% of the way from the middle to the upper and lower edges. If one of
    // them is not answered, the widget counts as partly hidden and is skipped.
    if (whatCovers({middle, &object}) || !answers({0, half.y}) || !answers({0, -half.y})) continue;
    const auto reach = [&](const glm::vec2& direction) {
      float far = 0;
      while (far < finger && answers(direction * (far + unit))) far += unit;
      return far;
    };
    // With a unit of 2 pixels, 50 steps to one side and 52 to the other make 204 pixels. That is
    // below 208, so the widget is reported with 102.
    const glm::vec2 size(reach({1, 0}) + reach({-1, 0}), reach({0, 1}) + reach({0, -1}));
    if (std::min(size.x, size.y) < finger)
      smallTargets += " " + object.name() + " " + std::to_string(std::lround(std::min(size.x, size.y) / unit));
  }
  if (!smallTargets.empty()) throw base::BadOperation("a finger needs 107 units, but these have less:" + smallTargets);
}

// Labels may shrink to fit, but not until they cannot be read.
static void checkTexts() {
  std::string smallTexts;
  for (engine::Label* label : engine::World::current().all<engine::Label>()) {
    const auto isTiny = [](const engine::PlacedText::Letter& letter) { return letter.size < 23.9f; };
    if (!label->object().above<game::GuitarPick>() && std::ranges::any_of(label->placed().letters, isTiny))
      smallTexts += " \"" + label->text() + "\"";
  }
  if (!smallTexts.empty()) throw base::BadOperation("letters need 24 units, but these have less:" + smallTexts);
}

void checkTouchSizes() {
  // Throws before the texts are looked at, so small targets hide small letters until they are
  // gone.
  checkTargets();
  checkTexts();
}

}  // namespace app
