/*
 * Checks the helpers that chain a callback onto a task and differ in what they do when that task
 * fails: run the callback anyway, forward the failure, or log and forward it. Most cases start
 * from tasks that have already ended, so the chain has its outcome as soon as the call returns.
 * LogRecorder collects the lines, and take() empties it between steps. Later tests cover ending a
 * task source from a task, results that are unsuccessful without a fault, and faults that nobody
 * looked at.
 */
#include "sdk/forms/continuations.h"

#include "base/tasks/pool.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;
using base::Outcome;

namespace {

using Lines = std::vector<std::string>;
const auto kFirst = std::make_exception_ptr(base::BadOperation("first"));
const auto kSecond = std::make_exception_ptr(base::BadOperation("second"));

// A task with two errors, needed to see whether a chain passes on both or just the first.
Task<int> faultedTwice() {
  TaskSource<int> source;
  source.tryFault(std::vector{kFirst, kSecond});
  return source.task();
}

struct Service {};
Logger& service() { return Log<Service>::Instance(); }

// "done", "cancelled", "fault: first"
template <class T>
std::string ending(const Task<T>& task) {
  switch (task.outcome()) {
    case Outcome::Pending:
      return "open";
    case Outcome::Done:
      return "done";
    case Outcome::Cancelled:
      return "cancelled";
    case Outcome::Faulted:
      // The suffix gives away a second error. The table expects plain "fault: first", so
      // forwarding keeps only the first of the two.
      return "fault: " + base::messageOf(task.errors()[0]) + (task.errors().size() > 1 ? " and more" : "");
  }
  return {};
}

}  // namespace

TEST(Continuations, PolicyDecidesWhatAFailedTaskDoes) {
  LogRecorder log;
  const struct {
    Task<int> task;
    std::string callback, forwarded;  // how the chain ends
    Lines logged;
  } cases[] = {
      {base::finished(1), "done", "done", {}},
      {base::cancelled<int>(), "done", "cancelled", {"WARN Task 'load' has been canceled."}},
      {faultedTwice(), "done", "fault: first", {"ERROR Task 'load' has faulted."}},
  };
  for (const auto& c : cases) {
    int runs = 0;
    const auto run = [&](const Task<int>&) { ++runs; };
    EXPECT_EQ(ending(Callback(c.task, run)), c.callback);
    EXPECT_EQ(ending(CallbackOrForwardErrors(c.task, run)), c.forwarded);
    // The first two helpers log nothing, whatever the outcome.
    EXPECT_EQ(log.take(), Lines());
    EXPECT_EQ(ending(CallbackOrLogErrors(c.task, service(), "load", run)), c.forwarded);
    EXPECT_EQ(ending(LogIfAnyErrors(c.task, service(), "load")), c.forwarded);
    // Three of the four calls take the callback. After success all three run it; after a failure
    // only plain Callback does.
    EXPECT_EQ(runs, c.forwarded == "done" ? 3 : 1);
    // CallbackOrLogErrors and LogIfAnyErrors each log the failure once, so the expected lines are
    // doubled.
    Lines twice = c.logged;
    twice.insert(twice.end(), c.logged.begin(), c.logged.end());
    EXPECT_EQ(log.take(), twice);
  }
}

TEST(Continuations, CallbackGivesValueTaskOrFault) {
  LogRecorder log;
  const Task<int> one = base::finished(1);
  EXPECT_EQ(Callback(one, [](const Task<int>& t) { return t.value() + 0.5; }).value(), 1.5);
  // A task returned by the callback is unwrapped, so the chain ends as the inner task does, with
  // its value or its cancellation. A task without any state turns into a fault.
  EXPECT_EQ(Callback(one, [](const Task<int>&) { return base::finished(std::string("inner")); }).value(), "inner");
  EXPECT_EQ(ending(Callback(one, [](const Task<int>&) { return base::cancelled(); })), "cancelled");
  EXPECT_EQ(ending(Callback(one, [](const Task<int>&) { return Task<>(); })), "fault: A callback returned no task.");
  // The task succeeds and the callback itself throws: the log names the callback, and the very
  // same exception is forwarded.
  const auto thrown = CallbackOrLogErrors(one, service(), "load",
                                          [](const Task<int>&) -> Task<int> { std::rethrow_exception(kFirst); });
  EXPECT_EQ(thrown.errors()[0], kFirst);
  EXPECT_EQ(log.take(), Lines{"ERROR Callback for task 'load' has faulted."});
  EXPECT_EQ(SynchronousUnwrap(base::finished(one)).value(), 1);
}

TEST(Continuations, EndsIntoASourceThatIsStillOpen) {
  TaskSource<int> open, ended;
  ended.tryDone(7);
  // An open source takes the value and keeps it. A source that has already ended keeps its 7, and
  // its own task is returned.
  EXPECT_EQ(EndInto(open, base::finished(5)).value(), 5);
  EXPECT_EQ(EndInto(ended, base::finished(5)).value(), 7);
  TaskSource<int> fresh, running;
  // MarshalResults is stricter than EndInto: it throws if the given task is still running, and
  // also if the source has already ended, as open did above.
  EXPECT_THROW(MarshalResults(fresh, running.task()), base::BadOperation);
  EXPECT_THROW(MarshalResults(open, base::finished(1)), base::BadOperation);
  MarshalResults(fresh, base::finished());
  // A task without a value ends the source with the default of its type, whereas EndInto gives
  // true for a bool source.
  EXPECT_EQ(fresh.task().value(), 0);
  EXPECT_TRUE(EndInto(TaskSource<bool>(), base::finished()).value());
  TaskSource<int> target;
  EXPECT_EQ(CallbackOrForwardErrors(base::finished(1), target, [](const Task<int>& t) { return t.value() + 1; }),
            target.task());
  EXPECT_EQ(target.task().value(), 2);
}

TEST(Continuations, UnsuccessfulResultIsLoggedAndSkipsTheCallback) {
  LogRecorder log;
  int runs = 0;
  const auto run = [&](const Task<Result<>>&) { ++runs; };
  const auto bad = Result<>::Error(5, "full");
  EXPECT_EQ(ending(CallbackOrLogIfUnsuccessful(base::finished(bad), service(), "save", run)), "done");
  EXPECT_EQ(log.take(), Lines{"ERROR Task 'save' has completed, but with unsuccessful result. Error=5, Message=full."});
  // Logging counts as looking at the error, so the result is marked as checked although the
  // callback was skipped.
  EXPECT_TRUE(bad.IsErrorChecked());
  EXPECT_EQ(runs, 0);
  // With a source given, the failed result shows as false instead of being hidden behind a plain
  // "done".
  EXPECT_FALSE(CallbackOrLogIfUnsuccessful(base::finished(bad), service(), "save", TaskSource<bool>(), run).value());
  EXPECT_EQ(ending(CallbackOrLogIfUnsuccessful(base::finished(Result<>::Success()), service(), "save", run)), "done");
  EXPECT_EQ(runs, 1);
}

TEST(Continuations, TheErrorIsLoggedBeforeTheNextHandlerRuns) {
  LogRecorder log;
  TaskSource<int> source;
  size_t lines = 0;
  const auto chain = CallbackOrLogErrors(source.task(), service(), "load", [](const Task<int>&) {});
  // Runs at the moment the chain ends and counts the lines so far. If the chain ended before
  // logging, it would count 0.
  chain.onEnd([&] { lines = log.take().size(); });
  source.tryFault(kFirst);
  EXPECT_EQ(lines, 1u);
}

TEST(Continuations, LoggedFaultsAreNotReportedAgain) {
  LogRecorder log;
  int unseen = 0;
  const auto on = base::unseenFaults().on([&](std::exception_ptr) { ++unseen; });
  // The returned chain is faulted and dropped at once, yet not reported as unseen because its
  // error was logged. The forwarding variant below logs nothing, so its dropped chain is reported.
  CallbackOrLogErrors(faultedTwice(), service(), "load", [](const Task<int>&) {});
  EXPECT_EQ(unseen, 0);
  CallbackOrForwardErrors(faultedTwice(), [](const Task<int>&) {});
  EXPECT_EQ(unseen, 1);
  LogExceptions(faultedTwice());
  LogExceptions(base::finished());
  // Lets the work on the pool finish before the lines are counted.
  base::Pool::waitUntilIdle();
  EXPECT_EQ(log.take().size(), 3u);
  EXPECT_EQ(unseen, 1);
}
