// Texts to show, by their keys, in the player's language. Until a language is loaded they are empty.
//
//   label.setText(T("Dialogs", "Okay"));
#pragma once

#include <string>

#include "base/data/hold.h"
#include "sdk/localization/localization_package.h"

namespace game {

using sdk::localization::LocalizationPackage;

LocalizationPackage* Localization();
base::Hold UseLocalization(LocalizationPackage& package);  // used as long as the result is held
// Rules of the player's language for upper and lower case, numbers and dates.
const base::Culture& PlayersCulture();

// An empty key gives a single space, so that a label keeps its height.
std::string T(const std::string& package, const std::string& key,
              const sdk::localization::NamedReplacements& replacements = {});

bool LocKeyExists(const std::string& package, const std::string& key);
// A text for insertion into another one, which selects its form: "2 cars", "of the bakery".
sdk::localization::TokenPtr TK(const std::string& package, const std::string& key, std::optional<double> count = {});

std::string Capitalized(const std::string& text);

// "2h 5m": at most `partLimit` parts, the largest first. Without days, their hours are added to the hours.
std::string SecondsAsFormattedString(int32_t seconds, int32_t partLimit = INT32_MAX, bool allowDays = true);

}  // namespace game
