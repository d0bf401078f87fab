/*
 * Builds tokens whose wording depends on their attributes: the ones stored with the string, with
 * the plural form changed by SetCount. LookupValue then picks the variation that fits.
 */
#include "sdk/localization/localizer_token.h"

namespace sdk::localization {

// `lookup` must not be null. Attributes is declared before the private members, so it reads the
// parameters before they are moved away.
LocalizerToken::LocalizerToken(LocalePtr locale, std::shared_ptr<const IStringLookup> lookup, std::string bundle,
                               std::string key)
    : Attributes(lookup->GetStringAttributes(bundle, key)),
      locale_(std::move(locale)),
      lookup_(std::move(lookup)),
      bundle_(std::move(bundle)),
      key_(std::move(key)) {}

LocalizerToken::LocalizerToken(LocalePtr locale, std::string value)
    : Value(std::move(value)), locale_(std::move(locale)) {}

void LocalizerToken::SetCountDecimal(const std::optional<base::Decimal>& count) {
  Attributes.SetPlural(count ? locale_->Pluralizer.ForDecimal(*count) : Plural::Singular);
}

void LocalizerToken::SetCount(std::optional<double> count) {
  SetCountDecimal(count ? std::optional(base::Decimal::fromDouble(*count)) : std::nullopt);
}

base::OptText LocalizerToken::LookupValue() const {
  // A copy, as GetBestVariation may change the entries.
  std::vector<LocStringAttributes> attributes{Attributes};
  const auto text = lookup_ ? lookup_->GetBestVariation(bundle_, key_, false, attributes) : std::nullopt;
  return text ? base::OptText(*text) : std::nullopt;
}

}  // namespace sdk::localization
