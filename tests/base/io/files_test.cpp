/*
 * Checks file helpers on a real file system, mostly by what is left on disk after a failure or an
 * unusual start. Each test that writes works in its own temporary folder.
 */
#include "base/io/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "base/io/in_place.h"
#include "base/io/persistent_buffer.h"
#include "tests/base/io/as_unprivileged_user.h"

namespace base {
namespace {

// Gives the kind of the IoError that the action throws. An action without an error fails the test,
// and exceptions of other types pass through.
IoKind errorKindOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const IoError& error) {
    return error.kind();
  }
  ADD_FAILURE() << "no error";
  return IoKind::Other;
}

TEST(Files, AFailedReplacementKeepsTheOldContent) {
  const TempFolder folder;
  const std::string path = folder.file("save.json");
  replaceFile(path, "old");
  replaceFile(path, "new");
  EXPECT_EQ(readFile(path), "new");
  // A folder in the place of the target makes the replacement fail late enough that a temporary
  // file could remain, which the listing below would show.
  makeFolder(folder.file("taken"));
  EXPECT_THROW(replaceFile(folder.file("taken"), "x"), IoError);
  EXPECT_EQ(listFiles(folder.path()), std::vector<std::string>{"save.json"}) << "a failed try must leave nothing";
  EXPECT_EQ(errorKindOf([&] { replaceFile(folder.file("none/save.json"), "x"); }), IoKind::NotFound);
  EXPECT_EQ(errorKindOf([&] { readFile(folder.file("none")); }), IoKind::NotFound);
  EXPECT_EQ(errorKindOf([&] { writeFile("/dev/full", "x"); }), IoKind::NoSpace);
}

TEST(Files, WritingInPlaceCutsOffALongerOldEnd) {
  const TempFolder folder;
  const std::string path = folder.file("actions");
  writeFile(path, "first second third");
  // Offset 6 is just behind "first ". The four new bytes end at 10, and the rest of the old 18
  // must go.
  EXPECT_TRUE(InPlaceWrite(path, "last", 6).readsBack());
  EXPECT_EQ(readFile(path), "first last");
}

// After a crash, the next start reads what the file holds.
TEST(PersistentBuffer, HoldsOnlyWhatWasAddedSinceItWasCleared) {
  const TempFolder folder;
  const std::string path = folder.file("jobs.safe");
  PersistentBuffer buffer(path, 64);
  buffer.add("first\nsecond\n");
  buffer.clear();
  buffer.add("third\n");
  // The file keeps its 64 bytes: 6 of text and 58 zeros. Without the clearing, the end of "second"
  // would still follow.
  EXPECT_EQ(readFile(path), "third\n" + std::string(58, '\0'));
}

// A city's folder may come from an archive or another medium that makes all files read-only.
TEST(Files, ReadOnlyCopiesCanBeWritten) {
  const TempFolder folder;
  const std::string path = folder.file("save.json");
  writeFile(path, "old");
  const AsUnprivilegedUser unprivileged({folder.path(), path});
  // Changing the mode works without root because the constructor above made this user the owner.
  ASSERT_EQ(::chmod(path.c_str(), 0444), 0);
  writeFile(path, "new");
  ASSERT_EQ(::chmod(path.c_str(), 0444), 0);
  appendFile(path, "er");
  EXPECT_EQ(readFile(path), "newer");
}

TEST(Files, RootsAndLinksAreNeverRemoved) {
  const TempFolder folder;
  makeFolder(folder.file("a/b"));
  writeFile(folder.file("precious"), "x");
  // The link leads back to the folder that holds "precious", so a removal that followed it would
  // delete that file.
  std::filesystem::create_directory_symlink(folder.path(), folder.file("a/link"));
  EXPECT_THROW(removeFolder(""), BadArgument);
  EXPECT_THROW(removeFolder("/"), BadArgument);
  EXPECT_THROW(removeFolder("/tmp/.."), BadArgument);
  EXPECT_THROW(removeFolder(folder.file("a/link")), BadArgument);
  removeFolder(folder.file("a"));
  EXPECT_FALSE(folderExists(folder.file("a")));
  EXPECT_TRUE(fileExists(folder.file("precious")));
  // Removing a folder that no longer exists is not an error.
  removeFolder(folder.file("a"));
}

TEST(Files, NamesFromOutsideStayInTheirFolder) {
  EXPECT_EQ(joinPath("/data", "/etc/passwd"), "/data/etc/passwd");
  for (const char* name : {"..", "a/b", "", ".", "a\\b"}) EXPECT_FALSE(isPlainName(name)) << name;
  EXPECT_TRUE(isPlainName("a..b"));
}

}  // namespace
}  // namespace base
