// A program that dies leaves a file that says why: the signal or the exception, the calls that led there, and what it
// was told to remember. The next start finds it.
//
//   CrashFile crashFile(folder + "/crash.txt");
//   crashFile.remember("Player 42. App paused.");
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

class CrashFile {
 public:
  static constexpr size_t kMaxTextBytes = 8 << 10;  // longer texts lose their beginning

  // One at a time in a program. Nothing is written before the end.
  explicit CrashFile(std::string path);
  ~CrashFile();
  CrashFile(const CrashFile&) = delete;

  void remember(std::string_view text);  // replaces the previous text; call from one thread only
  // Returns and deletes the report of an earlier crash.
  static std::optional<std::string> take(const std::string& path);
};

}  // namespace base
