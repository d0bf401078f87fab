// Decides which object gets a touch. The event system only reports what lies under it; this class selects one object as
// the button (press, hold, then click or anti-click) and one as the drag target. Two touches on the same drag target
// twist, pinch and tilt. Touches that nothing else takes go to the `CatchAllObject`, the city.
//
//   InputModule::Install(system);  // once in each run: from now on touches, mouse and keys come here
//
// Handlers may call this class, open screens and destroy objects, including their own.
#pragma once

#include <cmath>
#include <cstdint>
#include <memory>

#include "base/data/event.h"
#include "base/data/hold.h"
#include "engine/ui/pointer/event_system.h"
#include "game/input/input_limits.h"

namespace game {

using engine::PointerEvent;

// Marks an object that screens and hints cannot block.
class BypassForcedInputFlows : public engine::Component {};

class InputSystem {
 public:
  using Object = engine::Ref<engine::SceneObject>;

  struct TouchData;

  static constexpr float kTouchSlopPixels = 2;  // pixels per frame that a resting finger may move

  InputSystem();
  ~InputSystem();
  static InputSystem& Instance();  // the current run's

  // ---- each frame: create new touches, preprocess, process all that are down, release ----
  void CreateTouch(int touchId, glm::vec2 position);
  void PreprocessTouches();
  void ProcessTouch(int touchId, glm::vec2 position, bool released);
  void ReleaseTouches();  // those that were lifted or not processed in this frame
  void ProcessMouseWheel(float mouseWheel);
  void UpdateSelected();

  // ---- which touches count ----
  // Many players click twice where once is enough, and nobody means what they have not seen yet. So for half a second:
  // - the place of a click takes further clicks only for the same button. Fast taps on one button all count.
  // - it takes none if that click has opened or closed a screen or a tip, or collected coins or a gift.
  // - nothing takes a new touch after a dialog has opened by itself.
  // With a tool, the city also ignores a repeated click on the same plot or building: `CityHand::OnPointerClicked`.
  void NoteScreenChange(bool hasOpenedByItself);  // call when another screen is on top
  void ForgetClick() { clicked_ = nullptr; }      // call if a click has changed what is there
  bool TakesTouches() const;

  // ---- for handlers ----
  // `ignoreUntilLifted`: ignore the touch until it is lifted.
  void ReleaseTouch(TouchData& touch, bool ignoreUntilLifted);
  void ReleaseTouch(const PointerEvent* eventData, bool ignoreUntilLifted);  // null releases every touch
  void CancelInput();                                                        // as if all touches were lifted
  void CancelPotentialClicks();
  void CancelPotentialClick(int touchId);
  void ContinueDrag(const Object& object);                 // takes over the current drag once it is cancelled
  bool IsAnsweringTap() const { return answers_.held(); }  // true within the handlers of a click
  // Extends the answer as long as the hold lives, for what the click has started but happens later.
  [[nodiscard]] base::Hold AnswerTap() { return answers_.take(); }
  bool CheckEnabledUI(const engine::SceneObject* object) const;

  double TouchedAt = -INFINITY;  // the last frame in which a finger was down
  Object CatchAllObject;
  InputLimits Limits;
  base::Event<PointerEvent&> Refused;  // a new touch that nothing may take now
  base::Event<PointerEvent&> AnyTouch, AnyClick, AnyDrag, AnyTiltPeek, AnyTwistPinch;

 private:
  bool mayClick(const TouchData& touch, const Object& button) const;
  bool createGesture(TouchData& touch, Object object);
  enum class ButtonEnd : uint8_t { Click, AntiClick };
  void releaseButton(TouchData& touch, ButtonEnd end);
  void createTwistPinch(TouchData& first, TouchData& second);
  void updateTwistPinch(TouchData& larger);
  void releaseTwistPinch(TouchData& lifted, TouchData& staying);
  TouchData* find(int touchId) const;

  std::vector<std::unique_ptr<TouchData>> touches_;  // one per touch id ever seen, in order of id
  std::vector<engine::Hit> hits_;
  base::HoldCounter answers_;
  Object clicked_;  // the last click
  glm::vec2 clickedPosition_{0};
  double clickedAt_ = -INFINITY, surprisedAt_ = -INFINITY;
};

// State of a touch id, kept for the whole run.
struct InputSystem::TouchData {
  const int id;
  PointerEvent eventData;
  bool released = true;    // reset when the touch is seen in this frame
  bool isIgnored = false;  // ignored until it lifts
  Object pendingDragHandler, buttonHandler, dragHandler;
  TouchData* otherFinger = nullptr;

  // Two-touch gesture; kept by the touch with the larger id.
  bool isTwistPinching = false;
  PointerEvent twistPinch;  // position holds angle and distance
  PointerEvent middle;
};

}  // namespace game
