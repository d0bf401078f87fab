#include "game/transactions/saving/flushed_copy.h"

#include <gtest/gtest.h>

#include "base/io/files.h"

namespace game {
namespace {

TEST(FlushedCopy, ReplacesTheSaveOnlyAfterARestartOfTheDevice) {
  const base::Hold clock = base::useClock(std::make_shared<base::ManualClock>());
  base::TempFolder folder;
  const std::vector<std::string> names = {"a", "b"};
  const auto open = [&](const char* start) { return FlushedCopy::In(folder.path(), names, start); };
  auto copy = open("monday");
  base::writeFile(folder.file("a"), "whole");
  copy->Saved();
  copy->Flush();
  copy.reset();

  base::writeFile(folder.file("a"), "newer");  // and killed before it was copied
  copy = open("monday");
  EXPECT_EQ(base::readFile(folder.file("a")), "newer");
  copy.reset();

  base::writeFile(folder.file("a"), "");  // what a lost write leaves
  base::writeFile(folder.file("b"), "half");
  copy = open("tuesday");
  EXPECT_EQ(base::readFile(folder.file("a")), "newer");
  EXPECT_FALSE(base::fileExists(folder.file("b")));
  base::writeFile(folder.file("a"), "played on");
  copy.reset();
  copy = open("tuesday");
  EXPECT_EQ(base::readFile(folder.file("a")), "played on");
}

TEST(FlushedCopy, FollowsWithinASecond) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  base::TempFolder folder;
  const auto copy = FlushedCopy::In(folder.path(), {"a"}, "monday");
  base::writeFile(folder.file("a"), "1");
  copy->Saved();
  EXPECT_FALSE(base::fileExists(folder.file(FlushedCopy::kFileName)));
  clock->advance(1.0);
  EXPECT_TRUE(base::fileExists(folder.file(FlushedCopy::kFileName)));
}

}  // namespace
}  // namespace game
