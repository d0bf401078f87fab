// One language and region, with all rules that texts need.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/data/event.h"
#include "base/data/ordered.h"
#include "base/text/culture.h"
#include "sdk/localization/grammar.h"
#include "sdk/localization/plural_rules.h"

namespace sdk::localization {

class Locale {
 public:
  static constexpr std::string_view FullName = "Qorvane.Content.QLocalization.Locale";
  // `code` is like "en_US". Rules that are not given depend on the language. Throws for a code without a culture.
  explicit Locale(std::string code, const Pluralizer* pluralizer = nullptr, Conjugator conjugator = nullptr,
                  Substituter substituter = nullptr);

  const std::string Code;
  const base::Culture Culture;
  const localization::Pluralizer& Pluralizer;
  const localization::Conjugator Conjugator;    // may be null
  const localization::Substituter Substituter;  // may be null

  std::string Name() const { return Culture.nativeName(); }
  bool IsRtl() const;
  friend bool operator==(const Locale& a, const Locale& b) { return a.Culture == b.Culture; }
};

using LocalePtr = std::shared_ptr<const Locale>;

class LocaleSelectorBase {
 public:
  virtual ~LocaleSelectorBase() = default;

  // Raised inside `ChangeLocale`, with the previous locale.
  base::Event<const LocalePtr&> LocaleChanged;

  virtual LocalePtr ChangeLocale(std::string_view code) = 0;
  virtual void RegisterLocale(LocalePtr locale) = 0;
  virtual void RegisterLocaleOverride(std::string deviceCode, std::string code) = 0;
  virtual LocalePtr GetLocale(std::string_view code) const = 0;
  virtual LocalePtr DefaultLocale() const = 0;
  virtual LocalePtr CurrentLocale() const = 0;
  virtual std::vector<LocalePtr> AllLocales() const = 0;
};

class LocaleSelector final : public LocaleSelectorBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Content.QLocalization.LocaleSelector";
  explicit LocaleSelector(LocalePtr defaultLocale = nullptr);  // null: en_US

  LocalePtr ChangeLocale(std::string_view code) override;
  void RegisterLocale(LocalePtr locale) override;
  void RegisterLocaleOverride(std::string deviceCode, std::string code) override;
  LocalePtr GetLocale(std::string_view code) const override;
  LocalePtr DefaultLocale() const override { return defaultLocale_; }
  LocalePtr CurrentLocale() const override { return currentLocale_; }
  std::vector<LocalePtr> AllLocales() const override;

 private:
  base::OrderedMap<std::string, LocalePtr> localeMap_;
  base::OrderedMap<std::string, std::string> localeOverrideMap_;
  LocalePtr defaultLocale_, currentLocale_;
};

// The device's language setting in the game's form: "pt-br" becomes "pt_BR".
std::string DeviceLocaleCode(std::string_view systemLocale);

// The first culture whose English name contains the language: "Italian" gives "it". Throws NotFound if there is none.
std::string CultureIdByLanguage(std::string_view languageName);

}  // namespace sdk::localization
