/*
 * Puts the game's texts together from built-in locales and delivered folders, and makes them the
 * ones that labels use. Both public constructors end in the private one, which registers the
 * built-in locales, installs the package and then loads the strings. The package calls back into
 * this object to find resources and to list a language's files, so object and assets must stay in
 * place while it is used.
 */
#include "game/shell/texts.h"

#include "base/io/files.h"
#include "engine/device/facts.h"
#include "game/shell/asset_manager.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"

namespace game {

using namespace sdk::localization;

// Each folder in `delivered` is named after a locale code: a folder "de" adds "de/game.bytes".
static std::shared_ptr<const LocaleAssets> loadWords(const std::string& builtIn, const std::string& delivered) {
  auto assets = std::make_shared<JXAssetManager>(builtIn);
  const auto files = std::make_shared<sdk::content::StandardFileSystem>(delivered);
  for (const std::string& code : base::listFolders(delivered)) assets->AddLocale({files, code + "/game.bytes"});
  return assets;
}

// A shared pointer with an empty owner only refers to the assets and doesn't delete them.
GameTexts::GameTexts(const Assets& assets)
    : GameTexts(std::shared_ptr<const Assets>(std::shared_ptr<void>(), &assets)) {}
GameTexts::GameTexts(const std::string& builtIn, const std::string& delivered)
    : GameTexts(loadWords(builtIn, delivered)) {}

GameTexts::GameTexts(std::shared_ptr<const Assets> assets)
    : assets_(std::move(assets)),
      package_(
          {}, [this](const std::string& path) { return FindLocaleResource(*assets_, path); },
          [this](const std::string& code) { return filesOf(code); }) {
  for (const std::string& code : assets_->BuiltInLocales())
    package_.LocaleSelector().RegisterLocale(std::make_shared<const Locale>(code));
  // The hold is the last member and so is destroyed first: labels let go of the package while it
  // still exists.
  labelHold_ = UseLocalization(package_);
  Reload();
}

// English comes first, for bundles that a release doesn't have in the player's language. Later files replace them.
std::vector<std::string> GameTexts::filesOf(const std::string& code) const {
  const std::string english = package_.LocaleSelector().DefaultLocale()->Code;
  std::vector<std::string> files = LocaleFilesOf(*assets_, code);
  // Without this check, the English files would be listed twice for English itself.
  if (code != english) {
    const std::vector<std::string> fallback = LocaleFilesOf(*assets_, english);
    files.insert(files.begin(), fallback.begin(), fallback.end());
  }
  return files;
}

void GameTexts::Reload() {
  // An empty setting means that the player has chosen nothing, so the device decides.
  const std::string chosen = PlayerPrefsManager::LocaleCode.Value();
  LoadPreferredStrings(package_, chosen.empty() ? DeviceLocaleCode(engine::deviceFacts().locale) : chosen);
}

std::string GameTexts::LocaleCode() const { return package_.LocaleSelector().CurrentLocale()->Code; }

}  // namespace game
