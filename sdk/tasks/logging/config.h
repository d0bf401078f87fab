// Decides which lines reach which appenders: a registry of appenders by key, and an ordered list of rules.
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

  // A rule: turns its appenders on from its level upwards, or off from its level downwards, for loggers whose name
  // matches the pattern. Immutable.
  class LogConfig {
   public:
    // Throws BadFormat for an invalid pattern; in safe mode the rule then matches nothing.
    LogConfig(bool enable, LogLevel level, std::string_view pattern, const std::set<std::string>& appenders,
              std::optional<std::set<std::string>> playerIds = std::nullopt, bool safeMode = false);

    const bool Enable;
    const LogLevel Level;
    const base::Pattern Pattern;
    const std::set<std::string> Appenders;                 // trimmed, in lower case
    const std::optional<std::set<std::string>> PlayerIds;  // if not empty, only for these players

   private:
    struct Parts;
    explicit LogConfig(Parts parts);
  };
  using Rule = std::shared_ptr<const LogConfig>;

  struct LoadConfigResult {
    std::shared_ptr<Config> Loaded;  // null on failure
    QLoggerLoadError Error = QLoggerLoadError::None;
    bool IsSuccessful() const { return Loaded != nullptr; }
  };

  explicit Config(std::vector<Rule> rules = {}) : rules_(std::move(rules)) {}

  std::vector<Rule> LogConfigs() const;
  bool AddLogConfig(const Rule& rule);     // false if it is null or already there
  bool RemoveLogConfig(const Rule& rule);  // false if it is not there
  uint32_t GetAppenders(std::string_view name, LogLevel level) const;
  std::array<uint32_t, kLogLevels> GetAppenders(std::string_view name) const;  // for all levels

  // Lines like "|enable|Info|.*|console": the first character is the separator, followed by the switch, the lowest
  // level (for "disable": the highest), a pattern for logger names, appender keys and, optionally, player ids. Does not
  // activate the rules.
  static LoadConfigResult Load(const std::vector<std::string>& configLines);
  static LoadConfigResult LoadFromFile(const std::string& filename);

  // Sends these lines to one appender. With an invalid pattern, the rule matches nothing.
  static Rule RuleFor(const std::string& appender, LogLevel level, std::string_view pattern,
                      std::optional<std::set<std::string>> playerIds = {});

  // By default: Info and above to "console".
  static std::shared_ptr<Config> Current();
  static void SetCurrent(std::shared_ptr<Config> config);
  static base::OptText PlayerId();
  static void SetPlayerId(base::OptText playerId);
  // Raised after any change that may affect where lines go, on the thread that made it.
  static base::Event<>& OnConfigChanged();
  static uint32_t Changes();  // number of changes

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
