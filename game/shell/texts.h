// Loads the game's texts in the player's language: a few built-in ones, and the packages that come with the content.
// Code that shows a text calls `T` in translate.h.
#pragma once

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace game {

class GameTexts {
 public:
  using Assets = sdk::localization::LocaleAssets;
  explicit GameTexts(const Assets& assets);  // must outlive this
  // Reads the texts of two folders, without loaded content: for tools and tests.
  GameTexts(const std::string& builtIn, const std::string& delivered);

  void Reload();  // call when packages were added or removed
  std::string LocaleCode() const;

  std::string operator()(const std::string& key, const sdk::localization::NamedReplacements& replacements = {}) const {
    return package_.Translator().TNamed("Dialogs", key, replacements);
  }

 private:
  explicit GameTexts(std::shared_ptr<const Assets> assets);
  std::vector<std::string> filesOf(const std::string& code) const;
  const std::shared_ptr<const Assets> assets_;
  mutable sdk::localization::LocalizationPackage package_;
  base::Hold labelHold_;  // makes these the texts of all labels
};

}  // namespace game
