/*
 * Keeps an online flag and a lag verdict, derived from reported requests, and passes changes on to
 * event listeners and waiting tasks. Successes, except those of local files, and errors lead to
 * SetIsOnline, which raises the events and completes the tasks handed out by the two wait methods.
 * Beside this runs a loop of active checks, each scheduled from the end of the one before, until
 * disposal clears its flag. Callbacks may outlive the object, so they test its life before they
 * touch a member.
 */
#include "base/tasks/clock.h"
#include "sdk/net/net_status.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using CommonLog = Log<NetStatusCommon>;

NetStatusCommon::NetStatusCommon(std::shared_ptr<const NetSettings> settings,
                                 std::shared_ptr<ThreadDispatcherBase> threadDispatcher)
    : threadDispatcher_(std::move(threadDispatcher)) {
  // Null settings become default ones, so the code below can use settings_ without a null test.
  if (!Preconditions::NotNull(settings, "settings")) settings = std::make_shared<const NetSettings>();
  settings_ = std::move(settings);
}

void NetStatusCommon::SetIsOnline(bool online) {
  if (!usable()) return;
  // Both flags change before the first event, so a listener sees the new state, and a nested call
  // is not taken for the first check again.
  const bool wasOnline = std::exchange(isOnline_, online), isFirstCheck = !std::exchange(hasChecked_, true);
  ConnectionUpdated.raise();
  if (isFirstCheck) {
    FirstCheckPerformed.raise();
    firstCheck_.tryDone(true);
  }
  // ConnectionUpdated is raised for each report, the events below only for a change.
  if (wasOnline == online) return;
  if (online) {
    CommonLog::Info("Went online.");
    WentOnline.raise();
    // A fresh source takes the place of the old one before that completes. Code resumed here that
    // later waits again, after going offline, gets an open task and not a finished one.
    std::exchange(wentOnline_, {}).tryDone(true);
  } else {
    CommonLog::Info("Went offline.");
    WentOffline.raise();
  }
  StatusChanged.raise();
}

bool NetStatusCommon::IsLagging() const {
  // While a request is open, lag follows from the clock at the moment of asking, so no timer is
  // needed. isLagging_ keeps the verdict on the last finished request.
  return usable() && (isLagging_ || (isTimingRequest_ && base::steadyNow() >= lagStartsAt_));
}

Task<bool> NetStatusCommon::WaitUntilOnline() {
  if (!usable()) return base::finished(false);
  return isOnline_ ? base::finished(true) : wentOnline_.task();
}

Task<bool> NetStatusCommon::RunWhenOnline(std::function<void(bool)> action, base::TimeSpan timeout) {
  if (!usable()) return base::finished(false);
  // The result of the wait is ignored: the action gets true unless the time ran out.
  return CallbackWithTimeout(
      WaitUntilOnline(), [action = std::move(action)](const Task<bool>&, bool timedOut) { action(!timedOut); }, timeout,
      threadDispatcher_);
}

Task<bool> NetStatusCommon::WaitForFirstCheck() {
  if (!usable()) return base::finished(false);
  return hasChecked_ ? base::finished(true) : firstCheck_.task();
}

void NetStatusCommon::AfterFirstCheckPerformed(std::function<void(bool)> action) {
  if (!usable()) return;
  // The state is read when the callback runs, so it may differ from what the first check found.
  WaitForFirstCheck().onEnd([this, alive = life_.ref(), action = std::move(action)] {
    if (alive) action(IsOnline());
  });
}

// Of overlapping requests, only the first defines when they count as slow.
void NetStatusCommon::NotifyRequestStarted(base::TimeSpan timeout) {
  if (!usable()) return;
  CommonLog::Trace("Network request started at {0}.", base::utcNow());
  if (std::exchange(isTimingRequest_, true)) return;
  // With a fraction of 0.5 and a timeout of 10 seconds, lag starts 5 seconds from now.
  lagStartsAt_ =
      base::steadyNow() + base::TimeSpan::exactSeconds(settings_->LagSignalThresholdFraction * timeout.totalSeconds());
}

void NetStatusCommon::NotifyRequestSuccess(const WebRequestEventArgs* request) {
  if (!usable()) return;
  CommonLog::Trace("Network request successful.");
  const bool isLocal = request && request->Request && request->Request->Call.Url.starts_with("file://");
  if (!isLocal) SetIsOnline(true);  // local files say nothing about the network
  isTimingRequest_ = false;
  // Zero ticks mean that no request was ever timed. Without this test, a success reported without
  // a start would count as slow.
  isLagging_ = lagStartsAt_.ticks != 0 && base::steadyNow() >= lagStartsAt_;
}

void NetStatusCommon::NotifyRequestError() {
  if (!usable()) return;
  CommonLog::Trace("Network request unsuccessful, going offline.");
  SetIsOnline(false);
  isTimingRequest_ = isLagging_ = false;
}

void NetStatusCommon::StartPeriodicCheck() {
  if (!usable() || std::exchange(checksPeriodically_, true)) return;
  CommonLog::Trace("Starting periodic check.");
  // The new number ends an older loop at its next comparison, so two loops cannot go on side by
  // side.
  checkRepeatedly(++checkLoop_);
}

// One check, then a pause, then the next. The pause counts from the end of the check.
void NetStatusCommon::checkRepeatedly(int number) {
  if (number != checkLoop_ || !usable()) return;
  if (!checksPeriodically_) return CommonLog::Trace("Exiting periodic check.");
  CommonLog::Trace("Running periodic net status check now.");
  const Task<bool> check = ActiveCheck();
  check.onEnd([this, alive = life_.ref(), check, number] {
    if (!alive) return;
    // A failed check does not end the loop; the next one follows after the usual pause.
    if (check.outcome() == base::Outcome::Faulted) {
      CommonLog::Info(check.errors().front(), "Error during active check, ignoring.");
    }
    if (!checksPeriodically_ || number != checkLoop_) return CommonLog::Trace("Exiting periodic check.");
    const Task<> pause = TaskUtil::Delay(settings_->PeriodicCheckDelayTimeSpan, {}, threadDispatcher_);
    pause.onEnd([this, invoke = invoker(), pause, number] {
      if (!pause.succeeded()) return;
      invoke([this, number] {
        if (!isDisposed_) checkRepeatedly(number);
      });
    });
  });
}

void NetStatusCommon::Dispose() {
  if (std::exchange(isDisposed_, true)) return;
  CommonLog::Trace("Setting flag to STOP periodic check.");
  // Nothing is cancelled here: a running check or pause ends by itself, and its callback then
  // stops the loop.
  checksPeriodically_ = false;
}

}  // namespace sdk
