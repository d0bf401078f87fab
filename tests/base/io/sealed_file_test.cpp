/*
 * Checks that a SealedFile keeps its content in two copies, the named file and the same name with
 * .twin added, so that damage to one of them loses nothing. A table of damages is applied to the
 * raw bytes of one copy or of both. The tests then read the path again, often through a new object
 * that knows only what is on the disk. Others cover writes that fail on a full disk, writes that
 * are not flushed, and files without a seal.
 */
#include "base/io/sealed_file.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "tests/kit/full_disk.h"

namespace base {
namespace {

struct Damage {
  const char* name;
  // Gets the file by value and may change it in place. Entries that index into it count on the
  // bytes of a sealed file, which must not be empty.
  std::function<std::string(std::string file)> apply;
};

const Damage kDamages[] = {
    {"emptied", [](std::string) { return std::string(); }},
    {"cut short", [](std::string file) { return file.substr(0, file.size() - 1); }},
    {"cut to its beginning", [](std::string file) { return file.substr(0, 3); }},
    {"first byte", [](std::string file) { return file[0] ^= 1, file; }},
    {"last byte", [](std::string file) { return file.back() ^= 1, file; }},
    {"number", [](std::string file) { return file[7] ^= 1, file; }},
    {"content", [](std::string file) { return file[file.size() - 9] ^= 1, file; }},
    {"another's",
     [](std::string) {
       // The seal is intact and its number beats those of the test, so only the foreign name can
       // rule it out.
       return sealed("theirs", {99, "save of Bert"});
     }},
    {"from before", [](std::string) { return std::string("old"); }},
};

TEST(SealedFile, ReadsTheNewestVersionIfOneCopyIsDamaged) {
  for (const Damage& damage : kDamages) {
    for (const std::string copy : {"save", "save.twin"}) {
      SCOPED_TRACE(copy + " " + damage.name);
      const TempFolder folder;
      const std::string path = folder.file("save"), damagedPath = folder.file(copy);
      const auto file = [&] { return SealedFile(path, "save of Ada"); };
      file().write("one");
      file().write("two");
      const std::string spoiled = damage.apply(readFile(damagedPath));
      writeFile(damagedPath, spoiled);
      SealedFile after = file();
      EXPECT_EQ(after.read().value().content, "two");
      EXPECT_THAT(after.problem(), testing::HasSubstr(damagedPath));
      // Two writes begin with different copies, so the damaged one is replaced either way. The
      // second write must not replace the kept .damaged file.
      for (const char* content : {"three", "four"}) after.write(content);
      EXPECT_EQ(readFile(damagedPath + ".damaged"), spoiled) << "the damaged file must be kept";
      removeFile(path);
      EXPECT_EQ(file().read().value().content, "four");
      EXPECT_GT(file().read().value().number, 2);
    }
  }
}

TEST(SealedFile, NeverTakesDamageForAMissingFile) {
  for (const Damage& damage : kDamages) {
    // Bytes without a seal count as an older file rather than as damage, so read would not throw.
    if (std::string_view("from before") == damage.name) continue;
    SCOPED_TRACE(damage.name);
    const TempFolder folder;
    SealedFile file(folder.file("save"), "save of Ada");
    EXPECT_FALSE(file.read());
    file.write("one");
    for (const char* copy : {"save", "save.twin"})
      writeFile(folder.file(copy), damage.apply(readFile(folder.file(copy))));
    EXPECT_THROW(file.read(), IoError);
  }
}

TEST(SealedFile, AnInterruptedFirstWriteLeavesNothingBehind) {
  const TempFolder folder;
  SealedFile file(folder.file("save"), "save of Ada");
  {
    const kit::FullDisk full;
    EXPECT_THROW(file.write("one"), IoError);
  }
  EXPECT_FALSE(SealedFile(folder.file("save"), "save of Ada").read())
      << "the file would be taken for a damaged save forever";
}

// Only the copy that a write begins with is flushed. If the next write began with the same one, a power cut could
// damage both.
TEST(SealedFile, AnInterruptedWriteKeepsTheLastFlushedCopy) {
  for (int versions = 1; versions < 5; ++versions) {
    // Writes begin with the copies in turn: version 1 with save, 2 with save.twin, 3 with save
    // again.
    const std::string flushedCopy =
        versions % 2 == 1 ? "save" : "save.twin";  // the copy that the last write began with
    for (const bool restarts : {false, true}) {
      SCOPED_TRACE(std::to_string(versions) + (restarts ? " versions and a restart" : " versions"));
      const TempFolder folder;
      // The second object is copied before the first write, so it has to find out from the disk
      // which copy comes next, as after a restart.
      SealedFile file(folder.file("save"), "save of Ada"), reopened = file;
      for (int i = 1; i <= versions; ++i) file.write("version " + std::to_string(i));
      {
        const kit::FullDisk full;
        EXPECT_THROW((restarts ? reopened : file).write("another"), IoError);
      }
      std::string_view content;
      Seal seal;
      const std::string bytes = readFile(folder.file(flushedCopy));
      // A read could hide the loss by falling back on the other copy, so this looks at the bytes
      // themselves.
      EXPECT_EQ(unseal(bytes, content, seal), SealState::Intact)
          << flushedCopy << " was overwritten first, twice in a row";
      EXPECT_EQ(content, "version " + std::to_string(versions));
    }
  }
}

// A power loss could damage everything that was not flushed.
TEST(SealedFile, KeepsTheLastFlushedVersionBesideThoseThatAreNot) {
  for (int versions = 1; versions < 4; ++versions) {
    const TempFolder folder;
    SealedFile file(folder.file("save"), "save of Ada");
    for (int i = 1; i <= versions; ++i) file.write("flushed " + std::to_string(i));
    // If these two writes took turns like flushed ones, they would replace both copies.
    for (const auto& [content, flush] : {std::pair("one", Flush::Never), std::pair("two", Flush::Later)}) {
      file.write(content, flush);
      EXPECT_EQ(SealedFile(folder.file("save"), "save of Ada").read().value().content, content);
    }
    int flushedCopies = 0;
    for (const char* copy : {"save", "save.twin"}) {
      std::string_view content;
      Seal seal;
      const std::string bytes = readFile(folder.file(copy));
      EXPECT_EQ(unseal(bytes, content, seal), SealState::Intact);
      flushedCopies += content == "flushed " + std::to_string(versions);
    }
    // None would mean that the flushed version is lost, two that the later writes reached no copy.
    EXPECT_EQ(flushedCopies, 1);
  }
}

TEST(SealedFile, TakesOverWhatWasWrittenWithoutASeal) {
  const TempFolder folder;
  const std::string path = folder.file("save");
  writeFile(path, "old");
  SealedFile file(path, "save of Ada");
  EXPECT_EQ(file.read().value().content, "old");
  file.write("new");
  EXPECT_EQ(SealedFile(path, "save of Ada").read().value().content, "new");
  EXPECT_TRUE(file.remove());
  EXPECT_FALSE(file.read());
}

}  // namespace
}  // namespace base
