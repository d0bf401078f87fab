#include "backend/front/fair_share.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <ctime>

namespace backend {

using base::TimeSpan;

namespace {
constexpr TimeSpan kFree{20 * TimeSpan::kMillisecond};  // more than a normal call needs
constexpr TimeSpan kStrangersFree{200 * TimeSpan::kMillisecond};
constexpr TimeSpan kLately{TimeSpan::kMinute};
constexpr TimeSpan kAlone{TimeSpan::kSecond};  // after this long without other callers, the caller counts as alone
// Thousands of calls are short: the system is not asked for each.
constexpr TimeSpan kBetweenReads{TimeSpan::kMillisecond};
constexpr int64_t kPart = 11;  // a busy player gets an eleventh of the time
constexpr int64_t kStrangersPart = 2;
}  // namespace

static int64_t partOf(const std::string& who) { return who.empty() ? kStrangersPart : kPart; }

static std::atomic<const base::Clock*> testClock;

TimeSpan FairShare::now() {
  if (const base::Clock* clock = testClock) return clock->steady();
  return TimeSpan::exact(std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count());
}

FairShare::Work FairShare::work() {
  struct File {
    const int number = ::open("/proc/thread-self/schedstat", O_RDONLY | O_CLOEXEC);
    ~File() { ::close(number); }
  };
  if (testClock) return {now(), now()};
  static thread_local const File file;
  static thread_local TimeSpan waited, readAt;
  const TimeSpan time = now();
  if (time - readAt >= kBetweenReads) {
    char text[80] = {};
    long long ran = 0, nanoseconds = 0;
    const bool isRead = ::pread(file.number, text, sizeof text - 1, 0) > 0;
    if (isRead && std::sscanf(text, "%lld %lld", &ran, &nanoseconds) == 2) waited = TimeSpan{nanoseconds / 100};
    readAt = time;
  }
  timespec computed{};  // not `ran`, which the system only updates every few milliseconds
  ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &computed);
  return {time - waited, TimeSpan{computed.tv_sec * TimeSpan::kSecond + computed.tv_nsec / 100}};
}

base::Hold FairShare::useClock(std::shared_ptr<const base::Clock> clock) {
  testClock = clock.get();
  return base::Hold([clock] { testClock = nullptr; });
}

bool FairShare::isAlone(const std::string& who, TimeSpan now) const {
  const Caller& other = last_.who == who ? other_ : last_;
  return other.when.ticks == 0 || now - other.when > kAlone;
}

FairShare::Account& FairShare::account(const std::string& who, TimeSpan now) {
  if (accounts_.size() >= sweepAt_) {
    std::erase_if(accounts_, [now](const auto& entry) { return now - entry.second.since > kAlone * 60; });
    sweepAt_ = 1000 + 2 * accounts_.size();
  }
  Account& account = accounts_[who];
  const TimeSpan passed = std::min(now - account.since, kLately);
  account.owes = std::max(TimeSpan(), account.owes - (now - account.since) / partOf(who));
  account.lately = account.lately -
                   TimeSpan::exact(account.lately.totalSeconds() * (passed.totalSeconds() / kLately.totalSeconds()));
  account.since = now;
  return account;
}

TimeSpan FairShare::wait(const std::string& who, TimeSpan now) {
  const TimeSpan more = account(who, now).owes - (who.empty() ? kStrangersFree : kFree);
  return more.ticks <= 0 || isAlone(who, now) ? TimeSpan() : more * partOf(who);
}

void FairShare::used(const std::string& who, TimeSpan now, const Work& work) {
  Account& own = account(who, now);
  // Strangers create accounts, which takes time on the disk. If that counted, sixty new accounts would delay the next
  // one by seconds.
  if (!isAlone(who, now)) own.owes = own.owes + (who.empty() ? work.computed : work.time);
  if (who.empty()) return;
  own.lately = own.lately + work.computed;
  if (last_.who != who) other_ = std::exchange(last_, {who, now});
  last_.when = now;
}

TimeSpan FairShare::lately(const std::string& who, TimeSpan now) { return account(who, now).lately; }

}  // namespace backend
