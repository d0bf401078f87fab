// The log lines of one operation on the save. They are written together at its end, at the highest level among them: a
// successful operation logs nothing visible, while one error brings all its lines.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/text/format.h"
#include "sdk/tasks/logging/log.h"

namespace game {

class OperationLog {
 public:
  static constexpr size_t kMaxLength = 8000;  // characters of one message

  struct Entry {
    sdk::LogLevel LogLevel;
    std::function<std::string()> Text;  // formatted only when it is written
    bool NewLine;
    void WriteTo(std::string& out) const;
  };

  std::vector<Entry> Entries;
  sdk::LogLevel LogLevel = sdk::LogLevel::Trace;

  void AppendLine(sdk::LogLevel level, std::string text) { add(level, text, true); }
  void Append(sdk::LogLevel level, std::string text) { add(level, text, false); }
  // Arguments are copied and kept until the end.
  template <class... A>
  void AppendLineFormat(sdk::LogLevel level, std::string_view format, A... args) {
    add(level, formatLater(format, std::move(args)...), true);
  }
  template <class... A>
  void AppendFormat(sdk::LogLevel level, std::string_view format, A... args) {
    add(level, formatLater(format, std::move(args)...), false);
  }

  void Warn(std::string text) { AppendLine(sdk::LogLevel::Warn, std::move(text)); }

  std::string TextSince(size_t entry) const;
  void MakeLogCall(sdk::Logger& logger) const;

 private:
  template <class... A>
  static std::function<std::string()> formatLater(std::string_view format, A... args) {
    return [format = std::string(format), args...] { return base::format(format, args...); };
  }
  void add(sdk::LogLevel level, std::string text, bool newLine) {
    add(
        level, [text = std::move(text)] { return text; }, newLine);
  }
  void add(sdk::LogLevel level, std::function<std::string()> text, bool newLine) {
    if (level > LogLevel) LogLevel = level;
    Entries.push_back({level, std::move(text), newLine});
  }
};

// The last results, for inspecting a running game.
class IRecentResults {
 public:
  virtual ~IRecentResults() = default;
  virtual void AddResult(std::string result) = 0;
};

class RecentResults final : public IRecentResults {
 public:
  int32_t NumberToKeep = 10;  // 0: all
  std::vector<std::string> Results;
  void AddResult(std::string result) override;
};

}  // namespace game
