/*
 * Turns a stored text with numbered placeholders into the final text of one locale. Translate
 * collects the attributes of the tokens among the replacements, lets the lookup choose a variation
 * for them, and hands it to Substitute, which gets the text of each token from TokenText and joins
 * it to its surroundings. Tokens are changed on the way: their attributes are merged and their
 * values stored. The texts come from one lookup, which LoadStringData fills, so packages must be
 * loaded before texts can be found.
 */
#include "sdk/localization/fast_localizer.h"

#include "base/text/number.h"
#include "sdk/localization/package_file.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::localization {
namespace {

std::string valueText(const base::Any& value, const base::Culture& culture) {
  if (const auto* number = value.as<double>()) return base::toText(*number, culture);
  if (const auto* number = value.as<float>()) return base::toText(*number, culture);
  if (const auto* number = value.as<base::Decimal>()) return number->text(culture);
  if (const auto* number = value.as<int64_t>()) return base::toText(*number, culture);
  if (const auto* number = value.as<int32_t>()) return base::toText(int64_t{*number}, culture);
  return value.text();
}

// The number of a placeholder, usually a plain digit. -1 if it is not a number.
int32_t placeNumber(std::string_view inner, const base::Culture& culture) {
  if (inner.size() == 1 && inner[0] >= '0' && inner[0] <= '9') return inner[0] - '0';
  int32_t number = -1;
  return base::parse(inner, number, base::kInteger, culture) == base::Parse::Ok ? number : -1;
}

// Only a first look: a byte of a non-ASCII character is negative as signed char, yet the character
// may have no capital. The text must not be empty.
bool mayNeedCapital(std::string_view text) {
  const char first = text[0];
  return static_cast<signed char>(first) < 0 || (first >= 'a' && first <= 'z');
}

// Removes the last word from the text being built, so that it can be contracted with the next one.
struct Antecedent {
  std::string word;
  bool usesSpace = false;

  // With "Wir gehen zu " the word is "zu", the output keeps "Wir gehen " and usesSpace is true;
  // without the last space only usesSpace differs. The caller must append the word again, alone or
  // contracted.
  explicit Antecedent(std::string& output) {
    size_t space = output.rfind(' ');
    if (space != std::string::npos && space + 1 == output.size()) {
      const size_t earlier = space == 0 ? 0 : output.rfind(' ', space - 1);
      // If the output is a single space, both positions are 0; without the minimum, the length
      // below would wrap around.
      const size_t from = earlier == std::string::npos ? 0 : std::min(earlier + 1, space);
      word = output.substr(from, space - from);
      usesSpace = true;
      space = earlier;
    } else {
      word = output.substr(space + 1);
    }
    output.resize(space + 1);  // leaves nothing if there was no space
  }
};

}  // namespace

FastLocalizer::FastLocalizer(LocalePtr locale, std::shared_ptr<const LocalizationSettings> settings)
    : locale_(std::move(locale)), settings_(std::move(settings)) {}

base::OptText FastLocalizer::Translate(const std::string& bundle, const std::string& key,
                                       Replacements* replacements) const {
  auto stored = lookup_->GetString(bundle, key);
  base::OptText text;
  if (replacements && !replacements->empty() && stored) {
    std::vector<LocStringAttributes> attributes;
    attributes.reserve(replacements->size());
    for (size_t i = 0; i < replacements->size(); ++i) {
      const TokenPtr* token = (*replacements)[i].as<TokenPtr>();
      if (!token || !*token) {
        // An empty entry keeps the indexes equal to those of the replacements.
        attributes.emplace_back();
        continue;
      }
      // A reference, so the merge and the default plural stay in the token.
      LocStringAttributes& tokenAttributes = (*token)->Attributes;
      tokenAttributes.Merge(lookup_->GetReplacementAttributes(bundle, key, i));
      if (!tokenAttributes.Plural()) tokenAttributes.SetPlural(Plural::Singular);
      attributes.push_back(tokenAttributes);
    }
    stored = lookup_->GetBestVariation(bundle, key, true, attributes);
    // Must happen before Substitute, which reads the replacements and, through TokenText, the
    // attributes of their tokens.
    for (size_t i = 0; i < attributes.size(); ++i) {
      const TokenPtr* token = (*replacements)[i].as<TokenPtr>();
      if (attributes[i].IsSilent()) {
        (*replacements)[i] = {};
      } else if (token && *token && attributes[i].Case()) {
        (*token)->Attributes.SetCase(attributes[i].Case());
      }
    }
    if (stored) text = Substitute(*stored, *replacements, bundle, key);
  } else if (stored) {
    text = std::string(*stored);
  }
  // An empty text counts as missing too. With the setting off, it is returned as it is and nothing
  // is logged.
  if (!settings_->MissingStringsReturnToken || (text && !text->empty())) return text;
  Log<FastLocalizer>::Error("The text {0}/{1} is missing for {2}.", bundle, key, locale_->Code);
  return "[" + key + "]";
}

base::OptText FastLocalizer::TokenText(LocalizerToken& token, size_t index, const std::string& bundle,
                                       const std::string& key) const {
  // Merged first, because the attributes of this place can bring the plural and the possessive
  // flag that are read below.
  token.Attributes.Merge(lookup_->GetReplacementAttributes(bundle, key, index));
  if (!token.Value) {
    if (!token.Attributes.Plural()) token.Attributes.SetPlural(Plural::Singular);
    token.Value = token.LookupValue();
  }
  if (token.Attributes.IsPossessive() && locale_->Substituter) {
    if (!token.Value) throw base::NoObject("A text without a value has no possessive form.");
    token.Value = locale_->Substituter(*token.Value);
  }
  return token.Value;
}

std::string FastLocalizer::Substitute(std::string_view input, Replacements& replacements, const std::string& bundle,
                                      const std::string& key) const {
  const base::Culture& culture = locale_->Culture;
  std::vector<base::OptText> texts;  // empty: the token's text is missing
  texts.reserve(replacements.size());
  // Done before the scan, so a token is worked out once even if its placeholder occurs several
  // times.
  for (size_t i = 0; i < replacements.size(); ++i) {
    const TokenPtr* token = replacements[i].as<TokenPtr>();
    if (!token)
      texts.emplace_back(valueText(replacements[i], culture));
    else
      texts.push_back(*token ? TokenText(**token, i, bundle, key) : "");
  }

  static const std::string nothing;
  std::string output;
  output.reserve(input.size() + 16);
  size_t from = 0;
  for (size_t open = input.find('{'); open != std::string::npos; open = input.find('{', from)) {
    output.append(input.substr(from, open - from));
    const size_t close = input.find('}', open);
    if (close == std::string::npos) {
      // A brace that is never closed is dropped and the text after it is kept: "a{b" becomes "ab".
      from = open + 1;
      continue;
    }
    const std::string_view inner = base::trim(input.substr(open + 1, close - open - 1));
    from = close + 1;
    const int32_t number = placeNumber(inner, culture);
    if (number < 0 || static_cast<size_t>(number) >= texts.size()) {
      // No replacement has this number, so the placeholder stays visible, without its inner
      // spaces: "{ name }" gives "{name}".
      output.append("{").append(inner).append("}");
      continue;
    }
    const std::string& text = texts[number] ? *texts[number] : nothing;
    if (locale_->Conjugator && !output.empty()) {
      // A missing text is refused here, while the other branches insert nothing for it.
      if (!texts[number]) throw base::NoObject("A text without a value cannot be joined to the word before it.");
      // The constructor cuts the word off the output, so it must run before the append. With
      // Conjugators::De, "zu " and "der Bahnhof" become "zum Bahnhof".
      const Antecedent before(output);
      output += locale_->Conjugator(before.word, text, before.usesSpace);
    } else if (open == 0 && !text.empty() && mayNeedCapital(text) && base::utf16Length(text) > 1) {
      // The placeholder opens the text, so its first letter becomes a capital: "the door" gives
      // "The door". A text of one UTF-16 unit stays as it is.
      output += culture.upper(base::utf16Substring(text, 0, 1)) + base::utf16Substring(text, 1);
    } else {
      output += text;
    }
  }
  return output.append(input.substr(from));
}

TokenPtr FastLocalizer::CreateTokenDecimal(const std::string& bundle, const std::string& key,
                                           const std::optional<base::Decimal>& count) const {
  auto token = std::make_shared<LocalizerToken>(locale_, lookup_, bundle, key);
  token->SetCountDecimal(count);
  return token;
}

TokenPtr FastLocalizer::CreateToken(const std::string& bundle, const std::string& key,
                                    std::optional<double> count) const {
  auto token = std::make_shared<LocalizerToken>(locale_, lookup_, bundle, key);
  token->SetCount(count);
  return token;
}

const NamedParameters* FastLocalizer::GetNamedReplacements(std::string_view bundle, std::string_view key) const {
  return lookup_->GetNamedReplacements(bundle, key);
}

base::OptText FastLocalizer::GetOriginalString(std::string_view bundle, std::string_view key) const {
  const auto stored = lookup_->GetString(bundle, key);
  if (!stored) return std::nullopt;
  base::OptText text = std::string(*stored);
  const NamedParameters* names = lookup_->GetNamedReplacements(bundle, key);
  if (!names) return text;
  // Only the exact form is replaced: with the name total at index 0, "{0}" becomes "{total}", but
  // "{ 0 }" stays.
  for (const auto& [name, index] : *names) {
    text = base::replaceAll(*text, "{" + std::to_string(index) + "}", "{" + name + "}");
  }
  return text;
}

std::string FastLocalizer::Truncate(const std::string& text, int limit, int modRange) const {
  // 64 bits keep limit + modRange from overflowing. A text of up to that many UTF-16 units is
  // returned whole.
  const int64_t length = static_cast<int64_t>(base::utf16Length(text)), last = int64_t{limit} + modRange;
  if (last >= length) return text;
  const int64_t start = std::max<int64_t>(int64_t{limit} - modRange, 0);
  const std::string& code = locale_->Code;
  const bool cutsAtStart = code == "th_TH" || code == "th" || code == "ar_EG" || code == "ar";
  const bool writesNoSpaces = code == "zh" || code == "zh_TW" || code == "zh_CN";

  // In scripts without spaces, words are separated by the zero-width space.
  const std::string window = base::utf16Substring(text, start, std::max<int64_t>(last - start, 0));
  const size_t found = window.find(writesNoSpaces ? "\xE2\x80\x8B" : " ");
  int64_t cut = cutsAtStart ? start : limit;
  // The search counts bytes, the cut UTF-16 units. With limit 10 and modRange 3, "The quick brown
  // fox" is searched from unit 7 to 12, and the space at 9 gives "The quick ...". Without a space
  // there, the cut is at the limit, or at 7 for the Thai and Arabic codes.
  if (found != std::string::npos) cut = start + static_cast<int64_t>(base::unitAt(window, found));
  cut = std::max<int64_t>(cut, 0);
  return base::utf16Substring(text, 0, cut) + (base::utf16Substring(text, cut, 1) == " " ? " ..." : "...");
}

Result<LoadError> FastLocalizer::LoadStringData(std::string_view bytes) {
  const auto package = ReadPackage(bytes);
  if (!package.IsSuccessful()) {
    const auto error = package.ErrorInfo();
    const bool isWrongFormat = error->Error == DeserializationError::InvalidFormat;
    return Result<LoadError>::Error(isWrongFormat ? LoadError::InvalidFormat : LoadError::Unknown, error->Message,
                                    nullptr, error->Exception);
  }
  // Reached only with a readable package, so a failed read leaves the lookup unchanged.
  lookup_->Merge(package.SuccessValue());
  return Result<LoadError>::Success();
}

}  // namespace sdk::localization
