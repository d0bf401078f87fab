/*
 * Switches a piece of interface on and off through a view model's state and checks when it is
 * active, scaled and open to touches. Lamp announces its state, a UIStateSwitchBinder under the
 * room ties "On" to the light, and Arrives turns the switch into a motion that needs frames to
 * pass. The last test does the same for words: Rewrites holds back a label's new text until the
 * piece has turned.
 */
#include "engine/scene/world.h"
#include "engine/ui/opacity_group.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/motion/motions.h"
#include "game/ui/motion/rewrites.h"
#include "tests/kit/scene/stage.h"

namespace game {

class Lamp final : public ViewModelBase {
 public:
  std::string GetState() const { return state_; }
  // The name given here must match the bound getter and the binder's stateProperty, or the binder
  // would not hear of the change.
  void Turn(std::string to) { SetProperty(state_, std::move(to), "GetState"); }

 private:
  std::string state_ = "Off";
};

}  // namespace game
BINDABLE(Lamp, ViewModelBase, GetState);

namespace {

using namespace game;
using engine::SceneObject;

struct StatesThatMove : testing::Test {
  kit::Stage stage;
  SceneObject &driver = engine::makeObject("Driver"), &room = engine::makeObject("Room"),
              &light = engine::makeObject("Light", &room);
  Lamp& lamp = room.add<Lamp>();
  void SetUp() override {
    driver.add<QTween>();
    light.add<engine::Rect>();
    light.add<Arrives>().how = Arrives::How::Pop;
    lamp.Initialize();
    // The binder is filled in on a template and copied afterwards, so the copy under the room
    // starts with its property and its array already set. The frame at the end lets it apply
    // "Off", which hides the light.
    SceneObject& original = engine::World::makeTemplate("Binder");
    auto& binder = original.add<UIStateSwitchBinder>();
    binder.stateProperty = {"GetState"};
    binder.array = {{"On", {&light}}};
    engine::copy(original, &room);
    engine::World::deleteTemplate(original);
    stage.frame();
  }
  float lightScale() const { return light.transform().localScale().x; }
};

TEST_F(StatesThatMove, APieceLeavesBeforeItIsHidden) {
  EXPECT_FALSE(light.active()) << "nobody has seen it yet";
  lamp.Turn("On");
  stage.frames(30);
  EXPECT_EQ(lightScale(), 1);
  lamp.Turn("Off");
  // Four frames into leaving, the light is still active but already smaller; after eight it must
  // be hidden.
  stage.frames(4);
  EXPECT_TRUE(light.active());
  EXPECT_LT(lightScale(), 1);
  stage.frames(4);
  EXPECT_FALSE(light.active());
}

TEST_F(StatesThatMove, APieceThatIsWantedAgainWhileItLeavesStays) {
  lamp.Turn("On");
  stage.frames(30);
  lamp.Turn("Off");
  stage.frames(4);
  EXPECT_FALSE(light.need<engine::OpacityGroup>().takesTouches) << "a tap means what replaces it";
  // Turning back in mid-flight must cancel the pending hiding as well as the motion, or the light
  // would vanish later although its state is "On".
  lamp.Turn("On");
  stage.frames(30);
  EXPECT_TRUE(light.need<engine::OpacityGroup>().takesTouches);
  EXPECT_TRUE(light.active());
  EXPECT_EQ(lightScale(), 1);
}

TEST_F(StatesThatMove, APieceThatSwapsMovesOnlyWhenItsStateChangesAndNeverShowsWhatItReplaces) {
  light.get<Arrives>()->how = Arrives::How::Swap;
  light.setActive(true);
  // Activating the light directly is no change of state, so it stands at full size at once. Turn,
  // in contrast, shrinks it within the same call, before any frame has passed.
  EXPECT_EQ(lightScale(), 1) << "its screen has just opened";
  light.setActive(false);
  lamp.Turn("On");
  EXPECT_LT(lightScale(), 1);
  stage.frames(20);
  EXPECT_EQ(lightScale(), 1);
  lamp.Turn("Off");
  EXPECT_FALSE(light.active()) << "its successor is already there";
}

TEST_F(StatesThatMove, APieceIsHiddenEvenIfItsScreenClosesWhileItLeaves) {
  lamp.Turn("On");
  stage.frames(30);
  lamp.Turn("Off");
  stage.frames(4);
  // Closing the room interrupts the motion that would have hidden the light at its end, so the
  // hiding must not depend on the motion finishing.
  room.setActive(false);
  room.setActive(true);
  stage.frame();
  EXPECT_FALSE(light.active());
}

TEST_F(StatesThatMove, ATextTurnsOverAndShowsItsLatestWords) {
  auto& label = light.add<engine::Label>();
  auto& turns = light.add<Rewrites>();
  label.setText("5 homes");
  light.setActive(true);
  turns.Write(label, "1 home");
  EXPECT_EQ(label.text(), "1 home") << "nobody has read the old words";
  stage.frames(2);
  turns.Write(label, "2 homes");
  EXPECT_EQ(label.text(), "1 home");
  stage.frame();
  // This arrives while the turn to "2 homes" is under way. The turn must pick up the latest words,
  // not those it began with.
  turns.Write(label, "3 homes");
  stage.frames(6);
  EXPECT_EQ(label.text(), "3 homes");
  stage.frames(30);
  EXPECT_EQ(light.transform().localScale(), glm::vec3(1));
  turns.Write(label, "4 homes");
  // Deactivation cuts the turn short, so the waiting words have to be written at that moment.
  light.setActive(false);
  EXPECT_EQ(label.text(), "4 homes") << "it must not show old words when it returns";
}

}  // namespace
