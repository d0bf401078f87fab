/*
 * Translates strings and makes tokens through the localizer of their bundle. The short forms in
 * TranslatorBase fill in Current() and pass on to the overloads with a locale. Translator answers
 * those from `localizers_`, which leads from a culture name to its bundles and from a bundle to
 * its localizer; ReloadStrings and ReplaceStrings fill it through LoadStringsFromPath. Bundles
 * have to be loaded before use: without a localizer, T returns the key and TK a token with an
 * empty text, and the failure is logged.
 */
#include "sdk/localization/translator.h"

#include "base/text/text.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::localization {

using TranslatorLog = sdk::Log<Translator>;

std::string TranslatorBase::T(const std::string& bundle, const std::string& key, Replacements replacements) {
  return T(Current(), bundle, key, std::move(replacements));
}
std::string TranslatorBase::TNamed(const std::string& bundle, const std::string& key,
                                   const NamedReplacements& replacements) {
  return TNamed(Current(), bundle, key, replacements);
}
std::string TranslatorBase::TNamed2(const std::string& bundle, const std::string& key,
                                    const std::vector<base::Any>& namesAndValues) {
  return TNamed2(Current(), bundle, key, namesAndValues);
}
std::string TranslatorBase::TNamed2(const LocalePtr& locale, const std::string& bundle, const std::string& key,
                                    const std::vector<base::Any>& namesAndValues) {
  NamedReplacements replacements;
  // A last name without a value is dropped, unlike in QLoc::T2, which throws for an odd number.
  for (size_t i = 0; i + 1 < namesAndValues.size(); i += 2)
    replacements.set(namesAndValues[i].text(), namesAndValues[i + 1]);
  return TNamed(locale, bundle, key, replacements);
}

TokenPtr TranslatorBase::TK(const std::string& bundle, const std::string& key,
                            const std::optional<base::Decimal>& count) {
  return TK(Current(), bundle, key, count);
}

// `attribute` is a comma-separated list such as "possessive,object". Its words are applied to the
// finished token, so a word for a plural form replaces the one the token came with.
TokenPtr TranslatorBase::TK(const std::string& bundle, const std::string& key, std::string_view attribute,
                            const std::optional<base::Decimal>& count) {
  const TokenPtr token = TK(Current(), bundle, key, count);
  LocStringAttributes& attributes = token->Attributes;
  // Each word is tried against every group, since nothing says which one it belongs to; a word
  // that no group accepts changes nothing.
  for (const std::string& word : base::split(attribute, ",")) {
    if (const auto gender = LocaleEnums::GenderFromString(word)) attributes.SetGender(gender);
    if (const auto article = LocaleEnums::ArticleFromString(word)) attributes.SetArticle(article);
    if (const auto plural = LocaleEnums::PluralFromString(word)) attributes.SetPlural(plural);
    if (const auto grammaticalCase = LocaleEnums::CaseFromString(word)) attributes.SetCase(grammaticalCase);
    if (word == "possessive") attributes.SetFlag(LocStringAttributes::possessiveMask);
    if (word == "object") attributes.SetFlag(LocStringAttributes::objectMask);
    if (word == "silent") attributes.SetFlag(LocStringAttributes::silentMask);
    if (word == "name") attributes.SetFlag(LocStringAttributes::nameMask);
  }
  return token;
}

TokenPtr TranslatorBase::TN(const LocalePtr& locale, const std::string& name, std::optional<Gender> gender) {
  auto token = std::make_shared<LocalizerToken>(locale, name);
  token->Attributes.SetGender(gender);
  token->Attributes.SetFlag(LocStringAttributes::nameMask);
  return token;
}
TokenPtr TranslatorBase::TN(const std::string& name, std::optional<Gender> gender) {
  return TN(Current(), name, gender);
}
// Upper and lower case do not matter. Any word other than "fem" and "masc" gives null, so the
// result has to be tested before use.
TokenPtr TranslatorBase::TN(const std::string& name, std::string_view gender) {
  const std::string word = base::lowerInvariant(gender);
  if (word == "fem") return TN(name, Gender::Feminine);
  if (word == "masc") return TN(name, Gender::Masculine);
  return nullptr;
}
TokenPtr TranslatorBase::TS(std::optional<Gender> gender) { return TN("", gender); }
TokenPtr TranslatorBase::TS(std::string_view gender) { return TN("", gender); }

bool TranslatorBase::Exists(const std::string& bundle, const std::string& key) {
  return Exists(Current(), bundle, key);
}
std::string TranslatorBase::GetOriginalString(const std::string& bundle, const std::string& key) {
  return GetOriginalString(Current(), bundle, key);
}

Translator::Translator(FindResource findResource, std::shared_ptr<const LocaleSelectorBase> selector,
                       std::shared_ptr<const LocalizationSettings> settings, ListLocaleFiles listFiles)
    : findResource_(std::move(findResource)),
      selector_(std::move(selector)),
      settings_(std::move(settings)),
      listFiles_(std::move(listFiles)) {}

// A null locale, a culture without strings and an unknown bundle all give null. The result shares
// ownership, so the localizer stays alive for the caller even if its bundle is unloaded meanwhile.
Translator::LocalizerPtr Translator::GetLocalizer(const LocalePtr& locale, const std::string& bundle) const {
  const Bundles* bundles = locale ? localizers_.find(locale->Culture.name()) : nullptr;
  const LocalizerPtr* localizer = bundles ? bundles->find(bundle) : nullptr;
  return localizer ? *localizer : nullptr;
}

// Exceptions from Interceptor or the localizer are logged, and the key stands in for the text.
std::string Translator::T(LocalePtr locale, std::string bundle, std::string key, Replacements replacements) {
  try {
    if (Interceptor) Interceptor(locale, bundle, key, replacements);
    if (const LocalizerPtr localizer = GetLocalizer(locale, bundle)) {
      return localizer->Translate(bundle, key, &replacements).value_or("");
    }
    TranslatorLog::Error("Error translating {0}/{1} for {2}.", bundle, key, locale->Code);
  } catch (...) {
    TranslatorLog::Error(std::current_exception(), "Error translating {0}/{1} for {2}.", bundle, key,
                         locale ? locale->Code : std::string());
  }
  return key;
}

// Turns names into the placeholder numbers stored with the string and leaves the rest to T. If the
// string has "who" as 0 and "what" as 1, a lone value for "what" goes to numbered[1], and
// numbered[0] stays a default entry.
std::string Translator::TNamed(const LocalePtr& locale, const std::string& bundle, const std::string& key,
                               const NamedReplacements& replacements) {
  const LocalizerPtr localizer = GetLocalizer(locale, bundle);
  if (!localizer) {
    TranslatorLog::Error("Error translating {0}/{1} for {2}.", bundle, key, locale->Code);
    return key;
  }
  Replacements numbered;
  const NamedParameters* names = localizer->GetNamedReplacements(bundle, key);
  if (names && !replacements.empty()) {
    numbered.resize(names->size());
    for (const auto& [name, value] : replacements) {
      const int32_t* index = names->find(name);
      // Names that the string does not know are skipped. The number comes from the package file,
      // and reading does not compare it with the number of names, so without this test it could
      // point outside the list.
      if (index && *index >= 0 && static_cast<size_t>(*index) < numbered.size()) numbered[*index] = value;
    }
  }
  return T(locale, bundle, key, std::move(numbered));
}

TokenPtr Translator::TK(LocalePtr locale, std::string bundle, std::string key,
                        const std::optional<base::Decimal>& count) {
  try {
    // A token takes no replacements; Interceptor gets a list all the same, and its contents are
    // ignored.
    Replacements unused;
    if (Interceptor) Interceptor(locale, bundle, key, unused);
    if (const LocalizerPtr localizer = GetLocalizer(locale, bundle))
      return localizer->CreateTokenDecimal(bundle, key, count);
    TranslatorLog::Error("Error creating token for {0}/{1}.", bundle, key);
  } catch (...) {
    TranslatorLog::Error(std::current_exception(), "Error creating token for {0}/{1}.", bundle, key);
  }
  // Not null, so that the caller can go on with the token.
  return std::make_shared<LocalizerToken>(locale, "");
}

// False can mean an unknown key or a bundle without a localizer; only the second is logged here.
bool Translator::Exists(const LocalePtr& locale, const std::string& bundle, const std::string& key) {
  if (const LocalizerPtr localizer = GetLocalizer(locale, bundle)) return localizer->Exists(bundle, key);
  TranslatorLog::Error("Error checking if {0}/{1} exists.", bundle, key);
  return false;
}

std::string Translator::GetOriginalString(const LocalePtr& locale, const std::string& bundle, const std::string& key) {
  if (const LocalizerPtr localizer = GetLocalizer(locale, bundle))
    return localizer->GetOriginalString(bundle, key).value_or("");
  TranslatorLog::Error("Error translating {0}/{1} for {2}.", bundle, key, locale->Code);
  return key;
}

std::string Translator::Truncate(const std::string& text, int limit, int modRange) {
  // No bundle is given, so the first localizer of the current culture does the work; without one,
  // the text stays uncut.
  const Bundles* bundles = localizers_.find(Current()->Culture.name());
  return bundles && !bundles->empty() ? (*bundles->begin()).second->Truncate(text, limit, modRange) : text;
}

// Removes the old strings before it reads the new ones and does not bring them back on failure.
// Loading stops at the first file that fails.
Result<LoadError> Translator::ReloadStrings(LocalePtr locale, const base::OptText& bundle) {
  using Outcome = Result<LoadError>;
  if (!locale) locale = Current();
  TranslatorLog::Trace("Reloading all strings for locale {0}.", locale->Code);
  if (bundle) {
    localizers_[locale->Culture.name()].remove(*bundle);
  } else {
    localizers_.set(locale->Culture.name(), Bundles());
  }

  std::vector<std::string> paths;
  // Paths from `listFiles_` are used as they are. Those from the manifest, one on each line, still
  // lack the locale code, which LoadStringsFromPath adds.
  if (listFiles_) {
    paths = listFiles_(locale->Code);
  } else {
    const StreamResult manifest = findResource_(settings_->ManifestFile);
    if (!manifest.IsSuccessful()) return Outcome::Error(manifest.ErrorInfo());
    paths = base::split(base::replaceAll(manifest.SuccessValue(), "\r", ""), "\n", base::EmptyParts::Drop);
  }
  for (const std::string& path : paths) {
    const Outcome loaded = LoadStringsFromPath(path, locale, bundle, listFiles_ != nullptr);
    if (!loaded.IsSuccessful()) return loaded;
  }
  return Outcome::Success();
}

Result<LoadError> Translator::LoadStringsFromPath(std::string path, const LocalePtr& locale,
                                                  const base::OptText& bundle, bool isPreformatted) {
  using Outcome = Result<LoadError>;
  // Taken before the locale code is added: "Text/Dialogs" belongs to the bundle "Dialogs" and is
  // read from "Text/Dialogs/fr" for the code "fr". Without a slash, npos + 1 is 0 and the whole
  // path is the name.
  const std::string fileName = path.substr(path.rfind('/') + 1);
  if (bundle && *bundle != fileName) return Outcome::Success();
  if (!isPreformatted) path += "/" + locale->Code;
  TranslatorLog::Debug("Loading strings for locale {0}, bundle {1} from {2}.", locale->Code, bundle.value_or(""), path);

  const StreamResult file = findResource_(path);
  if (!file.IsSuccessful()) {
    TranslatorLog::Warn(file.ErrorInfo()->Message);
    return Outcome::Error(file.ErrorInfo());
  }
  const LocalizerPtr* existing = localizers_[locale->Culture.name()].find(fileName);
  const LocalizerPtr localizer = existing ? *existing : std::make_shared<FastLocalizer>(locale, settings_);
  const Outcome loaded = localizer->LoadStringData(file.SuccessValue());
  if (!loaded.IsSuccessful()) {
    // Without a bundle this drops the whole locale, including the files loaded before this one.
    UnloadStrings(locale, bundle);
    return loaded;
  }
  Bundles& bundles = localizers_[locale->Culture.name()];
  // One file can hold several bundles, so the localizer is entered under each name it reports, not
  // just under the file name.
  for (const std::string& name : localizer->GetBundles()) bundles.set(name, localizer);
  return Outcome::Success();
}

// Clears the whole culture first and takes the path without adding the locale code. If loading
// fails, the old strings are not restored.
Result<LoadError> Translator::ReplaceStrings(const LocalePtr& locale, const std::string& path) {
  localizers_.set(locale->Culture.name(), Bundles());
  return LoadStringsFromPath(path, locale, {}, true);
}

// A null locale means the current one; without a bundle, everything loaded for the culture goes.
void Translator::UnloadStrings(LocalePtr locale, const base::OptText& bundle) {
  if (!locale) locale = Current();
  if (!bundle) {
    localizers_.remove(locale->Culture.name());
  } else if (Bundles* bundles = localizers_.find(locale->Culture.name())) {
    bundles->remove(*bundle);
  }
}

}  // namespace sdk::localization
