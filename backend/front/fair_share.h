// Callers that cause much work have to wait themselves: while others are active they get a tenth of the time, alone
// they may use all of it.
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
  // How long the caller's work was computed within about the last ten seconds. Callers without a login have none, as
  // they are many.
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
