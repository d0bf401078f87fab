/*
 * Takes locks on folders under awkward conditions: a second holder, a dead link, a folder in place
 * of the lock file, missing parents and read-only copies. A lock lives as long as its FolderLock
 * object, and taking one also clears unfinished files, including those in inner folders.
 */
#include "base/io/folder_lock.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <optional>

#include "base/io/files.h"
#include "tests/base/io/as_unprivileged_user.h"

namespace base {
namespace {

TEST(FolderLock, AdmitsOneProgramAndDeletesLeftoverFiles) {
  const TempFolder folder;
  makeFolder(folder.file("inner"));
  // Only the ending "unfinished-city" marks a leftover; "linux.6.1.new" looks similar and must
  // stay.
  for (const char* name : {"save.bin.12.3.unfinished-city", "inner/a.1.2.unfinished-city", "linux.6.1.new", "save.bin"})
    writeFile(folder.file(name), "x");
  std::optional<FolderLock> first(folder.path());
  EXPECT_EQ(listFiles(folder.path()), (std::vector<std::string>{"linux.6.1.new", "lock", "save.bin"}));
  EXPECT_TRUE(listFiles(folder.file("inner")).empty());
  try {
    const FolderLock second(folder.path());
    FAIL() << "two locks on one folder";
  } catch (const IoError& error) {
    EXPECT_EQ(error.kind(), IoKind::Exists);
  }
  // Released here, since the folder is locked once more at the end of this test and would
  // otherwise be refused with Exists.
  first.reset();
  std::filesystem::create_symlink(folder.file("gone"), folder.file("dead"));
  try {
    const FolderLock dead(folder.file("dead"));
    FAIL() << "a link to a missing folder was accepted";
  } catch (const IoError& error) {
    EXPECT_EQ(error.kind(), IoKind::NotFound) << "no other program is running";
  }
  makeFolder(folder.file("odd/lock"));
  EXPECT_THROW(FolderLock(folder.file("odd")), IoError) << "two programs could write into a folder without a lock";
  const FolderLock next(folder.path());
  const FolderLock nestedLock(folder.file("player/city"));
  EXPECT_EQ(std::filesystem::status(folder.file("player/city")).permissions(), std::filesystem::perms::owner_all);
}

// `cp -r` gives the copy the permissions of the medium; a folder that was there before keeps its own.
TEST(FolderLock, MakesACopyFromAReadOnlyMediumWritable) {
  for (const int before : {0555, 0700}) {
    const TempFolder folder;
    const std::string city = folder.file("city"), inner = folder.file("city/inner");
    makeFolder(inner);
    writeFile(joinPath(city, "lock"), "");
    ASSERT_EQ(::chmod(inner.c_str(), 0555), 0);
    ASSERT_EQ(::chmod(city.c_str(), before), 0);
    // Root would ignore the modes set above. Destruction runs backwards: the lock goes first, then
    // root returns, and only then is the temporary folder destroyed.
    const AsUnprivilegedUser unprivileged({folder.path(), city, inner, joinPath(city, "lock")});
    const FolderLock lock(city);
    writeFile(joinPath(inner, "save"), "x");
    writeFile(joinPath(city, "save"), "x");
  }
}

}  // namespace
}  // namespace base
