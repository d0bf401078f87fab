/*
 * Checks when coroutines resume, end and free their locals. Sample routines write to a shared log,
 * and a local object in some of them writes once more when its coroutine is freed. The tests start
 * routines on a host object, advance the stage frame by frame and empty the log in between, so the
 * entries show what ran when. Starting already runs a routine up to its first wait.
 */
#include "engine/scene/routine.h"

#include <gtest/gtest.h>

#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

using Log = std::vector<std::string>;

struct Local {
  Log* log;
  std::string name;
  // Runs when the coroutine's frame is destroyed, whether it finished, threw or was stopped.
  ~Local() { log->push_back(name + " freed"); }
};

class Routines : public testing::Test {
 protected:
  kit::Stage stage;
  Log log;
  SceneObject& host = makeObject("host");
  Log takeLog() { return std::exchange(log, {}); }
};

Routine inner(Log* log) {
  log->push_back("inner");
  co_yield NextFrame();
  log->push_back("inner again");
}

Routine holding(Log* log) {
  Local local{log, "inner local"};
  co_yield NextFrame();
}

Routine around(Log* log) {
  Local local{log, "outer local"};
  co_yield holding(log);
}

Routine outer(Log* log) {
  Local local{log, "outer"};
  co_yield inner(log);
  log->push_back("outer");
  co_yield Seconds{0};
  log->push_back("after no time");
  co_yield AfterDraw();
  log->push_back("after drawing");
  co_yield RoutineRef();
  log->push_back("nothing to wait for");
  co_yield Seconds{1};
  log->push_back("end");
}

Routine byTheClock() { co_yield RealSeconds{1}; }

TEST_F(Routines, WaitAsLongAsTheySay) {
  const RoutineRef ref = host.start(outer(&log));
  EXPECT_EQ(takeLog(), Log({"inner"}));
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"inner again", "outer"})) << "the outer routine continues in the same frame";
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"after no time", "after drawing", "nothing to wait for"}));
  stage.app->time().scale = 0.5;
  stage.app->time().maxAdvance = 10;
  // This frame counts as .75 s of game time and the next as .5 s, so the wait of 1 s ends at 1.25
  // s.
  stage.frame(1.5);
  EXPECT_EQ(takeLog(), Log()) << "game time runs at half speed";
  EXPECT_TRUE(ref.running());
  stage.frame(1);
  EXPECT_EQ(takeLog(), Log({"end", "outer freed"}));
  EXPECT_TRUE(ref);
  EXPECT_FALSE(ref.running());
  const RoutineRef other = host.start(byTheClock());
  // The scale is still .5: after both frames 1.25 s of real time have passed, but only .625 s of
  // game time.
  stage.frame(0.75);
  EXPECT_TRUE(other.running());
  stage.frame(0.5);
  EXPECT_FALSE(other.running());
}

Routine endAtOnce(Log*) { co_return; }
Routine failing(Log* log) {
  Local local{log, "failing"};
  co_yield NextFrame();
  throw base::Error("broken");
}
Routine waitingInVain(Log* log) {
  Local local{log, "in vain"};
  // The first call returns false and the second throws, so the failure comes from the condition,
  // not from the routine's body.
  const std::function<bool()> answer = [asked = 0]() mutable { return asked++ ? throw base::Error("broken") : false; };
  co_yield Wait(answer);
}
Routine waitForOther(Log* log, RoutineRef other) {
  co_yield other;
  log->push_back("the other has ended");
}
// `self` is assigned only after start() returns, so the routine may read it only after its first
// wait.
Routine stoppingItself(Log* log, RoutineRef* self) {
  Local local{log, "itself"};
  co_yield NextFrame();
  self->stop();
  self->stop();
  log->push_back("the step goes on");
  co_yield NextFrame();
  log->push_back("never");
}
// The name is taken by value, so the coroutine keeps its own copy when the caller's temporary is
// gone.
Routine endless(Log* log, std::string name) {
  Local local{log, name};
  while (true) co_yield NextFrame();
}

TEST_F(Routines, EndWhenFinishedFailedStoppedOrHidden) {
  EXPECT_FALSE(host.start(endAtOnce(&log)))
      << "it ended within the call; callers rely on this to keep their `running` flags";

  const RoutineRef broken = host.start(failing(&log));
  host.start(waitForOther(&log, broken));
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"failing freed", "the other has ended"}));
  host.start(waitForOther(&log, host.start(waitingInVain(&log))));
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"in vain freed", "the other has ended"})) << "what it waited for has failed";

  RoutineRef self;
  self = host.start(stoppingItself(&log, &self));
  stage.frames(2);
  EXPECT_EQ(takeLog(), Log({"the step goes on", "itself freed"}));

  host.start(around(&log)).stop();
  EXPECT_EQ(takeLog(), Log({"inner local freed", "outer local freed"}))
      << "the inner routine is freed first, as it may point to the outer one's locals";

  host.start(endless(&log, "stopped")).stop();
  EXPECT_EQ(takeLog(), Log({"stopped freed"}));
  struct Starter : Component {
    void begin(Log* log) { start(endless(log, "its component's")); }
  };
  auto& starter = host.add<Starter>();
  starter.begin(&log);
  destroy(starter);
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"its component's freed"}));
  host.start(endless(&log, "hidden"));
  host.setActive(false);
  EXPECT_EQ(takeLog(), Log({"hidden freed"})) << "freed within the call";
  EXPECT_FALSE(host.start(endless(&log, "sleeping")));
  // Drops whatever the refused start logged, so it cannot mix with later entries.
  takeLog();

  host.setActive(true);
  host.start(endless(&log, "destroyed"));
  // Unlike hiding, destroying frees the routine only in the next frame, hence the empty log first.
  destroy(host);
  EXPECT_EQ(takeLog(), Log());
  stage.frame();
  EXPECT_EQ(takeLog(), Log({"destroyed freed"}));
  EXPECT_EQ(stage.app->routines().count(), 0u);
}

}  // namespace
}  // namespace engine
