// The root of the localization library: one for the whole run, built at start-up.
#pragma once

#include "sdk/localization/locale_formatter.h"
#include "sdk/localization/translator.h"

namespace sdk::localization {

class LocalizationPackage {
 public:
  static constexpr std::string_view FullName = "Qorvane.Content.QLocalization.LocalizationPackage";
  static constexpr std::string_view PackageName = "Qorvane.Content.QLocalization";
  static constexpr std::string_view PackageVersion = "1.1.7";

  LocalizationPackage(LocalizationSettings settings, FindResource findResource, ListLocaleFiles listFiles);

  localization::LocaleSelector& LocaleSelector() const { return *selector_; }
  localization::Translator& Translator() const { return *translator_; }
  const LocalizationSettings& Settings() const { return *settings_; }
  const LocaleFormatter& Formatter() const { return *formatter_; }

 private:
  std::shared_ptr<const LocalizationSettings> settings_;
  std::shared_ptr<localization::LocaleSelector> selector_;
  std::shared_ptr<localization::Translator> translator_;
  std::unique_ptr<LocaleFormatter> formatter_;
};

// The package files that the game provides: downloaded ones and built-in assets.
class LocaleAssets {
 public:
  virtual ~LocaleAssets() = default;
  virtual std::vector<std::string> DeliveredFiles() const = 0;  // full paths, in order of arrival
  virtual std::optional<std::string> OpenDelivered(const std::string& path) const = 0;  // matches the end of the path
  virtual std::optional<std::string> LoadBuiltIn(const std::string& path) const = 0;
  virtual std::vector<std::string> BuiltInLocales() const { return {"en_US"}; }  // those with start-up texts
};

// Prefers downloaded files to built-in ones; adds ".bytes" if the path has no extension.
StreamResult FindLocaleResource(const LocaleAssets& assets, std::string path);

// Searches only built-in files, with exactly this path.
StreamResult FindBuiltInResource(const LocaleAssets& assets, const std::string& path);

// The downloaded files of a locale, then the built-in start-up texts, which therefore win if both have a bundle.
std::vector<std::string> LocaleFilesOf(const LocaleAssets& assets, const std::string& localeCode);
std::string StartupPackagePath(std::string_view localeCode);

// Loads the player's locale, or the default one if it is unknown or damaged, and makes it current. If that fails too,
// only the built-in start-up texts are loaded: a broken download must not leave the game without texts.
void LoadPreferredStrings(LocalizationPackage& package, const std::string& preferredCode);

}  // namespace sdk::localization
