/*
 * Runs one series of file operations against two implementations of IFileSystem and expects the
 * same results, then checks the recursive file search. Each round builds a small tree under its
 * own root, provokes failures, and looks afterwards whether the files are still there. The steps
 * build on each other, so their order matters.
 */
#include "sdk/forms/file_system.h"

#include <sstream>

#include "base/io/files.h"

using namespace sdk;

// The same steps on the device and in memory.
TEST(FileSystems, KeepFilesThroughMovesAndFailures) {
  base::TempFolder temp;
  const auto device = deviceFileSystem();
  FileSystemInMemory memory;
  for (IFileSystem* files : {static_cast<IFileSystem*>(device.get()), static_cast<IFileSystem*>(&memory)}) {
    const std::string root = files == &memory ? "/root" : temp.path();
    // Returns the kind of error a call raises. Closed stands for no error at all, so a comparison
    // with "not Closed" only asks that the call fails, whatever the kind.
    const auto kindOf = [](const std::function<void()>& call) {
      try {
        call();
      } catch (const base::IoError& e) {
        return e.kind();
      }
      return base::IoKind::Closed;
    };
    // Doubled and trailing slashes are accepted, and missing parent folders are created along the
    // way.
    files->Directory().CreateDirectory(root + "//a/b/");
    files->File().WriteAllText(root + "/a/b/one", "né");
    // The text is stored as UTF-8 without a byte order mark: é takes two bytes.
    EXPECT_EQ(files->File().ReadAllBytes(root + "/a/b/one"), "n\xC3\xA9");
    EXPECT_EQ(files->Directory().GetFiles(root + "/a/b"), std::vector<std::string>{root + "/a/b/one"});
    EXPECT_EQ(files->Directory().GetDirectories(root + "/a"), std::vector<std::string>{root + "/a/b"});
    // Without the recursive flag, a folder that is not empty must not be deleted.
    EXPECT_NE(kindOf([&] { files->Directory().Delete(root + "/a"); }), base::IoKind::Closed);
    EXPECT_EQ(kindOf([&] { files->File().WriteAllText(root + "/none/x", ""); }), base::IoKind::NotFound);
    EXPECT_EQ(kindOf([&] { files->File().Move(root + "/a/b/one", root + "/none/one"); }), base::IoKind::NotFound);
    EXPECT_TRUE(files->File().Exists(root + "/a/b/one"));  // a failed move loses nothing
    // A folder cannot be moved into itself, and the attempt must leave its contents in place.
    EXPECT_NE(kindOf([&] { files->Directory().Move(root + "/a", root + "/a/b/c"); }), base::IoKind::Closed);
    EXPECT_TRUE(files->File().Exists(root + "/a/b/one"));
    files->Directory().Move(root + "/a/b", root + "/c");
    EXPECT_TRUE(files->File().Exists(root + "/c/one"));
    {
      // The inner scope closes the stream, so that the text is written out before it is read back.
      const auto stream = files->File().FileStream(root + "/c/two", FileMode::Create);
      *stream << "written";
    }
    EXPECT_EQ(files->File().ReadAllText(root + "/c/two"), "written");
    // Deleting a file that does not exist is no error; an exception here would end the test.
    files->File().Delete(root + "/c/none");
    files->Directory().Delete(root + "/c", true);
    EXPECT_FALSE(files->Directory().Exists(root + "/c"));
  }
}

TEST(FileSystems, RecurseOverMatchingFiles) {
  base::TempFolder temp;
  base::makeFolder(temp.file("a/b"));
  for (const char* name : {"x.txt", "a/y.txt", "a/b/z.md"}) base::writeFile(temp.file(name), "");
  std::string seen;
  const auto see = [&](const std::string& path) { seen += std::string(base::fileName(path)) + " "; };
  EXPECT_TRUE(FileUtil::RecurseFiles(temp.path(), "txt$", see).IsSuccessful());
  // Files of a folder come before those of its subfolders, and z.md is left out because its path
  // does not end in txt.
  EXPECT_EQ(seen, "x.txt y.txt ");
  // A missing start folder gives an unsuccessful result and not an exception.
  EXPECT_EQ(FileUtil::RecurseFiles(temp.file("none"), {}, see).ErrorValue(), "Could not recurse files.");
}
