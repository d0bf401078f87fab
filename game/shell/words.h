// The game's words in the player's language, for whoever shows some. Until a language is loaded there are none.
//
//   label.setText(T("Dialogs", "Okay"));
#pragma once

#include <string>

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace game {

using sdk::localization::LocalizationPackage;

LocalizationPackage* Localization();
base::Hold useLocalization(LocalizationPackage& package);  // for as long as it is held
// Upper and lower case, numbers and dates as the player's language writes them.
const base::Culture& playersCulture();

// Without a key a single blank, so that a label keeps its height.
std::string T(const std::string& package, const std::string& key,
              const sdk::localization::NamedReplacements& words = {});

bool LocKeyExists(const std::string& package, const std::string& key);
// A text that is put into another one and takes its form there: "2 cars", "of the bakery".
sdk::localization::TokenPtr TK(const std::string& package, const std::string& key, std::optional<double> count = {});

std::string AsTitle(const std::string& text);  // begins with a capital

// "2h 5m": at most so many parts, the largest first. Without days their hours are counted along.
std::string SecondsAsFormattedString(int32_t seconds, int32_t partLimit = INT32_MAX, bool allowDays = true);

}  // namespace game
