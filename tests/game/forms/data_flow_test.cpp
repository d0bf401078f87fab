/*
 * Exercises values that are computed again when their sources change. Setting an Observable runs
 * the actions and functions that depend on it, until they are disposed of. Sources can be given as
 * pointers or as functions that look the source up, and the one-shot classes run their function a
 * single time once their condition holds.
 */
#include "game/forms/data_flow.h"

namespace game {
namespace {

TEST(DataFlow, RunsAgainForEveryChangeOfASource) {
  Observable<int> a(1), b(2);
  int runs = 0;
  // The second argument makes the action run at once, which is the first of the three runs;
  // setting a to 2 and then to 3 gives the others.
  DataFlowAction action([&] { ++runs; }, true, {&a, &b});
  EXPECT_EQ(runs, 1);

  DataFlowFunc<bool> larger([&] { return a.Value() > b.Value(); }, {&a, &b});
  int changes = 0;
  const auto seen = larger.Changed.on([&] { ++changes; });
  a.SetValue(2);
  EXPECT_EQ(changes, 0) << "the result has not changed";
  a.SetValue(3);
  EXPECT_TRUE(larger.Value());
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(runs, 3);

  action.Dispose();
  larger.Dispose();
  // With b at 9 the comparison would be false, but a disposed function keeps its last result.
  b.SetValue(9);
  EXPECT_EQ(runs, 3);
  EXPECT_TRUE(larger.Value());

  EXPECT_THROW(DataFlowAction([] {}, false, DataFlowSources{&a, nullptr}), base::NoObject);
  EXPECT_THROW(DataFlowFunc<int>([] { return 0; }, DataFlowSources{[] { return nullptr; }}), base::BadArgument);
}

TEST(DataFlow, FollowsASourceThatIsExchanged) {
  Observable<int> trigger;
  auto current = std::make_unique<Observable<bool>>(true);
  // The change of the trigger makes the expression look up its sources again, so it then hears the
  // new current. The trigger does not count as a condition: it starts at 0 and the result is still
  // true. A lookup that finds nothing later on gives false and does not throw.
  DataFlowAndExpression all({[&] { return &trigger; }, [&] { return current.get(); }});
  EXPECT_TRUE(all.Value());
  current = std::make_unique<Observable<bool>>(true);
  trigger.SetValue(1);
  current->SetValue(false);
  EXPECT_FALSE(all.Value());
  current.reset();
  trigger.SetValue(2);
  EXPECT_FALSE(all.Value());
}

TEST(DataFlow, AOneShotRunsOnceAndMayDestroyItself) {
  Observable<bool> loaded(true), loggedIn(false);
  int runs = 0;
  auto when = std::make_unique<WhenAll>(DataFlowSources{&loaded, &loggedIn});
  when->Call([&] {
    ++runs;
    // The condition becomes true a second time while the function is still running, and this must
    // not start it again. Destroying the WhenAll from inside its own function must work as well.
    loggedIn.SetValue(false);
    loggedIn.SetValue(true);
    when.reset();
  });
  EXPECT_THROW(when->Call([] {}), base::BadOperation);
  loggedIn.SetValue(true);
  loggedIn.SetValue(false);
  loggedIn.SetValue(true);
  EXPECT_EQ(runs, 1);

  when = std::make_unique<WhenAll>(DataFlowSources{&loaded});
  when->Call([&] {
    ++runs;
    when.reset();
  });
  EXPECT_EQ(runs, 2) << "the condition is already true, so the function runs within the call";

  Observable<int> level;
  OneShotCallbackWhenAssigned<int> first(
      level, [](int value) { return value > 2; }, [&] { ++runs; });
  OneShotCallbackWhenAssigned<int> cancelled(
      level, [](int value) { return value > 2; }, [&] { ++runs; });
  cancelled.Dispose();
  // 2 does not pass the test, 3 does, and 4 comes after the single run, so runs rises from 2 to 3.
  level.SetValue(2);
  level.SetValue(3);
  level.SetValue(4);
  EXPECT_EQ(runs, 3);
}

}  // namespace
}  // namespace game
