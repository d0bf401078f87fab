// The one entry point for texts: by bundle and key, in the current locale, with inserted words.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/localization/fast_localizer.h"

namespace sdk::localization {

// The bytes of a package or manifest file, or why it cannot be read.
using StreamResult = Result<std::string, LoadError>;
using FindResource = std::function<StreamResult(const std::string& path)>;
using ListLocaleFiles = std::function<std::vector<std::string>(const std::string& localeCode)>;

// May change the arguments of a lookup.
using LookupStringInterceptor =
    std::function<void(LocalePtr& locale, std::string& bundle, std::string& key, Replacements& replacements)>;

using NamedReplacements = base::OrderedMap<std::string, base::Any>;

class TranslatorBase {
 public:
  virtual ~TranslatorBase() = default;
  LookupStringInterceptor Interceptor;

  // These use the current locale.
  std::string T(const std::string& bundle, const std::string& key, Replacements replacements = {});
  std::string TNamed(const std::string& bundle, const std::string& key, const NamedReplacements& replacements = {});
  std::string TNamed2(const std::string& bundle, const std::string& key, const std::vector<base::Any>& namesAndValues);
  TokenPtr TK(const std::string& bundle, const std::string& key, const std::optional<base::Decimal>& count = {});
  // `attribute` lists words such as "fem,plural,possessive", without blanks.
  TokenPtr TK(const std::string& bundle, const std::string& key, std::string_view attribute,
              const std::optional<base::Decimal>& count);
  TokenPtr TN(const std::string& name, std::optional<Gender> gender = {});  // a given name, not looked up
  TokenPtr TN(const std::string& name, std::string_view gender);            // "fem" or "masc"; otherwise none
  TokenPtr TS(std::optional<Gender> gender);                                // an empty text that only carries a gender
  TokenPtr TS(std::string_view gender);
  bool Exists(const std::string& bundle, const std::string& key);
  std::string GetOriginalString(const std::string& bundle, const std::string& key);

  // These use a given locale.
  virtual std::string T(LocalePtr locale, std::string bundle, std::string key, Replacements replacements) = 0;
  virtual std::string TNamed(const LocalePtr& locale, const std::string& bundle, const std::string& key,
                             const NamedReplacements& replacements) = 0;
  std::string TNamed2(const LocalePtr& locale, const std::string& bundle, const std::string& key,
                      const std::vector<base::Any>& namesAndValues);
  virtual TokenPtr TK(LocalePtr locale, std::string bundle, std::string key,
                      const std::optional<base::Decimal>& count) = 0;
  TokenPtr TN(const LocalePtr& locale, const std::string& name, std::optional<Gender> gender);
  virtual bool Exists(const LocalePtr& locale, const std::string& bundle, const std::string& key) = 0;
  virtual std::string GetOriginalString(const LocalePtr& locale, const std::string& bundle, const std::string& key) = 0;

  virtual std::string Truncate(const std::string& text, int limit, int modRange) = 0;

  // Reloads the packages of a locale. Null means the current locale; no bundle means all. Stops at the first failure.
  virtual Result<LoadError> ReloadStrings(LocalePtr locale, const base::OptText& bundle = {}) = 0;
  virtual void UnloadStrings(LocalePtr locale, const base::OptText& bundle = {}) = 0;

 protected:
  virtual LocalePtr Current() const = 0;
};

class Translator final : public TranslatorBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Content.QLocalization.Translator";
  // Without `listFiles` the settings' manifest names the files.
  Translator(FindResource findResource, std::shared_ptr<const LocaleSelectorBase> selector,
             std::shared_ptr<const LocalizationSettings> settings, ListLocaleFiles listFiles);

  using TranslatorBase::Exists;
  using TranslatorBase::GetOriginalString;
  using TranslatorBase::T;
  using TranslatorBase::TK;
  using TranslatorBase::TNamed;
  std::string T(LocalePtr locale, std::string bundle, std::string key, Replacements replacements) override;
  std::string TNamed(const LocalePtr& locale, const std::string& bundle, const std::string& key,
                     const NamedReplacements& replacements) override;
  TokenPtr TK(LocalePtr locale, std::string bundle, std::string key,
              const std::optional<base::Decimal>& count) override;
  bool Exists(const LocalePtr& locale, const std::string& bundle, const std::string& key) override;
  std::string GetOriginalString(const LocalePtr& locale, const std::string& bundle, const std::string& key) override;
  std::string Truncate(const std::string& text, int limit, int modRange) override;
  Result<LoadError> ReloadStrings(LocalePtr locale, const base::OptText& bundle = {}) override;
  void UnloadStrings(LocalePtr locale, const base::OptText& bundle = {}) override;

  // Replaces all texts of the locale with those of one file.
  Result<LoadError> ReplaceStrings(const LocalePtr& locale, const std::string& path);

 private:
  using LocalizerPtr = std::shared_ptr<FastLocalizer>;
  using Bundles = base::OrderedMap<std::string, LocalizerPtr>;

  LocalePtr Current() const override { return selector_->CurrentLocale(); }
  LocalizerPtr GetLocalizer(const LocalePtr& locale, const std::string& bundle) const;
  Result<LoadError> LoadStringsFromPath(std::string path, const LocalePtr& locale, const base::OptText& bundle,
                                        bool isPreformatted);

  FindResource findResource_;
  std::shared_ptr<const LocaleSelectorBase> selector_;
  std::shared_ptr<const LocalizationSettings> settings_;
  ListLocaleFiles listFiles_;
  base::OrderedMap<std::string, Bundles> localizers_;  // by the name of the locale's culture
};

}  // namespace sdk::localization
