#include "sdk/localization/grammar.h"

#include <span>

#include "base/text/culture.h"
#include "base/text/text.h"

namespace sdk::localization {
namespace {

// One row: the article that opens the replacement, the word before it, and what both become. French alone has another
// form before a consonant.
struct Contraction {
  std::string_view article, word, form, beforeConsonant = {};
};

constexpr Contraction kGerman[] = {
    {"der", "an", "am"},    {"der", "bei", "beim"}, {"der", "in", "im"},    {"der", "von", "vom"},
    {"der", "zu", "zum"},   {"die", "zu", "zur"},   {"das", "an", "ans"},   {"das", "in", "ins"},
    {"das", "zu", "zum"},   {"das", "von", "vom"},  {"das", "bei", "beim"}, {"den", "an", "am"},
    {"den", "bei", "beim"}, {"den", "in", "im"},    {"den", "von", "vom"},  {"den", "zu", "zum"}};

constexpr Contraction kSpanish[] = {{"el", "de", "del"}, {"el", "a", "al"}};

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

constexpr Contraction kFrench[] = {{"le", "de", "du"},       {"le", "à", "au"},    {"les", "de", "des"},
                                   {"les", "à", "aux"},      {"un", "de", "d'un"}, {"une", "de", "d'une"},
                                   {"des", "de", "d'", "de"}};

bool opensWithFrenchVowel(std::string_view text) {
  static constexpr std::u32string_view vowels = U"aàáâäeèéêëiìíîïoòóôöuùúûü";
  const std::string lower = base::Culture::named("fr-FR").lower(text.substr(0, 4));
  size_t at = 0;
  return !lower.empty() && vowels.find(base::nextCode(lower, at)) != std::u32string_view::npos;
}

// The article that opens the text, with its space, ignoring case; empty when there is none.
std::string_view openingArticle(std::span<const Contraction> rules, std::string_view text) {
  for (const Contraction& rule : rules) {
    const size_t length = rule.article.size() + !rule.article.ends_with('\'');
    if (text.size() < length || !base::equalIgnoringCase(text.substr(0, rule.article.size()), rule.article)) continue;
    if (length == rule.article.size() || text[length - 1] == ' ') return text.substr(0, length);
  }
  return {};
}

std::string contracted(std::span<const Contraction> rules, const char* culture, std::string_view antecedent,
                       std::string_view replacement, bool useSpace) {
  const auto joined = [&] { return std::string(antecedent).append(useSpace ? " " : "").append(replacement); };
  const std::string_view opening = openingArticle(rules, replacement);
  if (opening.empty()) return joined();
  const base::Culture language = base::Culture::named(culture);
  const std::string article = language.lower(base::trim(opening)), word = language.lower(antecedent);
  const std::string_view rest = replacement.substr(opening.size());
  for (const Contraction& rule : rules) {
    if (rule.article != article || rule.word != word) continue;
    const bool other = !rule.beforeConsonant.empty() && !opensWithFrenchVowel(base::trim(rest));
    const std::string_view form = other ? rule.beforeConsonant : rule.form;
    return std::string(form).append(form.ends_with('\'') ? "" : " ").append(rest);
  }
  return joined();
}

std::string with(std::string_view input, std::string_view ending) { return std::string(input).append(ending); }

}  // namespace

namespace Conjugators {
std::string De(std::string_view a, std::string_view r, bool space) { return contracted(kGerman, "de-DE", a, r, space); }
std::string Es(std::string_view a, std::string_view r, bool space) {
  return contracted(kSpanish, "es-ES", a, r, space);
}
std::string Fr(std::string_view a, std::string_view r, bool space) { return contracted(kFrench, "fr-FR", a, r, space); }
std::string It(std::string_view a, std::string_view r, bool space) {
  return contracted(kItalian, "it-IT", a, r, space);
}
std::string Pt(std::string_view a, std::string_view r, bool space) {
  return contracted(kPortuguese, "pt-BR", a, r, space);
}
}  // namespace Conjugators

namespace Substituters {
std::string Da(std::string_view input) { return with(input, input.ends_with('s') ? "'" : "s"); }
std::string En(std::string_view input) { return with(input, input.ends_with('s') ? "'" : "'s"); }
std::string Fr(std::string_view input) { return (opensWithFrenchVowel(input) ? "d'" : "de ") + std::string(input); }
std::string No(std::string_view input) {
  if (input.empty()) return {};
  return with(input, input.ends_with('s') || input.ends_with('x') || input.ends_with('z') ? "'" : "s");
}
std::string Sv(std::string_view input) { return with(input, input.ends_with('s') ? "" : "s"); }
}  // namespace Substituters

}  // namespace sdk::localization
