/*
 * Builds the localization objects, finds the files with their texts and loads the player's
 * language at start-up. Downloaded files are tried before built-in ones, and loading falls back
 * step by step from the preferred locale to the default one and then to the start-up texts. The
 * selector switches only after the texts have been dealt with.
 */
#include "sdk/localization/localization_package.h"

#include "base/io/files.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::localization {

using Log = sdk::Log<LocalizationPackage>;

// Each member is built from those before it, so the order of declaration in the class matters.
// Translator and formatter share one selector and therefore follow the same current locale.
LocalizationPackage::LocalizationPackage(LocalizationSettings settings, FindResource findResource,
                                         ListLocaleFiles listFiles)
    : settings_(std::make_shared<const LocalizationSettings>(std::move(settings))),
      selector_(std::make_shared<localization::LocaleSelector>()),
      translator_(std::make_shared<localization::Translator>(std::move(findResource), selector_, settings_,
                                                             std::move(listFiles))),
      formatter_(std::make_unique<LocaleFormatter>(translator_, selector_)) {}

StreamResult FindLocaleResource(const LocaleAssets& assets, std::string path) {
  // Start-up paths have no extension, so "Localization/Startup/en_US" is searched with ".bytes"
  // added.
  if (base::extension(path).empty()) path += ".bytes";
  if (auto delivered = assets.OpenDelivered(path)) return StreamResult::Success(std::move(*delivered));
  if (auto builtIn = assets.LoadBuiltIn(path)) return StreamResult::Success(std::move(*builtIn));
  return StreamResult::Error(LoadError::NotFound, "Could not find locale file at: " + path);
}

StreamResult FindBuiltInResource(const LocaleAssets& assets, const std::string& path) {
  if (auto builtIn = assets.LoadBuiltIn(path)) return StreamResult::Success(std::move(*builtIn));
  return StreamResult::Error(LoadError::NotFound, "Could not find Kiln asset at: " + path);
}

std::string StartupPackagePath(std::string_view localeCode) {
  return "Localization/Startup/" + std::string(localeCode);
}

std::vector<std::string> LocaleFilesOf(const LocaleAssets& assets, const std::string& localeCode) {
  std::vector<std::string> paths;
  // The code may stand anywhere in the path, in a folder or in the file name.
  for (std::string& path : assets.DeliveredFiles())
    if (path.find(localeCode) != std::string::npos) paths.push_back(std::move(path));
  paths.push_back(StartupPackagePath(localeCode));
  return paths;
}

void LoadPreferredStrings(LocalizationPackage& package, const std::string& preferredCode) {
  auto& selector = package.LocaleSelector();
  auto& translator = package.Translator();
  LocalePtr locale = selector.GetLocale(preferredCode);
  if (!locale) locale = selector.DefaultLocale();
  // If the preferred locale already is the default, a failure leads to a second attempt with the
  // same locale before the start-up texts are used.
  if (!translator.ReloadStrings(locale).IsSuccessful()) {
    Log::Warn("Unable to load {0}.  Falling back to {1}", locale->Code, selector.DefaultLocale()->Code);
    locale = selector.DefaultLocale();
    if (!translator.ReloadStrings(locale).IsSuccessful()) {
      Log::Error("The texts of {0} are damaged. Only the built-in texts are used.", locale->Code);
      translator.ReplaceStrings(locale, StartupPackagePath(locale->Code));
    }
  }
  // Comes last so that listeners of LocaleChanged run after the texts were replaced.
  selector.ChangeLocale(locale->Code);
}

}  // namespace sdk::localization
