/*
 * Joins a word to the text inserted after it, contracting the word with the article that opens the
 * text, and builds possessive forms. The functions named after languages pass their rules and
 * culture to the common Conjugate, which asks the plugin first for the article and then, with both
 * words in lower case, for the contracted form. Without an article or a matching row, the two
 * parts are joined unchanged. The plugins keep only a view of the tables, which must outlive them;
 * as constants of the file they do.
 */
#include "sdk/localization/grammar.h"

#include <algorithm>

#include "sdk/localization/conjugators.h"

namespace sdk::localization {
namespace {

// Entries must be in lower case here and in the other tables, because find compares exactly. Pairs
// without a row stay apart, as "in" before "die".
constexpr Contraction kGerman[] = {
    {"der", "an", "am"},    {"der", "bei", "beim"}, {"der", "in", "im"},    {"der", "von", "vom"},
    {"der", "zu", "zum"},   {"die", "zu", "zur"},   {"das", "an", "ans"},   {"das", "in", "ins"},
    {"das", "zu", "zum"},   {"das", "von", "vom"},  {"das", "bei", "beim"}, {"den", "an", "am"},
    {"den", "bei", "beim"}, {"den", "in", "im"},    {"den", "von", "vom"},  {"den", "zu", "zum"}};

constexpr Contraction kSpanish[] = {{"el", "de", "del"}, {"el", "a", "al"}};

// The rows for "i" and "il" can stand in either order, because GetConjunction also checks what
// follows the article.
constexpr Contraction kItalian[] = {
    {"le", "a", "alle"},     {"le", "su", "sulle"},  {"le", "con", "colle"}, {"le", "in", "nelle"},
    {"le", "di", "delle"},   {"le", "da", "dalle"},  {"lo", "a", "allo"},    {"lo", "su", "sullo"},
    {"lo", "con", "collo"},  {"lo", "in", "nello"},  {"lo", "di", "dello"},  {"lo", "da", "dallo"},
    {"il", "a", "al"},       {"il", "su", "sul"},    {"il", "con", "col"},   {"il", "in", "nel"},
    {"il", "di", "del"},     {"il", "da", "dal"},    {"gli", "a", "agli"},   {"gli", "su", "sugli"},
    {"gli", "con", "cogli"}, {"gli", "in", "negli"}, {"gli", "di", "degli"}, {"gli", "da", "dagli"},
    {"l'", "a", "all'"},     {"l'", "su", "sull'"},  {"l'", "con", "coll'"}, {"l'", "in", "nell'"},
    {"l'", "di", "dell'"},   {"l'", "da", "dall'"},  {"i", "a", "ai"},       {"i", "su", "sui"},
    {"i", "con", "coi"},     {"i", "in", "nei"},     {"i", "di", "dei"},     {"i", "da", "dai"},
    {"la", "a", "alla"},     {"la", "su", "sulla"},  {"la", "con", "colla"}, {"la", "in", "nella"},
    {"la", "di", "della"},   {"la", "da", "dalla"}};

constexpr Contraction kPortuguese[] = {
    {"o", "de", "do"},   {"o", "em", "no"},   {"o", "por", "pelo"},   {"o", "a", "ao"},
    {"a", "de", "da"},   {"a", "em", "na"},   {"a", "por", "pela"},   {"a", "a", "à"},
    {"os", "de", "dos"}, {"os", "em", "nos"}, {"os", "por", "pelos"}, {"os", "a", "aos"},
    {"as", "de", "das"}, {"as", "em", "nas"}, {"as", "por", "pelas"}, {"as", "a", "às"}};

// Only the last row depends on the next word: "de" and "des amis" give "d'amis", but "de" and "des
// livres" give "de livres".
constexpr Contraction kFrench[] = {{"le", "de", "du"},       {"le", "à", "au"},    {"les", "de", "des"},
                                   {"les", "à", "aux"},      {"un", "de", "d'un"}, {"une", "de", "d'une"},
                                   {"des", "de", "d'", "de"}};

bool opensWithFrenchVowel(std::string_view text) {
  static constexpr std::u32string_view vowels = U"aàáâäeèéêëiìíîïoòóôöuùúûü";
  // A UTF-8 character has at most four bytes, and only the first character is examined. An empty
  // text opens with no vowel.
  const std::string lower = base::Culture::named("fr-FR").lower(text.substr(0, 4));
  size_t index = 0;
  return !lower.empty() && vowels.find(base::nextCode(lower, index)) != std::u32string_view::npos;
}

std::string withEnding(std::string_view input, std::string_view ending) { return std::string(input).append(ending); }

}  // namespace

// Ignores case.
base::OptText ConjugatorPluginBase::GetConjunction(std::string_view replacement) const {
  for (const Contraction& rule : conjugations_) {
    const std::string_view article = replacement.substr(0, rule.article.size());
    if (!base::equalIgnoringCase(article, rule.article)) continue;
    // An article with an apostrophe touches the next word, as in "l'amico"; the others need a
    // space, so that "i" is not found in "il treno". The spelling of the text is kept, and the
    // caller cuts off as many bytes as are returned.
    if (article.ends_with('\'')) return std::string(article);
    if (replacement.substr(article.size()).starts_with(' ')) return std::string(article) + ' ';
  }
  return std::nullopt;
}

const Contraction* ConjugatorPluginBase::find(std::string_view conjunction, std::string_view antecedent) const {
  // Both arguments must already be in lower case. The pointer leads into the table and lasts as
  // long as it.
  const auto found = std::ranges::find_if(
      conjugations_, [&](const Contraction& rule) { return rule.article == conjunction && rule.word == antecedent; });
  return found == conjugations_.end() ? nullptr : &*found;
}

base::OptText SimpleConjugatorPlugin::Conjugate(std::string_view conjunction, std::string_view antecedent,
                                                std::string_view) const {
  const Contraction* rule = find(conjunction, antecedent);
  return rule ? base::OptText(rule->form) : std::nullopt;
}

FrenchConjugatorPlugin::FrenchConjugatorPlugin() : ConjugatorPluginBase(kFrench) {}

base::OptText FrenchConjugatorPlugin::Conjugate(std::string_view conjunction, std::string_view antecedent,
                                                std::string_view phrase) const {
  const Contraction* rule = find(conjunction, antecedent);
  if (!rule) return std::nullopt;
  const bool isBeforeConsonant = !rule->beforeConsonant.empty() && !opensWithFrenchVowel(base::trim(phrase));
  return std::string(isBeforeConsonant ? rule->beforeConsonant : rule->form);
}

namespace Conjugators {
std::string Conjugate(std::string_view antecedent, std::string_view replacement, bool useSpace,
                      const base::Culture& culture, const IConjugatorPlugin& plugin) {
  // The fallback puts the word back in front, with a space only if the caller asks for one.
  const auto joined = [&] { return std::string(antecedent).append(useSpace ? " " : "").append(replacement); };
  const base::OptText opening = plugin.GetConjunction(replacement);
  if (!opening) return joined();
  const std::string_view rest = replacement.substr(opening->size());
  // The trim removes the space that GetConjunction adds, because the tables have none. For "zu"
  // and "der Bahnhof", the opening is "der ", the rest "Bahnhof" and the form "zum".
  const auto form = plugin.Conjugate(culture.lower(base::trim(*opening)), culture.lower(antecedent), rest);
  // The form replaces the word as well as the article. One with an apostrophe takes no space: "a"
  // and "l'amico" give "all'amico".
  return form ? *form + (form->ends_with('\'') ? "" : " ") + std::string(rest) : joined();
}

std::string De(std::string_view antecedent, std::string_view replacement, bool useSpace) {
  // Built at the first call and shared by later ones; the same holds for the other languages.
  static const SimpleConjugatorPlugin rules(kGerman);
  static const auto culture = base::Culture::named("de-DE");
  return Conjugate(antecedent, replacement, useSpace, culture, rules);
}
std::string Es(std::string_view antecedent, std::string_view replacement, bool useSpace) {
  static const SimpleConjugatorPlugin rules(kSpanish);
  static const auto culture = base::Culture::named("es-ES");
  return Conjugate(antecedent, replacement, useSpace, culture, rules);
}
std::string Fr(std::string_view antecedent, std::string_view replacement, bool useSpace) {
  static const FrenchConjugatorPlugin rules;
  static const auto culture = base::Culture::named("fr-FR");
  return Conjugate(antecedent, replacement, useSpace, culture, rules);
}
std::string It(std::string_view antecedent, std::string_view replacement, bool useSpace) {
  static const SimpleConjugatorPlugin rules(kItalian);
  static const auto culture = base::Culture::named("it-IT");
  return Conjugate(antecedent, replacement, useSpace, culture, rules);
}
std::string Pt(std::string_view antecedent, std::string_view replacement, bool useSpace) {
  static const SimpleConjugatorPlugin rules(kPortuguese);
  static const auto culture = base::Culture::named("pt-BR");
  return Conjugate(antecedent, replacement, useSpace, culture, rules);
}
}  // namespace Conjugators

namespace Substituters {
// Only a small s counts as the ending: "hus" gives "hus'", "by" gives "bys".
std::string Da(std::string_view input) { return withEnding(input, input.ends_with('s') ? "'" : "s"); }
std::string En(std::string_view input) { return withEnding(input, input.ends_with('s') ? "'" : "'s"); }
// Puts a word in front instead of adding an ending: "ami" gives "d'ami", "roi" gives "de roi".
std::string Fr(std::string_view input) { return (opensWithFrenchVowel(input) ? "d'" : "de ") + std::string(input); }
std::string No(std::string_view input) {
  // Without this, an empty text would become "s".
  if (input.empty()) return {};
  // After s, x or z only an apostrophe is added: "fax" gives "fax'".
  return withEnding(input, input.ends_with('s') || input.ends_with('x') || input.ends_with('z') ? "'" : "s");
}
// A final s stays without an apostrophe: "hus" gives "hus".
std::string Sv(std::string_view input) { return withEnding(input, input.ends_with('s') ? "" : "s"); }
}  // namespace Substituters

}  // namespace sdk::localization
