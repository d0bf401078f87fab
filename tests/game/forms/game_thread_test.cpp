/*
 * Checks work that is tied to the main thread and its frames. Other threads hand a function to the
 * dispatcher and wait until a frame has run it, so the main thread must keep producing frames
 * meanwhile. Watches are polled by frames too, whereas a chain advances when Next is called.
 */
#include "game/forms/game_thread.h"

#include <gtest/gtest.h>

#include <thread>

#include "engine/scene/component_type.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

struct MainThread : testing::Test {
  // The stage already exists here, because members are built before the body of the constructor
  // runs.
  MainThread() { engine::registerComponents<JXKilnThreadDispatcher, JXCompletionTimeout>(); }
  kit::Stage stage;
};

TEST_F(MainThread, OtherThreadsGetTheirAnswersFromIt) {
  JXKilnThreadDispatcher::Initialize();
  EXPECT_EQ(JXKilnThreadDispatcher::Await([] { return 1; }), 1)
      << "on the main thread itself, the function runs immediately";
  // 0 means no answer yet, 2 that the function ran on the main thread, and 3 that it ran
  // elsewhere.
  std::atomic<int> answer{0};
  const std::thread::id here = std::this_thread::get_id();
  std::thread other(
      [&] { answer = JXKilnThreadDispatcher::Await([&] { return std::this_thread::get_id() == here ? 2 : 3; }); });
  while (answer == 0) stage.frame();
  other.join();
  EXPECT_EQ(answer, 2);
}

TEST_F(MainThread, AWatchCallsBackOnce) {
  std::string heard;
  bool done = false;
  const auto hear = [&](bool whole) { heard += whole ? "done " : "late "; };
  // A limit of 0 means no limit: five frames pass without a "late", and the callback comes when
  // done turns true.
  JXCompletionTimeout::Wrap(
      0, [&] { return done; }, hear);
  JXCompletionTimeout::Wrap(
      2, [] { return false; }, hear);
  JXCompletionTimeout::Wrap(
      1, [] { return true; }, [&](bool) { heard += "soon "; });
  EXPECT_EQ(heard, "") << "callbacks must not run before the call returns";
  for (int i = 0; i < 5; ++i) stage.frame(1);
  EXPECT_EQ(heard, "soon late ");
  done = true;
  stage.frames(2);
  EXPECT_EQ(heard, "soon late done ");
  EXPECT_THROW(JXCompletionTimeout::Wrap(1, {}, hear), base::BadArgument);
}

TEST(AsyncChain, ReportsProgressAtEachStep) {
  std::string told;
  JXAsyncChain chain;
  for (const char* name : {"a", "b", "c"}) chain.Enqueue([&told, name] { told += name; });
  chain.BeginProgressReporting([&](const auto& now) { told += " " + std::to_string(now.Percent); });
  // The percentage is told before the step runs and counts that step: 1 of 3 is 33. A fourth call
  // has no step left but still reports, 4 * 100 / 3 = 133.
  for (int i = 0; i < 4; ++i) chain.Next();
  EXPECT_EQ(told, " 33a 66b 100c 133");
}

}  // namespace
}  // namespace game
