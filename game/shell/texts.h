// The game's words in the player's language, from the packages that come with the content.
#pragma once

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace game {

class GameTexts final : sdk::localization::LocaleAssets {
 public:
  // Start-up texts lie in one folder, the delivered packages of each language in the other.
  GameTexts(std::string builtIn, std::string delivered);

  std::string operator()(const std::string& key, const sdk::localization::NamedReplacements& words = {}) const {
    return package_.Translator().TNamed("Dialogs", key, words);
  }

 private:
  std::vector<std::string> DeliveredFiles() const override;
  std::optional<std::string> OpenDelivered(const std::string& path) const override;
  std::optional<std::string> LoadBuiltIn(const std::string& path) const override;

  const std::string builtIn_, delivered_;
  mutable sdk::localization::LocalizationPackage package_;
  base::Hold inUse_;  // by every label
};

}  // namespace game
