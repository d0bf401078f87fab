// A text that is inserted into another one and gets its form only there: singular or plural, accusative, possessive.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "sdk/localization/locale.h"
#include "sdk/localization/string_lookup.h"

namespace sdk::localization {

class LocalizerToken {
 public:
  LocalizerToken(LocalePtr locale, std::shared_ptr<const IStringLookup> lookup, std::string bundle, std::string key);
  LocalizerToken(LocalePtr locale, std::string value);  // a fixed text

  void SetCountDecimal(const std::optional<base::Decimal>& count);
  void SetCount(std::optional<double> count);
  base::OptText LookupValue() const;
  bool IsSingular() const { return Attributes.Plural() == Plural::Singular; }
  const base::OptText& ToString() const { return Value; }

  base::OptText Value;  // empty until resolved, then cached
  LocStringAttributes Attributes;

 private:
  LocalePtr locale_;
  std::shared_ptr<const IStringLookup> lookup_;
  std::string bundle_, key_;
};

using TokenPtr = std::shared_ptr<LocalizerToken>;

}  // namespace sdk::localization
