// Combines a stored text and its replacements into the final text of one locale.
#pragma once

#include <vector>

#include "base/data/any.h"
#include "sdk/core/result.h"
#include "sdk/localization/localizer_token.h"
#include "sdk/localization/package_file.h"

namespace sdk::localization {

// Texts, numbers, TokenPtr or empty.
using Replacements = std::vector<base::Any>;

struct LocalizationSettings {
  std::string ManifestFile = "Localization/manifest";  // lists the package files if the caller does not
  bool MissingStringsReturnToken = true;               // a missing text shows as "[key]"
};

class FastLocalizer {
 public:
  static constexpr std::string_view FullName = "Qorvane.Content.QLocalization.FastLocalizer";
  FastLocalizer(LocalePtr locale, std::shared_ptr<const LocalizationSettings> settings);

  const LocalePtr& Locale() const { return locale_; }

  // Silenced entries of `replacements` are emptied. Empty for a missing text, unless the settings return its key.
  base::OptText Translate(const std::string& bundle, const std::string& key, Replacements* replacements) const;
  TokenPtr CreateTokenDecimal(const std::string& bundle, const std::string& key,
                              const std::optional<base::Decimal>& count) const;
  TokenPtr CreateToken(const std::string& bundle, const std::string& key, std::optional<double> count) const;
  const NamedParameters* GetNamedReplacements(std::string_view bundle, std::string_view key) const;
  bool Exists(std::string_view bundle, std::string_view key) const { return lookup_->Exists(bundle, key); }
  base::OptText GetOriginalString(std::string_view bundle, std::string_view key) const;  // with named placeholders
  std::string Truncate(const std::string& text, int limit, int modRange) const;  // near the limit, at the end of a word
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
