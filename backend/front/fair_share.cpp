#include "backend/front/fair_share.h"

#include <atomic>
#include <chrono>

namespace backend {

using base::TimeSpan;

namespace {
constexpr TimeSpan kFree{20 * TimeSpan::kMillisecond};  // more than a normal call needs
constexpr TimeSpan kStrangersFree{200 * TimeSpan::kMillisecond};
constexpr TimeSpan kAlone{TimeSpan::kSecond};  // after this long without other callers, the caller counts as alone
constexpr int64_t kPart = 11;                  // a busy player gets one part in 11 of the time
constexpr int64_t kStrangersPart = 2;
}  // namespace

static int64_t partOf(const std::string& who) { return who.empty() ? kStrangersPart : kPart; }

static std::atomic<const base::Clock*> testClock;

TimeSpan FairShare::now() {
  if (const base::Clock* clock = testClock) return clock->steady();
  return TimeSpan::exact(std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count());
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
  account.owes = std::max(TimeSpan(), account.owes - (now - account.since) / partOf(who));
  account.since = now;
  return account;
}

TimeSpan FairShare::wait(const std::string& who, TimeSpan now) {
  const TimeSpan more = account(who, now).owes - (who.empty() ? kStrangersFree : kFree);
  return more.ticks <= 0 || isAlone(who, now) ? TimeSpan() : more * partOf(who);
}

void FairShare::used(const std::string& who, TimeSpan now, TimeSpan time) {
  if (!isAlone(who, now)) account(who, now).owes = account(who, now).owes + time;
  if (who.empty()) return;
  if (last_.who != who) other_ = std::exchange(last_, {who, now});
  last_.when = now;
}

}  // namespace backend
