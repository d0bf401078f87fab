// Which lines reach which appenders: a registry of appenders under short keys and an ordered list of rules.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/event.h"
#include "base/text/pattern.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/appender.h"

namespace sdk {

enum class QLoggerLoadError : int32_t { None = 1, Unknown = -1, NotFound = -2, InvalidFormat = -3 };

class Config {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.QLogger.Config";
  static constexpr int MaxAppenders = 31;

  // Switches its appenders on for its level and above, or off for its level and below, for the loggers whose name the
  // pattern is found in. Never changes.
  class LogConfig {
   public:
    // Throws BadFormat for a broken pattern; in safe mode it becomes a rule that matches nothing.
    LogConfig(bool enable, LogLevel level, std::string_view pattern, const std::set<std::string>& appenders,
              std::optional<std::set<std::string>> playerIds = std::nullopt, bool safeMode = false);

    const bool Enable;
    const LogLevel Level;
    const base::Pattern Pattern;
    const std::set<std::string> Appenders;                 // lower case, without blanks at the ends
    const std::optional<std::set<std::string>> PlayerIds;  // when there are any, only for these players

   private:
    struct Parts;
    explicit LogConfig(Parts parts);
  };
  using Rule = std::shared_ptr<const LogConfig>;

  struct LoadConfigResult {
    std::shared_ptr<Config> Loaded;  // none when it failed
    QLoggerLoadError Error = QLoggerLoadError::None;
    bool IsSuccessful() const { return Loaded != nullptr; }
  };

  explicit Config(std::vector<Rule> rules = {}) : rules_(std::move(rules)) {}

  std::vector<Rule> LogConfigs() const;
  bool AddLogConfig(const Rule& rule);     // false: none, or there already
  bool RemoveLogConfig(const Rule& rule);  // false: not there
  uint32_t GetAppenders(std::string_view name, LogLevel level) const;
  std::array<uint32_t, kLogLevels> GetAppenders(std::string_view name) const;  // of all levels at once

  // Lines "|enable|Info|.*|console": the first sign separates the switch, the lowest level (of "disable": the highest),
  // a pattern for logger names, appender keys and, optionally, player ids. Loading does not make the rules current.
  static LoadConfigResult Load(const std::vector<std::string>& configLines);
  static LoadConfigResult LoadFromFile(const std::string& filename);

  // Until one is set: Info and above to "console".
  static std::shared_ptr<Config> Current();
  static void SetCurrent(std::shared_ptr<Config> config);
  static base::OptText PlayerId();
  static void SetPlayerId(base::OptText playerId);
  // Raised after whatever may send lines elsewhere, on the thread that changed it.
  static base::Event<>& OnConfigChanged();
  static uint32_t Changes();  // counts them

  // False without key or appender, or when 31 are registered.
  static bool RegisterAppender(std::string_view key, std::shared_ptr<IAppender> appender);
  static std::shared_ptr<IAppender> GetAppender(int index);
  static void ClearAppenders();
  static std::vector<std::shared_ptr<IAppender>> CompileAppenders();

 private:
  static void raiseChanged();
  static void registerDefaultAppender();
  std::vector<Rule> rules_;
};

}  // namespace sdk
