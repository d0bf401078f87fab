/*
 * Plays curves, colours, clips, animators and particle systems with a clock that the tests move by
 * hand. Objects are mostly written as JSON, loaded and copied by the Motion fixture, then driven
 * by stage.frame() with chosen steps. Clips leave their traces in the fields and call list of a
 * Receiver, animator states in a log shared by all Tellers. Many checks depend on exact sums of
 * the steps, so changing one step shifts those after it.
 */
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/motion/animator.h"
#include "engine/motion/clip_player.h"
#include "engine/motion/motion_types.h"
#include "engine/motion/particles.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

// Gives tracks a field to move and events methods to call. The parameter of a method decides what
// it gets: the event's text, its number or the whole event.
class Receiver : public Component {
 public:
  float alpha = 0;
  Color color;
  std::vector<std::string> receivedCalls;
  void playSound(std::string id) { receivedCalls.push_back("sound " + id); }
  void count(int number) { receivedCalls.push_back("count " + std::to_string(number)); }
  void whole(AnimationEvent event) {
    receivedCalls.push_back("whole " + event.stringParameter + std::to_string(event.intParameter));
  }
};

// Tellers are made by the loader and cannot be handed a log, so they find it here; the fixture
// sets it before anything is loaded.
std::vector<std::string>* stateLog;

class Teller : public StateBehaviour {
 public:
  std::string name;
  int entries = 0;  // kept between visits, apart for each animator
  void onStateEntered(Animator&, const AnimatorState& state, int) override {
    stateLog->push_back(name + " entered " + state.name + " " + std::to_string(++entries));
  }
  void onStateUpdated(Animator&, const AnimatorState& state, int) override {
    // Counts finished rounds: at 1.5 it reports round 1, and before the first is over it stays
    // silent.
    if (state.normalizedTime >= 1)
      stateLog->push_back(name + " round " + std::to_string(static_cast<int>(state.normalizedTime)));
  }
  void onStateExited(Animator&, const AnimatorState&, int) override { stateLog->push_back(name + " exited"); }
  void onEnded() override { stateLog->push_back(name + " ended"); }
};

}  // namespace
}  // namespace engine

// Has to stand in namespace base and ahead of the first use by registerComponent, which is why the
// engine namespace is closed and opened again.
template <>
struct base::Fields<engine::Receiver> {
  using C = engine::Receiver;
  static constexpr Entry list[] = {field<&C::alpha>("alpha"), field<&C::color>("color"),
                                   call<&C::playSound>("playSound"), call<&C::count>("count"),
                                   call<&C::whole>("whole")};
};
template <>
struct base::Fields<engine::Teller> {
  // Only the name can be written in a file; `entries` is left out and starts from 0.
  static constexpr Entry list[] = {field<&engine::Teller::name>("name")};
};

namespace engine {
namespace {

using Log = std::vector<std::string>;

class Motion : public testing::Test {
 protected:
  Motion() {
    stateLog = &log;
    registerMotionTypes();
    registerComponent<Receiver>();
    registerAsset<Teller>();
  }
  SceneObject& copyFromText(const std::string& text) {
    base::writeFile(folder.file("made.json"), text);
    stage.app->assets().addFolder(folder.path());
    return copy(*load<SceneObject>("made"));
  }
  // Empties the log as it returns it, so each check sees only what happened since the last one.
  Log takeLog() { return std::exchange(log, {}); }

  // Declared before the stage and so destroyed after it: behaviours that end together with the
  // stage can still write here.
  Log log;
  base::TempFolder folder;
  kit::Stage stage;
};

// The ease follows 3t² - 2t³, so at 0.25 it gives 0.1875 - 0.03125 = 0.15625. With an outgoing
// slope of 6, the middle gets 0.5 + 0.125 * 6 = 1.25, above both end values.
TEST(Curves, KeepTheirEndValuesAndMayOvershootBetweenThem) {
  const struct {
    Curve curve;
    float time, expected;
  } cases[] = {
      {Curve(), 1, 0},
      {Curve::linear(2, 4), 0.25f, 2.5f},
      {Curve::linear(2, 4), 9, 4},
      {Curve::ease(), 0.5f, 0.5f},
      {Curve::ease(), 0.25f, 0.15625f},
      {Curve({{0, 0, 0, 6}, {1, 1, 0, 0}}), 0.5f, 1.25f},  // overshoots
      {Curve({{0, 1, 0, INFINITY}, {1, 5, 0, 0}}), 0.9f, 1},
      {Curve::smooth({{0, 0}, {1, 1}, {2, 0}}), 1.0f, 1},
      {Curve::smooth({{0, 0}, {1, 0}, {2, 1}}), 0.5f, 0},  // what rests does not move early
  };
  // An infinite slope holds the value up to the next key. In the last case an averaged slope at
  // the middle key would pull the curve below 0 at time 0.5.
  for (const auto& test : cases) EXPECT_FLOAT_EQ(test.curve.at(test.time), test.expected) << test.time;
}

TEST(Colors, HaveANameOrDigitsAndAnOpacity) {
  nameColor("glass", {0.5f, 0.5f, 1, 0.5f});
  // Short digits are doubled, so 8 becomes 88, which is 136; a percentage multiplies the colour's
  // own opacity, so half of 0.5 is 0.25. Whatever can't be read gives no value instead of an
  // exception.
  const std::pair<const char*, std::optional<Color>> cases[] = {{"#F08", Color32{255, 0, 136, 255}},
                                                                {"#FF008840", Color32{255, 0, 136, 64}},
                                                                {"#F0884", std::nullopt},
                                                                {"#GG0000", std::nullopt},
                                                                {"glass", Color(0.5f, 0.5f, 1, 0.5f)},
                                                                {"glass 50%", Color(0.5f, 0.5f, 1, 0.25f)},
                                                                {"glass 5x%", std::nullopt},
                                                                {"unknown", std::nullopt}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(parseColor(text), expected) << text;
}

TEST_F(Motion, AClipChangesOnlyWhatItHasTracksFor) {
  SceneObject& object = copyFromText(R"({
    "components": [{"type": "Receiver", "color": "#FF0000"},
                   {"type": "ClipPlayer", "clips": [{"type": "Clip",
                      "tracks": [{"of": "Icon", "value": "position.y", "keys": [[0, 0, 0, 10], [1, 10, 10, 0]]},
                                 {"value": "Receiver.color.a", "keys": [[0, 0], [1, 1]]}],
                      "events": [{"time": 0, "call": "playSound", "text": "Pop"}, {"time": 0.5, "call": "count", "int": 3},
                                 {"time": 1, "call": "whole", "text": "x", "int": 4}, {"time": 1, "call": "nobody"}]}]}],
    "children": [{"name": "Icon", "position": [7, 0, 0]}]})");
  // Lets a single step of up to 10 seconds count in full; the frame of 2 seconds below needs it.
  stage.app->time().maxAdvance = 10;
  const Receiver& receiver = *object.get<Receiver>();
  stage.frame(0.5);
  // Both slopes are 10, so the track is a straight line and stands at 5 after half a second; x has
  // no track and keeps its 7.
  EXPECT_EQ(object.find("Icon")->transform().localPosition(), glm::vec3(7, 5, 0));
  EXPECT_EQ(receiver.color, Color(1, 0, 0, 0.5f));
  // An event at time 0 is not lost when the first step jumps past it, and one exactly at the end
  // of a step belongs to that step.
  EXPECT_EQ(receiver.receivedCalls, Log({"sound Pop", "count 3"}));
  stage.frame(2);
  // The step runs past the end at 1 second. The last event comes once, and the call that no
  // component answers is passed over.
  EXPECT_EQ(receiver.receivedCalls, Log({"sound Pop", "count 3", "whole x4"}));
  ClipPlayer& player = *object.get<ClipPlayer>();
  EXPECT_FALSE(player.playing());
  player.setNormalizedTime(0.2f);
  // Applies the pose at once, without a frame and although the player has stopped.
  player.sample();
  EXPECT_FLOAT_EQ(object.find("Icon")->transform().localPosition().y, 2);
}

TEST_F(Motion, KeepsItsPaceForDays) {
  SceneObject& object = copyFromText(
      R"({"components": [{"type": "ClipPlayer", "clips": [{"type": "Clip", "length": 1, "loop": true}]}]})");
  stage.frame();
  ClipPlayer& player = *object.get<ClipPlayer>();
  // Near 259200 a float moves in steps of 1/64 s. Adding 1/60 s to it 600 times would give about
  // 9.4 s instead of 10, so the player must count more finely than that.
  constexpr float kThreeDays = 3 * 86400;
  player.setTime(kThreeDays);
  stage.frames(600);
  EXPECT_NEAR(player.time() - kThreeDays, 10, 0.05f);
}

// Idle leaves at once when `state` is 2. Popped has no clip; it leaves once its time has reached 1
// and `out` is set, with a fade of half a second.
constexpr const char* kStates = R"({"components": [{"type": "Animator", "controller": {
  "type": "AnimatorController",
  "parameters": [{"name": "state", "kind": "Int", "value": 1}, {"name": "out"}],
  "states": [{"name": "Idle", "clip": {"type": "Clip", "length": 0.5, "loop": true, "tracks": [{"value": "scale.x", "keys": [[0, 1], [0.5, 2]]}]}, "behaviours": [{"type": "Teller", "name": "idle"}],
              "transitions": [{"to": "Popped", "when": [{"parameter": "state", "is": "Equal", "value": 2}]}]},
             {"name": "Popped", "behaviours": [{"type": "Teller", "name": "popped"}],
              "transitions": [{"to": "Idle", "when": [{"parameter": "out"}], "after": 1, "seconds": 0.5}]}]}}]})";

TEST_F(Motion, AnimatorGoesThroughItsStates) {
  SceneObject& object = copyFromText(kStates);
  Animator& animator = *object.get<Animator>();
  stage.app->time().maxAdvance = 10;
  // The first frame only enters the state and leaves its time at 0, whatever its length. The two
  // steps of 0.5 then make one round each of the half-second clip.
  stage.frame(0.25);
  EXPECT_EQ(takeLog(), Log({"idle entered Idle 1"}));
  stage.frame(0.5);
  stage.frame(0.5);
  EXPECT_EQ(takeLog(), Log({"idle round 1", "idle round 2"}));
  EXPECT_FLOAT_EQ(animator.state().normalizedTime, 2);

  animator.setInteger("state", 2);
  animator.setTrigger("out");
  animator.setTrigger("unknown");
  stage.frame(0.25);
  EXPECT_EQ(takeLog(), Log({"idle exited", "popped entered Popped 1"}));
  // The integer 2 reads as true. It also survived the transition that tested it.
  EXPECT_TRUE(animator.getBool("state")) << "only a trigger is used up";
  // Without this Idle would go straight back to Popped as soon as it is reached.
  animator.setInteger("state", 1);
  stage.frame(0.5);
  EXPECT_TRUE(animator.getBool("out")) << "a trigger stays set until a transition uses it";
  // Popped now reaches time 1. The new state is entered before the old one reports its round,
  // because both run during the fade.
  stage.frame(0.5);
  EXPECT_EQ(takeLog(), Log({"idle entered Idle 2", "popped round 1"}));
  EXPECT_FALSE(animator.getBool("out"));
  EXPECT_TRUE(animator.state().is("Popped")) << "the old state stays current during the fade";
  stage.frame(0.5);
  EXPECT_TRUE(animator.state().is("Idle"));
  // Only the first line is checked, since Idle may report a round of its own in the same frame.
  EXPECT_EQ(takeLog().at(0), "popped exited");

  animator.play("Popped");
  animator.setTrigger("out");
  // The second step takes Popped past time 1 and starts the fade, which is not over yet, so both
  // states are active when play() cuts in.
  for (int i = 0; i < 2; ++i) stage.frame(0.8);
  takeLog();
  animator.play("Popped");
  EXPECT_EQ(takeLog(), Log({"popped exited", "idle exited", "popped entered Popped 3"})) << "in the middle of a fade";
  animator.play("Idle");

  SceneObject& other = copy(object);
  stage.frame(0.1);
  EXPECT_EQ(takeLog().back(), "idle entered Idle 1") << "each animator has its own copy of a behaviour's values";
  destroyNow(other);
  // Both behaviours get their end, although the copy never entered Popped.
  EXPECT_EQ(takeLog(), Log({"idle ended", "popped ended"}));

  animator.setInteger("state", 2);
  object.setActive(false);
  animator.setInteger("state", 2);
  object.setActive(true);
  stage.frame(0.1);
  // A 2 that survived the pause would have led to Popped, so the restart also puts the parameters
  // back to their first values.
  EXPECT_TRUE(animator.state().is("Idle")) << "the animator restarts";
  stage.frame(0.75);
  // The first frame entered at time 0, so 0.75 s are 1.5 rounds, and the track from 1 to 2 is
  // halfway.
  EXPECT_FLOAT_EQ(object.transform().localScale().x, 1.5f) << "in the middle of the second round";
}

TEST_F(Motion, ParticlesAreCountedRightWithoutAPicture) {
  SceneObject& object = copyFromText(
      R"({"components": [{"type": "ParticleSystem", "rate": 20, "life": 1, "duration": 2, "loop": false, "bursts": [{"time": 0.7, "count": 7}],
      "colorOverLife": [[0, "#FFFFFF"], [1, "#FFFFFF00"]]}]})");
  ParticleSystem& system = *object.get<ParticleSystem>();
  int ends = 0;
  const auto subscription = system.stopped().on([&] { ++ends; });
  stage.frames(30, 1.0 / 60);
  EXPECT_NEAR(system.count(), 10, 1);
  stage.frames(30, 1.0 / 60);
  // In one second 20 are born by rate and 7 by the burst at 0.7 s.
  EXPECT_NEAR(system.count(), 27, 1);
  // The first particle is nearly a second old, and the colour has faded out by the end of its
  // life.
  EXPECT_NEAR(system.colorOf(system.particles()[0]).a, 0, 0.06);
  system.stop();
  stage.frames(30, 1.0 / 60);
  EXPECT_TRUE(system.alive()) << "existing particles finish their lives";
  EXPECT_EQ(ends, 0);
  // Together with the 30 frames before, these make just over a second since the stop, longer than
  // the last particle can live.
  stage.frames(31, 1.0 / 60);
  EXPECT_FALSE(system.alive());
  EXPECT_EQ(ends, 1);
  system.play();
  stage.frames(60, 1.0 / 60);
  EXPECT_NEAR(system.count(), 27, 1) << "played again, it starts from the beginning";
  // 190 frames are 3.17 s, more than the 2 s of emission and the 1 s that the last particle lives.
  stage.frames(130, 1.0 / 60);
  EXPECT_EQ(ends, 2) << "it does not loop, so it ends by itself";
  system.play();
  stage.frames(60, 1.0 / 60);
  object.setActive(false);
  EXPECT_EQ(system.count(), 0) << "it must not come back half over";
  object.setActive(true);

  // Restarts the system in full without any frame: stop and clear remove old particles, the seed
  // fixes chance, and simulate() runs 1.3 s at once. The sum of positions makes any difference
  // between two runs show.
  const auto picture = [&] {
    system.stop();
    system.clear();
    EXPECT_EQ(system.count(), 0);
    system.setSeed(0);
    system.simulate(1.3f);
    glm::vec3 sum{0};
    for (const Particle& particle : system.particles()) sum += particle.position;
    return std::pair(system.count(), sum);
  };
  EXPECT_EQ(picture(), picture()) << "the same seed gives the same picture";
  system.maximum = 5;
  EXPECT_EQ(picture().first, 5);
  // The system gets a budget of its own with default values, to show that the shared one still has
  // the last word.
  system.budget = ParticleBudget{};
  particleBudget().none = true;
  EXPECT_EQ(picture().first, 0) << "bursts must stop too, whatever budget the system has";
  // The shared budget outlives the test and would leave later systems without particles.
  particleBudget() = {};
}

TEST_F(Motion, ParticlesFlyWhereTheirObjectPoints) {
  for (const bool inWorld : {false, true}) {
    SceneObject& object = makeObject("Fountain");
    object.transform().setPosition({5, 0, 0});
    // This turns the object's up to negative x, so 2 a second for one second leads from x = 5 to x
    // = 3.
    object.transform().setEuler({0, 0, 90});
    auto& system = object.add<ParticleSystem>();
    system.shape = ParticleSystem::Shape::Edge;
    // An empty box lets the particle start exactly at the object, and with no rate and a burst of
    // one there is just one particle to look at.
    system.box = glm::vec3(0);
    system.inWorld = inWorld;
    system.rate = 0;
    system.bursts = {{0, 1}};
    system.speed = 2;
    system.life = 9;
    system.simulate(1);
    ASSERT_EQ(system.count(), 1);
    const glm::vec3 position = system.particles()[0].position;
    // Particles hold world positions only if `inWorld` is set; otherwise they hold local ones,
    // here about (0, 2, 0), which have to be converted first.
    EXPECT_LT(glm::distance(inWorld ? position : object.transform().toWorld(position), {3, 0, 0}), 0.1f) << inWorld;
  }
}

}  // namespace
}  // namespace engine
