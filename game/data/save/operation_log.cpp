/*
 * Builds the log text of an operation by letting each entry append itself to one string, and cuts
 * that string into numbered messages when it grows too long. Also keeps a short list of recent
 * results.
 */
#include "game/data/save/operation_log.h"

#include "base/data/guid.h"
#include "base/text/text.h"

namespace game {

void OperationLog::Entry::WriteTo(std::string& out) const {
  static constexpr std::string_view letters[] = {"T ", "D ", "I ", "W ", "E "};
  // Only an entry that begins a line gets the level's letter, so a line pieced together with
  // `Append` carries the letter of its first piece.
  if (out.empty() || out.back() == '\n') {
    const auto level = static_cast<size_t>(LogLevel);
    out += level < std::size(letters) ? letters[level] : "? ";
  }
  out += Text();
  if (NewLine) out += '\n';
}

std::string OperationLog::TextSince(size_t entry) const {
  std::string text;
  for (; entry < Entries.size(); ++entry) Entries[entry].WriteTo(text);
  return text;
}

void OperationLog::MakeLogCall(sdk::Logger& logger) const {
  if (Entries.empty() || !logger.IsEnabled(LogLevel)) return;
  const std::string id = base::Guid::random().text();
  int part = 1;
  std::string text;
  size_t length = 0;  // in UTF-16 units, like the receiver's limit
  for (const Entry& entry : Entries) {
    const size_t before = text.size();
    entry.WriteTo(text);
    length += base::utf16Length(std::string_view(text).substr(before));
    if (length > kMaxLength) {
      // Takes the last entry back out; it opens the next part whole, even if it alone exceeds the
      // limit.
      text.resize(before);
      text += part == 1 ? "(continued..." + id + ")\n" : "(continued...)\n";
      logger.Log(LogLevel, "{0}", text);
      text = "Log " + id + ", Part " + std::to_string(++part) + "\n";
      entry.WriteTo(text);
      length = base::utf16Length(text);  // also of the level's letters, which the entry may have lacked before
    }
  }
  if (!text.empty()) logger.Log(LogLevel, "{0}", text);
}

// With 10 to keep and 10 stored, the oldest goes before the new one is added. A negative number
// keeps all, like 0.
void RecentResults::AddResult(std::string result) {
  while (NumberToKeep > 0 && Results.size() >= static_cast<size_t>(NumberToKeep)) Results.erase(Results.begin());
  Results.push_back(std::move(result));
}

}  // namespace game
