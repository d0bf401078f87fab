// What each piece does in a template.
#include <gtest/gtest.h>

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/motion/clip_player.h"
#include "engine/scene/layers.h"
#include "engine/ui/canvas.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/slider.h"
#include "game/input/input_system.h"
#include "game/ui/widgets/adaptive.h"
#include "game/ui/widgets/basic_button.h"
#include "game/ui/widgets/basic_slider.h"
#include "game/ui/widgets/button_groups.h"
#include "game/ui/widgets/cells.h"
#include "game/ui/widgets/hiding.h"
#include "game/ui/widgets/rect_followers.h"
#include "game/ui/widgets/safe_area.h"
#include "game/ui/widgets/screen_metrics.h"
#include "game/ui/widgets/tooltip.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

using engine::Rect;
using engine::SceneObject;

// Gives each test a canvas and two ways to fill it: object() makes a bare rectangle, authored() a
// component that was set up before it started. The member shown is built before the constructor's
// body runs, so the screen size is announced when the canvas already exists. The insets belong to
// the screen, which outlives the test, so the destructor takes them back.
struct Pieces : testing::Test {
  Pieces() { engine::setScreenSize(engine::screen().size()); }
  ~Pieces() override { engine::screen().setInsets(glm::vec4(0)); }
  kit::Screens shown;
  SceneObject& object(const char* name, const glm::vec2& size = {100, 100}, SceneObject* parent = nullptr) {
    SceneObject& child = engine::makeObject(name, parent ? parent : shown.canvas);
    child.add<Rect>().setSizeDelta(size);
    return child;
  }
  // As in templates, everything is set before the component starts.
  template <class T, class F>
  T& authored(F&& author, SceneObject* parent = nullptr) {
    // The fields are set on a template, and only its copy goes under the parent, so the component
    // starts with its fields filled. The returned reference belongs to the copy; the template is
    // gone by then.
    SceneObject& original = engine::World::makeTemplate("Piece");
    original.add<Rect>();
    author(original.add<T>());
    SceneObject& clone = engine::copy(original, parent ? parent : shown.canvas);
    engine::World::deleteTemplate(original);
    return *clone.get<T>();
  }
};

TEST_F(Pieces, ATabShowsItsPageAndAChoiceHoldsOnAllScreens) {
  SceneObject &one = object("One"), &two = object("Two"), &tab = object("Tab");
  tab.add<engine::Button>();
  const auto& tabs = authored<TabControl>([&](TabControl& control) {
    // The first entry has no button, so no tap can choose it. Its page must be active until the
    // second entry's button is tapped, which swaps the two pages while the control itself stays
    // active.
    control.TabPages = {{{}, one}, {*tab.get<engine::Button>(), two}};
  });
  EXPECT_TRUE(one.activeSelf()) << "no tab has been chosen yet";
  engine::PointerEvent event;
  tab.get<engine::Button>()->OnPointerClicked(event);
  EXPECT_TRUE(two.activeSelf() && !one.activeSelf() && tabs.active());

  const auto button = [&](const char* id) -> ButtonGroupViewModel& {
    return authored<ButtonGroupViewModel>([id](ButtonGroupViewModel& model) {
      model.group = "Colour";
      model.id = id;
      // Comparing with a std::string compares the characters. Two plain pointers to equal text
      // need not be equal.
      model.defaultToSelected = id == std::string("red");
    });
  };
  ButtonGroupViewModel &red = button("red"), &blue = button("blue");
  shown.stage.frame();
  EXPECT_TRUE(red.GetState() && !blue.GetState());
  blue.OnPointerClicked(event);
  EXPECT_TRUE(!red.GetState() && blue.GetState());
  // Force finds the button by group and id alone. That "red" is on again shows that a choice can
  // be set without holding the button.
  ButtonGroupViewModel::Force("Colour", "red");
  EXPECT_TRUE(red.GetState());
}

TEST_F(Pieces, APanelFitsTheCountersHoweverLateTheyCome) {
  UIContext& context = shown.systems->Context;
  const auto before = context.HUDRoot;
  // The panel starts while HUDRoot is null and lives through two frames without it, so it has to
  // keep looking. It must then take the size of the object that carries the UISafeArea, not that
  // of the 700 by 900 HUD around it. The HUD is destroyed at the end of each round, and the second
  // round starts again without one.
  for (int round = 0; round < 2; ++round) {  // the counters come back, too
    context.HUDRoot = nullptr;
    const auto& panel = authored<ResolutionToHUD>([](ResolutionToHUD&) {});
    shown.stage.frames(2);
    SceneObject& hud = object("HUD", {700, 900});
    SceneObject& area = object("Safe", {0, 0}, &hud);
    area.add<UISafeArea>();
    context.HUDRoot = hud;
    shown.stage.frames(2);
    EXPECT_EQ(panel.object().need<Rect>().size(), area.need<Rect>().size());
    engine::destroy(engine::Ref<SceneObject>(hud));
  }
  context.HUDRoot = before;
}

TEST_F(Pieces, ATooltipOpenedWhileAnotherClosesIsTheOnlyOne) {
  constexpr const char* kWords = "HotAirBalloon_Tip";
  SceneObject &first = object("First"), &second = object("Second"), &third = object("Third");
  const auto bubbles = [&] { return shown.systems->Context.TooltipRoot->all<TooltipViewModel>(engine::Search::All); };
  Tooltip::Show(first, {}, "", "", kWords);
  {
    // Showing the third tooltip hides the first, and the handler opens the second in the middle of
    // that. The second must win, and the third must not appear beside it. The flag lets the
    // handler act only once; otherwise a tooltip hidden by its own call to Show would bring it
    // back here again.
    bool wasReplaced = false;
    const base::Subscription hideSubscription = Tooltip::OnTooltipHidden().on([&] {
      if (!std::exchange(wasReplaced, true)) Tooltip::Show(second, {}, "", "", kWords);
    });
    Tooltip::Show(third, {}, "", "", kWords);
    shown.stage.frame();
    ASSERT_EQ(bubbles().size(), 1u);
    EXPECT_EQ(bubbles()[0]->Target(), &second);
  }
  // The handler refers to wasReplaced, so its subscription ends in the same block, before this
  // last tooltip is hidden.
  Tooltip::Hide();
  shown.stage.frame();
  EXPECT_TRUE(bubbles().empty());
}

TEST_F(Pieces, ASecondTapClosesATooltip) {
  UIContext& context = shown.systems->Context;
  context.CityCamera = context.UICamera = engine::makeObject("Eye").add<engine::Camera>();  // or no tooltip is visible
  auto& counter = object("Counter").add<TooltipButton>();
  counter.locKey = "PurseTip";
  engine::PointerEvent tap;
  // Each round sends what one tap causes, in order: the press, the click that everyone hears of,
  // and the click on the button itself. If the general click closed the tooltip and the button's
  // click then opened it again, the second round would find it open.
  for (const bool opens : {true, false, true}) {
    counter.OnPointerPressed(tap);
    InputSystem::Instance().AnyClick.raise(tap);  // the button that gives it its colours was told first
    counter.OnPointerClicked(tap);
    shown.stage.frames(2);
    EXPECT_EQ(Tooltip::Shown() != nullptr, opens);
  }
  shown.systems->BackButton.OnBackButton();
  shown.stage.frames(2);
  EXPECT_FALSE(Tooltip::Shown());
  EXPECT_FALSE(ToDoList::Busy()) << "only the next press asks whether to leave";
  counter.OnPointerClicked(tap);
  engine::destroy(engine::Ref<SceneObject>(counter.object()));
  shown.stage.frames(2);
  shown.systems->BackButton.OnBackButton();
  EXPECT_TRUE(ToDoList::Busy()) << "a tooltip without its target is not visible";
}

TEST_F(Pieces, AStampGoesByItselfOnceItsClipHasPlayed) {
  SceneObject& stamp = object("Stamp");
  auto& plays = stamp.add<engine::ClipPlayer>();
  engine::Clip clip;
  clip.length = 0.5f;
  auto& leaves = stamp.add<SelfDisableOnComplete>();
  leaves.ReferenceAnim = plays;
  leaves.WaitforSec = 1;
  // Three seconds pass, more than WaitforSec, yet the stamp stays: the wait does not count before
  // the clip has played.
  shown.stage.frames(30, 0.1);
  EXPECT_TRUE(stamp.activeSelf()) << "its animation has not started";
  plays.clips = {clip};
  plays.play();
  // The clip takes 0.5 seconds and the wait 1 more, so the stamp goes after about 1.5. At 1.2
  // seconds it is still there, and at 2.0 it is gone.
  shown.stage.frames(12, 0.1);
  EXPECT_TRUE(stamp.activeSelf());
  shown.stage.frames(8, 0.1);
  EXPECT_FALSE(stamp.activeSelf());
  // With automatic play off, switching the stamp on does not start the clip. If the player still
  // runs at the end, it can only be the old playback, which should have ended when the stamp was
  // switched off.
  plays.playAutomatically = false;
  stamp.setActive(true);
  plays.play();
  stamp.setActive(false);
  stamp.setActive(true);
  EXPECT_FALSE(plays.playing()) << "half of it would still come when the screen opens again";
}

TEST_F(Pieces, PiecesFollowTheShapeOfOthers) {
  SceneObject& row = object("Row");
  for (int i = 0; i < 3; ++i) object("Star", {10, 10}, &row);
  auto& grid = row.add<UIGrid>();
  grid.cellWidth = 100;
  grid.Reposition();
  // The cells are laid out around the middle of the row: three of them, 100 wide, stand at -100, 0
  // and 100.
  for (size_t i = 0; i < 3; ++i)
    EXPECT_FLOAT_EQ(row.children()[i]->transform().localPosition().x, 100 * (static_cast<float>(i) - 1));

  SceneObject& shine = object("Shine", {10, 10});
  shine.add<RectTransformFollower>().Source = row.need<Rect>();
  row.need<Rect>().setSizeDelta({80, 200});
  row.need<Rect>().setAnchored(glm::vec2(50, 60));
  auto& slider = row.add<engine::Slider>();
  row.add<AdaptiveSliderDirection>();
  shown.stage.frame();
  EXPECT_EQ(shine.need<Rect>().size(), glm::vec2(80, 200));
  EXPECT_EQ(shine.transform().position(), row.transform().position());
  EXPECT_EQ(slider.direction(), engine::Slider::Direction::BottomToTop);
  // At 80 by 200 the row was higher than wide and the slider ran upwards; at 300 by 200 it is
  // wider and runs to the right. No frame runs before the check, so the direction must change
  // together with the size.
  row.need<Rect>().setSizeDelta({300, 200});
  EXPECT_EQ(slider.direction(), engine::Slider::Direction::LeftToRight);
}

TEST_F(Pieces, AHandleGoesAsFarAsTheFingerThatPullsIt) {
  SceneObject &track = object("Track", {200, 40}), &handle = object("Handle", {40, 40}, &track);
  auto& slider = track.add<BasicSlider>();
  slider.handle = handle.need<Rect>();
  // The handle is placed during a frame, so one runs before the position is read. The result is in
  // the track's own coordinates, with 0 at its middle.
  const auto handlePosition = [&] {
    shown.stage.frame();
    return glm::vec2(track.transform().toLocal(handle.transform().position()));
  };
  struct Case {
    BasicSlider::Direction direction;
    glm::vec2 size, atStart, atEnd;
  };
  using enum BasicSlider::Direction;
  // The middle of the handle goes beyond each end of the track by half the handle's size: half of
  // 200 plus half of 40 is 120. R_TO_L and T_TO_B only swap the two ends.
  for (const Case& test :
       {Case{L_TO_R, {200, 40}, {-120, 0}, {120, 0}}, Case{R_TO_L, {200, 40}, {120, 0}, {-120, 0}},
        Case{B_TO_T, {40, 200}, {0, -120}, {0, 120}}, Case{T_TO_B, {40, 200}, {0, 120}, {0, -120}}}) {
    slider.dir = test.direction;
    track.need<Rect>().setSizeDelta(test.size);
    slider.Value.SetValue(1);
    EXPECT_EQ(handlePosition(), test.atEnd);
    slider.Value.SetValue(0);
    EXPECT_EQ(handlePosition(), test.atStart);
  }
  slider.dir = L_TO_R;
  track.need<Rect>().setSizeDelta({200, 40});
  engine::Camera& camera = *engine::Camera::forLayer(engine::Layer::Interface);
  const auto finger = [&](float x) { return glm::vec2(camera.worldToScreen({x, 0, 0})); };
  engine::PointerEvent event;
  // Only the distance from the press counts, so pressing far from the handle must not make it
  // jump. The value starts at 0 and the handle's way is 240 long, from -120 to 120, so a pull of
  // 60 gives 60 / 240 = 0.25.
  event.pressPosition = event.position = finger(50);  // far from the handle
  slider.OnDragStarted(event);
  event.position = finger(50 + 60);
  slider.OnDragMoved(event);
  EXPECT_NEAR(slider.Value.Value(), 0.25f, 0.01f);
  // Far beyond the end of the track, the value stops at exactly 1.
  event.position = finger(5000);
  slider.OnDragMoved(event);
  EXPECT_EQ(slider.Value.Value(), 1);
}

TEST_F(Pieces, ADisabledButtonTakesNoTouchAndLooksSo) {
  for (const bool isStillToCome : {false, true}) {
    SceneObject &button = object("Button"), &lit = object("Lit"), &grey = object("Grey");
    auto& face = button.add<engine::Picture>();
    face.touchTarget = true;
    // Both kinds are used through ButtonDisabler and obey SetEnabled alike. They differ in the
    // state before the first call: the plain one leaves the picture touchable, while
    // ButtonDisablerAlways has switched touches off after one frame.
    ButtonDisabler& switches = isStillToCome ? button.add<ButtonDisablerAlways>() : button.add<ButtonDisabler>();
    switches.enabledIndicator = &lit;
    switches.disabledIndicator = &grey;
    shown.stage.frame();
    EXPECT_EQ(face.touchTarget, !isStillToCome) << "until another component changes it";
    for (const bool isEnabled : {true, false}) {
      switches.SetEnabled(isEnabled);
      EXPECT_TRUE(face.touchTarget == isEnabled && lit.activeSelf() == isEnabled && grey.activeSelf() != isEnabled);
    }
  }
}

// A notch of 132 pixels and a home bar of 63, on a long phone.
TEST_F(Pieces, EachModeLeavesTheBarsFreeThatItNames) {
  EXPECT_FALSE(HasUnsafeSpace());
  // In these insets y is the bar at the bottom and w the notch at the top, both in pixels. The
  // unit below turns them into the lengths of the canvas.
  engine::screen().setInsets({0, 63, 0, 132});
  EXPECT_TRUE(HasUnsafeSpace());
  const float unit = shown.canvas->need<engine::Canvas>().unitsPerPixel();
  const glm::vec2 screenSize = glm::vec2(engine::screen().size()) * unit;
  SceneObject &upper = object("Upper", {400, 180}), &lower = object("Lower", {400, 60});
  const auto& area = authored<UISafeArea>([&](UISafeArea& safeArea) {
    safeArea.UpperArea = upper.need<Rect>();
    safeArea.LowerArea = lower.need<Rect>();
  });
  shown.stage.frame();
  // The two bars take 63 + 132 = 195 pixels of the height. The notch takes more than the home bar,
  // so the middle of what is left lies (132 - 63) / 2 = 34.5 pixels below the middle of the
  // screen.
  const float clear = screenSize.y - 195 * unit, middle = (63 - 132) * unit / 2;
  struct Case {
    UISafeArea::Mode mode;
    float height, above;
  };
  using enum UISafeArea::Mode;
  // A mode names the bar that is hidden and so needs no room. HideNone keeps both, 180 + 60 = 240,
  // and moves the middle by (60 - 180) / 2 = -60. HideTop keeps only the lower 60 and moves it up
  // by 30; HideBottom keeps the upper 180 and moves it down by 90.
  for (const Case& test : {Case{HideNone, 240, -60}, Case{HideTop, 60, 30}, Case{HideBottom, 180, -90}}) {
    const auto safeArea = area.GetSafeArea(test.mode);
    EXPECT_NEAR(safeArea.size.y, clear - test.height, 0.1) << base::nameOf(test.mode);
    EXPECT_NEAR(safeArea.middle.y, middle + test.above, 0.1) << base::nameOf(test.mode);
  }

  // A cover inside the safe area still covers the whole screen; a safe area inside that cover keeps the margins again.
  SceneObject& areaObject = area.object();
  const auto& cover = authored<ResolutionToRect>([](ResolutionToRect&) {}, &areaObject);
  const auto& innerArea = authored<UISafeArea>([](UISafeArea&) {}, &cover.object());
  // This safe area lies directly in another one. The margins are already gone there and must not
  // be taken off a second time.
  const auto& twice = authored<UISafeArea>([](UISafeArea&) {}, &innerArea.object());
  const auto& pixels = authored<ResolutionToRect>(
      [](ResolutionToRect& component) { component.SizeMode = ResolutionToRect::Mode::MatchResolutionExactly; });
  // The strip's own height of 50 is added to the height of the notch, so that it also fills the
  // space beside the notch.
  const auto& strip =
      authored<SafeAreaToHudBackgroundRect>([](SafeAreaToHudBackgroundRect& background) { background.height = 50; });
  shown.stage.frames(2);
  const auto height = [](const engine::Component& part) { return part.object().need<Rect>().size().y; };
  EXPECT_NEAR(height(cover), screenSize.y, 0.1);
  EXPECT_NEAR(cover.transform().position().y, 0, 0.1);
  EXPECT_NEAR(height(innerArea), clear, 0.1);
  EXPECT_NEAR(height(twice), clear, 0.1);
  EXPECT_NEAR(height(pixels), static_cast<float>(engine::screen().size().y), 0.1);
  EXPECT_NEAR(height(strip), 50 + 132 * unit, 0.1);
}

TEST_F(Pieces, ACoverFitsAScreenThatChangesInTheMiddleOfAFrame) {
  const auto& cover = authored<ResolutionToRect>([](ResolutionToRect&) {});
  const glm::ivec2 before = engine::screen().size(), wide(1600, 800);
  for (const glm::ivec2 size : {wide, before}) {
    // The screen already has its new size while the canvas still has the old one, so for one frame
    // the cover can only fit the old canvas. It must notice the later change, and the second pass
    // checks the way back.
    engine::screen().request(size);
    shown.stage.frame();  // the canvas still has its old size
    engine::setScreenSize(size);
    shown.stage.frames(2);
    EXPECT_EQ(cover.object().need<Rect>().size(), shown.canvas->need<Rect>().size()) << size.x;
  }
  engine::screen().request({0, 0});
}

TEST_F(Pieces, CutOutsTurnWithTheDevice) {
  const auto& overlay = authored<IPhoneXOverlayController>([&](IPhoneXOverlayController& controller) {
    controller.Portrait = object("Portrait");
    controller.PortraitUpsideDown = object("UpsideDown");
    controller.LandscapeLeft = object("Left");
  });
  // Posted keys are handled during a frame, so one runs before the states are read. Comparing all
  // three at once also shows that exactly one overlay is on.
  const auto activeStates = [&] {
    shown.stage.frame();
    return std::array{overlay.Portrait->activeSelf(), overlay.PortraitUpsideDown->activeSelf(),
                      overlay.LandscapeLeft->activeSelf()};
  };
  EXPECT_EQ(activeStates(), (std::array{true, false, false}));
  for (const engine::Key key : {engine::Key::Shift, engine::Key::Down})
    engine::input().post({.kind = engine::InputEvent::Kind::KeyDown, .key = key});
  EXPECT_EQ(activeStates(), (std::array{false, true, false}));
  // Shift and Down turn the device, and letting go does not turn it back: the second overlay stays
  // on.
  for (const engine::Key key : {engine::Key::Shift, engine::Key::Down})
    engine::input().post({.kind = engine::InputEvent::Kind::KeyUp, .key = key});
  EXPECT_EQ(activeStates(), (std::array{false, true, false}));
}

TEST(ScreenMetrics, NameTheShapesOfScreens) {
  constexpr std::pair<float, const char*> kCases[] = {{0.5f, "9_18"},   {0.52f, "1_2"}, {0.5625f, "9_16"},
                                                      {0.6f, "10_16"},  {1.2f, "4_3"},  {0.9f, "3_4"},
                                                      {1.55f, "16_10"}, {1.9f, "2_1"}};
  // Most of these ratios lie beside the one in the name, so a name stands for a range: 0.9 still
  // counts as 3_4, and 1.2 already as 4_3.
  for (const auto& [ratio, key] : kCases) EXPECT_EQ(KeyNameForAspectRatio(ratio), key) << ratio;
  EXPECT_TRUE(IsLatin("Café"));
  // Latin is meant more narrowly than the script: the é of the line above passes, but letters such
  // as Ł and ź do not.
  EXPECT_FALSE(IsLatin("Cafe Łódź"));
}

}  // namespace
}  // namespace game
