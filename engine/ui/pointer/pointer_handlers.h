// How objects react to touches: their components implement these interfaces. The game's dispatcher decides which object
// gets a touch; until there is one, the event system uses its own simple rule.
#pragma once

#include <glm/vec2.hpp>

#include "engine/scene/ref.h"

namespace engine {

class Camera;
class SceneObject;

// One thing under a point of the screen.
struct Hit {
  Ref<SceneObject> object;
  Ref<Camera> camera;  // that shows it
  float distance = 0;  // from the camera; 0 for the interface
};

// Positions are in pixels, from the bottom left of the screen. Handlers may change the record and pass it on.
struct PointerEvent {
  enum class Button { Primary, Secondary, Middle };
  glm::vec2 position{0};
  glm::vec2 pressPosition{0};
  glm::vec2 delta{0};
  Button button = Button::Primary;
  Hit currentRaycast;
  bool isRepeated = false;  // right after another click; for `OnPointerClicked`, one on the same object
};

// The whole game uses these function names, so keep them.
struct IPressHandler {
  virtual ~IPressHandler() = default;
  virtual void OnPointerPressed(PointerEvent& event) = 0;
};
struct IReleaseHandler {
  virtual ~IReleaseHandler() = default;
  virtual void OnPointerReleased(PointerEvent& event) = 0;
};
struct IClickHandler {
  virtual ~IClickHandler() = default;
  virtual void OnPointerClicked(PointerEvent& event) = 0;
};
struct IAntiClickHandler {
  virtual ~IAntiClickHandler() = default;
  virtual void OnAntiClick(PointerEvent& event) = 0;
};
struct IHoldHandler {
  virtual ~IHoldHandler() = default;
  virtual void OnPointerHeld(PointerEvent& event) = 0;
};
struct IDragStartHandler {
  virtual ~IDragStartHandler() = default;
  virtual void OnDragStarted(PointerEvent& event) = 0;
};
struct IDragMoveHandler {
  virtual ~IDragMoveHandler() = default;
  virtual void OnDragMoved(PointerEvent& event) = 0;
};
struct IDragStopHandler {
  virtual ~IDragStopHandler() = default;
  virtual void OnDragStopped(PointerEvent& event) = 0;
};
// `position` holds angle and distance of the two fingers.
struct ITwistPinchHandler {
  virtual ~ITwistPinchHandler() = default;
  virtual void OnTwistPinch(PointerEvent& pair) = 0;
};
// `position` is the point between the two fingers.
struct ITiltPeekHandler {
  virtual ~ITiltPeekHandler() = default;
  virtual void OnBeginTiltPeek(PointerEvent& middle) = 0;
  virtual void OnTiltPeek(PointerEvent& middle) = 0;
  virtual void OnEndTiltPeek(PointerEvent& middle) = 0;
};
struct IScrollHandler {
  virtual ~IScrollHandler() = default;
  virtual void OnScroll(glm::vec2 position, float scrollAmount) = 0;
};
// For buttons: a press on this object can still drag what is behind it.
struct IAllowsDragInput {
  virtual ~IAllowsDragInput() = default;
};
// The selected object gets a turn each frame: text fields read the keys in it.
struct ISelectedHandler {
  virtual ~ISelectedHandler() = default;
  virtual void OnUpdateSelected() = 0;
  virtual void OnSelected(bool) {}
};

}  // namespace engine
