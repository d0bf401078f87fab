/*
 * Values are written through one store and read back through another opened on the same path, so
 * the checks of what was kept see the disk and not memory. A manual clock drives the delayed
 * saves, which lets a test show that nothing is written until time is advanced. Tests of the
 * global store call openPreferences again at their end, because that store outlives the test and
 * its folder.
 */
#include "engine/device/preferences.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <filesystem>

#include "base/io/files.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

class PreferencesTest : public testing::Test {
 protected:
  // Members are initialised in this order and destroyed in reverse, so the clock exists before the
  // hold is made from it and is released after it.
  std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  base::Hold hold = base::useClock(clock);
  base::TempFolder folder;
  // The folder "kept" does not exist at the start, so the first save has to create it.
  std::string file = folder.file("kept/preferences.json");
};

TEST_F(PreferencesTest, ComeBackWithTheirKinds) {
  {
    Preferences store(file);
    store.set("level", 7);
    store.set("volume", 1.0f);
    // JSON has no number for infinity, so it needs a form of its own in the file.
    store.set("endless", std::numeric_limits<float>::infinity());
    store.set("name", std::string("Élodie \"7\""));
    EXPECT_FALSE(store.getFloat("level"));
    EXPECT_FALSE(store.getText("nothing"));
    store.save();
    struct stat facts {};
    ASSERT_EQ(::stat(file.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0600u) << "the file holds login secrets";
  }
  Preferences reopened(file);
  EXPECT_EQ(reopened.getInt("level"), 7);
  EXPECT_EQ(reopened.getFloat("volume"), 1.0f);
  // 1.0 is a whole number, but must not come back as an int.
  EXPECT_FALSE(reopened.getInt("volume"));
  EXPECT_EQ(reopened.getFloat("endless"), std::numeric_limits<float>::infinity());
  EXPECT_EQ(reopened.getText("name"), "Élodie \"7\"");
}

TEST_F(PreferencesTest, MayBeInTheCurrentFolder) {
  const auto before = std::filesystem::current_path();
  std::filesystem::current_path(folder.path());
  Preferences store("preferences.json");
  store.set("level", 7);
  EXPECT_NO_THROW(store.save());
  std::filesystem::current_path(before);
  EXPECT_EQ(Preferences(folder.file("preferences.json")).getInt("level"), 7);
}

TEST_F(PreferencesTest, ReachTheDiskByThemselves) {
  Preferences store(file);
  store.set("session", 1);
  EXPECT_FALSE(base::fileExists(file));
  clock->advance(2.0);
  EXPECT_EQ(Preferences(file).getInt("session"), 1) << "a killed program must not lose it";
  store.set("session", 2);
  clock->advance(2.0);
  EXPECT_EQ(Preferences(file).getInt("session"), 2);
  // A removal has to start a delayed save just as a new value does.
  store.removeAll();
  clock->advance(2.0);
  EXPECT_FALSE(Preferences(file).has("session")) << "what was deleted must not come back";
}

TEST_F(PreferencesTest, ReachTheDiskBeforeAPause) {
  kit::Stage stage;
  openPreferences(file);
  preferences().set("session", 4);
  // The clock stands still here, so only the pause can have caused the write.
  stage.device->setPaused(true);
  EXPECT_EQ(Preferences(file).getInt("session"), 4) << "a phone may end the game without another word";
  openPreferences({});
}

TEST_F(PreferencesTest, ReachADiskThatWasFull) {
  base::writeFile(folder.file("kept"), "in the place of the folder");
  Preferences store(file);
  store.set("session", 3);
  EXPECT_THROW(store.save(), base::IoError);
  base::removeFile(folder.file("kept"));
  // The failed save must leave the change pending, or this one would have nothing to write.
  store.save();
  EXPECT_EQ(Preferences(file).getInt("session"), 3);
}

TEST_F(PreferencesTest, ADamagedFileIsSetAsideAndItsSecondCopyIsRead) {
  base::makeFolder(folder.file("kept"));
  // A text that breaks off, an array instead of an object, a value of a kind that is not
  // supported, and an empty file.
  for (const char* text : {"{\"level\": 7, \"na", "[1]", "{\"level\": {}}", ""}) {
    SCOPED_TRACE(text);
    // The twin of the round before holds level 8, which would be read in place of the damaged
    // file.
    base::removeFile(file + ".twin");
    base::writeFile(file, text);
    Preferences store(file);
    EXPECT_FALSE(store.has("level"));
    EXPECT_THAT(store.warning(), testing::HasSubstr("damaged"));
    EXPECT_EQ(base::readFile(file + ".damaged"), text);
    store.set("level", 8);
    store.save();
    EXPECT_EQ(Preferences(file).getInt("level"), 8);
    // The main file is cut after 60 bytes, so the 8 must come from the twin.
    base::writeFile(file, base::readFile(file).substr(0, 60));
    EXPECT_EQ(Preferences(file).getInt("level"), 8);
  }
}

// A program that has used up its file handles can't open the files, though nothing is wrong with them.
TEST_F(PreferencesTest, WhatCannotBeReadNowIsNeitherLostNorReplaced) {
  {
    // Nothing calls save and the clock does not move: the end of the block has to write the value.
    Preferences store(file);
    store.set("device", std::string("d-17"));
  }
  openPreferences({});
  {
    rlimit usual{};
    ASSERT_EQ(::getrlimit(RLIMIT_NOFILE, &usual), 0);
    // Only the soft limit drops to 0. With a lower hard limit an ordinary process could not raise
    // it again.
    const rlimit none{0, usual.rlim_max};
    ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &none), 0);
    EXPECT_THROW(openPreferences(file), base::IoError);
    preferences().set("device", std::string("new"));
    preferences().save();
    EXPECT_THROW(base::SealedFile(file, "preferences").write("{}"), base::IoError);
    ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &usual), 0);
  }
  openPreferences({});
  EXPECT_FALSE(base::fileExists(file + ".damaged"));
  EXPECT_EQ(Preferences(file).getText("device"), "d-17");
}

}  // namespace
}  // namespace engine
