/*
 * Checks how rule lines turn into a Config, which decides by logger name and level which appenders
 * receive a line. Rules are loaded from memory or a file and probed level by level, or added to
 * the current Config while loggers exist. The current Config, the appender names and the player id
 * are shared by the whole process, so each test that needs the name "recorder" creates a
 * LogRecorder first, and the player id is cleared after use.
 */
#include "sdk/tasks/logging/config.h"

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

// The levels that reach the recorder, as letters from the lowest to the highest.
std::string enabledLevels(const Config& config, std::string_view name) {
  std::string levels;
  for (int i = 0; i < kLogLevels; ++i) {
    // Indexes the letters by the level's number, so the levels must run from 0 in this order and
    // be no more than five.
    if (config.GetAppenders(name, static_cast<LogLevel>(i)) != 0) levels += "TDIWE"[i];
  }
  return levels;
}

}  // namespace

TEST(LogRules, LinesAreFoldedInOrder) {
  LogRecorder log;
  // Later lines win. Enabling Debug everywhere and then disabling it for Tasks leaves "IWE" there;
  // in the opposite order the enable restores "DIWE". Enabling reaches from the level upwards,
  // disabling from the level downwards.
  const struct {
    // A line's first character is its separator. Case and surrounding blanks do not matter, and a
    // level may be given as a number: 2 enables from Info on. Incomplete lines have no effect but
    // do not fail the load.
    std::vector<std::string> lines;
    const char* tasks;  // levels of "Sdk.Tasks"
    const char* bank;   // levels of "Bank"
  } cases[] = {
      {{}, "", ""},
      {{"|enable|Debug|.*|recorder", "|disable|Debug|Tasks|recorder"}, "IWE", "DIWE"},
      {{"|disable|Debug|Tasks|recorder", "|enable|Debug|.*|recorder"}, "DIWE", "DIWE"},
      {{";ENABLE;warn;^Bank$; Recorder ,x"}, "", "WE"},
      {{"§enable§2§Tasks§recorder"}, "IWE", ""},
      {{"|enable|Info|.*", "|", ""}, "", ""},
      {{"|enable|Info|.*|recorder|"}, "", ""},
      {{"|enable|Info|.*|recorder|7, 8 "}, "IWE", "IWE"},
      {{"|enable|Info|.*|recorder|9"}, "", ""},
      {{"|enable|Info|.*|nobody"}, "", ""},
  };
  // The optional last field lists player ids: "7, 8 " includes this player, while "9" and an empty
  // list do not.
  Config::SetPlayerId("8");
  for (const auto& c : cases) {
    const auto result = Config::Load(c.lines);
    ASSERT_TRUE(result.IsSuccessful());
    EXPECT_EQ(enabledLevels(*result.Loaded, "Sdk.Tasks"), c.tasks) << (c.lines.empty() ? "" : c.lines[0]);
    EXPECT_EQ(enabledLevels(*result.Loaded, "Bank"), c.bank) << (c.lines.empty() ? "" : c.lines[0]);
  }
  Config::SetPlayerId({});
  // One unknown level or unreadable pattern fails the whole load, although the line before it is
  // valid.
  for (const char* broken : {"|enable|verbose|.*|recorder", "|enable|Info|(|recorder"}) {
    const auto result = Config::Load({"|enable|Info|.*|recorder", broken});
    EXPECT_FALSE(result.IsSuccessful());
    EXPECT_EQ(result.Error, QLoggerLoadError::InvalidFormat);
  }
}

TEST(LogRules, LoadFromFilesAndRefuseDoubles) {
  LogRecorder log;
  base::TempFolder folder;
  base::writeFile(folder.file("rules"), "|enable|Info|.*|recorder\r\n\r\n|disable|Error|Bank|recorder\r\n");
  const auto result = Config::LoadFromFile(folder.file("rules"));
  ASSERT_TRUE(result.IsSuccessful());
  // Disabling Error also takes away Info and Warn, which the first rule had enabled.
  EXPECT_EQ(enabledLevels(*result.Loaded, "Bank"), "");
  EXPECT_EQ(Config::LoadFromFile(folder.file("none")).Error, QLoggerLoadError::NotFound);

  const auto rule =
      std::make_shared<Config::LogConfig>(false, LogLevel::Error, ".*", std::set<std::string>{"recorder"});
  int changes = 0;
  const auto counting = Config::OnConfigChanged().on([&] { ++changes; });
  EXPECT_TRUE(Config::Current()->AddLogConfig(rule));
  EXPECT_FALSE(Config::Current()->AddLogConfig(rule));
  EXPECT_FALSE(Log<Config>::Instance().IsEnabled(LogLevel::Error));
  EXPECT_TRUE(Config::Current()->RemoveLogConfig(rule));
  EXPECT_TRUE(Log<Config>::Instance().IsEnabled(LogLevel::Error));
  // One for adding and one for removing; the refused second add changes nothing and raises
  // nothing.
  EXPECT_EQ(changes, 2);

  Logger fixed("fixed");
  // A disposed logger no longer follows the rules and keeps its last state, so the rule added next
  // does not silence it.
  fixed.Dispose();
  Config::Current()->AddLogConfig(rule);
  EXPECT_TRUE(fixed.IsEnabled(LogLevel::Error));
}

TEST(LogRules, BrokenRuleInSafeModeMatchesNothing) {
  testing::internal::CaptureStderr();
  // The last argument selects safe mode: the bad pattern is reported on stderr and the rule comes
  // out disabled. Without it the same pattern throws, as checked below.
  const Config::LogConfig rule(true, LogLevel::Info, "(", {"console"}, std::nullopt, true);
  const std::string output = testing::internal::GetCapturedStderr();
  EXPECT_TRUE(output.starts_with("Error while creating LogConfig instance: ")) << output;
  EXPECT_FALSE(rule.Enable);
  EXPECT_FALSE(rule.Pattern.isFoundIn("anything"));
  EXPECT_THROW(Config::LogConfig(true, LogLevel::Info, "(", {"console"}), base::BadFormat);
}

TEST(ConsoleAppender, WritesOneLineWithItsException) {
  testing::internal::CaptureStdout();
  ConsoleAppender console;
  console.WriteMessage({LogLevel::Warn,
                        "Bank",
                        "low",
                        std::make_exception_ptr(std::runtime_error("x")),
                        {},
                        base::Date::of(2024, 1, 2, 3, 4, 5, 0, base::DateKind::Utc)});
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "2024-01-02 03:04:05+00:00 [Bank] WARN: low\n  Exception: std::runtime_error: x\n");
}
