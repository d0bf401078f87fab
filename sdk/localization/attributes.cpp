/*
 * Converts grammatical attributes between words, encoded characters and one packed number, and
 * compares required attributes with offered ones. Each field of the number holds an enum value,
 * and since the enums start at 1, zero means that the attribute is not given. The word lists must
 * keep the order of the enums, because a word's position gives its value.
 */
#include "sdk/localization/attributes.h"

#include <span>

#include "base/text/text.h"

namespace sdk::localization {
namespace {

constexpr std::string_view kGenders[] = {"common", "fem", "masc", "neuter"};
constexpr std::string_view kArticles[] = {"definite", "indefinite", "construct"};
constexpr std::string_view kCases[] = {"accusative",   "nominative", "genitive", "dative",
                                       "instrumental", "vocative",   "locative", "prepositional"};
constexpr std::string_view kPlurals[] = {"singular", "two", "few", "plural"};

template <class E>
std::optional<E> fromWord(std::span<const std::string_view> words, std::string_view word) {
  // The position plus one is the enum value: "fem" is at 1 and gives 2, Feminine.
  for (size_t i = 0; i < words.size(); ++i)
    if (words[i] == word) return static_cast<E>(i + 1);
  return std::nullopt;
}

template <class E>
std::string_view wordOf(std::span<const std::string_view> words, E value) {
  // For 0, which is no enum value, the subtraction wraps to the largest size_t, so the range check
  // returns an empty word.
  const auto index = static_cast<size_t>(value) - 1;
  return index < words.size() ? words[index] : std::string_view();
}

}  // namespace

namespace LocaleEnums {
std::optional<Gender> GenderFromString(std::string_view word) { return fromWord<Gender>(kGenders, word); }
std::optional<Article> ArticleFromString(std::string_view word) { return fromWord<Article>(kArticles, word); }
std::optional<Case> CaseFromString(std::string_view word) { return fromWord<Case>(kCases, word); }
std::optional<Plural> PluralFromString(std::string_view word) { return fromWord<Plural>(kPlurals, word); }
std::string_view StringValue(Gender value) { return wordOf(kGenders, value); }
std::string_view StringValue(Article value) { return wordOf(kArticles, value); }
std::string_view StringValue(Case value) { return wordOf(kCases, value); }
std::string_view StringValue(Plural value) { return wordOf(kPlurals, value); }
}  // namespace LocaleEnums

LocStringAttributes::LocStringAttributes(std::string_view encoded, size_t start) {
  const std::u16string text = base::toUtf16(encoded);
  if (text.size() < start + 4) return;
  const auto code = [&](size_t i) { return static_cast<int32_t>(text[start + i]) - encodedCharOffset; };
  // The first character carries two fields: in "A201" it gives 17, so article 1 and gender 1. Case
  // 2 and plural 1 come from the second and fourth; the third is not used. Together that is 8 + 1
  // + 64 + 512 = 585.
  value_ = (code(0) & encodedArticleMask) << articleShift |
           (code(0) & encodedGenderMask) >> encodedGenderShift << genderShift | code(1) << caseShift |
           code(3) << pluralShift;
}

void LocStringAttributes::Merge(const std::optional<LocStringAttributes>& other) {
  if (!other) return;
  // A zero field means not given and leaves the present value: feminine definite merged with
  // masculine becomes masculine definite.
  for (const int32_t mask : {genderMask, articleMask, caseMask, pluralMask}) {
    if (other->value_ & mask) value_ = (value_ & ~mask) | (other->value_ & mask);
  }
  value_ |= other->value_ & (possessiveMask | nameMask | objectMask | silentMask);
}

bool LocStringAttributes::Matches(LocStringAttributes candidate, bool ignoreCase, int& distance) const {
  struct Check {
    int32_t mask;
    int cost;
  };
  static constexpr Check checks[] = {
      {articleMask, 1}, {caseMask, 2}, {pluralMask, 4}, {genderMask, 8}, {indexMask, 16}};
  for (const auto [mask, cost] : checks) {
    if (mask == caseMask && ignoreCase) continue;
    const int32_t wanted = value_ & mask, found = candidate.value_ & mask;
    if (wanted == found) continue;
    // Three gaps are accepted: the candidate says nothing about the attribute, it is nominative
    // where no case is required, or it is the general plural where two or few is required. An
    // article where none is required is refused.
    const bool isCompatible = found == 0 ||
                              (mask == caseMask && wanted == 0 && candidate.Case() == localization::Case::Nominative) ||
                              (mask == pluralMask && candidate.Plural() == localization::Plural::Plural &&
                               (Plural() == localization::Plural::Few || Plural() == localization::Plural::Two));
    if (!isCompatible) return false;
    // The 32 counts the gap, and the costs together stay below 32. Lacking article and case gives
    // 33, then 67; lacking only the index gives 48 and wins. On refusal, gaps counted earlier stay
    // in the distance.
    distance = (distance + 32) | cost;
  }
  return true;
}

std::string LocStringAttributes::ToString() const {
  const auto field = [&](int32_t mask, int shift) { return (value_ & mask) >> shift; };
  std::string text;
  // Definite and feminine give '0' + 1 + 32, the letter Q. Flags and index are not written.
  base::appendCode(text, '0' + field(articleMask, articleShift) + 16 * field(genderMask, genderShift));
  base::appendCode(text, '0' + field(caseMask, caseShift));
  base::appendCode(text, '0' + field(pluralMask, pluralShift));
  return text;
}

std::string LocStringAttributes::ToStringVerbose() const {
  static constexpr std::string_view genders[] = {"Common", "Feminine", "Masculine", "Neuter"};
  static constexpr std::string_view articles[] = {"Definite", "Indefinite", "Construct"};
  static constexpr std::string_view cases[] = {"Accusative",   "Nominative", "Genitive", "Dative",
                                               "Instrumental", "Vocative",   "Locative", "Prepositional"};
  static constexpr std::string_view plurals[] = {"Singular", "Two", "Few", "Plural"};
  std::string text;
  if (const auto value = Article()) text.append(wordOf(articles, *value)) += ' ';
  if (const auto value = Case()) text.append(wordOf(cases, *value)) += ' ';
  if (const auto value = Plural()) text.append(wordOf(plurals, *value)) += ' ';
  if (const auto value = Gender()) text.append(wordOf(genders, *value)) += ' ';
  return text;
}

}  // namespace sdk::localization
