/*
 * Decides which appenders receive a log line, using an ordered list of rules that match the
 * logger's name, the level and the player. Rules come from code or from text lines; the appenders,
 * the current Config and the player ID sit in one process-wide State. GetAppenders combines them
 * into a bit mask for each level, where bit i stands for the appender at index i. Changing the
 * rules, the player or the current Config, or registering a new key, raises a counter and an
 * event, so that holders of masks can compute them again.
 */
#include "sdk/tasks/logging/config.h"

#include <algorithm>
#include <cstdio>
#include <mutex>

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {
namespace {

struct State {
  // Held only for single reads and writes, never during callbacks.
  std::mutex lock;
  std::vector<std::pair<std::string, std::shared_ptr<IAppender>>> appenders;  // the index of an appender never changes
  std::shared_ptr<Config> current;
  base::OptText playerId;
  base::Event<> changed;
  // Grows with each raiseChanged, so a reader can compare it with a remembered value instead of
  // subscribing to `changed`.
  std::atomic<uint32_t> changes{0};

  // The first reader creates the default rules and their appender. If that logs on the same thread, it gets the
  // unfinished rules.
  std::recursive_mutex starting;
  std::shared_ptr<Config> unfinishedRules;
};

State& state() {
  static auto* instance = new State;  // never destroyed, as lines are written until the program ends
  return *instance;
}

// Registration and rules both pass their keys through here, so " Console " in a rule finds the
// appender registered as "console".
std::string keyOf(std::string_view text) { return base::lowerInvariant(base::trim(text)); }

std::set<std::string> itemsOf(std::string_view text) {
  std::set<std::string> items;
  for (const std::string& item : base::split(text, ",")) items.emplace(base::trim(item));
  return items;
}

// Accepts a name in any case or a number. The number is not checked against the range:
// GetAppenders compares it as an integer, so an enabling rule at or above kLogLevels reaches no
// level.
LogLevel levelOf(std::string_view text) {
  if (const auto level = base::parseNameIgnoringCase<LogLevel>(base::trim(text))) return *level;
  int32_t number = 0;
  if (base::parse(text, number) != base::Parse::Ok)
    throw base::BadFormat("Unknown log level " + std::string(text) + ".");
  return static_cast<LogLevel>(number);
}

}  // namespace

// The values of a rule, built before the constructor's member initialisers run. A pattern that
// fails to compile can thus be caught and replaced, which a catch around the initialisers
// themselves could not do.
struct Config::LogConfig::Parts {
  bool isEnabled;
  LogLevel level;
  base::Pattern pattern;
  std::set<std::string> appenders;
  std::optional<std::set<std::string>> playerIds;

  static Parts made(bool isEnabled, LogLevel level, std::string_view pattern, const std::set<std::string>& appenders,
                    std::optional<std::set<std::string>> playerIds, bool safeMode) {
    try {
      Parts parts{isEnabled, level, base::Pattern(pattern), {}, std::move(playerIds)};
      for (const std::string& key : appenders) parts.appenders.insert(keyOf(key));
      return parts;
    } catch (const base::Error& e) {
      if (!safeMode) throw;
      std::fprintf(stderr, "Error while creating LogConfig instance: %s Default empty log config was created.\n",
                   e.what());
      // This rule changes no mask: its pattern matches no character and its appender set is empty.
      return {false, LogLevel::Trace, base::Pattern("[^\\s\\S]"), {}, std::set<std::string>()};
    }
  }
};

Config::LogConfig::LogConfig(Parts parts)
    : Enable(parts.isEnabled),
      Level(parts.level),
      Pattern(std::move(parts.pattern)),
      Appenders(std::move(parts.appenders)),
      PlayerIds(std::move(parts.playerIds)) {}

Config::LogConfig::LogConfig(bool enable, LogLevel level, std::string_view pattern,
                             const std::set<std::string>& appenders, std::optional<std::set<std::string>> playerIds,
                             bool safeMode)
    : LogConfig(Parts::made(enable, level, pattern, appenders, std::move(playerIds), safeMode)) {}

Config::Rule Config::RuleFor(const std::string& appender, LogLevel level, std::string_view pattern,
                             std::optional<std::set<std::string>> playerIds) {
  constexpr bool enable = true, safeMode = true;
  return std::make_shared<LogConfig>(enable, level, pattern, std::set{appender}, std::move(playerIds), safeMode);
}

std::vector<Config::Rule> Config::LogConfigs() const {
  const std::lock_guard guard(state().lock);
  return rules_;
}

// Rules are compared by pointer, so two separate objects with equal contents can both be added.
// Order matters, as GetAppenders applies the rules from first to last.
bool Config::AddLogConfig(const Rule& rule) {
  if (!rule) return false;
  {
    const std::lock_guard guard(state().lock);
    if (std::find(rules_.begin(), rules_.end(), rule) != rules_.end()) return false;
    rules_.push_back(rule);
  }
  // Raised after the lock is released, because a handler may call LogConfigs or GetAppenders,
  // which take the same non-recursive mutex.
  raiseChanged();
  return true;
}

bool Config::RemoveLogConfig(const Rule& rule) {
  {
    const std::lock_guard guard(state().lock);
    if (!rule || std::erase(rules_, rule) == 0) return false;
  }
  raiseChanged();
  return true;
}

std::array<uint32_t, kLogLevels> Config::GetAppenders(std::string_view name) const {
  std::array<uint32_t, kLogLevels> masks{};
  if (name.empty()) return masks;
  std::vector<Rule> rules;
  std::vector<std::string> keys;
  base::OptText playerId;
  {
    // Copies everything under the lock and matches the patterns after it, since a search can run
    // until it times out.
    const std::lock_guard guard(state().lock);
    rules = rules_;
    for (const auto& [key, appender] : state().appenders) keys.push_back(key);
    playerId = state().playerId;
  }
  for (const Rule& rule : rules) {
    // A missing or empty player list admits every player. Otherwise a player ID must be set and be
    // in the list, with the same case.
    if (rule->PlayerIds && !rule->PlayerIds->empty() && !(playerId && rule->PlayerIds->contains(*playerId))) continue;
    try {
      if (!rule->Pattern.isFoundIn(name)) continue;
    } catch (const base::TimedOut&) {
      // A pattern that takes too long counts as not matching; the other rules still apply.
      continue;
    }
    uint32_t appenderMask = 0;
    for (size_t i = 0; i < keys.size(); ++i)
      appenderMask |= static_cast<uint32_t>(rule->Appenders.contains(keys[i])) << i;
    // An enabling rule adds its appenders from its level upwards, a disabling one removes them
    // from its level downwards, and later rules win. With the keys console and file, enabling file
    // at level 1 sets bit 1 (value 2) in levels 1 and up. A following disable of file at level 2
    // clears it in levels 0 to 2, so it stays from level 3 on.
    for (int level = 0; level < kLogLevels; ++level) {
      if (rule->Enable && level >= static_cast<int>(rule->Level)) masks[level] |= appenderMask;
      if (!rule->Enable && level <= static_cast<int>(rule->Level)) masks[level] &= ~appenderMask;
    }
  }
  return masks;
}

uint32_t Config::GetAppenders(std::string_view name, LogLevel level) const {
  // The unsigned cast lets one comparison reject negative levels as well, as -1 becomes
  // 4294967295.
  return static_cast<uint32_t>(level) < kLogLevels ? GetAppenders(name)[static_cast<int>(level)] : 0;
}

// All or nothing: a base::Error in one line discards the rules read before it. Lines that are
// blank or have fewer than four fields are skipped without an error.
Config::LoadConfigResult Config::Load(const std::vector<std::string>& configLines) {
  std::vector<Rule> rules;
  try {
    for (const std::string& line : configLines) {
      size_t start = 0;
      // The first character of a line is its separator. ";enable;Info;.*;console,file;p1" gives
      // the fields enable, Info, .*, "console,file" and p1; the lists inside a field are split at
      // commas.
      if (!line.empty()) base::nextCode(line, start);
      if (start >= line.size()) continue;
      const auto fields = base::split(std::string_view(line).substr(start), std::string_view(line).substr(0, start));
      if (fields.size() < 4) continue;
      std::optional<std::set<std::string>> players;
      if (fields.size() > 4) players = itemsOf(fields[4]);
      rules.push_back(std::make_shared<LogConfig>(base::equalIgnoringCase(fields[0], "enable"), levelOf(fields[1]),
                                                  fields[2], itemsOf(fields[3]), std::move(players)));
    }
  } catch (const base::Error&) {
    return {nullptr, QLoggerLoadError::InvalidFormat};
  }
  return {std::make_shared<Config>(std::move(rules))};
}

Config::LoadConfigResult Config::LoadFromFile(const std::string& filename) {
  try {
    const std::string text = base::replaceAll(base::readFile(filename), "\r\n", "\n");
    return Load(base::split(text, "\n"));
  } catch (const base::IoError& e) {
    return {nullptr, e.kind() == base::IoKind::NotFound ? QLoggerLoadError::NotFound : QLoggerLoadError::Unknown};
  }
}

std::shared_ptr<Config> Config::Current() {
  State& s = state();
  {
    const std::lock_guard guard(s.lock);
    if (s.current) return s.current;
  }
  // Taken before `lock` and held while the appender is registered, so other threads wait here for
  // finished rules. The creating thread can enter again, for instance from a change handler, and
  // leaves with unfinishedRules instead of recursing.
  const std::lock_guard startGuard(s.starting);
  {
    const std::lock_guard guard(s.lock);
    if (s.current) return s.current;
    if (s.unfinishedRules) return s.unfinishedRules;
    s.unfinishedRules =
        std::make_shared<Config>(std::vector{RuleFor("console", LogLevel::Info, ".*", std::set<std::string>())});
  }
  registerDefaultAppender();
  const std::lock_guard guard(s.lock);
  // SetCurrent does not take `starting`, so it may have stored a config in the meantime, and that
  // one wins.
  if (!s.current) s.current = s.unfinishedRules;
  s.unfinishedRules = nullptr;
  return s.current;
}

// A null config is allowed: the next call of Current then creates the default rules again.
void Config::SetCurrent(std::shared_ptr<Config> config) {
  State& s = state();
  bool hasNoAppenders;
  {
    const std::lock_guard guard(s.lock);
    s.current = std::move(config);
    hasNoAppenders = s.appenders.empty();
  }
  // Must run without the lock, which registerDefaultAppender takes itself.
  if (hasNoAppenders) registerDefaultAppender();
  raiseChanged();
}

base::OptText Config::PlayerId() {
  const std::lock_guard guard(state().lock);
  return state().playerId;
}

void Config::SetPlayerId(base::OptText playerId) {
  {
    const std::lock_guard guard(state().lock);
    state().playerId = std::move(playerId);
  }
  raiseChanged();
}

base::Event<>& Config::OnConfigChanged() { return state().changed; }
uint32_t Config::Changes() { return state().changes.load(std::memory_order_acquire); }

void Config::raiseChanged() {
  // Counted before the event, so a handler that reads Changes already sees the new number.
  state().changes.fetch_add(1, std::memory_order_acq_rel);
  // If one handler fails, the other loggers must still get the new rules.
  state().changed.raiseGuarded(nullptr);
}

bool Config::RegisterAppender(std::string_view key, std::shared_ptr<IAppender> appender) {
  if (key.data() == nullptr || !appender) return false;
  // The cast also matches classes derived from ConsoleAppender. Where the registry has no
  // replacement, the given appender is kept.
  if (dynamic_cast<ConsoleAppender*>(appender.get())) {
    if (auto console = TypeRegistry::TryResolve<IAppender>("Qorvane.Core.QLogger.KilnConsoleAppender")) {
      console->WriteMessage(
          LogLevel::Warn, FullName,
          "NO LONGER SUPPORTED: RegisterAppender() called with ConsoleAppender inside of Kiln.  ConsoleAppender is "
          "now stdout-only; KilnConsoleAppender must be used in Kiln.  The given appender has been swapped with "
          "KilnConsoleAppender instead.  Please change all RegisterAppender() calls made within Kiln to use "
          "KilnConsoleAppender rather than ConsoleAppender.",
          nullptr);
      appender = std::move(console);
    }
  }
  const std::string name = keyOf(key);
  {
    const std::lock_guard guard(state().lock);
    auto& appenders = state().appenders;
    if (appenders.size() >= MaxAppenders) return false;
    const auto found =
        std::find_if(appenders.begin(), appenders.end(), [&](const auto& entry) { return entry.first == name; });
    if (found != appenders.end()) {
      // The key keeps its index, so existing masks stay valid and no change is raised. The swap
      // leaves the old appender in the parameter, whose last reference is then dropped after the
      // lock is released.
      found->second.swap(appender);
      return true;
    }
    appenders.emplace_back(name, std::move(appender));
  }
  raiseChanged();
  return true;
}

void Config::registerDefaultAppender() {
  {
    // Keeps an existing appender: the first line may come from a thread that cannot create the engine's.
    const std::lock_guard guard(state().lock);
    for (const auto& [key, appender] : state().appenders) {
      if (key == "console") return;
    }
  }
  auto console = TypeRegistry::TryResolve<IAppender>("Qorvane.Core.QLogger.KilnConsoleAppender");
  RegisterAppender("console", console ? std::move(console) : std::make_shared<ConsoleAppender>());
}

std::shared_ptr<IAppender> Config::GetAppender(int index) {
  const std::lock_guard guard(state().lock);
  const auto& appenders = state().appenders;
  return index >= 0 && index < static_cast<int>(appenders.size()) ? appenders[index].second : nullptr;
}

void Config::ClearAppenders() {
  // Declared before the guard and so destroyed after it: destructors of appenders run without the
  // lock and may call back into Config.
  std::vector<std::pair<std::string, std::shared_ptr<IAppender>>> old;
  const std::lock_guard guard(state().lock);
  old.swap(state().appenders);
}

// Position i in the copy belongs to bit i of the masks from GetAppenders. The shared pointers keep
// the appenders alive after they are replaced or cleared.
std::vector<std::shared_ptr<IAppender>> Config::CompileAppenders() {
  const std::lock_guard guard(state().lock);
  std::vector<std::shared_ptr<IAppender>> appenders;
  for (const auto& [key, appender] : state().appenders) appenders.push_back(appender);
  return appenders;
}

}  // namespace sdk
