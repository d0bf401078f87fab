#include "game/shell/texts.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/device/facts.h"
#include "game/shell/translate.h"
#include "sdk/localization/package_file.h"

namespace game {
namespace {

TEST(GameTexts, AreInTheLanguageOfTheDeviceAndInEnglishIfAReleaseLacksThem) {
  const base::TempFolder folder;
  const auto write = [&](const std::string& file, const char* bundle, const char* text) {
    sdk::localization::LocPackage package;
    package.Bundles[bundle].Strings["hello"].Value = package.AddStringData(text);
    base::makeFolder(std::string(base::folderOf(folder.file(file))));
    base::writeFile(folder.file(file), sdk::localization::WritePackage(package));
  };
  write("program/Localization/Startup/en_US.bytes", "Startup", "Welcome");
  write("program/Localization/Startup/fr_FR.bytes", "Startup", "Bienvenue");
  write("text/en_US/game.bytes", "Dialogs", "Hello");
  std::string& device = engine::deviceFacts().locale;
  const base::Hold restored([&device, before = device] { device = before; });
  const auto textsFor = [&](const char* locale) {
    device = locale;
    const GameTexts texts(folder.file("program"), folder.file("text"));
    return texts.LocaleCode() + " " + T("Startup", "hello") + " " + texts("hello");
  };
  EXPECT_EQ(textsFor("fr_CA"), "fr_FR Bienvenue Hello");
  write("text/fr_FR/game.bytes", "Dialogs", "Bonjour");
  EXPECT_EQ(textsFor("fr_CA"), "fr_FR Bienvenue Bonjour");
  EXPECT_EQ(textsFor("de_DE"), "en_US Welcome Hello");
}

}  // namespace
}  // namespace game
