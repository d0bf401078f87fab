/*
 * Gathers the user and the latest breadcrumbs in one trail and sends it with each fault to the
 * current reporter, if there is one. Caught errors come in through LogHandledException, uncaught
 * ones through a console subscription that marks them as unhandled; both end in the same filter
 * and notification. The trail outlives reporters, so one that is installed late still receives
 * what was left before it.
 */
#include "game/shell/crash_reporting.h"

#include "engine/device/console.h"
#include "engine/device/native_bridge.h"
#include "engine/scene/safely.h"
#include "game/shell/statistics.h"
#include "sdk/device/console_appender.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using CrashLog = sdk::Log<JXCrashReportingManager>;

namespace {

CrashReporter::Trail trail;
std::shared_ptr<CrashReporter> currentReporter;

void report(CrashReport problem) {
  // Must come first: it may set the grouping hash that the reporter is to see. It also counts
  // errors while no reporter is installed.
  JXCrashReportingManager::Filter(problem);
  if (currentReporter) currentReporter->Notify(problem, trail);
}

CrashReport reportOf(const std::exception_ptr& error) {
  return {.Exceptions = {{base::nameOf(error), base::messageOf(error)}}, .Stack = base::currentStack(2)};
}

// Reports exceptions that have escaped from a hook, a routine or a task. Skips console lines of the log, as they were
// reported already.
void onConsole(const std::string& text, const std::string& trace, engine::ConsoleKind kind) {
  if (kind != engine::ConsoleKind::Exception || trace.starts_with(sdk::KilnConsoleAppender::FullName)) return;
  const size_t colon = text.find(": ");
  report({.Exceptions = {{text.substr(0, colon), colon == std::string::npos ? "" : text.substr(colon + 2)}},
          .Stack = trace,
          .Unhandled = true});
}

}  // namespace

std::string CrashReporter::Trail::ToString() const {
  std::string text = "Player " + User;
  for (const std::string& crumb : Breadcrumbs) text += "\n" + crumb;
  return text;
}

base::Hold JXCrashReportingManager::InitCrashReporter(std::shared_ptr<CrashReporter> reporter) {
  currentReporter = std::move(reporter);
  currentReporter->Follow(trail);
  auto subscription = std::make_shared<base::Subscription>(engine::consoleWritten().on(engine::safely(onConsole)));
  return base::Hold([subscription, used = currentReporter] {
    subscription->end();
    // A later InitCrashReporter may have installed another reporter; ending this older hold must
    // not remove that one.
    if (currentReporter == used) currentReporter = nullptr;
  });
}

void JXCrashReportingManager::SetUser(std::string user) {
  trail.User = std::move(user);
  if (currentReporter) currentReporter->Follow(trail);
}

void JXCrashReportingManager::LeaveBreadcrumb(std::string text) {
  constexpr size_t kMaxBreadcrumbs = 30;
  // Logged before the text is moved into the trail.
  CrashLog::Debug("{0}", text);
  trail.Breadcrumbs.push_back(std::move(text));
  if (trail.Breadcrumbs.size() > kMaxBreadcrumbs) trail.Breadcrumbs.pop_front();
  if (currentReporter) currentReporter->Follow(trail);
}

void JXCrashReportingManager::LogHandledException(const std::exception_ptr& error) {
  CrashLog::Error(error, "Handled exception; last breadcrumb: {0}",
                  trail.Breadcrumbs.empty() ? "-" : trail.Breadcrumbs.back());
  report(reportOf(error));
}

void JXCrashReportingManager::Filter(CrashReport& problem) {
  constexpr std::string_view kRefusal =
      "java.lang.SecurityException: Permission Denial: opening provider com.facebook.internal.FacebookInitProvider "
      "from ProcessRecord";
  for (const CrashReport::Exception& exception : problem.Exceptions) {
    if (exception.ErrorClass != engine::PlatformFault::kName || !exception.Message.starts_with(kRefusal)) continue;
    // The early return leaves this fault out of the count, but the report still goes out, grouped
    // under this fixed hash.
    problem.GroupingHash = "SecurityException-FacebookInitProvider";
    return;
  }
  if (problem.Severity == CrashReport::Severity::Error)
    TrackCount({"exception", problem.Unhandled ? "unhandled" : "handled"});
}

}  // namespace game
