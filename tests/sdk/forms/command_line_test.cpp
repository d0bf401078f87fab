/*
 * Runs real programs and checks their exit codes, both output streams and the ways in which a
 * failure is reported.
 */
#include "sdk/forms/command_line.h"

#include "base/error/error.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

TEST(CommandLine, ReadsBothStreamsAtOnce) {
  LogRecorder log;
  // First writes more to the error stream than a pipe can hold.
  const auto result = CommandLine::Run("sh", {"-c", "head -c 200000 /dev/zero >&2; echo a; exit 3"});
  EXPECT_EQ(result.ExitCode, 3);
  EXPECT_EQ(result.StdOut, "a\n");
  EXPECT_EQ(result.StdErr.size(), 200'000u);
  // No shell takes part, so the variable and the semicolon arrive as plain text.
  EXPECT_EQ(CommandLine::Run("echo", {"$HOME;"}).CombinedOutput, "$HOME;\n");
  // Run hands back the refusal of an overlong argument in its result, whereas RunAndThrowOnError
  // throws it. A program that cannot be started throws from Run as well.
  EXPECT_TRUE(CommandLine::Run("echo", {std::string(1537, 'x')}).Exception);
  EXPECT_THROW(CommandLine::RunAndThrowOnError("echo", {std::string(1537, 'x')}), base::BadArgument);
  EXPECT_THROW(CommandLine::Run("/no/such/program", {}), base::IoError);
  EXPECT_THROW(CommandLine::RunAndThrowOnError("false", {}), base::Error);
}
