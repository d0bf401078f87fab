// What error reports tell the game's developers.
#include "game/shell/crash_reporting.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/device/console.h"
#include "engine/device/native_bridge.h"
#include "game/reports/debug_log.h"
#include "game/reports/local_crash_reporter.h"
#include "game/shell/statistics.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// Listeners gather the log entries and the counts while faults arrive by three ways: the file of
// the last crash, a handled exception and the console. Both listeners are in place before the
// first report, so the lists hold everything in order.
TEST(CrashReporting, ReportsEachFaultOnceAndCountsErrors) {
  kit::Stage stage;
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  const base::TempFolder folder;
  // The first line names the crash and ends up in the message; "App Paused" has to turn up in the
  // trail.
  base::writeFile(folder.file(LocalCrashReporter::kFile), "SIGSEGV\nPlayer 7\nApp Paused, t=3\ncity(+0x12)");
  std::vector<std::string> stats;
  const base::Subscription countSubscription = CountTracked().on(
      [&](const CountStat& stat) { stats.push_back(stat.counter + " " + stat.kingdom.value_or("")); });
  std::vector<JXDebugLog::Fields> entries;
  const base::Subscription logSubscription =
      JXDebugLog::Logged().on([&](const std::string&, const JXDebugLog::Fields& entry) { entries.push_back(entry); });

  const auto reporter = std::make_shared<LocalCrashReporter>("key", folder.path());
  const base::Hold reporting = JXCrashReportingManager::InitCrashReporter(reporter);
  reporter->ReportLastCrash();
  // The crash has been reported by now, so this call must add no second entry.
  reporter->ReportLastCrash();
  ASSERT_EQ(entries.size(), 1u);
  EXPECT_EQ(entries[0].at("msg"), "The game has crashed: SIGSEGV");
  EXPECT_THAT(*entries[0].at("trail"), testing::HasSubstr("App Paused"));

  // Reporting does not use the crash up: its name can still be taken afterwards.
  EXPECT_EQ(reporter->TakeLastCrash(), "SIGSEGV");
  JXCrashReportingManager::SetUser("8");
  JXCrashReportingManager::LeaveBreadcrumb("Shop", "opened");
  const auto fault = [](auto error) { return std::make_exception_ptr(error); };
  JXCrashReportingManager::LogHandledException(fault(base::BadFormat("a page")));
  engine::writeConsole(fault(base::BadOperation("a hook")), "Scene");
  // A warning adds neither an entry nor a count, which the totals below confirm.
  engine::writeConsole(engine::ConsoleKind::Warning, "only a warning", "Scene");
  JXCrashReportingManager::LogHandledException(
      fault(engine::PlatformFault("java.lang.SecurityException: Permission Denial: opening provider "
                                  "com.facebook.internal.FacebookInitProvider from ProcessRecord{1}")));
  ASSERT_EQ(entries.size(), 4u);
  EXPECT_EQ(entries[1].at("msg"), "BadFormat: a page");
  // The trail begins with the player set last, not with player 7 of the crashed session.
  EXPECT_EQ(entries[1].at("trail"), "Player 8\nShop: opened");
  EXPECT_EQ(entries[2].at("kind"), "unhandled");
  // The short class names of the exception and the provider remain; packages and the process
  // record are dropped, so equal faults of different processes share a group.
  EXPECT_EQ(entries[3].at("groupingHash"), "SecurityException-FacebookInitProvider");
  // Four entries but three counts: the crash is unhandled, BadFormat handled, BadOperation
  // unhandled. The permission fault of the platform is logged without being counted.
  EXPECT_EQ(stats, (std::vector<std::string>{"exception unhandled", "exception handled", "exception unhandled"}));
}

TEST(DebugLog, TakesFieldsFromAPayload) {
  kit::Stage stage;
  // A key without "=" gives null, a field of the payload replaces the message "hello", and an
  // empty payload leaves it.
  const std::tuple<std::string, std::string, base::OptText> cases[] = {
      {"a=1&b=2", "b", "2"}, {"a=1&b", "b", {}}, {"msg=other", "msg", "other"}, {"", "msg", "hello"}};
  for (const auto& [payload, key, value] : cases) {
    base::OptText loggedValue;
    const base::Subscription logSubscription =
        JXDebugLog::Logged().on([&, name = key](const std::string&, const JXDebugLog::Fields& entry) {
          loggedValue = entry.valueOr(name, std::nullopt);
          EXPECT_EQ(entry.at("errorType"), "debugLog");
        });
    JXDebugLog::SplunkLog("hello", "", payload, JXDebugLog::LogLevel::DEBUG);
    EXPECT_EQ(loggedValue, value) << payload;
  }
}

}  // namespace
}  // namespace game
