/*
 * Picks the grammar rules for a language and keeps the registered locales, one of them the default
 * and one current. A Locale takes from a table whatever rules its creator did not pass.
 * LocaleSelector resolves a requested code through an override, then the exact code, then the
 * language alone, and ChangeLocale relies on that lookup before it notifies listeners. Two free
 * functions turn a device setting or a language name into a code.
 */
#include "sdk/localization/locale.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

#include "base/error/error.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::localization {
namespace {

struct LanguageRules {
  std::string_view language;
  const Pluralizer& pluralizer;
  Conjugator conjugator;
  Substituter substituter;
};

// Compares only the first two letters, in lower case, so "de_AT" and "DE" both get the row "de".
// The table is static because the caller receives a reference into it.
const LanguageRules& rulesOf(std::string_view code) {
  static const LanguageRules rules[] = {
      {"ar", Pluralizers::Ar, nullptr, nullptr},
      {"fr", Pluralizers::Fr, Conjugators::Fr, Substituters::Fr},
      {"pl", Pluralizers::Pl, nullptr, nullptr},
      {"ru", Pluralizers::Ru, nullptr, nullptr},
      {"de", Pluralizers::En, Conjugators::De, Substituters::Da},
      {"es", Pluralizers::En, Conjugators::Es, nullptr},
      {"it", Pluralizers::En, Conjugators::It, nullptr},
      {"pt", Pluralizers::En, Conjugators::Pt, nullptr},
      {"da", Pluralizers::En, nullptr, Substituters::Da},
      {"en", Pluralizers::En, nullptr, Substituters::En},
      {"nl", Pluralizers::En, nullptr, Substituters::Da},
      {"no", Pluralizers::En, nullptr, Substituters::No},
      {"nb", Pluralizers::En, nullptr, Substituters::No},
      {"sv", Pluralizers::En, nullptr, Substituters::Sv},
  };
  // A language without a row, such as "ja", still gets a pluralizer, so the reference in Locale
  // can be bound; the other two rules stay null.
  static const LanguageRules others{"", Pluralizers::En, nullptr, nullptr};
  if (code.size() < 2) throw base::BadArgument("The locale code \"" + std::string(code) + "\" is too short.");
  const std::string language = base::lowerInvariant(code.substr(0, 2));
  for (const LanguageRules& candidate : rules)
    if (candidate.language == language) return candidate;
  return others;
}

}  // namespace

// Members are initialised in the order of their declaration, and the later ones read Code because
// the parameter has been moved from, so Code must stay declared first. A pluralizer that is passed
// in is kept by reference and must outlive the locale.
Locale::Locale(std::string code, const localization::Pluralizer* pluralizer, localization::Conjugator conjugator,
               localization::Substituter substituter)
    : Code(std::move(code)),
      Culture(base::Culture::named(base::replaceAll(Code, "_", "-"))),
      Pluralizer(pluralizer ? *pluralizer : rulesOf(Code).pluralizer),
      Conjugator(conjugator ? conjugator : rulesOf(Code).conjugator),
      Substituter(substituter ? substituter : rulesOf(Code).substituter) {}

bool Locale::IsRtl() const {
  const std::string language = base::lowerInvariant(std::string_view(Code).substr(0, 2));
  return language == "ar" || language == "he";
}

LocaleSelector::LocaleSelector(LocalePtr defaultLocale)
    : defaultLocale_(defaultLocale ? std::move(defaultLocale) : std::make_shared<const Locale>("en_US")),
      currentLocale_(defaultLocale_) {
  // Without this entry GetLocale could not find the default locale by its code.
  localeMap_.set(defaultLocale_->Code, defaultLocale_);
}

void LocaleSelector::RegisterLocale(LocalePtr locale) {
  Log<LocaleSelector>::Trace("Registering locale {0}.", locale->Code);
  localeMap_.set(locale->Code, locale);
  // Registering a code again also swaps the current and default objects, so they agree with the
  // map. LocaleChanged is not raised for this.
  if (currentLocale_->Code == locale->Code) currentLocale_ = locale;
  if (defaultLocale_->Code == locale->Code) defaultLocale_ = locale;
}

// The device code is stored as given, but GetLocale searches in lower case: pass "pt_br", not
// "pt_BR".
void LocaleSelector::RegisterLocaleOverride(std::string deviceCode, std::string code) {
  Log<LocaleSelector>::Trace("Registering locale override {0}->{1}.", deviceCode, code);
  localeOverrideMap_.set(std::move(deviceCode), std::move(code));
}

LocalePtr LocaleSelector::GetLocale(std::string_view requested) const {
  // Overrides are stored in lower case, without script and variant.
  std::string normalised = base::lowerInvariant(requested);
  // Only the override search uses the shortened code: "en_US_POSIX" is looked up as "en_us".
  if (base::utf16Length(normalised) > 5) {
    const auto parts = base::split(normalised, "_");
    if (parts.size() >= 2) normalised = parts[0] + "_" + parts[1];
  }
  const std::string* override = localeOverrideMap_.find(normalised);
  const std::string code(override ? std::string_view(*override) : requested);
  if (const LocalePtr* exact = localeMap_.find(code)) return *exact;

  const size_t underscore = code.find('_');
  // A code without an underscore gets no search by language, and an empty prefix would match every
  // registered locale.
  if (underscore == std::string::npos || underscore == 0) return nullptr;
  // The first match in map order wins: "en_GB" can end at "en_US".
  for (const auto& [registered, locale] : localeMap_)
    if (registered.starts_with(std::string_view(code).substr(0, underscore))) return locale;
  return nullptr;
}

LocalePtr LocaleSelector::ChangeLocale(std::string_view code) {
  Log<LocaleSelector>::Info("Changing locale from {0} to {1}.", currentLocale_->Code, code);
  LocalePtr found = GetLocale(code);
  // An unknown code changes nothing and raises no event; the caller sees this only from the
  // returned locale.
  if (!found) return currentLocale_;
  // The swap comes before the event, so listeners already read the new locale from CurrentLocale,
  // while `previous` keeps the old one alive for them.
  const LocalePtr previous = std::exchange(currentLocale_, std::move(found));
  LocaleChanged.raise(previous);
  return currentLocale_;
}

std::vector<LocalePtr> LocaleSelector::AllLocales() const {
  std::vector<LocalePtr> locales;
  for (const auto& [code, locale] : localeMap_) locales.push_back(locale);
  return locales;
}

std::string DeviceLocaleCode(std::string_view systemLocale) {
  const std::string code = base::lowerInvariant(base::replaceAll(systemLocale, "-", "_"));
  const size_t underscore = code.find('_');
  if (underscore == std::string::npos) return code;
  // Everything after the first underscore becomes upper case, so "zh-hans-cn" gives "zh_HANS_CN".
  return code.substr(0, underscore) + base::upperInvariant(std::string_view(code).substr(underscore));
}

std::string CultureIdByLanguage(std::string_view languageName) {
  if (base::trim(languageName).empty()) {
    Log<Locale>::Error("Language not found!");
    return "en_US";
  }
  int32_t count = 0;
  const icu::Locale* locales = icu::Locale::getAvailableLocales(count);
  for (int32_t i = 0; i < count; ++i) {
    icu::UnicodeString displayName;
    // toUTF8String appends, so the string must start empty for each locale.
    std::string name;
    locales[i].getDisplayName(icu::Locale::getUS(), displayName).toUTF8String(name);
    if (name.find(languageName) != std::string::npos) return locales[i].getName();
  }
  throw base::NotFound("No culture has the language " + std::string(languageName) + ".");
}

}  // namespace sdk::localization
