// The service marks bad words: "what a <profanity>mess</profanity>".
#include "base/text/text.h"
#include "game/neighbours/chat/chat_manager.h"

namespace game {

// The word with the letters that directly adjoin it. `text` is without the word, which was at `index`; letters before
// it only count if others follow it.
static std::string wordAround(std::u16string_view text, size_t index, std::u16string_view word) {
  size_t from = index;
  while (from > 0 && from < text.size() && !base::isSpace(text[from])) --from;
  size_t to = index;
  while (to < text.size() && !base::isSpace(text[to])) ++to;
  std::u16string wholeWord(text.substr(from, index - from));
  wholeWord += word;
  wholeWord += text.substr(index, to - index);
  return std::string(base::trim(base::fromUtf16(wholeWord)));
}

std::string ChatManager::ParseConversationProfanity(std::string message, const std::vector<std::string>* whitelist) {
  constexpr std::u16string_view kOpen = u"<profanity>", kClose = u"</profanity>";
  std::u16string text = base::toUtf16(message);
  while (true) {
    const size_t close = text.find(kClose), first = text.find(kOpen);
    if (first == text.npos || close == text.npos || close < first) return base::fromUtf16(text);
    const size_t open = text.rfind(kOpen, close);  // the innermost one
    const size_t begin = open + kOpen.size();
    std::u16string word = text.substr(begin, close - begin);
    text.erase(open, close + kClose.size() - open);
    const auto isAllowed = [&] {
      if (!whitelist) return false;
      const std::string candidate = wordAround(text, open, word);
      return std::any_of(whitelist->begin(), whitelist->end(),
                         [&](const std::string& allowed) { return base::equalIgnoringCase(allowed, candidate); });
    };
    if (FilterChat && !isAllowed()) word.assign(word.size(), u'*');
    text.insert(open, word);
  }
}

}  // namespace game
