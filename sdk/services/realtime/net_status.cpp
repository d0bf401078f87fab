/*
 * Answers whether the player is online from two sources in turn: a fallback status until the
 * client's first session, then the state of the realtime connection. The SessionEstablished
 * handler makes this switch, which is never undone. Later state changes arrive through
 * SetIsOnline, which stores the value before it raises the events. Waits use two task sources, one
 * renewed at each session and one completed by the first check. After Dispose, or with a missing
 * argument, queries and waits answer false.
 */
#include "sdk/services/realtime/net_status.h"

#include "sdk/core/events_util.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using StatusLog = Log<TesselNetStatus>;

TesselNetStatus::TesselNetStatus(std::shared_ptr<TesselClientBase> tesselClient,
                                 std::shared_ptr<NetStatusBase> fallbackNetStatus)
    : client_(std::move(tesselClient)), fallback_(std::move(fallbackNetStatus)) {
  const auto isGiven = [](const auto& object, const char* name) {
    return Preconditions::NotNull(object, R"(Object:"{0}" in method:"{1}")", name, "TesselNetStatus");
  };
  // Counts as disposed at once, so that neither the methods nor Dispose in the destructor touch a
  // null pointer.
  if (!isGiven(client_, "tesselClient") || !isGiven(fallback_, "fallbackNetStatus")) {
    isDisposed_ = true;
    return;
  }
  subscriptions_ += client_->SessionEstablished.on([this](const auto&) {
    if (!std::exchange(hadSession_, true)) {
      fallback_->StopPeriodicCheck();
      SetIsOnline(true);
    }
    // Replaced before it completes, so whoever starts to wait from here on gets the source of the
    // next session, not the finished one.
    std::exchange(session_, {}).tryDone(true);
  });
  subscriptions_ += client_->StateChanged.on([this](const auto& change) {
    if (hadSession_) SetIsOnline(change.State == tessel::State::Connected);
  });
}

bool TesselNetStatus::IsOnline() const { return usable() && (hadSession_ ? isOnline_ : fallback_->IsOnline()); }

void TesselNetStatus::SetIsOnline(bool online) {
  if (!usable()) return;
  const auto raise = [](const base::Event<>& event) { EventsUtil::SafeInvoke(event, StatusLog::Instance()); };
  const bool wasOnline = std::exchange(isOnline_, online);
  raise(ConnectionUpdated);
  // isOnline_ starts as false, so a first call with false raises FirstCheckPerformed, but neither
  // WentOffline nor StatusChanged.
  if (!std::exchange(hasChecked_, true)) {
    StatusLog::Info("First check.");
    raise(FirstCheckPerformed);
    firstCheck_.tryDone(true);
  }
  if (wasOnline == online) return;
  StatusLog::Info(online ? "Went online." : "Went offline.");
  raise(online ? WentOnline : WentOffline);
  raise(StatusChanged);
}

Task<bool> TesselNetStatus::nextSession() { return IsOnline() ? base::finished(true) : session_.task(); }

Task<bool> TesselNetStatus::WaitUntilOnline() {
  if (!usable()) return base::finished(false);
  if (hadSession_ || IsOnline()) return nextSession();
  TaskSource<bool> first;
  // Before the first session, either source may end the wait, and whichever ends first completes
  // it with true.
  for (const Task<bool>& task : {fallback_->WaitUntilOnline(), nextSession()}) {
    task.onEnd([first] { first.tryDone(true); });
  }
  return first.task();
}

Task<bool> TesselNetStatus::RunWhenOnline(std::function<void(bool)> action, base::TimeSpan timeout) {
  if (!usable()) return base::finished(false);
  return CallbackWithTimeout(
      WaitUntilOnline(), [action = std::move(action)](const Task<bool>&, bool timedOut) { action(!timedOut); },
      timeout);
}

Task<bool> TesselNetStatus::WaitForFirstCheck() {
  if (!usable()) return base::finished(false);
  return hasChecked_ ? base::finished(true) : firstCheck_.task();
}

void TesselNetStatus::AfterFirstCheckPerformed(std::function<void(bool)> action) {
  if (!usable()) return;
  if (!hadSession_) return fallback_->AfterFirstCheckPerformed(std::move(action));
  action(IsOnline());  // the first session was a check
}

void TesselNetStatus::Dispose() {
  if (std::exchange(isDisposed_, true)) return;
  subscriptions_.end();
  client_.reset();
  fallback_->Dispose();
}

}  // namespace sdk
