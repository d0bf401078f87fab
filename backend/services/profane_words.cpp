/*
 * Cuts a text into words, reduces a copy of each word to plain letters and looks that up in a list
 * of stems with common endings. The words are kept as byte ranges of the original text, so callers
 * get them as spelled and can replace them in place, while only isProfane sees the reduced form.
 * No state is kept between calls.
 */
#include "backend/services/profane_words.h"

#include <algorithm>

namespace backend {
namespace {

// In all languages of the game.
constexpr std::string_view kProfane[] = {
    "arschloch", "asshole",    "bastard",  "bitch",  "bullshit",   "cabron",       "cazzo", "coglione", "connard",
    "connasse",  "cunt",       "dickhead", "faggot", "fick",       "ficken",       "fotze", "fuck",     "gilipollas",
    "hurensohn", "merda",      "merde",    "mierda", "motherfuck", "motherfucker", "nigga", "nigger",   "porno",
    "puta",      "putain",     "puto",     "salope", "scheisse",   "schlampe",     "shit",  "slut",     "stronzo",
    "twat",      "vaffanculo", "wanker",   "whore",  "wichser"};
// The empty ending matches the bare stem; "ty" finds "shitty" from "shit".
constexpr std::string_view kEndings[] = {"", "s", "er", "ers", "ed", "ing", "y", "ty", "n", "e", "es"};

// Setting bit 0x20 turns 'A' (0x41) into 'a' (0x61), so one range covers both cases. Bytes of
// non-ASCII characters fall outside it.
bool isLetter(char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }
bool isNonAscii(char c) { return static_cast<unsigned char>(c) >= 0x80; }
// The letter that a sign replaces within a word.
char letterFor(char c) {
  // Paired by position, so both strings must stay equally long: '5' is at index 4, as is 's'.
  // Other characters give 0, which callers use as "no letter".
  static constexpr std::string_view signs = "0134578@$!|", letters = "oieastbasil";
  const size_t found = signs.find(c);
  return found == std::string_view::npos ? 0 : letters[found];
}

// Reduces a word to lower-case letters, and letters repeated three times or more to one.
std::string normalized(std::string_view word) {
  std::string letters;
  size_t run = 0;
  // The third equal letter in a row removes the second, and further ones are dropped: "SHIIIT"
  // becomes "shii", then "shi", then "shit". Pairs stay, as "asshole" needs its own.
  const auto add = [&](char letter) {
    run = !letters.empty() && letters.back() == letter ? run + 1 : 1;
    if (run == 3) letters.pop_back();
    if (run < 3) letters += letter;
  };
  for (size_t i = 0; i < word.size(); ++i) {
    // The sign takes two bytes in UTF-8 and stands for "ss". Neither byte is a letter or a known
    // sign, so nothing more is added for them below, as for dots and apostrophes.
    if (word.substr(i, 2) == "ß") {
      add('s');
      add('s');
    }
    if (isLetter(word[i]))
      add(static_cast<char>(word[i] | 0x20));
    else if (const char letter = letterFor(word[i]))
      add(letter);
  }
  return letters;
}

bool isProfane(std::string_view word) {
  const std::string letters = normalized(word);
  // A word can fit several endings, so all are tried until a stem is in the list. A word without
  // letters leaves an empty stem, which is not listed.
  for (const std::string_view ending : kEndings) {
    if (!letters.ends_with(ending)) continue;
    const std::string_view stem = std::string_view(letters).substr(0, letters.size() - ending.size());
    if (std::ranges::find(kProfane, stem) != std::end(kProfane)) return true;
  }
  return false;
}

// Byte offsets into the text, with end just past the word.
struct WordRange {
  size_t begin, end;
};

// Splits at spaces and punctuation; single letters with one sign in between form one word.
std::vector<WordRange> wordRangesIn(std::string_view text) {
  const auto inWord = [](char c) { return isLetter(c) || isNonAscii(c) || letterFor(c) || c == '\''; };
  std::vector<WordRange> pieces;
  bool isSpelled = false;
  for (size_t begin = 0; begin < text.size();) {
    size_t end = begin;
    while (end < text.size() && inWord(text[end])) ++end;
    if (end == begin) {
      ++begin;
      continue;
    }
    // Scanning resumes behind the signs trimmed below. In "shit!!" the word ends at 4 but next is
    // 6; a lone "!" is kept, as a word has at least one byte.
    const size_t next = end;
    while (end > begin + 1 && (text[end - 1] == '!' || text[end - 1] == '|')) --end;  // at the end it is punctuation
    const bool isSingle = end == begin + 1;
    // Exactly one byte may lie between the letters. "s.h.i.t" starts as 0 to 1, then grows to 3, 5
    // and 7. isSpelled is true only after a piece was stored, so back() is valid.
    if (isSingle && isSpelled && begin == pieces.back().end + 1)
      pieces.back().end = end;
    else
      pieces.push_back({begin, end});
    isSpelled = isSingle;
    begin = next;
  }
  return pieces;
}

}  // namespace

std::vector<std::string> wordsOf(std::string_view text) {
  std::vector<std::string> words;
  for (const auto& [begin, end] : wordRangesIn(text)) words.emplace_back(text.substr(begin, end - begin));
  return words;
}

// Keeps the order of the text, and repeated words stay repeated.
std::vector<std::string> profaneIn(std::string_view text) {
  std::vector<std::string> words = wordsOf(text);
  std::erase_if(words, [](const std::string& word) { return !isProfane(word); });
  return words;
}

std::string replaceProfane(std::string_view text, std::string (*instead)(std::string_view word)) {
  std::string out;
  size_t copied = 0;
  // The ranges ascend without overlapping, so copied only moves forward. In "oh 5h1t now", "oh "
  // is copied, then the replacement, and " now" after the loop.
  for (const auto& [begin, end] : wordRangesIn(text)) {
    const std::string_view word = text.substr(begin, end - begin);
    if (!isProfane(word)) continue;
    out.append(text.substr(copied, begin - copied)).append(instead(word));
    copied = end;
  }
  return out.append(text.substr(copied));
}

// One star per byte, so a non-ASCII character yields several.
std::string starsFor(std::string_view word) { return std::string(word.size(), '*'); }

}  // namespace backend
