// Whoever gives the services much to do waits for it himself: beside other players he gets a tenth of their time. Alone
// he may have all of it.
#pragma once

#include <map>
#include <string>

#include "base/text/date.h"

namespace backend {

class FairShare {
 public:
  // How long the next piece of somebody's work has to wait. Strangers have no name: together they get half of the time.
  base::TimeSpan wait(const std::string& who, base::TimeSpan now);
  void used(const std::string& who, base::TimeSpan now, base::TimeSpan time);

 private:
  struct Account {
    base::TimeSpan owes, since;
  };
  struct Caller {
    std::string who;
    base::TimeSpan when;
  };
  Account& account(const std::string& who, base::TimeSpan now);
  bool isAlone(const std::string& who, base::TimeSpan now) const;

  std::map<std::string, Account> accounts_;
  Caller last_, other_;  // the last player, and the last who was not he
  size_t sweepAt_ = 1000;
};

}  // namespace backend
