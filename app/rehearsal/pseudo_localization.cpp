/*
 * Makes an imitation of another language out of the game's English texts, in memory and without
 * changing the files. The package reads each file through a function that rewrites its words and
 * packs them anew, then loads them under the code of the imitated language. After that applyTexts
 * has to be called again and again, because the game may choose its own texts anew.
 */
#include "app/rehearsal/pseudo_localization.h"

#include <map>

#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/ui/rect.h"
#include "game/shell/translate.h"
#include "sdk/localization/package_file.h"

namespace app {

using namespace sdk::localization;

namespace {

// German words are about half as long again as English ones, short texts twice.
std::string lengthenWord(std::string_view word, size_t textLength) {
  static constexpr std::string_view kLongEnding = "ungsstellenwart";
  // Adding 5 before the division rounds to the nearest: "house" gains (5 * 8 + 5) / 10 = 4 letters
  // in a short text and becomes "houseungs", but gains 2 in a text of 30 or more. Words below
  // three letters stay, and substr stops at the 15 letters of the ending.
  const size_t extra = word.size() < 3 ? 0 : (word.size() * (textLength < 12 ? 8 : textLength < 30 ? 5 : 3) + 5) / 10;
  return std::string(word) + std::string(kLongEnding.substr(0, extra));
}

std::string toArabicLetters(std::string_view word, size_t) {
  static constexpr std::string_view kLetters[] = {"ا", "ب", "ص", "د", "ي", "ف", "غ", "ه", "ي", "ج", "ك", "ل", "م",
                                                  "ن", "و", "ة", "ق", "ر", "س", "ت", "و", "ض", "ش", "خ", "ع", "ز"};
  std::string text;
  // Setting bit 32 makes a letter small, so "C" and "c" both take entry 2. This needs plain Latin
  // letters, which changeWords ensures. The unnamed parameter lets both functions fit there.
  for (const char letter : word) text += kLetters[(letter | 32) - 'a'];
  return text;
}

// Applies `change` to each word, but keeps placeholders like {amount} and tags like <b>.
template <class F>
std::string changeWords(std::string_view text, F&& change) {
  std::string result, word;
  const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  // Also runs between two signs that are no letters; the word is then empty, and both changes
  // return it empty.
  const auto end = [&] {
    result += change(word, text.size());
    word.clear();
  };
  char closing = 0;
  for (const char c : text) {
    if (!closing && isLetter(c)) {
      word += c;
      continue;
    }
    end();
    result += c;
    // Remembers which sign ends the placeholder or tag. In "Pay {amount} now" the letters of
    // "amount" are copied as they are, because the game looks for that name.
    closing = closing ? (c == closing ? '\0' : closing) : c == '{' ? '}' : c == '<' ? '>' : '\0';
  }
  end();
  return result;
}

std::string translated(std::string_view bytes, bool isGerman) {
  const auto read = ReadPackage(bytes);
  const LocPackage& package = read.SuccessOrThrow();
  LocPackage changedPackage = package;
  changedPackage.StringData.clear();
  // From old to new offsets: a text that several keys share is changed once and stays shared. The
  // words are read from `package`, since the copy has lost its own.
  std::map<int32_t, int32_t> places;
  const auto move = [&](int32_t& offset) {
    const auto [found, isNew] = places.try_emplace(offset, 0);
    if (isNew) {
      const std::string_view text = package.GetString(offset);
      found->second =
          changedPackage.AddStringData(isGerman ? changeWords(text, lengthenWord) : changeWords(text, toArabicLetters));
    }
    offset = found->second;
  };
  for (auto& [bundle, texts] : changedPackage.Bundles) {
    if (bundle == "QLocDateTimeFormats") continue;  // patterns, no words
    for (auto& [key, text] : texts.Strings) {
      move(text.Value);
      for (LocVariationEntry& variation : text.Variations) move(variation.StringValue);
    }
  }
  return WritePackage(changedPackage);
}

std::string codeOf(const std::string& language) {
  if (language == "german") return "de_DE";
  if (language == "arabic") return "ar_EG";
  throw base::BadArgument("\"" + language + "\" is neither german nor arabic.");
}

}  // namespace

PseudoLocalization::PseudoLocalization(const std::string& language, const std::string& content)
    : package_(
          {},
          [german = language == "german"](const std::string& path) {
            return StreamResult::Success(translated(base::readFile(path), german));
          },
          [content](const std::string&) {
            return std::vector<std::string>{base::joinPath(content, "text/en_US/game.bytes"),
                                            base::joinPath(content, "program/Localization/Startup/en_US.bytes")};
          }),
      isRightToLeft_(language == "arabic") {
  // Throws for an unknown language before anything is registered or loaded.
  const std::string code = codeOf(language);
  package_.LocaleSelector().RegisterLocale(std::make_shared<const Locale>(code));
  LoadPreferredStrings(package_, code);
}

void PseudoLocalization::applyTexts() {
  // Does nothing until the game has texts, or while these are in place already, so calling it each
  // frame costs little.
  if (!game::Localization() || game::Localization() == &package_) return;
  localizationHold_ = game::UseLocalization(package_);
  engine::mirrorInterface(isRightToLeft_);
}

}  // namespace app
