/*
 * Checks how the command line and the environment choose the folders of a city, and that the two
 * help texts agree. The first test changes HOME and XDG_DATA_HOME for the whole process, so no
 * other test may run beside it on another thread.
 */
#include "app/options.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "base/data/guid.h"
#include "base/io/files.h"

namespace app {
namespace {

// Otherwise players would find a new city instead of their own.
TEST(Options, TheCityIsInThePlayersDataFolder) {
  struct Case {
    const char* dataHome;
    std::vector<std::string> words;
    const char* folder;
  };
  // An empty or relative XDG_DATA_HOME counts as unset, and HOME decides; --data beats both and is
  // taken as written.
  const Case cases[] = {{"", {"play"}, "/home/ada/.local/share/city"},
                        {"relative", {"play"}, "/home/ada/.local/share/city"},
                        {"/disk/ada", {"play"}, "/disk/ada/city"},
                        {"/disk/ada", {"play", "--data", "second"}, "second"}};
  const char* home = std::getenv("HOME");
  // A copy, because setenv may invalidate what getenv returned.
  const std::string before = home ? home : "";
  ::setenv("HOME", "/home/ada", 1);
  // Copies each case, since readOptions takes writable words, as main gets them.
  for (auto [dataHome, words, folder] : cases) {
    ::setenv("XDG_DATA_HOME", dataHome, 1);
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    EXPECT_EQ(readOptions(static_cast<int>(pointers.size()), pointers.data()).dataFolder, folder);
  }
  ::setenv("HOME", before.c_str(), 1);
  ::unsetenv("XDG_DATA_HOME");
}

TEST(Options, ACityAmongOtherFilesHasAFolderOfItsOwn) {
  const base::TempFolder folder;
  const auto dataFolder = [&] {
    std::string words[] = {"play", "--data", folder.path()};
    char* pointers[] = {words[0].data(), words[1].data(), words[2].data()};
    return readOptions(3, pointers).dataFolder;
  };
  EXPECT_EQ(dataFolder(), folder.path());
  base::writeFile(folder.file("accounts.json"), "{}");  // of a savings bank
  // The name alone proves nothing: below, an installation file with a Guid marks a city, while
  // this one holds a sentence.
  base::writeFile(folder.file("installation"), "Turn the screws to the left.");
  EXPECT_EQ(dataFolder(), folder.file("city"));
  base::makeFolder(folder.file("city"));
  base::writeFile(folder.file("city/left"), "");  // a map of the real city
  EXPECT_EQ(dataFolder(), folder.file("city/city"));
  for (const std::string name : {"PlayerBlob.json", "Flushed.bin", "installation"}) {
    base::writeFile(folder.file("city/" + name), base::Guid::random().text() + "\n");
    EXPECT_EQ(dataFolder(), folder.file("city")) << name;
    // Removed again, so that each name has to be enough by itself.
    base::removeFile(folder.file("city/" + name));
  }
  base::makeFolder(folder.file("services/players"));
  EXPECT_EQ(dataFolder(), folder.path()) << "a city from before must still open";
}

TEST(Options, AreExplainedWithoutABuild) {
  FILE* script = ::popen("./play --help", "r");
  ASSERT_TRUE(script);
  std::string text(4096, '\0');
  // A help text of more than 4096 bytes would be cut here and fail the comparison, which is byte
  // by byte.
  text.resize(std::fread(text.data(), 1, text.size(), script));
  ::pclose(script);
  EXPECT_EQ(text, help());
}

TEST(Options, GivenContentOverridesTheBuiltInContent) {
  std::string words[] = {"play", "--content", "mine"};
  char* pointers[] = {words[0].data(), words[1].data(), words[2].data()};
  EXPECT_EQ(readOptions(3, pointers).contentFolders.front(), "mine");
}

}  // namespace
}  // namespace app
