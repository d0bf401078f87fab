/*
 * Runs tweens on a small stage and checks where objects end up, which callbacks run, and that
 * nothing goes on afterwards. The QTween on the driver carries out the steps of sequences and
 * groups while the stage steps its frames. Many tests append a text to one shared log from their
 * callbacks, so a single comparison shows both what ran and in which order. The eases are checked
 * without a stage, as plain functions.
 */
#include "game/view/tween/tween.h"

#include <gmock/gmock-matchers.h>

#include "base/data/hold.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "game/view/tween/tween_log.h"
#include "tests/kit/scene/stage.h"

namespace {

using namespace game;
using engine::SceneObject;

struct Tweens : testing::Test {
  kit::Stage stage;
  SceneObject& driver = engine::makeObject("Driver");
  // Apart from the driver, so that a test can destroy it while QTween goes on running.
  SceneObject& object = engine::makeObject("Thing");
  std::vector<std::string> endLog;
  Tweens() { driver.add<QTween>(); }
  TweenMaker::OnEnd logAppender(std::string text) {
    return [this, text = std::move(text)] { endLog.push_back(text); };
  }
  float x() const { return object.transform().localPosition().x; }
};

TEST_F(Tweens, EachStepStartsFromTheCurrentPosition) {
  Sequence steps;
  steps.LocalMoveToX(object, {10, 0, 0}, 1, Ease::Linear, 0, logAppender("first"));
  steps.LocalMoveTo(object, {20, 5, 0}, 1, Ease::Linear, 0.5f, logAppender("second"));
  steps.SetOnEnd(logAppender("all"));
  stage.frames(5, 0.1);
  // One unit per frame: 3 to 5 are accepted, so it doesn't matter whether the first frames already
  // move it.
  EXPECT_NEAR(x(), 4, 1.01);
  EXPECT_TRUE(steps.IsRunning());
  stage.frames(30, 0.1);
  EXPECT_EQ(object.transform().localPosition(), glm::vec3(20, 5, 0));
  EXPECT_EQ(endLog, (std::vector<std::string>{"first", "second", "all"}));
  EXPECT_FALSE(steps.IsRunning());
}

TEST_F(Tweens, AGroupMayGrowAndStartAgainInItsOwnCallbacks) {
  Group group(false);
  const auto grow = [&] { group.WaitFor(object, 0.1f, logAppender("grown")); };
  // grow runs as the begin of this member, so it adds a second one while the group is starting.
  // Start has to reach both at once, hence 2 running before any frame.
  group.Custom(object, 0.1f, grow, {}, 0, logAppender("first"));
  // WaitFor in here makes the ended group run again. That second end must not call this callback
  // once more: "all" is logged once.
  group.SetOnEnd([&] {
    endLog.push_back("all");
    EXPECT_TRUE(group.Start()) << "there is nothing left to start";
    group.WaitFor(object, 0.1f, logAppender("again"));
  });
  group.Start();
  EXPECT_EQ(QTween::Running(), 2);
  stage.frames(10, 0.1);
  EXPECT_EQ(endLog, (std::vector<std::string>{"grown", "first", "all", "again"}));
  EXPECT_FALSE(group.IsRunning());
}

TEST_F(Tweens, AResetDropsTheStepWithoutItsEnd) {
  Sequence slide;
  slide.LocalMoveToX(object, {10, 0, 0}, 1, Ease::Linear, 0, logAppender("old"));
  stage.frames(6, 0.1);
  // The new motion starts here, without a jump: from 5 on the way to 0, one frame of 0.1 would
  // lead to 4.5.
  const float from = x();
  slide.Reset();
  slide.LocalMoveToX(object, {0, 0, 0}, 1, Ease::Linear, 0, logAppender("new"));
  stage.frame(0.1);
  EXPECT_LT(x(), from);
  EXPECT_GT(x(), 0);
  stage.frames(12, 0.1);
  EXPECT_EQ(endLog, std::vector<std::string>{"new"});
  EXPECT_EQ(QTween::Running(), 0);
}

// As the counters do while a street of houses is planned.
TEST_F(Tweens, MayBeginAgainThousandsOfTimesInAFrame) {
  const base::Hold cleanup([] { TweenLog::SendTo(nullptr); });
  TweenLog::SendTo([&](TweenLog::LogLevel, const std::string& text, std::exception_ptr) { endLog.push_back(text); });
  Sequence slide;
  // Each Reset has to give its step back at once, so that 9000 rounds leave a single running
  // motion.
  for (int i = 0; i < 9000; ++i) {
    slide.Reset();
    slide.LocalMoveToX(object, {10, 0, 0}, 1, Ease::Linear);
  }
  stage.frames(12, 0.1);
  EXPECT_EQ(x(), 10);
  EXPECT_EQ(endLog, std::vector<std::string>()) << "the pool is too small";
}

TEST_F(Tweens, AGroupEndsWithItsLastMemberAndTheSequenceAroundItGoesOn) {
  Sequence sequence;
  Group& group = sequence.AddGroup();
  group.SetOnEnd(logAppender("both"));
  group.WaitFor(driver, 0.2f, logAppender("short"));
  group.WaitFor(driver, 0.5f, logAppender("long"));
  sequence.WaitFor(driver, 0.1f, logAppender("after"));
  stage.frames(20, 0.1);
  EXPECT_EQ(endLog, (std::vector<std::string>{"short", "long", "both", "after"}));
}

TEST_F(Tweens, ATaskWaitingForAStepEndsWhenTheObjectIsGone) {
  Sequence outer;
  outer.SetOnInterrupt(logAppender("outer"));
  Sequence& inner = outer.AddSequence();
  inner.SetOnInterrupt(logAppender("inner"));
  inner.SetOnEnd(logAppender("never"));
  inner.WaitFor(driver, 0.1f);
  inner.LocalMoveToX(object, {1, 0, 0}, 1, Ease::Linear);  // destroyed before its turn
  // The wait on the driver goes on; the move then finds no object and interrupts inner first, then
  // outer. An interrupted sequence doesn't call its end.
  engine::destroy(engine::Ref<SceneObject>(object));
  stage.frames(5, 0.1);
  EXPECT_EQ(endLog, (std::vector<std::string>{"inner", "outer"}));
  EXPECT_FALSE(outer.IsRunning());
  EXPECT_EQ(QTween::Running(), 0);
}

TEST_F(Tweens, AFailingEndStopsItsOwnSequenceOnly) {
  int faults = 0;
  engine::sendFaultsTo({[&](const std::string&, std::exception_ptr) { ++faults; }});
  Sequence bad;
  bad.WaitFor(driver, 0, [] { throw std::runtime_error("no"); });
  bad.WaitFor(driver, 0, logAppender("never"));
  QTween::Instance().WaitFor(driver, 0, logAppender("other"));
  stage.frames(5, 0.1);
  // The receiver refers to a local variable, so it is taken away before the test ends.
  engine::sendFaultsTo({});
  EXPECT_EQ(endLog, std::vector<std::string>{"other"});
  EXPECT_EQ(faults, 1);
}

TEST_F(Tweens, EndsMayThrowAwayTheWholeSequence) {
  auto slide = std::make_unique<Sequence>();
  // The sequence is destroyed while it calls this callback; nothing of it may be touched after the
  // call returns.
  slide->WaitFor(driver, 0, [&] { slide.reset(); });
  slide->WaitFor(driver, 0, logAppender("never"));
  stage.frames(5, 0.1);
  EXPECT_FALSE(slide);
  auto group = std::make_unique<Group>();
  group->SetOnEnd([&] { group.reset(); });
  group->WaitFor(driver, 0);
  stage.frames(5, 0.1);
  EXPECT_FALSE(group);
  EXPECT_TRUE(endLog.empty());
}

TEST_F(Tweens, AnyCallbackMayReplaceOrDestroyTheWholeSequence) {
  for (const std::string when : {"begin", "start", "interrupt"}) {
    for (const bool destroys : {false, true}) {
      SCOPED_TRACE(when + (destroys ? " destroys it" : " replaces it"));
      auto sequence = std::make_unique<Sequence>();
      const auto act = [&] {
        if (destroys) return sequence.reset();
        sequence->Reset();
        sequence->WaitFor(driver, 0.1f, logAppender("new"));
      };
      // This step makes the group wait for a later frame, so act can't run before everything below
      // is set up.
      sequence->WaitFor(driver, 0);
      Group& inner = sequence->AddGroup();
      if (when == "start") inner.SetOnStart(act);
      if (when == "interrupt") {
        inner.SetOnInterrupt(act);
        inner.WaitFor({}, 1);  // fails without an object
      }
      const auto begin = [&] {
        if (when == "begin") act();
      };
      inner.Custom(
          driver, 0.1f, begin, [](float) {}, 0, logAppender("old"));
      // A second member, so that the begin of the first replaces or destroys the group while it
      // still has one to start.
      inner.WaitFor(driver, 0.1f, logAppender("old"));
      stage.frames(10, 0.1);
      EXPECT_EQ(std::exchange(endLog, {}), destroys ? std::vector<std::string>() : std::vector<std::string>{"new"});
      EXPECT_EQ(QTween::Running(), 0);
    }
  }
}

TEST_F(Tweens, TheEndOfOneMayBeginOthers) {
  constexpr size_t kMany = 100;
  // Runs in the destructor of the Hold, when the tween that owns it is dropped. QTween thus gets
  // 100 new tweens while it is removing one.
  const auto beginMany = [&] {
    for (size_t i = 0; i < kMany; ++i) QTween::Instance().WaitFor(driver, 0, logAppender("begun"));
  };
  // A dialog that waits for the end of a motion, and ends with the object that moved.
  QTween::Instance().WaitFor(object, 1, [held = std::make_shared<base::Hold>(beginMany)] {});
  engine::destroy(engine::Ref<SceneObject>(object));
  stage.frames(5, 0.1);
  EXPECT_EQ(endLog.size(), kMany);

  // A group that has ended gets new content while the sequence around it ends.
  Sequence sequence;
  Group& inner = sequence.AddGroup();
  // The sequence has no further step and ends together with this group, so what is added here must
  // not keep running: the log doesn't grow and nothing is left.
  inner.SetOnEnd([&] { inner.AddSequence().WaitFor(driver, 9, logAppender("never")); });
  inner.WaitFor(driver, 0);
  stage.frames(5, 0.1);
  EXPECT_EQ(endLog.size(), kMany);
  EXPECT_EQ(QTween::Running(), 0);
}

TEST_F(Tweens, TurnTheShortWay) {
  // Answers with the second angle, shifted by full turns until it is nearest to the first: 10 +
  // 360 = 370 is only 20 from 350. At exactly half a turn both directions are equally near, and
  // the last two lines fix which one is taken.
  EXPECT_EQ(ClosestAngle(350, 10), 370);
  EXPECT_EQ(ClosestAngle(10, 350), -10);
  EXPECT_EQ(ClosestAngle(180, 0), 360);
  EXPECT_EQ(ClosestAngle(0, 180), -180);
}

TEST_F(Tweens, FollowAPathThroughItsPoints) {
  QTween::Instance().LocalPathTo(object, {{0, 0, 0}, {1, 0, 0}, {9, 3, 0}}, 1, Ease::Linear);
  stage.frame(0.1);
  stage.frames(4, 0.1);
  EXPECT_NEAR(x(), 1, 1e-3);  // half of the time, whatever the distances
  stage.frames(8, 0.1);
  EXPECT_NEAR(x(), 9, 1e-5);
}

TEST_F(Tweens, APathOfOnePointStopsItsOwnSequenceOnly) {
  std::string log;
  TweenLog::SendTo([&](TweenLog::LogLevel level, const std::string& text, std::exception_ptr error) {
    log += std::to_string(static_cast<int>(level)) + (error ? text : "");
  });
  // The creator's trace is taken while the steps are made, so it is switched off again before the
  // frames in which the path fails.
  TweenLog::TraceCreators(true);
  Sequence flight;
  flight.SetOnInterrupt(logAppender("interrupted"));
  flight.WaitFor(driver, 0);
  flight.PathTo(object, {{1, 2, 3}}, 1, Ease::Linear);
  TweenLog::TraceCreators(false);
  stage.frames(3, 0.1);
  TweenLog::SendTo({});
  EXPECT_FALSE(flight.IsRunning());
  EXPECT_TRUE(log.starts_with("1An exception happened while running a tween.")) << log;
  EXPECT_THAT(log, testing::HasSubstr("\nTween Creator StackTrace:\n"));
}

// Each ease against figures worked out by hand.
TEST(Eases, MatchValuesWorkedOutByHand) {
  struct Case {
    Ease ease;
    float share, value;
  };
  // Not every ease limits the share: Linear stops at 1, but EaseInQuad goes on to 1.5 * 1.5 =
  // 2.25. EaseOutSine at a third is the sine of 30 degrees, 0.5, and EaseInCirc at 0.6 is 1 -
  // sqrt(1 - 0.36) = 0.2.
  const Case cases[] = {{Ease::Linear, 1.5f, 1},
                        {Ease::EaseInQuad, 1.5f, 2.25f},
                        {Ease::EaseOutQuad, 0.5f, 0.75f},
                        {Ease::EaseInOutCubic, 0.25f, 0.0625f},
                        {Ease::EaseOutSine, 1.0f / 3, 0.5f},
                        {Ease::EaseSingleBounce, 0.5f, 1},
                        {Ease::EaseSingleBounce, 1, 0},
                        {Ease::EaseOutExpo, 1, 1 - 1 / 1024.0f},
                        {Ease::EaseInExpo, 0, 1 / 1024.0f},
                        {Ease::EaseOutBack, 0.58f, 1.1f},
                        {Ease::EaseInBack, 0.42f, -0.1f},
                        {Ease::EaseOutElastic, 1, 1},
                        {Ease::EaseOutBounce, 4 / 11.0f, 1},
                        {Ease::EaseInOutBounce, 0.5f, 0.5f},
                        {Ease::EaseInCirc, 0.6f, 0.2f},
                        {Ease::EaseOutQuint, 0.5f, 31 / 32.0f},
                        {Ease::EaseInOutQuart, 0.75f, 1 - 1 / 32.0f}};
  for (const Case& test : cases)
    EXPECT_NEAR(Eased(test.ease, 0, 1, test.share), test.value, 2e-3) << base::nameOf(test.ease);
  // Half way, a cubic Bezier weighs its points 1, 3, 3, 1: (10 + 3 * 1 + 11) / 8 = 3, when its two
  // inner points add up to 1. Had they moved with the start, the result would lie near 10.5.
  EXPECT_NEAR(Eased(Ease::EaseBezierCubic, 10, 11, 0.5f), 3, 1e-5);  // its middle doesn't move with the start
}

}  // namespace
