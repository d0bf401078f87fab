// The game's texts as in another language: much longer, or written from right to left. This tests the interface before
// the game is translated.
#pragma once

#include <string>

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace app {

class PseudoLocalization {
 public:
  // `language`: "german" or "arabic". `content`: the folder with the English words.
  PseudoLocalization(const std::string& language, const std::string& content);
  void applyTexts();  // in place of whatever the game has chosen; call it after every frame

 private:
  sdk::localization::LocalizationPackage package_;
  bool isRightToLeft_ = false;
  base::Hold localizationHold_;
};

}  // namespace app
