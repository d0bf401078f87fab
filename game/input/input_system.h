// Decides who gets a finger. The event system only tells what lies under it; here one object becomes its button (press,
// hold, then click or anti-click) and one its drag target. Two fingers on the same drag target twist, pinch and tilt.
// What nothing else takes goes to the `CatchAllObject`, the board's camera.
//
//   InputModule::Install();   // once in each run: from now on touches, mouse and keys come here
//
// Handlers may call back in here, open screens and destroy objects, their own included.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "engine/ui/pointer/event_system.h"
#include "game/input/input_limits.h"

namespace game {

using engine::PointerEvent;

// An object that neither screens nor hints can shut off.
class BypassForcedInputFlows : public engine::Component {};

class InputSystem {
 public:
  using Object = engine::Ref<engine::SceneObject>;

  struct TouchData;

  InputSystem();
  ~InputSystem();
  static InputSystem& Instance();  // of this run

  // ---- one frame: new fingers, then all that are down between the other two ----
  void CreateTouch(int input, glm::vec2 position);
  void PreprocessTouches();
  void ProcessTouch(int input, glm::vec2 position, bool released);
  void ReleaseTouches();  // those that were lifted or not named again
  void ProcessMouseWheel(float mouseWheel);
  void UpdateSelected();

  // ---- for handlers ----
  // `markDone`: the finger is ignored until it lifts.
  void ReleaseTouch(TouchData& touch, bool markDone);
  void ReleaseTouch(const PointerEvent* eventData, bool markDone);  // none: every touch
  void CancelInput();                                               // as if all fingers were lifted
  void CancelPotentialClicks();
  void CancelPotentialClick(int input);
  void ContinueDrag(const Object& object);  // takes over the drag of now once that is cancelled
  bool CheckEnabledUI(const engine::SceneObject* object) const;

  Object CatchAllObject;
  InputLimits Limits;
  base::Event<PointerEvent&> Refused;  // a new finger that nobody may take now
  base::Event<PointerEvent&> AnyTouch, AnyClick, AnyDrag, AnyTiltPeek, AnyTwistPinch;

 private:
  bool createGesture(TouchData& touch, Object object);
  void letGoOfButton(TouchData& touch, bool click);
  void createTwistPinch(TouchData& first, TouchData& second);
  void updateTwistPinch(TouchData& larger);
  void releaseTwistPinch(TouchData& lifted, TouchData& staying);
  TouchData* find(int input) const;

  std::vector<std::unique_ptr<TouchData>> touches_;  // one for each finger ever seen, in their order
  std::vector<engine::Hit> hits_;
};

// A finger, for the whole run.
struct InputSystem::TouchData {
  const int id;
  PointerEvent eventData;
  bool released = true;  // unless it is seen in this frame
  bool done = false;     // ignored until it lifts
  Object pendingDragHandler, buttonHandler, dragHandler;
  TouchData* otherFinger = nullptr;

  // Of a pair; the finger with the larger id keeps them.
  bool pairs = false;
  PointerEvent twistPinch;  // angle and distance
  PointerEvent middle;
};

}  // namespace game
