// A program that dies leaves a file that says why: the signal or the exception, the calls that led there, and what it
// was told to remember. The next start finds it.
//
//   LastWords words(folder + "/crash.txt");
//   words.remember("Player 42. App paused.");
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

class LastWords {
 public:
  static constexpr size_t kRemembered = 8 << 10;  // of a longer text the end

  // One at a time in a program. Nothing is written before the end.
  explicit LastWords(std::string path);
  ~LastWords();
  LastWords(const LastWords&) = delete;

  void remember(std::string_view text);  // in place of what it was told before; from one thread
  // Of a program that died earlier; the file has gone then.
  static std::optional<std::string> take(const std::string& path);
};

}  // namespace base
