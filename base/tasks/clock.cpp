#include "base/tasks/clock.h"

#include <condition_variable>
#include <ctime>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

#include "base/tasks/pool.h"
#include "base/tasks/server_time.h"

namespace base {
namespace {

// An earlier device time means that the clock was reset, for example by an empty battery: this date replaces it.
const int64_t kEarliest = Date::of(2020, 1, 1).ticks;

int64_t ticksOf(clockid_t clock) {
  timespec time{};
  clock_gettime(clock, &time);
  return time.tv_sec * TimeSpan::kSecond + time.tv_nsec / 100;
}

class SystemClock : public Clock {
  TimeSpan steady() const override { return {ticksOf(CLOCK_BOOTTIME)}; }
  Date system() const override { return {Date::kUnixEpoch + ticksOf(CLOCK_REALTIME), DateKind::Utc}; }
};

struct TimeSource {
  std::mutex lock;
  std::shared_ptr<Clock> clock = std::make_shared<SystemClock>();
  int64_t utcMinusSteady = 0;
  bool isServerTime = false;  // from a server, not from the device

  void sync() {
    if (!isServerTime) utcMinusSteady = std::max(clock->system().ticks, kEarliest) - clock->steady().ticks;
  }
};

TimeSource& source() {
  static TimeSource* source = [] {
    TimeSource* newSource = new TimeSource;
    newSource->sync();
    return newSource;
  }();
  return *source;
}

std::shared_ptr<Clock> clock() {
  std::lock_guard guard(source().lock);
  return source().clock;
}

void wakeTimers();

}  // namespace

TimeSpan steadyNow() { return clock()->steady(); }

Date utcNow() {
  std::lock_guard guard(source().lock);
  return {source().clock->steady().ticks + source().utcMinusSteady, DateKind::Utc};
}

Date deviceUtc() { return clock()->system(); }

void syncUtc() {
  {
    std::lock_guard guard(source().lock);
    source().sync();
  }
  wakeTimers();  // the device may have slept, which the timer thread does not notice
}

TimeSpan adoptServerTime(Date time) {
  std::lock_guard guard(source().lock);
  const int64_t difference = time.ticks - source().clock->steady().ticks - source().utcMinusSteady;
  if (std::abs(difference) < TimeSpan::kMinute) return {};
  source().utcMinusSteady += difference;
  source().isServerTime = true;
  return {-difference};
}

Hold useClock(std::shared_ptr<Clock> clock) {
  std::shared_ptr<Clock> old;
  {
    std::lock_guard guard(source().lock);
    old = std::exchange(source().clock, std::move(clock));
    source().isServerTime = false;
  }
  syncUtc();
  return Hold([old] {
    {
      std::lock_guard guard(source().lock);
      source().clock = old;
      source().isServerTime = false;
    }
    syncUtc();
  });
}

// ---- timers -------------------------------------------------------------------------------------------------------

struct Timer::Entry {
  std::function<void()> call;
  TimeSpan period;
  std::atomic<bool> isStopped{false};
  std::optional<std::multimap<int64_t, std::shared_ptr<Entry>>::iterator> place;  // set while the timer is pending
};

namespace {

class Timers {
 public:
  void add(std::shared_ptr<Timer::Entry> entry, TimeSpan due) {
    std::lock_guard guard(lock_);
    put(due.ticks, std::move(entry));
    if (!clock()->manual() && !isRunning_) {
      isRunning_ = true;
      std::thread([this] { run(); }).detach();
    }
    changed_.notify_one();
  }

  // The timer's callback is destroyed at once, but outside the lock: its destructor may start other timers.
  void stop(Timer::Entry& entry) {
    entry.isStopped = true;
    std::shared_ptr<Timer::Entry> removed;
    std::lock_guard guard(lock_);
    if (!entry.place) return;
    const auto it = *std::exchange(entry.place, std::nullopt);
    removed = std::move(it->second);
    due_.erase(it);
  }

  // Takes the lock, so that the timer thread cannot miss the notice between reading the clock and waiting.
  void wake() {
    std::lock_guard guard(lock_);
    changed_.notify_one();
  }

  // The next entry due at `now`, with its time; a repeating one is queued again.
  std::shared_ptr<Timer::Entry> next(int64_t now, int64_t* dueTime = nullptr) {
    std::lock_guard guard(lock_);
    return take(now, dueTime);
  }

 private:
  void put(int64_t due, std::shared_ptr<Timer::Entry> entry) {
    Timer::Entry& waiting = *entry;
    waiting.place = due_.emplace(due, std::move(entry));
  }

  std::shared_ptr<Timer::Entry> take(int64_t now, int64_t* dueTime) {
    if (due_.empty() || due_.begin()->first > now) return nullptr;
    const int64_t due = due_.begin()->first;
    auto entry = std::move(due_.begin()->second);
    due_.erase(due_.begin());
    entry->place.reset();
    if (entry->period.ticks > 0) {
      // If late by several periods, it runs once and keeps its schedule.
      const int64_t missed = dueTime ? 0 : (now - due) / entry->period.ticks;
      put(due + (missed + 1) * entry->period.ticks, entry);
    }
    if (dueTime) *dueTime = due;
    return entry;
  }

  void run() {
    std::unique_lock guard(lock_);
    for (;;) {
      if (clock()->manual() || due_.empty()) {
        changed_.wait(guard);  // until a timer is added or the real clock returns
        continue;
      }
      const int64_t now = steadyNow().ticks;
      if (auto entry = take(now, nullptr)) {
        Pool::post([entry = std::move(entry)] {
          if (!entry->isStopped) entry->call();
        });
      } else {
        changed_.wait_for(guard, std::chrono::nanoseconds((due_.begin()->first - now) * 100));
      }
    }
  }

  std::mutex lock_;
  std::condition_variable changed_;
  std::multimap<int64_t, std::shared_ptr<Timer::Entry>> due_;
  bool isRunning_ = false;
};

Timers& timers() {
  static Timers* timers = new Timers;
  return *timers;
}

void wakeTimers() { timers().wake(); }

std::shared_ptr<Timer::Entry> startTimer(TimeSpan delay, TimeSpan period, std::function<void()> call) {
  auto entry = std::make_shared<Timer::Entry>();
  entry->call = std::move(call);
  entry->period = period;
  timers().add(entry, steadyNow() + delay);
  return entry;
}

}  // namespace

void ManualClock::advance(TimeSpan span) {
  const int64_t target = passed_ + span.ticks;
  int64_t dueTime = 0;
  while (auto entry = timers().next(target, &dueTime)) {
    if (dueTime > passed_) passed_ = dueTime;
    if (!entry->isStopped) entry->call();
  }
  passed_ = target;
}

Timer Timer::after(TimeSpan delay, std::function<void()> call) {
  Timer timer;
  timer.entry_ = startTimer(delay, {}, std::move(call));
  return timer;
}

Timer Timer::every(TimeSpan period, std::function<void()> call) {
  if (period.ticks <= 0) throw OutOfRange("A timer's period must be greater than zero.");
  Timer timer;
  timer.entry_ = startTimer(period, period, std::move(call));
  return timer;
}

void Timer::stop() {
  if (const auto entry = std::move(entry_)) timers().stop(*entry);
}

void sleepFor(double seconds) {
  if (seconds > 0 && !clock()->manual()) std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
}

Task<> delay(TimeSpan span, CancelToken token) {
  if (token.cancelled()) return cancelled();
  if (span.ticks <= 0) return finished();
  TaskSource<> source;
  const auto entry = startTimer(span, {}, [source] { source.tryDone(); });
  if (token.canCancel()) {
    auto cancelSubscription = std::make_shared<Subscription>(token.onCancel([source, weak = std::weak_ptr(entry)] {
      if (const auto entry = weak.lock()) timers().stop(*entry);
      source.tryCancel();
    }));
    source.task().onEnd([cancelSubscription] { cancelSubscription->end(); });
  }
  return source.task();
}

}  // namespace base
