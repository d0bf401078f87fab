/*
 * Checks that a composite logger passes each formatted line on to all its loggers, by giving it
 * two that only record what they receive.
 */
#include "sdk/content/loggers.h"

#include <gtest/gtest.h>

namespace sdk::content {
namespace {

struct RecordingLogger final : ILogger {
  std::string lines;
  void Log(LogLevel, const std::string& message) override { lines += message + "|"; }
};

TEST(ContentLoggers, EachLineReachesEveryLogger) {
  const auto first = std::make_shared<RecordingLogger>(), other = std::make_shared<RecordingLogger>();
  const auto composite = std::make_shared<CompositeLogger>();
  composite->Loggers = {first, other};
  Info(composite, "{0} files", 3);
  // Without arguments the braces stay as they are.
  Info(composite, "{x}");
  EXPECT_EQ(first->lines, "3 files|{x}|");
  EXPECT_EQ(other->lines, first->lines);
}

}  // namespace
}  // namespace sdk::content
