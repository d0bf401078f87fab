// Turns a stored text and what is put into it into the final text of one locale.
#pragma once

#include <vector>

#include "base/data/any.h"
#include "sdk/core/result.h"
#include "sdk/localization/localizer_token.h"
#include "sdk/localization/package_file.h"

namespace sdk::localization {

// Texts, numbers, TokenPtr or nothing.
using Replacements = std::vector<base::Any>;

struct LocalizationSettings {
  std::string ManifestFile = "Localization/manifest";  // lists the package files where nobody else does
  bool MissingStringsReturnToken = true;               // a missing text shows as "[key]"
};

class FastLocalizer {
 public:
  FastLocalizer(LocalePtr locale, std::shared_ptr<const LocalizationSettings> settings);

  const LocalePtr& Locale() const { return locale_; }

  // Silenced entries of `replacements` are emptied. Absent for a missing text when the settings do not name its key.
  base::OptText Translate(const std::string& bundle, const std::string& key, Replacements* replacements) const;
  TokenPtr CreateTokenDecimal(const std::string& bundle, const std::string& key,
                              const std::optional<base::Decimal>& count) const;
  TokenPtr CreateToken(const std::string& bundle, const std::string& key, std::optional<double> count) const;
  const NamedParameters* GetNamedReplacements(std::string_view bundle, std::string_view key) const;
  bool Exists(std::string_view bundle, std::string_view key) const { return lookup_->Exists(bundle, key); }
  base::OptText GetOriginalString(std::string_view bundle, std::string_view key) const;  // with named places
  std::string Truncate(const std::string& text, int limit, int modRange) const;  // near a limit, at a word's end
  Result<LoadError> LoadStringData(std::string_view package);
  std::vector<std::string> GetBundles() const { return lookup_->GetBundles(); }

 private:
  std::string Substitute(std::string_view input, Replacements& replacements, const std::string& bundle,
                         const std::string& key) const;
  base::OptText TokenText(LocalizerToken& token, size_t index, const std::string& bundle, const std::string& key) const;

  std::shared_ptr<InMemoryStringLookup> lookup_ = std::make_shared<InMemoryStringLookup>();
  LocalePtr locale_;
  std::shared_ptr<const LocalizationSettings> settings_;
};

}  // namespace sdk::localization
