// What led up to a problem, and problems that the game has dealt with itself. A reporter may listen; the log always
// gets them.
#pragma once

#include <deque>

#include "base/data/event.h"

namespace game {

struct JXCrashReportingManager {
  static void SetUser(std::string user);
  static void LeaveBreadcrumb(std::string text);
  static void LeaveBreadcrumb(const std::string& title, const std::string& detail) {
    LeaveBreadcrumb(title + ": " + detail);
  }
  static void LogHandledException(const std::exception_ptr& error);

  struct Trail {
    std::string user;
    std::deque<std::string> breadcrumbs;  // the newest last; some thirty are kept
  };
  static const Trail& Current();
  static base::Event<const std::exception_ptr&, const Trail&>& Reported();
};

}  // namespace game
