/*
 * Tests the second copy of a save, meant for a power failure, and the setting aside of a save that
 * gets replaced. FlushedCopy hears of saves through OnSaved(), writes the named files into one
 * FlushedFile after a delay or on Flush(), and puts them back when it is opened with a different
 * start string. CopyAside and MoveAside work on plain folders and have to cope with what an
 * interrupted run left behind. Where delays matter, time comes from a manual clock, so nothing
 * here really waits.
 */
#include "game/transactions/saving/flushed_copy.h"

#include <gtest/gtest.h>

#include "base/io/files.h"

namespace game {
namespace {

TEST(FlushedCopy, ReplacesTheSaveOnlyAfterARestartOfTheDevice) {
  const base::Hold clock = base::useClock(std::make_shared<base::ManualClock>());
  base::TempFolder folder;
  const std::vector<std::string> names = {"a", "b"};
  const auto open = [&](const char* start) { return FlushedCopy::Open(folder.path(), names, start); };
  auto copy = open("monday");
  base::writeFile(folder.file("a"), "whole");
  copy->OnSaved();
  copy->Flush();
  copy.reset();

  base::writeFile(folder.file("a"), "newer");  // the program was killed before it was copied
  // The start is the same, so the file on the disk wins over the older copy. No OnSaved() follows,
  // yet "newer" has to come back below: the copy must be brought up to date without one.
  copy = open("monday");
  EXPECT_EQ(base::readFile(folder.file("a")), "newer");
  copy.reset();

  base::writeFile(folder.file("a"), "");  // the result of a lost write
  base::writeFile(folder.file("b"), "half");
  // Another start means that the files may be damaged: "a" comes from the copy, and "b", which did
  // not exist when the copy was made, has to go.
  copy = open("tuesday");
  EXPECT_EQ(base::readFile(folder.file("a")), "newer");
  EXPECT_FALSE(base::fileExists(folder.file("b")));
  base::writeFile(folder.file("a"), "played on");
  copy.reset();
  // The new start is remembered; otherwise this second opening would undo what was played since.
  copy = open("tuesday");
  EXPECT_EQ(base::readFile(folder.file("a")), "played on");
}

TEST(FlushedCopy, FollowsWithinASecond) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  base::TempFolder folder;
  const auto copy = FlushedCopy::Open(folder.path(), {"a"}, "monday");
  base::writeFile(folder.file("a"), "1");
  copy->OnSaved();
  EXPECT_FALSE(base::fileExists(folder.file(FlushedCopy::kFileName)));
  clock->advance(1.0);
  EXPECT_TRUE(base::fileExists(folder.file(FlushedCopy::kFileName)));

  const auto saves = [&](const char* content, bool isRoutine) {
    base::writeFile(folder.file("a"), content);
    copy->OnSaved(isRoutine);
  };
  const auto copied = [&] { return FlushedFile(folder.file(FlushedCopy::kFileName)).Read().Bytes("a"); };
  saves("earned", true);
  clock->advance(20.0);
  EXPECT_EQ(copied(), "1") << "an untouched city must not keep the disk awake";
  saves("earned more", true);
  // The copy must be there 31 seconds after the first routine save and 11 after the second; 20
  // seconds after the first it was not.
  clock->advance(11.0);
  EXPECT_EQ(copied(), "earned more");
  saves("earned again", true);
  saves("built", false);
  clock->advance(1.0);
  EXPECT_EQ(copied(), "built");

  base::removeFile(folder.file(FlushedCopy::kFileName));
  base::makeFolder(folder.file(FlushedCopy::kFileName));  // nothing can be written there for a while
  copy->OnSaved();
  clock->advance(1.0);
  base::removeFolder(folder.file(FlushedCopy::kFileName));
  // Nobody calls OnSaved() again, so the file can appear only if the failed write is repeated by
  // itself.
  clock->advance(10.0);
  EXPECT_TRUE(base::fileExists(folder.file(FlushedCopy::kFileName)));
}

// After ten hours offline the list of actions is long, and a new one must reach the disk every second.
TEST(FlushedCopy, CostsWhatIsNewAndKeepsEachStateUntilTheNextIsThere) {
  base::TempFolder folder;
  FlushedFile file(folder.file("copy"));
  const auto set = [](std::string list, std::string small) {
    FlushedSet set{"monday", {}, {}, {}};
    set.Files.set("list", std::vector<uint8_t>(list.begin(), list.end()));
    if (!small.empty()) set.Files.set("small", std::vector<uint8_t>(small.begin(), small.end()));
    return set;
  };
  const auto contentOf = [&](std::string_view name) { return file.Read().Bytes(std::string(name)).value_or("none"); };
  std::string list(300'000, 'a');
  file.Write(set(list, "1"));
  const int64_t first = base::fileSize(folder.file("copy"));
  // The list grows by one byte a step while the small entry stays, changes, is left out and
  // returns, so a write has to record removals as well.
  const std::pair<const char*, const char*> steps[] = {{"b", "1"}, {"c", "22"}, {"d", ""}, {"e", "3"}};
  std::vector<int64_t> sizes;
  for (const auto& [addition, small] : steps) {
    list += addition;
    file.Write(set(list, small));
    EXPECT_EQ(contentOf("list"), list);
    EXPECT_EQ(contentOf("small"), *small ? small : "none");
    sizes.push_back(base::fileSize(folder.file("copy")));
  }
  EXPECT_LT(sizes.back() - first, 20'000);

  const std::string content = base::readFile(folder.file("copy"));
  // sizes[2] is where the third of the four steps ended. A cut there or shortly behind it leaves
  // the last step missing or incomplete, so the list must read as it did before "e" was added.
  for (const int64_t cut : {sizes[2] + 1, sizes[2] + 60, sizes[2]}) {  // the power failed during the last write
    base::writeFile(folder.file("copy"), content.substr(0, static_cast<size_t>(cut)));
    EXPECT_EQ(contentOf("list"), list.substr(0, list.size() - 1)) << cut;
  }
  file.Write(set("new", "4"));  // the program continues
  EXPECT_EQ(contentOf("list"), "new");
  for (int i = 0; i < 300; ++i) file.Write(set("new" + std::to_string(i), "4"));
  EXPECT_EQ(contentOf("list"), "new299");
  EXPECT_LT(base::fileSize(folder.file("copy")), 700'000);
}

// The save is replaced in two attempts: its successor did not fit on the disk at first, or the program was killed.
TEST(FlushedCopy, AReplacedSaveKeepsTheKeyOfItsAccount) {
  for (const std::string first : {"replaced", "replaced.new"}) {
    base::TempFolder folder;
    base::writeFile(folder.file("a"), "city");
    base::makeFolder(folder.file(first));
    // CopyAside is not told of this name. It has to keep the key from the unfinished attempt while
    // it adds "a".
    base::writeFile(folder.file(first + "/account.key"), "key");
    CopyAside(folder.path(), {"a"});
    EXPECT_EQ(base::listFiles(folder.file("replaced")), (std::vector<std::string>{"a", "account.key"})) << first;
  }
}

// The player starts over, and the program is killed after any of the steps.
TEST(FlushedCopy, WhatWasLeftStaysWholeHoweverOftenThatIsInterrupted) {
  // 0, 1 or 2 files had reached "leaving" when the program stopped; the rest still lies in the
  // folder. The older "c" belongs to a save before this one and must not mix with it.
  for (int movedCount = 0; movedCount <= 2; ++movedCount) {
    base::TempFolder folder;
    base::makeFolder(folder.file("replaced"));
    base::writeFile(folder.file("replaced/c"), "older");
    base::makeFolder(folder.file("leaving"));
    base::writeFile(folder.file(movedCount > 0 ? "leaving/a" : "a"), "city");
    base::writeFile(folder.file(movedCount > 1 ? "leaving/b" : "b"), "key");
    // The second run finds nothing to move and must not take that for a new, empty save.
    for (int attempt = 0; attempt < 2; ++attempt) {
      MoveAside(folder.path(), {"a", "b", "c"});
      EXPECT_EQ(base::listFiles(folder.file("replaced")), (std::vector<std::string>{"a", "b"})) << movedCount;
      EXPECT_TRUE(base::listFiles(folder.path()).empty());
    }
  }
}

// The player has opened an earlier city in its folder and plays on there, or keeps other files beside it.
TEST(FlushedCopy, AReplacedSaveNeverReplacesAnythingElse) {
  for (const auto replace : {CopyAside, MoveAside}) {
    for (const std::string other :
         {"replaced/installation", "replaced/services/players/7/save.bin", "replaced.old/b"}) {
      base::TempFolder folder;
      base::makeFolder(std::string(base::folderOf(folder.file(other))));
      base::writeFile(folder.file(other), "other");
      // The second city may replace the first in "replaced-2", because that folder holds nothing
      // else.
      for (const std::string city : {"first", "second"}) {
        base::writeFile(folder.file("a"), city);
        replace(folder.path(), {"a"});
        EXPECT_EQ(base::readFile(folder.file("replaced-2/a")), city) << other;
        EXPECT_EQ(base::readFile(folder.file(other)), "other");
      }
    }
  }
}

}  // namespace
}  // namespace game
