/*
 * Drives small animator controllers through their states and checks what the behaviours attached
 * to those states do to parameters, props, sounds and whole objects. Most cases build a figure
 * from JSON with a resting and a working state, let it settle for a frame, then fire a trigger and
 * look at the result after a few short frames. The last cases need no controller: they watch
 * components that change a label's alpha or an object's rotation from frame to frame.
 */
#include "game/view/animation/state_behaviours.h"

#include "engine/scene/faults.h"
#include "engine/ui/label.h"
#include "game/entry/entry_types.h"
#include "game/shell/engine_notices.h"
#include "game/view/animation/event_helper.h"
#include "game/view/animation/procedural_motion.h"
#include "tests/kit/interface/interface.h"

namespace game {
namespace {

using engine::Animator;
using engine::SceneObject;

struct Behaviours : testing::Test {
  kit::Interface ui;
  // The JSON names components and behaviours by type, so the game's types have to be registered
  // before a case calls show.
  Behaviours() { RegisterGameTypes(); }

  // An object that rests, and works after the trigger `triggerAndWait`; with the behaviours of each state.
  SceneObject& showWorker(const std::string& resting, const std::string& working, const std::string& components = "") {
    // The three arguments are pasted into the JSON as they are. `resting` and `working` are the
    // contents of a behaviour list and may be empty, but `components` must end with a comma
    // because the Animator follows it. Both clips loop, and a state is left only through its
    // trigger, so a figure stays at work until "back" is set.
    return ui.show(R"({"Rect": {}, "AnimationEventHelper": {}, )" + components +
                   R"("Animator": {"controller": {"type": "AnimatorController",
             "parameters": [{"name": "go"}, {"name": "back"}, {"name": "gesture", "kind": "Int"}, {"name": "busy", "kind": "Bool"}, {"name": "speed", "kind": "Float"}],
             "states": [{"name": "Rests", "clip": {"type": "Clip", "length": 0.5, "loop": true}, "behaviours": [)" +
                   resting + R"(], "transitions": [{"to": "Works", "when": [{"parameter": "go"}]}]},
                        {"name": "Works", "clip": {"type": "Clip", "length": 0.5, "loop": true}, "behaviours": [)" +
                   working + R"(], "transitions": [{"to": "Rests", "when": [{"parameter": "back"}]}]}]}},
           "children": [{"name": "Hand", "Rect": {}}]})");
  }
  void triggerAndWait(SceneObject& object, const char* trigger) {
    object.get<Animator>()->setTrigger(trigger);
    // Two frames of 0.05 seconds let the animator take the transition and the new state's
    // behaviours run.
    ui.frames(2, 0.05);
  }
};

TEST_F(Behaviours, ActWithTheirState) {
  struct Case {
    const char *working, *asked;  // a parameter, read after half a second of work
    int expected;
  };
  const Case cases[] = {
      {R"({"type": "SetIntegerBehavior", "ParameterName": "gesture", "Value": 3})", "gesture", 3},
      {R"({"type": "RandomIntegerAnimationBehavior", "ParameterName": "gesture", "InclusiveMin": 5, "ExclusiveMax": 6})",
       "gesture", 5},
      {R"({"type": "SendAnimationEventBehavior", "When": "AfterDelay", "SendDelay": 0.2, "messageParams": {"functionName": "SendAnimationSetBool", "stringParameter": "busy", "intParameter": 2}})",
       "busy", 1},
      {R"({"type": "SendAnimationEventBehavior", "When": "AfterDelay", "SendDelay": 0.2, "messageParams": {"functionName": "SendAnimationSetFloat", "stringParameter": "speed", "floatParameter": 2}})",
       "speed", 2},
      {R"({"type": "SendAnimationEventBehavior", "When": "AfterDelay", "SendDelay": 9, "messageParams": {"functionName": "SendAnimationSetBool", "stringParameter": "busy", "intParameter": 2}})",
       "busy", 0},
  };
  for (const Case& test : cases) {
    SceneObject& object = showWorker("", test.working);
    ui.frame();
    triggerAndWait(object, "go");
    // With the 0.1 seconds of triggerAndWait, 0.6 seconds have passed: enough for the events
    // delayed by 0.2 seconds, far too little for the one delayed by 9.
    ui.frames(10, 0.05);
    // Parameters of each kind are read as a float. The Bool that was set with the integer 2 reads
    // as 1, whereas the Float keeps its 2.
    EXPECT_EQ(static_cast<int>(object.get<Animator>()->getFloat(test.asked)), test.expected) << test.working;
  }
}

TEST_F(Behaviours, AttachPropsToAHandAndRemoveThem) {
  ui.write("hammer.json", R"({"Rect": {}})");
  // The remove behaviour gives no `When`, and the checks below show that it acts as the state
  // ends: the hammer is there during the work and gone after "back".
  SceneObject& object = showWorker(
      "",
      R"({"type": "AttachPropBehavior", "PropName": "Hammer", "Prefab": {"asset": "hammer"}, "PropBone": "Hand", "PositionOffset": [1, 2, 3]},
                               {"type": "RemovePropBehavior", "PropName": "Hammer"})");
  ui.frame();
  triggerAndWait(object, "go");
  const SceneObject* hammer = object.get<AnimationEventHelper>()->GetProp("Hammer");
  ASSERT_TRUE(hammer);
  EXPECT_EQ(hammer->parent(), object.find("Hand"));
  EXPECT_EQ(hammer->transform().localPosition(), glm::vec3(1, 2, 3));
  // Hides the figure and shows it again while it holds the hammer. The next "go" must not leave a
  // second hammer in the hand.
  for (const bool isShown : {false, true}) object.setActive(isShown);
  ui.frame();
  triggerAndWait(object, "go");
  EXPECT_EQ(object.find("Hand")->children().size(), 1u) << "it is still there after the object was hidden";
  triggerAndWait(object, "back");
  EXPECT_FALSE(object.get<AnimationEventHelper>()->GetProp("Hammer"));
}

TEST_F(Behaviours, RemovePropsThatTheTemplateContains) {
  // The hat is a child from the start, and `Props` ties the name to it by its node path. No
  // behaviour attached it, yet GetProp must find it and removal must take it out of the figure.
  SceneObject& figure = ui.show(
      R"({"Rect": {}, "AnimationEventHelper": {"Props": [{"PropName": "Hat", "PropInstance": {"node": "Head/Hat"}}]},
          "Animator": {"controller": {"type": "AnimatorController", "parameters": [{"name": "go"}],
            "states": [{"name": "Rests", "transitions": [{"to": "Bows", "when": [{"parameter": "go"}]}]},
                       {"name": "Bows", "behaviours": [{"type": "RemovePropBehavior", "PropName": "Hat", "When": "OnEnter"}]}]}},
          "children": [{"name": "Head", "Rect": {}, "children": [{"name": "Hat", "Rect": {}}]}]})");
  EXPECT_EQ(figure.get<AnimationEventHelper>()->GetProp("Hat"), figure.find("Hat"));
  ui.frame();
  triggerAndWait(figure, "go");
  EXPECT_FALSE(figure.find("Hat"));
}

TEST_F(Behaviours, ReportWhenAStateBeginsAndEnds) {
  SceneObject& object = showWorker("", R"({"type": "StateTransitionMonitor"})");
  std::string log;
  auto* monitor = object.get<Animator>()->behaviour<StateTransitionMonitor>("Works");
  ASSERT_TRUE(monitor);
  // The monitor belongs to one state, so asking for it by the name of the other finds nothing.
  EXPECT_FALSE(object.get<Animator>()->behaviour<StateTransitionMonitor>("Rests"));
  base::Subscriptions subscriptions;
  subscriptions += monitor->StateEntered.on(
      [&](Animator&, const auto& state, int layer) { log += "in " + state.name + std::to_string(layer); });
  subscriptions += monitor->StateExited.on([&](Animator&, const auto&, int) { log += " out"; });
  ui.frame();
  triggerAndWait(object, "go");
  triggerAndWait(object, "back");
  // The 0 is the layer. Neither the start in "Rests" nor the return to it is logged, since only
  // "Works" has a monitor.
  EXPECT_EQ(log, "in Works0 out");
}

TEST_F(Behaviours, StartAndStopSounds) {
  std::string requests;
  const auto subscription = JXEngineNotifications::AudioRequested().on([&](const AudioRequest& sound) {
    requests += std::string(sound.id) +
                (sound.stop       ? " ends "
                 : sound.position ? " there "
                                  : " ") +
                std::to_string(std::lround(sound.fadeSeconds * 10 + sound.pitch * 100)) + " ";
  });
  SceneObject& object = showWorker(
      "",
      R"({"type": "PlaySoundBehavior", "SoundId": "Saw", "is3D": true, "fadeInTime": 0.5, "fadeOutTime": 0.3, "matchAnimSpeed": true})");
  // Set before the state is entered, because `matchAnimSpeed` takes the pitch of the sound from
  // the animator's speed.
  object.get<Animator>()->speed = 2;
  ui.frame();
  triggerAndWait(object, "go");
  EXPECT_EQ(requests, "Saw there 205 ");
  engine::destroyNow(object);
  // Destroying the object in the middle of the state must still end the sound. The stop request
  // carries the fade of 0.3 seconds and the plain pitch 1: 3 + 100 = 103.
  EXPECT_EQ(requests, "Saw there 205 Saw ends 103 ");
}

TEST_F(Behaviours, EndTheirObjectAndShowALongBeginningOnce) {
  SceneObject& brief = showWorker("", "", R"("DestroyOnAnimState": {"animStateNames": ["Works"]}, )");
  // The reference turns false once the object is destroyed, so it can be tested where `brief` may
  // no longer be used.
  const engine::Ref<SceneObject> reference(brief);
  ui.frames(3);
  EXPECT_TRUE(reference);
  triggerAndWait(brief, "go");
  EXPECT_FALSE(reference);

  for (const char* state : {"Rests", "Works"}) {  // the second starts in the state where the first ended
    SceneObject& entrance = showWorker("", "");
    auto& once = entrance.find("Hand")->add<AnimatorPlayOnceThenHold>();
    once.MasterAnimator = entrance.get<Animator>();
    once.HoldTrigger = "go";
    // The component is switched off while its fields are filled in, so that switching it on begins
    // with the animator and the trigger known.
    once.setEnabled(false);
    // The flag is static and outlives the first figure. It is cleared in the first round only:
    // that figure rests, and the next one receives the hold trigger at once.
    if (state == std::string("Rests")) AnimatorPlayOnceThenHold::SetEnabled(false);
    once.setEnabled(true);
    ui.frames(3, 0.05);
    EXPECT_EQ(entrance.get<Animator>()->state().name, state);
  }
}

TEST_F(Behaviours, FadeALabel) {
  SceneObject& words = ui.show(R"({"Rect": {}, "Label": {"text": "New"}, "AnimatedAlpha": {"alpha": 0.4}})");
  ui.frame();
  EXPECT_FLOAT_EQ(words.get<engine::Label>()->alpha(), 0.4f);
  // The component must copy its alpha to the label each frame, not just at the start.
  words.get<AnimatedAlpha>()->alpha = 0.9f;  // as a clip does
  ui.frame();
  EXPECT_FLOAT_EQ(words.get<engine::Label>()->alpha(), 0.9f);
}

TEST_F(Behaviours, ShakeWaitingChestsAndSpinCoins) {
  SceneObject& chest = ui.show(R"({"Rect": {}, "ItemShake": {"WiggleDegrees": 4}})");
  const auto angle = [&] { return std::abs(glm::degrees(glm::angle(chest.transform().localRotation()))); };
  ui.frames(20);
  EXPECT_EQ(angle(), 0);
  // Until this call the chest stands still, as the 20 frames before it show.
  chest.get<ItemShake>()->Reset(true);
  float largest = 0;
  for (int i = 0; i < 60; ++i) {
    ui.frame();
    // The shake goes to and fro, so one frame says little; the largest angle over 60 frames must
    // come close to the 4 degrees asked for.
    largest = std::max(largest, angle());
  }
  EXPECT_NEAR(largest, 4, 0.2);

  bool spins = false;
  // Forty coins that all stand still are practically impossible, and the loop ends at the first
  // that spins.
  for (int i = 0; i < 40 && !spins; ++i) {  // one in three stands still
    SceneObject& coin = ui.show(R"({"Rect": {}, "CoinRotator": {"_rotationSpeed": 5}})");
    ui.frames(3);
    const glm::vec3 angles = coin.transform().localEuler();
    spins = angles != glm::vec3(0);
    EXPECT_EQ(angles.z, 0);
  }
  EXPECT_TRUE(spins);
}

}  // namespace
}  // namespace game
