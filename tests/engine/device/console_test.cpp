#include "engine/device/console.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>

#include "base/io/files.h"

namespace engine {
namespace {

// If both go into one file, the lines are in order, up to the last one before a crash.
TEST(Console, KeepsTheOrderOfItsLinesAndHidesTheSecretOfTheServices) {
  const base::TempFolder folder;
  const std::string path = folder.file("log");
  std::fflush(stdout);
  const int file = open(path.c_str(), O_CREAT | O_WRONLY | O_APPEND, 0600);
  const int out = dup(1), err = dup(2);
  dup2(file, 1);
  dup2(file, 2);
  writeConsole(ConsoleKind::Log, "one", "Test");
  writeConsole(ConsoleKind::Warning, "two", "Test");
  writeConsole(ConsoleKind::Log, "http://127.0.0.1:4711/0123456789abcdef0123456789abcdef/a", "Test");
  const std::string text = base::readFile(path);
  dup2(out, 1);
  dup2(err, 2);
  for (const int used : {file, out, err}) close(used);
  EXPECT_EQ(text, "one\ntwo\nhttp://127.0.0.1:4711/***/a\n");
}

}  // namespace
}  // namespace engine
