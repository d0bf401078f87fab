#include "base/tasks/clock.h"
#include "sdk/net/net_status.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using CommonLog = Log<NetStatusCommon>;

NetStatusCommon::NetStatusCommon(std::shared_ptr<const NetSettings> settings,
                                 std::shared_ptr<ThreadDispatcherBase> threadDispatcher)
    : threadDispatcher_(std::move(threadDispatcher)) {
  if (!Preconditions::NotNull(settings, "settings")) settings = std::make_shared<const NetSettings>();
  settings_ = std::move(settings);
}

void NetStatusCommon::SetIsOnline(bool online) {
  if (!usable()) return;
  const bool before = std::exchange(online_, online), first = !std::exchange(known_, true);
  ConnectionUpdated.raise();
  if (first) {
    FirstCheckPerformed.raise();
    firstCheck_.tryDone(true);
  }
  if (before == online) return;
  if (online) {
    CommonLog::Info("Went online.");
    WentOnline.raise();
    std::exchange(wentOnline_, {}).tryDone(true);
  } else {
    CommonLog::Info("Went offline.");
    WentOffline.raise();
  }
  StatusChanged.raise();
}

bool NetStatusCommon::IsLagging() const {
  return usable() && (lagging_ || (tracked_ && base::steadyNow() >= lagTime_));
}

Task<bool> NetStatusCommon::WaitUntilOnline() {
  if (!usable()) return base::finished(false);
  return online_ ? base::finished(true) : wentOnline_.task();
}

Task<bool> NetStatusCommon::RunWhenOnline(std::function<void(bool)> action, base::TimeSpan timeout) {
  if (!usable()) return base::finished(false);
  return CallbackWithTimeout(
      WaitUntilOnline(), [action = std::move(action)](const Task<bool>&, bool timedOut) { action(!timedOut); }, timeout,
      threadDispatcher_);
}

Task<bool> NetStatusCommon::WaitForFirstCheck() {
  if (!usable()) return base::finished(false);
  return known_ ? base::finished(true) : firstCheck_.task();
}

void NetStatusCommon::AfterFirstCheckPerformed(std::function<void(bool)> action) {
  if (!usable()) return;
  WaitForFirstCheck().onEnd([this, alive = alive(), action = std::move(action)] {
    if (!alive.expired()) action(IsOnline());
  });
}

// Of overlapping requests, only the first defines when they count as slow.
void NetStatusCommon::NotifyRequestStarted(base::TimeSpan timeout) {
  if (!usable()) return;
  CommonLog::Trace("Network request started at {0}.", base::utcNow());
  if (std::exchange(tracked_, true)) return;
  lagTime_ = base::steadyNow() + base::TimeSpan::exact(settings_->LagSignalThresholdFraction * timeout.totalSeconds());
}

void NetStatusCommon::NotifyRequestSuccess(const WebRequestEventArgs* request) {
  if (!usable()) return;
  CommonLog::Trace("Network request successful.");
  const bool local = request && request->Request && request->Request->Call.Url.starts_with("file://");
  if (!local) SetIsOnline(true);  // local files say nothing about the network
  tracked_ = false;
  lagging_ = lagTime_.ticks != 0 && base::steadyNow() >= lagTime_;
}

void NetStatusCommon::NotifyRequestError() {
  if (!usable()) return;
  CommonLog::Trace("Network request unsuccessful, going offline.");
  SetIsOnline(false);
  tracked_ = lagging_ = false;
}

void NetStatusCommon::StartPeriodicCheck() {
  if (!usable() || std::exchange(running_, true)) return;
  CommonLog::Trace("Starting periodic check.");
  cycle(++cycle_);
}

// One check, then a pause, then the next. The pause counts from the end of the check.
void NetStatusCommon::cycle(int number) {
  if (number != cycle_ || !usable()) return;
  if (!running_) return CommonLog::Trace("Exiting periodic check.");
  CommonLog::Trace("Running periodic net status check now.");
  const Task<bool> check = ActiveCheck();
  check.onEnd([this, alive = alive(), check, number] {
    if (alive.expired()) return;
    if (check.end() == base::End::Faulted) {
      CommonLog::Info(check.errors().front(), "Error during active check, ignoring.");
    }
    if (!running_ || number != cycle_) return CommonLog::Trace("Exiting periodic check.");
    const Task<> pause = TaskUtil::Delay(settings_->PeriodicCheckDelayTimeSpan, {}, threadDispatcher_);
    pause.onEnd([this, later = later(), pause, number] {
      if (!pause.done()) return;
      later([this, number] {
        if (!disposed_) cycle(number);
      });
    });
  });
}

void NetStatusCommon::Dispose() {
  if (std::exchange(disposed_, true)) return;
  CommonLog::Trace("Setting flag to STOP periodic check.");
  running_ = false;
}

}  // namespace sdk
