// Reports the game's faults to its developers: handled errors, uncaught ones, and, at the next start, why it died.
// Each report includes the trail that led there.
//
//   JXCrashReportingManager::LeaveBreadcrumb("App Paused, t=12");
#pragma once

#include <deque>

#include "base/data/event.h"
#include "base/data/hold.h"

namespace game {

struct CrashReport {
  enum class Severity { Info, Warning, Error };
  struct Exception {
    std::string ErrorClass, Message;
  };
  std::vector<Exception> Exceptions;
  std::string Stack;
  game::CrashReport::Severity Severity = Severity::Error;
  bool Unhandled = false;
  std::string GroupingHash;  // reports with the same hash are one problem
};

// Receives the reports: game/reports/local_crash_reporter.h.
class CrashReporter {
 public:
  struct Trail {
    std::string User;
    std::deque<std::string> Breadcrumbs;  // newest last; about thirty are kept
    std::string ToString() const;
  };
  virtual ~CrashReporter() = default;
  virtual void Notify(const CrashReport& report, const Trail& trail) = 0;
  virtual void Follow(const Trail&) {}  // called after each change: all that will be known if the game dies now
};

struct JXCrashReportingManager {
  // Active as long as the result is held.
  [[nodiscard]] static base::Hold InitCrashReporter(std::shared_ptr<CrashReporter> reporter);

  static void SetUser(std::string user);
  static void LeaveBreadcrumb(std::string text);
  static void LeaveBreadcrumb(const std::string& title, const std::string& detail) {
    LeaveBreadcrumb(title + ": " + detail);
  }
  static void LogHandledException(const std::exception_ptr& error);
  static void BeginUserflow(const std::string&) {}
  static void EndUserflow(const std::string&) {}
  static void FailUserflow(const std::string&) {}

  // Applied to each report: counts errors, and sorts out one that the phone causes.
  static void Filter(CrashReport& report);
};

}  // namespace game
