// The game's words in the player's language: the few that are built in, and the packages that come with the content.
#pragma once

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace game {

class GameTexts {
 public:
  using Assets = sdk::localization::LocaleAssets;
  explicit GameTexts(const Assets& assets);  // outlives this
  // The words of two folders, where no content is loaded: for tools and tests.
  GameTexts(const std::string& builtIn, const std::string& delivered);

  void Reload();  // after packages have come or gone
  std::string LocaleCode() const;

  std::string operator()(const std::string& key, const sdk::localization::NamedReplacements& words = {}) const {
    return package_.Translator().TNamed("Dialogs", key, words);
  }

 private:
  explicit GameTexts(std::shared_ptr<const Assets> assets);
  const std::shared_ptr<const Assets> assets_;
  mutable sdk::localization::LocalizationPackage package_;
  base::Hold inUse_;  // by every label
};

}  // namespace game
