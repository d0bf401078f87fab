// Which plural form a count takes in a language.
#pragma once

#include "base/text/decimal.h"
#include "sdk/localization/attributes.h"

namespace sdk::localization {

class Pluralizer {
 public:
  virtual ~Pluralizer() = default;
  Plural ForDecimal(const base::Decimal& count) const;
  virtual Plural ForIntegral(int64_t count) const = 0;
  virtual Plural ForFractional(const base::Decimal&) const { return Plural::Plural; }
};

// One instance of each rule, shared by all locales.
namespace Pluralizers {
extern const Pluralizer& En;
extern const Pluralizer& Fr;
extern const Pluralizer& Ar;
extern const Pluralizer& Pl;
extern const Pluralizer& Ru;
}  // namespace Pluralizers

}  // namespace sdk::localization
