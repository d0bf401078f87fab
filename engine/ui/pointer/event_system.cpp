/*
 * Turns the touches and the mouse state of a frame into calls on the handlers of the objects under
 * them. Each frame, process first clears a selection that was touched beside, then hands over to
 * the input module or, without one, to distributeTouches. That runs begin, move and end for each
 * finger, with the mouse as one more finger. Between begin and end, presses_ remembers which
 * button and which draggable object a finger holds, so later movements reach these even when the
 * finger has left them.
 */
#include "engine/ui/pointer/event_system.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "base/data/per_run.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/pointer/pick.h"

namespace engine {

static base::PerRun<EventSystem> currentSystem;
EventSystem& EventSystem::current() { return *currentSystem; }

// Whether a small button is part of a larger one, such as the cross in the corner of a card that takes all touches.
static bool liesOn(const SceneObject& small, const SceneObject& large) {
  const Rect *rect = small.get<Rect>(), *ground = large.get<Rect>();
  if (!rect || !ground) return false;
  // All four corners must lie inside, so a button that sticks out of the larger one does not count
  // as part of it.
  return std::ranges::all_of(rect->corners(), [&](const glm::vec3& corner) { return ground->contains(corner); });
}

void EventSystem::findHits(const glm::vec2& screenPoint, std::vector<Hit>& found) const {
  std::vector<Canvas*> canvases;
  Canvas::all().walk([&](Canvas& canvas) { canvases.push_back(&canvas); });
  // A higher order is in front; canvases of equal order stay as the walk gave them.
  std::stable_sort(canvases.begin(), canvases.end(),
                   [](const Canvas* a, const Canvas* b) { return a->order > b->order; });
  // The caller's list may already hold hits, so this call's own ones start here.
  const size_t top = found.size();
  std::vector<Canvas::Touched> touched;
  std::optional<Hit> nearMiss;
  float nearest = 0;
  for (const Canvas* canvas : canvases) {
    touched.clear();
    canvas->findHits(screenPoint, touched);
    for (const auto& [object, distance] : touched) {
      if (distance == 0) {
        // Distance 0 is a direct hit, anything else a near miss. A near miss counts just until the
        // first direct hit, so a button further back cannot take a touch from what covers it.
        found.push_back({object, canvas->camera(), 0});
      } else if (found.size() == top && (!nearMiss || distance < nearest) && object->get<IClickHandler>()) {
        nearMiss = {object, canvas->camera(), 0};
        nearest = distance;
      }
    }
  }
  // The near miss goes first if nothing was hit, if the top object takes no clicks, or if the
  // button lies wholly on that top object. Otherwise the clickable object that was really hit
  // wins.
  if (nearMiss && (found.size() == top || !found[top].object->get<IClickHandler>() ||
                   liesOn(*nearMiss->object, *found[top].object)))
    found.insert(found.begin() + static_cast<std::ptrdiff_t>(top), *nearMiss);
  // Sorting by distance starts here, so the interface keeps its own order in front of the scene.
  const auto first = static_cast<std::ptrdiff_t>(found.size());
  PickBox::all().walk([&](PickBox& box) {
    if (box.gone()) return;
    Camera* camera = Camera::forLayer(box.object().layer());
    const auto distance = camera ? box.distance(camera->ray(screenPoint)) : std::nullopt;
    if (distance) found.push_back({&box.object(), camera, *distance});
  });
  std::stable_sort(found.begin() + first, found.end(),
                   [](const Hit& a, const Hit& b) { return a.distance < b.distance; });
}

void EventSystem::select(const Ref<SceneObject>& object) {
  if (object == selected_) return;
  // The new selection is in place before any handler runs, so a handler that asks for it gets the
  // new object. The old object hears of the change first.
  const Ref<SceneObject> before = std::exchange(selected_, object);
  if (before) eachWithRole<ISelectedHandler>(*before, [](ISelectedHandler& role) { role.OnSelected(false); });
  if (object) eachWithRole<ISelectedHandler>(*object, [](ISelectedHandler& role) { role.OnSelected(true); });
}

void EventSystem::dropSelection() {
  if (!selected_) return;
  // A touch beside the selected text field ends the typing.
  const auto misses = [&](const glm::vec2& position) {
    std::vector<Hit> found;
    findHits(position, found);
    // The selected object may be anywhere among the hits; being covered by another one is not a
    // miss.
    return std::none_of(found.begin(), found.end(), [&](const Hit& hit) { return hit.object == selected_; });
  };
  for (const Touch& touch : input().touches()) {
    if (touch.phase == TouchPhase::Began && misses(touch.position)) return select({});
  }
  if (input().mouse().wentDown[0] && misses(input().mouse().position)) select({});
}

void EventSystem::process() {
  dropSelection();
  // A module replaces all that follows, including OnUpdateSelected, which is then not called from
  // here.
  if (inputModule_) return inputModule_();
  distributeTouches();
  if (selected_) eachWithRole<ISelectedHandler>(*selected_, [](ISelectedHandler& role) { role.OnUpdateSelected(); });
}

// ---- the simple rule ----------------------------------------------------------------------------------------------

void EventSystem::distributeTouches() {
  constexpr int kMouseId = -1;
  // begin and move set this mark again; a press still without it after all input has been handled
  // has lost its finger.
  for (Press& press : presses_) press.wasSeenThisFrame = false;
  for (const Touch& touch : input().touches()) {
    if (touch.phase == TouchPhase::Began) begin(touch.finger, touch.position);
    // This also runs in the first and last frame of a touch. A drag thus gets a first move with
    // delta 0, and the click test at the end uses the final position.
    move(touch.finger, touch.position);
    if (touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled)
      end(touch.finger, touch.phase == TouchPhase::Ended ? Release::Click : Release::Cancel);
  }
  const Mouse& mouse = input().mouse();
  // Down and up can fall into the same frame; in this order they still make a complete click.
  if (mouse.wentDown[0]) begin(kMouseId, mouse.position);
  if (mouse.down[0] || mouse.wentUp[0]) move(kMouseId, mouse.position);
  if (mouse.wentUp[0]) end(kMouseId, mouse.cancelled ? Release::Cancel : Release::Click);
  if (mouse.wheel != 0) {
    std::vector<Hit> found;
    findHits(mouse.position, found);
    // The wheel goes to the first object from the top that can scroll, and to no other.
    for (const Hit& hit : found) {
      const auto role = hit.object->get<IScrollHandler>();
      if (!role) continue;
      role->OnScroll(mouse.position, mouse.wheel * 100);
      break;
    }
  }
  // The fingers are collected first because end erases from presses_, which would upset a loop
  // over it.
  std::vector<int> lost;
  for (const Press& press : presses_) {
    if (!press.wasSeenThisFrame) lost.push_back(press.finger);
  }
  for (const int finger : lost) end(finger, Release::Cancel);
}

void EventSystem::begin(int finger, const glm::vec2& position) {
  std::vector<Hit> found;
  findHits(position, found);
  Press press{finger};
  press.event.position = press.event.pressPosition = position;
  press.wasSeenThisFrame = true;
  // Goes from the top down and takes the first clickable object as the button. The walk ends at a
  // draggable object or at a button without IAllowsDragInput. With such a button on a list, the
  // button gets the press and the list the drag.
  for (const Hit& hit : found) {
    const bool canBeDragged = hit.object->get<IDragMoveHandler>();
    if (canBeDragged) press.dragged = hit.object;
    press.event.currentRaycast = hit;
    IClickHandler* click = press.button ? nullptr : hit.object->get<IClickHandler>();
    if (click) press.button = hit.object;
    // A button keeps the touch to itself unless it lets a list behind it be dragged.
    if (canBeDragged || (click && !dynamic_cast<IAllowsDragInput*>(click))) break;
  }
  // Keeps at most one press for each finger; move and end rely on this, as they handle the first
  // match.
  std::erase_if(presses_, [finger](const Press& old) { return old.finger == finger; });
  presses_.push_back(press);
  if (press.dragged) {
    eachWithRole<IDragStartHandler>(*press.dragged, [&](IDragStartHandler& role) { role.OnDragStarted(press.event); });
  }
  if (press.button) {
    eachWithRole<IPressHandler>(*press.button, [&](IPressHandler& role) { role.OnPointerPressed(press.event); });
  }
}

void EventSystem::releaseButton(Press& press, Release release) {
  // Taking the button out of the press first means that it is released once, however often this is
  // called.
  const Ref<SceneObject> button = std::exchange(press.button, nullptr);
  if (!button) return;
  if (release == Release::Click)
    eachWithRole<IClickHandler>(*button, [&](IClickHandler& role) { role.OnPointerClicked(press.event); });
  else
    eachWithRole<IAntiClickHandler>(*button, [&](IAntiClickHandler& role) { role.OnAntiClick(press.event); });
  // Tested again, as the handlers above may have destroyed the object.
  if (button)
    eachWithRole<IReleaseHandler>(*button, [&](IReleaseHandler& role) { role.OnPointerReleased(press.event); });
}

bool isClick(const PointerEvent& press) {
  constexpr float kSlipMillimetres = 1.5f, kMillimetresPerInch = 25.4f, kSlipShare = 0.03f;
  const glm::vec2 size = screenSize();
  const float shorter = std::min(size.x, size.y);
  const float scale = size.x / static_cast<float>(std::max(1, screen().native().x));  // the picture may be coarser
  // At 320 dpi and full resolution, 1.5 mm are about 19 pixels. Without a known dpi, a screen 1080
  // pixels wide on its shorter side allows 32. The result is never below 16.
  const float slip =
      screen().dpi() > 0 ? kSlipMillimetres / kMillimetresPerInch * screen().dpi() * scale : kSlipShare * shorter;
  const glm::vec2 movement = press.position - press.pressPosition;
  return glm::length(movement) <= std::max(slip, 16.0f);
}

void EventSystem::move(int finger, const glm::vec2& position) {
  for (size_t i = 0; i < presses_.size(); ++i) {
    if (presses_[i].finger != finger) continue;
    Press press = presses_[i];
    press.wasSeenThisFrame = true;
    press.event.delta = position - press.event.position;
    press.event.position = position;
    // Slipping too far cancels the button for good: coming back does not restore it. A drag goes
    // on regardless.
    if (!isClick(press.event)) releaseButton(press, Release::Cancel);
    presses_[i] = press;
    if (!press.dragged) return;
    return eachWithRole<IDragMoveHandler>(*press.dragged,
                                          [&](IDragMoveHandler& role) { role.OnDragMoved(press.event); });
  }
}

void EventSystem::end(int finger, Release release) {
  const auto found =
      std::find_if(presses_.begin(), presses_.end(), [finger](const Press& press) { return press.finger == finger; });
  if (found == presses_.end()) return;
  Press press = *found;
  // The press leaves the list before any handler runs. The button is told first, then the dragged
  // object, which is not told whether the touch was cancelled.
  presses_.erase(found);
  releaseButton(press, release);
  if (press.dragged) {
    eachWithRole<IDragStopHandler>(*press.dragged, [&](IDragStopHandler& role) { role.OnDragStopped(press.event); });
  }
}

}  // namespace engine
