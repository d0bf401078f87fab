/*
 * Lets a child process die, once by a signal and once by an exception that leaves a noexcept
 * function, and then reads the report in the parent. The child creates the CrashFile and is still
 * inside its scope when it dies. Taking the report also removes it, so a second attempt finds
 * none.
 */
#include "base/io/crash_file.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <csignal>

#include "base/error/error.h"
#include "base/io/files.h"

namespace base {
namespace {

void fall() { throw BadOperation("The tower fell."); }

TEST(CrashFile, SaysWhyAProgramCrashed) {
  const TempFolder folder;
  const std::string file = folder.file("crash.txt");
  const std::pair<void (*)(), const char*> deaths[] = {{[] { std::raise(SIGSEGV); }, "SIGSEGV\n"},
                                                       {[]() noexcept { fall(); }, "BadOperation: The tower fell.\n"}};
  for (const auto& [die, cause] : deaths) {
#ifdef CITY_SANITIZED
    if (std::string_view(cause).starts_with("SIG")) continue;  // the sanitizer reports these itself
#endif
    EXPECT_DEATH(
        {
          CrashFile words(file);
          words.remember("At first.");
          words.remember(std::string(CrashFile::kMaxTextBytes, '.') + "Player 7");
          die();
        },
        "has died in the test CrashFile")
        << "the previous signal handler must be called as well";
    const auto report = CrashFile::take(file);
    ASSERT_TRUE(report);
    EXPECT_TRUE(report->starts_with(cause)) << *report;
    // The dots alone fill kMaxTextBytes, so with "Player 7" behind them the oldest words must give
    // way and the newest stay.
    EXPECT_THAT(*report, testing::HasSubstr("Player 7\n"));
    EXPECT_THAT(*report, testing::Not(testing::HasSubstr("At first")));
    EXPECT_GT(report->size(), CrashFile::kMaxTextBytes + 100) << "the stack trace is missing";
    EXPECT_FALSE(CrashFile::take(file)) << "once";
  }
}

}  // namespace
}  // namespace base
