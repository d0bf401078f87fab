// The grammatical attributes of a text, or those it requires of the words inserted into it: packed into one number, as
// stored in packages.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace sdk::localization {

enum class Gender { Common = 1, Feminine, Masculine, Neuter };
enum class Article { Definite = 1, Indefinite, Construct };
enum class Case { Accusative = 1, Nominative, Genitive, Dative, Instrumental, Vocative, Locative, Prepositional };
enum class Plural { Singular = 1, Two, Few, Plural };

// The words that translators and callers write; case-sensitive. Unknown ones give no value.
namespace LocaleEnums {
std::optional<Gender> GenderFromString(std::string_view word);
std::optional<Article> ArticleFromString(std::string_view word);
std::optional<Case> CaseFromString(std::string_view word);
std::optional<Plural> PluralFromString(std::string_view word);
std::string_view StringValue(Gender value);
std::string_view StringValue(Article value);
std::string_view StringValue(Case value);
std::string_view StringValue(Plural value);
}  // namespace LocaleEnums

class LocStringAttributes {
 public:
  static constexpr int genderShift = 0, articleShift = 3, caseShift = 5, pluralShift = 9, indexShift = 14;
  static constexpr int32_t genderMask = 0b111 << genderShift, articleMask = 0b11 << articleShift,
                           caseMask = 0b1111 << caseShift, pluralMask = 0b111 << pluralShift, nameMask = 1 << 12,
                           possessiveMask = 1 << 13, indexMask = 0xff << indexShift, objectMask = 1 << 22,
                           silentMask = 1 << 23;
  // Of the first character of an encoded text.
  static constexpr int32_t encodedArticleMask = 0xf, encodedGenderShift = 4,
                           encodedGenderMask = 0xf << encodedGenderShift, encodedCharOffset = '0';

  constexpr LocStringAttributes() = default;
  constexpr explicit LocStringAttributes(int32_t attributes) : value_(attributes) {}
  // Reads the four characters at `start` (counted in UTF-16 units) of an encoded text; 0 when they are not there.
  LocStringAttributes(std::string_view encoded, size_t start);

  int32_t Value() const { return value_; }
  std::optional<localization::Gender> Gender() const { return get<localization::Gender>(genderMask, genderShift); }
  std::optional<localization::Article> Article() const { return get<localization::Article>(articleMask, articleShift); }
  std::optional<localization::Case> Case() const { return get<localization::Case>(caseMask, caseShift); }
  std::optional<localization::Plural> Plural() const { return get<localization::Plural>(pluralMask, pluralShift); }
  void SetGender(std::optional<localization::Gender> value) { set(genderMask, genderShift, value); }
  void SetArticle(std::optional<localization::Article> value) { set(articleMask, articleShift, value); }
  void SetCase(std::optional<localization::Case> value) { set(caseMask, caseShift, value); }
  void SetPlural(std::optional<localization::Plural> value) { set(pluralMask, pluralShift, value); }

  bool IsName() const { return value_ & nameMask; }
  bool IsPossessive() const { return value_ & possessiveMask; }
  bool IsObject() const { return value_ & objectMask; }
  bool IsSilent() const { return value_ & silentMask; }
  void SetFlag(int32_t mask, bool on = true) { value_ = on ? value_ | mask : value_ & ~mask; }

  // Attributes set in `other` override these; flags are only added, the index stays.
  void Merge(const std::optional<LocStringAttributes>& other);

  // Whether `candidate` can be used where these attributes are required. Adds what it lacks to `distance`: fewer gaps
  // always win; with equally many, a missing article adds least, a missing index most.
  bool Matches(LocStringAttributes candidate, bool ignoreCase, int& distance) const;

  std::string ToString() const;         // three characters: article and gender, case, plural
  std::string ToStringVerbose() const;  // "Definite Nominative "

  friend bool operator==(LocStringAttributes, LocStringAttributes) = default;

 private:
  template <class E>
  std::optional<E> get(int32_t mask, int shift) const {
    const int32_t field = (value_ & mask) >> shift;
    return field ? std::optional(static_cast<E>(field)) : std::nullopt;
  }
  template <class E>
  void set(int32_t mask, int shift, std::optional<E> value) {
    value_ = (value_ & ~mask) | (value ? static_cast<int32_t>(*value) << shift : 0);
  }

  int32_t value_ = 0;
};

}  // namespace sdk::localization

template <>
struct std::hash<sdk::localization::LocStringAttributes> {
  size_t operator()(sdk::localization::LocStringAttributes a) const { return std::hash<int32_t>()(a.Value()); }
};
