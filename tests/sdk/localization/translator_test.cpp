// Texts from a package to the screen.
#include <gtest/gtest.h>

#include "sdk/localization/localization_package.h"
#include "sdk/localization/package_file.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::localization {
namespace {

// A device with one file of texts, shipped with the program.
struct OneFile final : LocaleAssets {
  OneFile() {
    LocPackage package;
    LocString greeting, bye, way;
    greeting.Value = package.AddStringData("{0} greets {1}");
    greeting.NamedParameters.set("host", 0);
    greeting.NamedParameters.set("guest", 1);
    bye.Value = package.AddStringData("Bye");
    way.Value = package.AddStringData("Lauf zu {0} ({1})");
    package.Bundles["Town"].Strings.set("Way", way);
    package.Bundles["Town"].Strings.set("Greeting", greeting);
    package.Bundles["Town"].Strings.set("Bye", bye);
    bytes = WritePackage(package);
  }
  std::vector<std::string> DeliveredFiles() const override { return {}; }
  std::optional<std::string> OpenDelivered(const std::string&) const override { return {}; }
  std::optional<std::string> LoadBuiltIn(const std::string& path) const override {
    return path == "texts" ? std::optional(bytes) : std::nullopt;
  }
  std::string bytes;
};

TEST(Translator, FillsPlacesByNameAndLetsAnInterceptorChangeTheKey) {
  const OneFile device;
  const LocalizationPackage words(
      {}, [&](const std::string& path) { return FindBuiltInResource(device, path); },
      [](const std::string&) { return std::vector<std::string>{"texts"}; });
  Translator& translator = words.Translator();
  ASSERT_TRUE(translator.ReloadStrings(nullptr).IsSuccessful());
  EXPECT_EQ(translator.TNamed2("Town", "Greeting", {"guest", "ben", "host", "ada", "alone"}), "Ada greets ben")
      << "a text begins with a capital letter";
  LogRecorder log(LogLevel::Error);
  EXPECT_EQ(translator.T("Town", "Hello"), "[Hello]");
  EXPECT_EQ(log.take(), (std::vector<std::string>{"ERROR The text Town/Hello is missing for en_US."}));
  translator.Interceptor = [](LocalePtr&, std::string&, std::string& key, Replacements&) {
    if (key == "Hello") key = "Bye";
  };
  EXPECT_EQ(translator.T("Town", "Hello"), "Bye");
  EXPECT_EQ(translator.TK("Town", "Hello")->LookupValue(), "Bye");
  EXPECT_EQ(translator.T("Town", "Greeting", {translator.TK("Town", "Bye", "silent", {}), "Ben"}), " greets Ben");
  const auto german = std::make_shared<const Locale>("de_DE");
  ASSERT_TRUE(translator.ReloadStrings(german).IsSuccessful());
  EXPECT_EQ(translator.T(german, "Town", "Way", {"der Bahnhof", 3}), "Lauf zum Bahnhof (3)");
  EXPECT_FALSE(FindBuiltInResource(device, "elsewhere").IsSuccessful());

  std::string longText;
  for (int i = 0; i < 12; ++i) longText += "nineteen ";
  EXPECT_EQ(translator.Truncate(longText, 40, 10), "nineteen nineteen nineteen nineteen ...");
  EXPECT_EQ(translator.Truncate(std::string(100, 'x'), 40, 10), std::string(40, 'x') + "...");
}

TEST(Locales, AreFoundByTheNameOfALanguage) {
  for (const auto& [name, code] : {std::pair{"German", "de"}, {"French", "fr"}, {"", "en_US"}})
    EXPECT_TRUE(CultureIdByLanguage(name).starts_with(code)) << name;
}

}  // namespace
}  // namespace sdk::localization
