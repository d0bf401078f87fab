// Finds what lies under a finger, remembers which object is selected, and once a frame lets the game's input module
// distribute the touches. Until the game has set one, presses, clicks and drags reach the top object by a simple rule:
// the first screens need a way to try again before the rest of the game exists.
#pragma once

#include <functional>
#include <vector>

#include "engine/ui/pointer/pointer_handlers.h"

namespace engine {

class EventSystem {
 public:
  static EventSystem& current();  // of this run

  // The interface first, topmost before what it covers; then pick volumes of the scene, nearest first. Where no button
  // is on top, the nearest small one beside the point comes first.
  void findHits(const glm::vec2& screenPoint, std::vector<Hit>& found) const;

  void select(const Ref<SceneObject>& object);  // null clears the selection
  SceneObject* selected() const { return selected_.get(); }

  // An empty function restores the simple rule.
  void setInputModule(std::function<void()> process) { inputModule_ = std::move(process); }

  void process();  // once a frame

 private:
  struct Press {  // a finger or the mouse, by the simple rule
    int finger = 0;
    PointerEvent event;
    Ref<SceneObject> button, dragged;
    bool wasSeenThisFrame = false;
  };
  void begin(int finger, const glm::vec2& position);
  void move(int finger, const glm::vec2& position);
  enum class Release : uint8_t { Click, Cancel };
  void end(int finger, Release release);
  static void releaseButton(Press& press, Release release);  // of its button
  void distributeTouches();
  void dropSelection();

  std::function<void()> inputModule_;
  Ref<SceneObject> selected_;
  std::vector<Press> presses_;
};

// Whether a press has moved so little that it still counts as a click.
bool isClick(const PointerEvent& press);

// Every component of the object that has the role, in their order.
template <class Role, class F>
void eachWithRole(SceneObject& object, F&& call);

}  // namespace engine

#include "engine/scene/object.h"

namespace engine {

template <class Role, class F>
void eachWithRole(SceneObject& object, F&& call) {
  for (size_t i = 0; i < object.components().size(); ++i) {
    Component& component = *object.components()[i];
    if (component.gone()) continue;
    if (Role* role = detail::cast<Role>(component)) call(*role);
  }
}

}  // namespace engine
