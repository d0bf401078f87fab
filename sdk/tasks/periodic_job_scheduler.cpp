/*
 * Turns heartbeats into a timed event: each beat compares the clock with the last run and raises
 * OnUpdate once the first delay or the interval has passed. Start subscribes to the beats, and
 * Stop and Dispose unsubscribe. After Stop it can be started again, after Dispose it cannot.
 */
#include "sdk/tasks/periodic_job_scheduler.h"

#include "base/data/hold.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"

namespace sdk {

std::shared_ptr<PeriodicJobSchedulerSettings> PeriodicJobSchedulerSettings::Builder::Build() const {
  if (!Preconditions::True(Interval.ticks > 0, "Interval > TimeSpan.Zero")) return nullptr;
  return std::make_shared<PeriodicJobSchedulerSettings>(PeriodicJobSchedulerSettings{Interval});
}

PeriodicJobScheduler::PeriodicJobScheduler(std::shared_ptr<IHeartBeat> heartBeat,
                                           std::shared_ptr<PeriodicJobSchedulerSettings> settings)
    : lastRunAt_(TimeUtil::Epoch) {
  if (!Preconditions::NotNull(heartBeat, "heartBeat") || !Preconditions::NotNull(settings, "settings") ||
      !Preconditions::True(settings->Interval.ticks > 0, "settings.Interval > TimeSpan.Zero")) {
    // Leaves heartBeat_ null, which makes Start return false.
    return;
  }
  heartBeat_ = std::move(heartBeat);
  settings_ = std::move(settings);
}

bool PeriodicJobScheduler::Start(std::optional<base::TimeSpan> initialDelay) {
  if (!Preconditions::False(isDisposed_, "disposed") || !heartBeat_ || tickSubscription_) return false;
  lastRunAt_ = TimeUtil::CurrentDateTime();
  // Zero and not null, as null would make tick() wait a full interval first.
  firstDelay_ = initialDelay.value_or(base::TimeSpan());
  tickSubscription_ = heartBeat_->HeartBeat.on([this] { tick(); });
  return true;
}

bool PeriodicJobScheduler::Stop() {
  if (!Preconditions::False(isDisposed_, "disposed") || !tickSubscription_) return false;
  tickSubscription_ = {};
  return true;
}

void PeriodicJobScheduler::Dispose() {
  isDisposed_ = true;
  tickSubscription_ = {};
}

base::TimeSpan PeriodicJobScheduler::Interval() const {
  return isDisposed_ || !settings_ ? base::TimeSpan() : settings_->Interval;
}

void PeriodicJobScheduler::SetInterval(base::TimeSpan value) {
  if (isDisposed_ || !settings_ || !Preconditions::True(value.ticks > 0, "value > TimeSpan.Zero")) return;
  // Counts from the next beat on, even for a wait that has already begun.
  settings_->Interval = value;
}

void PeriodicJobScheduler::tick() {
  // A beat that arrives while a handler runs is ignored.
  if (*updating_) return;
  const base::Date now = TimeUtil::CurrentDateTime();
  if (!TimeUtil::HasPassed(lastRunAt_, now, firstDelay_.value_or(settings_->Interval))) return;
  // Counted from now, so late beats are not made up for: with 60 s, a beat at 150 s gives one
  // event and the next is due at 210 s.
  lastRunAt_ = now;
  firstDelay_.reset();
  *updating_ = true;
  const base::Hold cleanup([updating = updating_] { *updating = false; });  // also when a handler throws
  OnUpdate.raise(*this);
}

}  // namespace sdk
