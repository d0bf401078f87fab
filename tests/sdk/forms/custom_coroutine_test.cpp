/*
 * Checks coroutines that are driven step by step. The fixture replaces the clock, and pass() moves
 * it forward and runs one update of the dispatcher, so no test really waits. The routines write to
 * a shared trace when they start, resume or end, and the tests compare that trace with the
 * expected order. They cover nesting, errors that climb to the caller, tasks as awaited values,
 * time limits, exclusive turns and routines that run without a service.
 */
#include "sdk/forms/custom_coroutine.h"

#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

using Trace = std::vector<std::string>;

class Routines : public testing::Test {
 protected:
  // The clock must move before the update, since a wait that is due is only noticed during one.
  void pass(double seconds) {
    clock_->advance(seconds);
    main_->Update();
  }
  // The order of the members matters: the clock exists before it is put to use, and the dispatcher
  // before the coroutines that are built on it.
  std::shared_ptr<base::ManualClock> clock_ = std::make_shared<base::ManualClock>();
  const base::Hold usesClock_ = base::useClock(clock_);
  LogRecorder log_;
  std::shared_ptr<FrameThreadDispatcher> main_ = std::make_shared<FrameThreadDispatcher>();
  Coroutines routines_{main_};
  Trace trace_;
};

Steps child(Trace& trace, double seconds, bool fails) {
  trace.push_back("child");
  co_yield Wait::For(seconds);
  // Thrown after the wait, so the error appears in a later update and not inside the call that
  // began the routine.
  if (fails) throw base::BadOperation("broken");
  trace.push_back("child ends");
}

Steps parent(Trace& trace, bool fails) {
  trace.push_back("parent");
  co_yield child(trace, 1, fails);
  trace.push_back("parent ends");
}

template <class T>
Steps yields(Trace& trace, T value) {
  co_yield value;
  // Reached only if the yielded value lets the routine resume, so a missing entry means that it
  // was stopped.
  trace.push_back("went on");
}

Steps waitsFor(Trace& trace, std::shared_ptr<CustomCoroutine> other) {
  co_yield other;
  trace.push_back("went on");
}

Steps alone(Coroutines& routines, Trace& trace, std::string name, double seconds) {
  // The turn lives in the routine's frame and lasts as long as the frame does.
  auto turn = routines.Exclusive();
  co_yield turn;
  trace.push_back(name);
  co_yield Wait::For(seconds);
}

}  // namespace

TEST_F(Routines, NestAndWait) {
  const auto routine = routines_.Begin(parent(trace_, false));
  // Begin runs at once up to the first wait, through the nested child as well.
  EXPECT_EQ(trace_, (Trace{"parent", "child"}));
  pass(0.5);
  EXPECT_FALSE(routine->Executed());
  // Together with the earlier half second this makes 1.1, past the child's wait of 1. The parent
  // resumes in the same update.
  pass(0.6);
  EXPECT_EQ(trace_, (Trace{"parent", "child", "child ends", "parent ends"}));
  EXPECT_TRUE(routine->Executed());
  // The routine has already ended, so the handler runs at once instead of being lost.
  routine->Finally([&] { trace_.push_back("late"); });
  EXPECT_EQ(trace_.back(), "late");
}

TEST_F(Routines, ErrorsPassToTheCallerUntilOneIsCaught) {
  routines_.Begin(parent(trace_, true));
  pass(1.1);
  // The stack lists the innermost routine first, and the stars mark the one at which the error was
  // left unhandled. Neither routine writes its end.
  EXPECT_EQ(log_.take(), Trace{"ERROR Unhandled coroutine exception: Coroutine stack trace:\n\tchild\n **\tparent\n"});
  EXPECT_EQ(trace_, (Trace{"parent", "child"}));

  const auto caught = routines_.Make(parent(trace_, true));
  // Handlers are attached between Make and Start. The child's error reaches this one on the
  // parent, and nothing is logged.
  caught->TryCatch<base::BadOperation>([&](const base::BadOperation& e) { trace_.push_back(e.message()); });
  caught->Start();
  pass(1.1);
  EXPECT_EQ(trace_.back(), "broken");
  EXPECT_TRUE(log_.take().empty());
}

TEST_F(Routines, TasksEndOrStopThem) {
  // The task has already ended, so the routine goes on within Begin and needs no update.
  routines_.Begin(yields(trace_, base::finished(5)));
  EXPECT_EQ(trace_.size(), 1u);
  // Returns the message with which a routine ends after yielding the value. Faulted and cancelled
  // tasks stop it, as do values it cannot wait for, such as 7 or null.
  const auto error = [&](auto value) {
    const std::shared_ptr<CustomCoroutine> routine = routines_.Make(yields(trace_, value));
    std::string message;
    routine->TryCatch<base::Error>([&](const base::Error& e) { message = e.message(); });
    routine->Start();
    return message;
  };
  EXPECT_EQ(error(base::faulted(base::BadOperation("first"))), "first");
  EXPECT_EQ(error(base::cancelled()), "Task was canceled");
  EXPECT_EQ(error(7), "Unexpected object returned from custom coroutine: 7");
  EXPECT_EQ(error(nullptr), "Unexpected object returned from custom coroutine: ");
  EXPECT_EQ(trace_.size(), 1u);
}

TEST_F(Routines, TimeOut) {
  const auto routine = routines_.Make(child(trace_, 10, false));
  routine->SetTimeout(base::TimeSpan::seconds(2))
      .TryCatch<CoroutineTimeoutException>([&](const CoroutineTimeoutException& e) { trace_.push_back(e.message()); });
  routine->Start();
  pass(1);
  // 2.1 seconds in total exceed the limit of 2, though the child's own wait of 10 is far from
  // over.
  pass(1.1);
  EXPECT_EQ(trace_.back(), "Coroutine has timed out: child");
  // Passes the end of the child's wait as well. The trace still holds two entries, so the stopped
  // routine was not resumed.
  pass(20);
  EXPECT_EQ(trace_.size(), 2u);
}

TEST_F(Routines, ExclusiveRoutinesWaitForTheRunningOne) {
  routines_.Begin(alone(routines_, trace_, "first", 2));
  routines_.Begin(alone(routines_, trace_, "second", 2));
  EXPECT_EQ(trace_, Trace{"first"});
  pass(2);
  // The update before this one ends the first routine, and this one, without any time passing, is
  // there for the second to get its turn.
  pass(0);
  EXPECT_EQ(trace_, (Trace{"first", "second"}));
  routines_.Begin(alone(routines_, trace_, "third", 2));  // the second does not block it
  EXPECT_EQ(trace_.back(), "third");
}

TEST_F(Routines, RunWithoutAService) {
  const std::shared_ptr<RoutineBody> body = yields(trace_, base::finished(5));
  const auto own = CustomCoroutine::Wrap(body);
  own->Start();
  EXPECT_TRUE(own->Executed());
  // Begin accepts a routine that was started by hand and returns the same object. The single trace
  // entry shows that the body did not run twice.
  EXPECT_EQ(routines_.Begin(own), own) << "it has already run and must not start again";
  EXPECT_EQ(trace_, Trace{"went on"});
}

TEST_F(Routines, EndedRoutinesLiveUntilTheirLateHandlersHaveRun) {
  const auto queue = std::make_shared<ManualThreadDispatcher>(false);
  Coroutines later(queue);
  auto routine = later.Make(child(trace_, 1, false));
  // Stopped before it was ever started, so the body does not run and "child" is missing from the
  // trace.
  routine->Stop(std::make_exception_ptr(base::BadOperation("broken")));
  queue->ProcessQueue();
  later.Begin(routine);  // too late
  routine->TryCatch<base::BadOperation>([&](const base::BadOperation& e) { trace_.push_back(e.message()); });
  // Gives up the test's own reference. The handler still waiting in the queue has to keep the
  // routine alive until it has run.
  const std::weak_ptr<CustomCoroutine> watched = std::exchange(routine, nullptr);
  EXPECT_FALSE(watched.expired());
  queue->ProcessQueue();
  EXPECT_EQ(trace_, Trace{"broken"});
  EXPECT_TRUE(watched.expired());
}

TEST_F(Routines, BodiesTakeHandlersBeforeTheyBegin) {
  int steps = 0;
  const std::shared_ptr<RoutineBody> body = child(trace_, 1, true);
  const auto routine = CoroutineExtensions::TryCatch<base::BadOperation>(
      body, [&](const base::BadOperation&, const CoroutineStack& stack) { trace_.push_back(stack.ToString()); });
  // Attaching a handler to a bare body creates its routine, and Wrap finds that same one as long
  // as it has not run. After the run, Wrap makes a new one.
  EXPECT_EQ(CustomCoroutine::Wrap(body), routine);
  const auto counted = routine->OnRunEnd.on([&] { ++steps; });
  routines_.Begin(waitsFor(trace_, routine));
  pass(1.1);
  // The stars now mark the child, whose handler took the error, with the waiting routine listed
  // below it. Because the error was caught, the waiting routine goes on.
  EXPECT_EQ(trace_, (Trace{"child", "Coroutine stack trace:\n **\tchild\n\twaitsFor\n", "went on"}));
  EXPECT_EQ(steps, 1);  // the second step has thrown
  EXPECT_NE(CustomCoroutine::Wrap(body), routine);

  routines_.Begin(CoroutineExtensions::OnTimeout(child(trace_, 9, false), base::TimeSpan::seconds(2),
                                                 [&](const CoroutineTimeoutException&) { trace_.push_back("late"); }));
  pass(2.1);
  EXPECT_EQ(trace_.back(), "late");
  EXPECT_TRUE(CoroutineExtensions::IgnoreExceptions(base::faulted(base::BadOperation("lost"))).value());
}
