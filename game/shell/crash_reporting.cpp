#include "game/shell/crash_reporting.h"

#include "game/shell/statistics.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<JXCrashReportingManager>;

static JXCrashReportingManager::Trail trail;

const JXCrashReportingManager::Trail& JXCrashReportingManager::Current() { return trail; }

base::Event<const std::exception_ptr&, const JXCrashReportingManager::Trail&>& JXCrashReportingManager::Reported() {
  static base::Event<const std::exception_ptr&, const Trail&> event;
  return event;
}

void JXCrashReportingManager::SetUser(std::string user) { trail.user = std::move(user); }

void JXCrashReportingManager::LeaveBreadcrumb(std::string text) {
  constexpr size_t kKept = 30;
  Log::Debug("{0}", text);
  trail.breadcrumbs.push_back(std::move(text));
  if (trail.breadcrumbs.size() > kKept) trail.breadcrumbs.pop_front();
}

void JXCrashReportingManager::LogHandledException(const std::exception_ptr& error) {
  Log::Error(error, "Handled; last of all: {0}", trail.breadcrumbs.empty() ? "-" : trail.breadcrumbs.back());
  TrackCount({"exception", "handled"});
  Reported().raise(error, trail);
}

}  // namespace game
