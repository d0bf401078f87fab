// Shares the server's time among its callers. A caller that causes much work has to wait while others are active, and
// gets about a tenth of the time. Without other callers, it may use all of the time.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "base/tasks/clock.h"

namespace backend {

class FairShare {
 public:
  // Real time, not that of the game: tests stop the game's clock until all responses have arrived.
  static base::TimeSpan now();
  // For tests: while the hold exists, all servers use this clock instead.
  [[nodiscard]] static base::Hold useClock(std::shared_ptr<const base::Clock> clock);

  // What this thread has done in total. A call's work is the difference between two of these.
  struct Work {
    base::TimeSpan time;  // without the waits for a processor: on a busy machine, they can last for a tenth of a second
    base::TimeSpan computed{};  // without the waits for the disk either
    Work operator-(const Work& before) const { return {time - before.time, computed - before.computed}; }
  };
  static Work work();

  // How long the caller's next piece of work has to wait. Callers without a login have an empty name, and share half of
  // the time.
  base::TimeSpan wait(const std::string& who, base::TimeSpan now);
  void used(const std::string& who, base::TimeSpan now, const Work& work);
  // Computing time of the caller's work in about the last minute. It is zero for callers without a login, as these
  // are many people.
  base::TimeSpan lately(const std::string& who, base::TimeSpan now);

 private:
  struct Account {
    base::TimeSpan owes, lately, since;
  };
  struct Caller {
    std::string who;
    base::TimeSpan when;
  };
  Account& account(const std::string& who, base::TimeSpan now);
  bool isAlone(const std::string& who, base::TimeSpan now) const;

  std::map<std::string, Account> accounts_;
  Caller last_, other_;  // the last caller, and the last different one
  size_t sweepAt_ = 1000;
};

}  // namespace backend
