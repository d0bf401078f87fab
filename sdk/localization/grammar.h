// Two small sets of rules that make inserted words read naturally: German "zu" before "der Bahnhof" becomes "zum
// Bahnhof", and English "Anna" becomes "Anna's".
#pragma once

#include <string>
#include <string_view>

namespace sdk::localization {

// Joins the word before a placeholder with its replacement, contracted if the language has a rule for the pair.
using Conjugator = std::string (*)(std::string_view antecedent, std::string_view replacement, bool useSpace);
using Substituter = std::string (*)(std::string_view input);

namespace Conjugators {
std::string De(std::string_view antecedent, std::string_view replacement, bool useSpace);
std::string Es(std::string_view antecedent, std::string_view replacement, bool useSpace);
std::string Fr(std::string_view antecedent, std::string_view replacement, bool useSpace);
std::string It(std::string_view antecedent, std::string_view replacement, bool useSpace);
std::string Pt(std::string_view antecedent, std::string_view replacement, bool useSpace);
}  // namespace Conjugators

namespace Substituters {
std::string Da(std::string_view input);  // Danish, German and Dutch
std::string En(std::string_view input);
std::string Fr(std::string_view input);
std::string No(std::string_view input);
std::string Sv(std::string_view input);
}  // namespace Substituters

}  // namespace sdk::localization
