/*
 * Checks the bridges between tasks and routines that advance with the frames of a stage, in both
 * directions. The routines count through pointers into the test, so their progress can be seen
 * from outside between two runs of frames.
 */
#include "sdk/forms/kiln_coroutines.h"

#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/forms/kiln_task_util.h"
#include "tests/kit/scene/stage.h"

using namespace sdk;
using base::TimeSpan;

namespace {

// Takes one step per frame. The count starts at 0, so -1 for broken means that it does not throw.
engine::Routine countTo(int* steps, int end, int broken) {
  for (; *steps < end; ++*steps) {
    if (*steps == broken) throw base::BadOperation("broken");
    co_yield engine::NextFrame();
  }
}

// Three counts with a frame after each, then a wait of one second before the fourth.
Steps frames(int* count) {
  for (; *count < 3; ++*count) co_yield nullptr;
  co_yield engine::Seconds{1};
  ++*count;
}

}  // namespace

TEST(KilnRoutines, RoutinesEndTheirTasks) {
  kit::Stage stage;
  int a = 0, b = 0, c = 0;
  base::CancelSource cancel;
  const auto done = KilnTaskUtil::RunKilnCoroutine(countTo(&a, 2, -1));
  const auto broken = KilnTaskUtil::RunKilnCoroutine(countTo(&b, 9, 1));
  const auto stopped = KilnTaskUtil::RunKilnCoroutine(countTo(&c, 99, -1), cancel.token());
  EXPECT_FALSE(done.ended());
  stage.frames(3);
  EXPECT_TRUE(done.succeeded());
  EXPECT_EQ(base::messageOf(broken.errors()[0]), "broken");
  cancel.cancel();
  // Cancelling ends the task at once, before another frame has run, and the count must then stand
  // still.
  EXPECT_EQ(stopped.outcome(), base::Outcome::Cancelled);
  const int reached = c;
  stage.frames(3);
  EXPECT_EQ(c, reached);

  // Nothing completes this task, so the time limit of one second has to end the wait: it still
  // runs after 0.9 s and has ended after 1.3 s.
  const base::TaskSource<int> never;
  auto& host = engine::makeObject("host");
  const auto waiting = host.start(KilnTaskUtil::ToKilnCoroutineInternal(never.task(), TimeSpan::seconds(1)));
  stage.frames(9, 0.1);
  EXPECT_TRUE(waiting.running());
  stage.frames(4, 0.1);
  EXPECT_FALSE(waiting.running());
}

TEST(KilnRoutines, RoutinesOfTheSdkWaitForFrames) {
  kit::Stage stage;
  Coroutines routines(KilnThreadDispatcher::Make(), {KilnCoroutines::CreateAdapter()});
  int count = 0;
  const std::shared_ptr<RoutineBody> body = frames(&count);
  auto routine = KilnCoroutines::ToKiln(routines, body);
  // Converting the body must not start it.
  EXPECT_FALSE(CustomCoroutine::Wrap(body)->Started());
  const auto running = engine::makeObject("host").start(std::move(routine));
  stage.frames(2, 0.1);
  EXPECT_EQ(count, 2);
  stage.frames(9, 0.1);
  // The wait of one second began after the third count, so it is still open here and ends within
  // the next 0.4 s.
  EXPECT_EQ(count, 3);
  stage.frames(4, 0.1);
  EXPECT_EQ(count, 4);
  EXPECT_FALSE(running.running());
}
