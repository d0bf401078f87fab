// Recorded touches on a board with a building. All handlers log their calls.
#include "game/input/input_system.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/data/per_run.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/pick.h"
#include "engine/ui/widgets/interface_steps.h"
#include "engine/ui/widgets/text_field.h"
#include "game/input/input_module.h"
#include "game/input/lets_clicks_pass.h"
#include "game/input/locks.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

using engine::PointerEvent;

// Shared by all handlers below, so that one string shows the order of events across different
// objects. The fixture clears it before each test.
std::string eventLog;

// Moves and holds come in every frame; repeated words are logged once.
void noteEvent(const std::string& word) {
  // Only a repeat directly after the same word is dropped. Frames in which two objects take turns
  // still show up, as in "drag hold drag hold".
  if (!eventLog.ends_with(word + " ")) eventLog += word + " ";
}

struct Button : engine::Component,
                engine::IPressHandler,
                engine::IReleaseHandler,
                engine::IClickHandler,
                engine::IAntiClickHandler,
                engine::IHoldHandler {
  void OnPointerPressed(PointerEvent&) override { noteEvent("press"); }
  void OnPointerReleased(PointerEvent&) override { noteEvent("release"); }
  void OnPointerClicked(PointerEvent&) override { noteEvent("click"); }
  void OnAntiClick(PointerEvent&) override { noteEvent("anticlick"); }
  void OnPointerHeld(PointerEvent&) override { noteEvent("hold"); }
};
// The marker interface is the sole difference from Button. It lets a drag that starts on the
// building reach the object behind, while a plain Button keeps the touch to itself.
struct Building : Button, engine::IAllowsDragInput {};

// Stands for the city, which is dragged, pinched and scrolled. The prefix in who tells two of them
// apart in the log when a test hands a drag from one to the other.
struct Ground : engine::Component,
                engine::IDragStartHandler,
                engine::IDragMoveHandler,
                engine::IDragStopHandler,
                engine::ITwistPinchHandler,
                engine::ITiltPeekHandler,
                engine::IScrollHandler {
  std::string who = "drag";
  glm::vec2 start{0}, pinchStart{0}, pinch{0};
  void OnDragStarted(PointerEvent& finger) override { noteEvent(who + "-start"), start = finger.pressPosition; }
  void OnDragMoved(PointerEvent&) override { noteEvent(who); }
  void OnDragStopped(PointerEvent&) override { noteEvent(who + "-stop"); }
  void OnTwistPinch(PointerEvent& pair) override {
    noteEvent("pinch"), pinchStart = pair.pressPosition, pinch = pair.position;
  }
  void OnBeginTiltPeek(PointerEvent&) override { noteEvent("pair"); }
  // Comes between begin and end and is left out of the log, so the expected texts hold just "pair"
  // and "unpair".
  void OnTiltPeek(PointerEvent&) override {}
  void OnEndTiltPeek(PointerEvent&) override { noteEvent("unpair"); }
  void OnScroll(glm::vec2, float amount) override { noteEvent(amount > 0 ? "closer" : "farther"), ++scrolls; }
  int scrolls = 0;
};

// Has no handler for the end of a drag, so no closing word follows the last "slide" in the
// expected texts.
struct Slider : engine::Component, engine::IDragStartHandler, engine::IDragMoveHandler {
  void OnDragStarted(PointerEvent&) override { noteEvent("slide-start"); }
  void OnDragMoved(PointerEvent&) override { noteEvent("slide"); }
};

// Builds a scene seen straight from above: the screen is 1000 pixels wide and the camera shows 10
// units, so one unit is 100 pixels and the world's origin lies at pixel (500, 500).
class Touches : public testing::Test {
 protected:
  Touches() {
    base::endRun();  // forgets the last test's click
    eventLog.clear();
    engine::setScreenSize({1000, 1000});
    engine::SceneObject& eye = engine::makeObject("Eye");
    eye.transform().setPosition({0, 10, 0});
    eye.transform().setEuler({90, 0, 0});
    auto& camera = eye.add<engine::Camera>();
    camera.parallel = true, camera.height = 10;
    // The ground has no PickBox, so no ray can hit it. It gets its events as the CatchAllObject
    // set below, when nothing else takes them.
    ground = &engine::makeObject("Ground").add<Ground>();
    InputModule::Install(InputSystem::Instance());
    InputSystem::Instance().CatchAllObject = engine::Ref<engine::SceneObject>(&ground->object());
  }
  template <class T>
  void addInMiddle() {  // adds a building in the middle of the screen, two units wide
    engine::SceneObject& object = engine::makeObject("Building");
    // Two units are 200 pixels, so the box reaches from pixel 400 to 600 and kFarPoint at 700 lies
    // outside.
    object.add<engine::PickBox>().size = {2, 1, 2};
    object.add<T>();
  }
  // Reading also empties the log, so each expectation covers just what has happened since the last
  // call.
  std::string takeEvents() { return std::exchange(eventLog, ""); }

  // Must be declared before the interface and the fingers, which are built from it.
  kit::Stage stage;
  engine::InterfaceSteps interface { *stage.app };
  kit::Fingers fingers{stage};
  Ground* ground = nullptr;
};

constexpr glm::vec2 kTouchPoint{500, 500}, kNearPoint{510, 510}, kFarPoint{700, 500};

TEST_F(Touches, AreClicksWhileTheyRest) {
  addInMiddle<Building>();
  // The finger slips by 10 pixels each way, which is still a click. The ground is dragged along
  // meanwhile, so both objects get their events from one touch.
  fingers.drag(kTouchPoint, kNearPoint);
  EXPECT_EQ(takeEvents(),
            "press drag-start drag hold drag hold drag hold drag hold drag hold drag hold click release drag-stop ");
}

TEST_F(Touches, BecomeDragsOfTheObjectBehind) {
  addInMiddle<Building>();
  fingers.drag(kTouchPoint, kFarPoint, 1);
  // Two hundred pixels are too far for a click. The building hears of that through the anticlick,
  // which comes before its release, while the drag of the ground simply goes on.
  EXPECT_EQ(takeEvents(), "press drag-start drag hold drag anticlick release drag drag-stop ");
}

TEST_F(Touches, StayWithAButtonThatKeepsThem) {
  addInMiddle<Button>();
  fingers.drag(kTouchPoint, kFarPoint);
  // No drag words appear here, because a Button without the marker does not share its touch with
  // the ground.
  EXPECT_EQ(takeEvents(), "press hold anticlick release ");
  fingers.down(kTouchPoint);
  stage.frame();
  engine::input().post({.kind = engine::InputEvent::Kind::TouchCancel, .position = kTouchPoint});
  stage.frame();
  EXPECT_EQ(takeEvents(), "press hold anticlick release ") << "the phone has taken the touch away, so it is no click";
}

// The same slip of a finger is more pixels there.
TEST_F(Touches, AreClicksOnAFineScreenToo) {
  addInMiddle<Button>();
  engine::screen().setNative({1000, 1000}, 560);
  fingers.drag(kTouchPoint, {530, 500}, 1);
  // The screen is not the test's own object, so the plain setting is put back for whatever runs
  // next.
  engine::screen().setNative({1000, 1000});
  EXPECT_EQ(takeEvents(), "press hold click release ");
}

TEST_F(Touches, SlideInFrontAndClickBehind) {
  engine::SceneObject& slider = engine::makeObject("Slider");
  slider.add<engine::PickBox>().size = {1, 1, 1};
  slider.add<Slider>();
  slider.add<LetsClicksPass>();
  // The camera looks down from height 10, so the slider at height 2 is nearer to it than a
  // building at 0 and is hit first.
  slider.transform().setPosition({0, 2, 0});
  fingers.tap(kTouchPoint);
  EXPECT_EQ(takeEvents(), "slide-start slide ") << "the city behind it must not be touched";
  addInMiddle<Building>();
  fingers.tap(kTouchPoint);
  // One tap now serves two objects: the slider gets the drag and the building behind gets press,
  // hold and click.
  EXPECT_EQ(takeEvents(), "slide-start press slide hold slide hold click release ");
  fingers.drag(kTouchPoint, kFarPoint, 1);
  // Moving far cancels the building's click, but the slider in front goes on sliding.
  EXPECT_EQ(takeEvents(), "slide-start press slide hold slide anticlick release slide ");
}

TEST_F(Touches, TwoFingersTwistAndPinch) {
  fingers.down({400, 500}, 0);
  stage.frame();
  fingers.down({600, 500}, 1);
  stage.frame();
  // The second finger ends the first one's drag before the pair begins, so the ground is not
  // dragged and pinched at once.
  EXPECT_EQ(takeEvents(), "drag-start drag drag-stop pair pinch ");
  fingers.move({800, 500}, 1);
  stage.frame();
  // The y values carry the distance between the fingers: 600 - 400 = 200 at the start and 800 -
  // 400 = 400 after the move.
  EXPECT_FLOAT_EQ(ground->pinchStart.y, 200);
  EXPECT_FLOAT_EQ(ground->pinch.y, 400);
  // The first finger came down at 400 and is now at 300. When the second one leaves, a new drag
  // has to start from 300.
  fingers.move({300, 500}, 0);
  stage.frame();
  fingers.up({800, 500}, 1);
  stage.frame();
  stage.frame();
  EXPECT_EQ(ground->start, glm::vec2(300, 500)) << "the city must not jump to where the finger once came down";
  fingers.up({300, 500}, 0);
  stage.frame();
  EXPECT_EQ(takeEvents(), "pinch unpair drag-start drag drag-stop ");

  addInMiddle<Building>();
  fingers.down(kTouchPoint, 0);
  stage.frame();
  fingers.down(kFarPoint, 1);
  stage.frame();
  // Both fingers leave within one frame, so there is no frame in which a single finger is left to
  // be taken for a tap.
  fingers.up(kTouchPoint, 0);
  fingers.up(kFarPoint, 1);
  stage.frame();
  EXPECT_THAT(takeEvents(), testing::Not(testing::HasSubstr(" click")))
      << "a pinch must not tap the building below the first finger";
}

TEST_F(Touches, AreHandedOverWhileTheFingerIsDown) {
  // Like the ground it has no PickBox, and it is not the catch-all object either, so ContinueDrag
  // is its one way to get the touch.
  Ground& handle = engine::makeObject("Handle").add<Ground>();
  handle.who = "handle";
  addInMiddle<Building>();
  fingers.down(kTouchPoint);
  stage.frame();
  // Throws away the events of the touch's start; what follows is about the handover.
  takeEvents();
  InputSystem& system = InputSystem::Instance();
  system.ContinueDrag(engine::Ref<engine::SceneObject>(&handle.object()));
  system.CancelPotentialClicks();
  system.CancelInput();
  // The old receivers are closed at once, without another frame. The handle's own drag starts with
  // the next frame.
  EXPECT_EQ(takeEvents(), "anticlick release drag-stop ");
  fingers.move(kFarPoint);
  stage.frame();
  fingers.up(kFarPoint);
  stage.frame();
  EXPECT_EQ(takeEvents(), "handle-start handle handle-stop ");
  // The new drag counts from where the finger is when the handle takes over, not from the middle
  // where it came down.
  EXPECT_EQ(handle.start, kFarPoint);
}

TEST_F(Touches, BeginOnlyWhereTheyMay) {
  addInMiddle<Building>();
  {
    // Input stays closed for as long as this handle lives, so the block's end opens it again for
    // the rest of the test.
    const base::Hold closed = InputDisablerSystem::GetHandle();
    fingers.tap(kTouchPoint);
    EXPECT_EQ(takeEvents(), "");
  }
  // The building is not among the permitted roots, so a tap on it reaches the ground alone and
  // there is no press. The local name hides the member, hence this->ground.
  const InputLimits::Roots ground{engine::Ref<engine::SceneObject>(&this->ground->object())};
  InputSystem::Instance().Limits.HintUI = [&] { return &ground; };
  fingers.tap(kTouchPoint);
  EXPECT_EQ(takeEvents(), "drag-start drag drag-stop ");
  InputSystem::Instance().Limits.HintUI = nullptr;  // must not outlive the objects it refers to
}

TEST_F(Touches, KeysZoomUnlessThePlayerTypes) {
  engine::deviceFacts().touchScreen = false;
  const auto press = [&](engine::Key key) {
    // Down and up are posted before the same frame, so a quick key stroke must not get lost
    // between frames.
    engine::input().post({.kind = engine::InputEvent::Kind::KeyDown, .key = key});
    engine::input().post({.kind = engine::InputEvent::Kind::KeyUp, .key = key});
    stage.frame();
  };
  press(engine::Key::Plus), press(engine::Key::Minus);
  EXPECT_EQ(takeEvents(), "closer farther ");
  // The same keys now belong to the selected text field.
  engine::EventSystem::current().select(&engine::makeObject("Chat").add<engine::TextField>().object());
  press(engine::Key::Plus), press(engine::Key::Minus);
  EXPECT_EQ(takeEvents(), "") << "the city must stay where it is";
}

TEST_F(Touches, TheWheelScrollsWhatIsUnderTheMouse) {
  addInMiddle<Ground>();
  const Ground& list = *engine::World::current().find("Building")->get<Ground>();
  for (const glm::vec2 position : {kTouchPoint, kFarPoint}) {
    engine::input().post({.kind = engine::InputEvent::Kind::MouseMove, .position = position});
    engine::input().post({.kind = engine::InputEvent::Kind::Wheel, .wheel = 1});
    stage.frame();
    // The count stays 1 in the second round too, where the mouse is beside the box and the wheel
    // goes to the catch-all ground. That one counts 0 first and then 1.
    EXPECT_EQ(list.scrolls, 1);
    EXPECT_EQ(ground->scrolls, position == kFarPoint);
  }
}

// The second click of a double click is not meant for what the first one has uncovered.
TEST_F(Touches, AreNotForWhatHasJustReplacedAButton) {
  addInMiddle<Button>();
  engine::SceneObject& button = *engine::World::current().find("Building");
  // Both objects are created with the same name, so the first is renamed before the second is
  // looked up.
  button.rename("Button");
  addInMiddle<Button>();
  engine::SceneObject& behind = *engine::World::current().find("Building");
  // Plays a first click that hides the button and uncovers the one behind it, then a second tap at
  // the same place. Only the second tap's events are returned.
  const auto tapTwice = [&](int framesBetween) {
    button.setActive(true), behind.setActive(false);
    fingers.tap(kTouchPoint);
    button.setActive(false), behind.setActive(true);
    stage.frames(framesBetween);
    takeEvents();
    fingers.tap(kTouchPoint);
    // A long pause keeps this tap from counting as the first half of a double click in the next
    // call.
    stage.frames(60);
    return takeEvents();
  };
  // After 6 frames the uncovered button must not get the tap, which goes to the ground as a drag.
  // After 30 frames, as below, it counts as meant for the button.
  EXPECT_EQ(tapTwice(6), "drag-start drag drag-stop ") << "the city can still be moved";
  EXPECT_EQ(tapTwice(30), "press hold click release ");
  stage.frames(30);
  button.setActive(true);
  // Two units to the right are 200 pixels, so the buttons lie side by side and kFarPoint is the
  // middle of the second one. Both have been visible for a while, so quick taps count.
  behind.transform().setPosition({2, 0, 0});
  for (const glm::vec2 place : {kTouchPoint, kTouchPoint, kFarPoint, kTouchPoint}) {
    fingers.tap(place);
    EXPECT_EQ(takeEvents(), "press hold click release ") << "players may tap one button or its neighbours quickly";
  }
}

TEST_F(Touches, AndTheMouseTakeTurns) {
  addInMiddle<Button>();
  using Kind = engine::InputEvent::Kind;
  const auto mouse = [&](Kind kind) {
    engine::input().post({.kind = kind, .position = kTouchPoint});
    stage.frame();
  };
  // Each half gets its own frame, as the button must see a press before the release.
  const auto click = [&] { mouse(Kind::MouseDown), mouse(Kind::MouseUp); };
  // Touch, mouse and touch again follow each other, and each must give one full click: neither
  // device may leave a state that blocks or doubles the other.
  fingers.tap(kTouchPoint);
  click();
  EXPECT_EQ(takeEvents(), "press hold click release press hold click release ");
  fingers.tap(kTouchPoint);
  EXPECT_EQ(takeEvents(), "press hold click release ");

  // For players the space key does nothing; for developers it holds a second touch while it is down.
  for (const auto& [pins, second] : {std::pair(false, ""), {true, "click release "}}) {
    InputModule::PinsWithSpace = pins;
    click();
    // No frame follows the key events, so they are handled together with the mouse press that the
    // next click posts.
    engine::input().post({.kind = Kind::KeyDown, .key = engine::Key::Space});
    click();
    engine::input().post({.kind = Kind::KeyUp, .key = engine::Key::Space});
    click();
    const std::string fullClick = "press hold click release ";
    EXPECT_EQ(takeEvents(), fullClick + fullClick + second + fullClick);
  }
  // The flag is static and would otherwise stay set for later tests.
  InputModule::PinsWithSpace = false;
}

}  // namespace
}  // namespace game
