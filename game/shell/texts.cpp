#include "game/shell/texts.h"

#include "base/io/files.h"
#include "game/shell/words.h"

namespace game {

using namespace sdk::localization;

namespace {
constexpr const char* kLocale = "en_US";  // the one language that the game is released in
}

GameTexts::GameTexts(std::string builtIn, std::string delivered)
    : builtIn_(std::move(builtIn)),
      delivered_(std::move(delivered)),
      package_(
          {}, [this](const std::string& path) { return FindLocaleResource(*this, path); },
          [this](const std::string& code) { return LocaleFilesOf(*this, code); }) {
  package_.LocaleSelector().RegisterLocale(std::make_shared<const Locale>(kLocale));
  LoadPreferredStrings(package_, kLocale);
  inUse_ = useLocalization(package_);
}

std::vector<std::string> GameTexts::DeliveredFiles() const {
  const std::string file = base::joinPath(delivered_, std::string(kLocale) + "/game.bytes");
  return base::fileExists(file) ? std::vector{file} : std::vector<std::string>();
}

std::optional<std::string> GameTexts::OpenDelivered(const std::string& path) const {
  for (const std::string& file : DeliveredFiles()) {
    if (file.ends_with(path)) return base::readFile(file);
  }
  return std::nullopt;
}

std::optional<std::string> GameTexts::LoadBuiltIn(const std::string& path) const {
  const std::string file = base::joinPath(builtIn_, path);
  return base::fileExists(file) ? std::optional(base::readFile(file)) : std::nullopt;
}

}  // namespace game
