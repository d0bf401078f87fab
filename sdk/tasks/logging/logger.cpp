#include <mutex>
#include <unordered_map>

#include "base/io/local_address.h"
#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "sdk/tasks/logging/config.h"

namespace sdk {
namespace {

// Set while the thread is in a log call. Lines logged meanwhile are dropped, so that an appender that logs cannot cause
// an endless loop.
thread_local bool isInsideCall = false;

struct Guard {
  Guard() { isInsideCall = true; }
  ~Guard() { isInsideCall = false; }
};

bool hasPlaceholder(std::string_view message, size_t index) {
  return message.find("{" + std::to_string(index) + "}") != std::string_view::npos;
}

// Inserts the arguments; `error` takes an exception among them that has no placeholder.
std::string formatMessage(std::string_view message, std::span<const LogArg> args, std::exception_ptr& error) {
  std::string extra;
  std::vector<std::string> texts;
  std::vector<base::FormatArg> places;
  texts.reserve(args.size());
  for (size_t i = 0; i < args.size(); ++i) {
    if (const std::exception_ptr thrown = args[i].Exception(); thrown && !hasPlaceholder(message, i)) {
      if (error) {
        extra += "Detected exception in incorrectly formatted log:\n" + DescribeError(thrown) + "\n";
      } else {
        error = thrown;
      }
    }
    texts.push_back(args[i].Text());
    places.push_back(base::formatArg(texts.back()));
  }
  std::string text(message);
  try {
    text = base::formatList(base::Culture::invariant(), message, places.data(), places.size());
  } catch (const base::BadFormat&) {
    // If the pattern is invalid, the unformatted message is still useful.
  }
  return extra.empty() ? text : text + "\n" + extra;
}

}  // namespace

std::string_view LevelText(LogLevel level) {
  static constexpr std::string_view texts[] = {"TRACE", "DEBUG", "INFO", "WARN", "ERROR"};
  return static_cast<uint32_t>(level) < kLogLevels ? texts[static_cast<int>(level)] : std::string_view();
}

Logger::Logger(std::string name) : name_(std::move(name)) {
  forget();
  configSubscription_ = Config::OnConfigChanged().on([this] { forget(); });
}

Logger::~Logger() = default;

void Logger::Dispose() {
  appenders(LogLevel::Trace);
  configSubscription_.end();
}

void Logger::forget() {
  for (auto& mask : appenderMasks_) mask.store(kUnknown, std::memory_order_relaxed);
}

void Logger::configure() const {
  for (;;) {
    const uint32_t change = Config::Changes();
    const auto masks = Config::Current()->GetAppenders(name_);
    uint32_t stacks = 0;
    for (int i = 0; i < Config::MaxAppenders; ++i) {
      const auto appender = std::dynamic_pointer_cast<AppenderBase>(Config::GetAppender(i));
      if (!appender || !appender->UsesStackTrace()) continue;
      for (int level = 0; level < kLogLevels; ++level) {
        if (masks[level] >> i & 1 && appender->UsesStackTraceForLevel(static_cast<LogLevel>(level)))
          stacks |= 1u << level;
      }
    }
    stacks_.store(stacks, std::memory_order_relaxed);
    for (int level = 0; level < kLogLevels; ++level)
      appenderMasks_[level].store(masks[level], std::memory_order_relaxed);
    if (Config::Changes() == change) return;  // else the rules changed while we read them
  }
}

uint32_t Logger::appenders(LogLevel level) const {
  const auto& mask = appenderMasks_[static_cast<int>(level)];
  for (;;) {
    const uint32_t known = mask.load(std::memory_order_relaxed);
    if (known != kUnknown) return known;
    configure();
  }
}

bool Logger::IsEnabled(LogLevel level) const {
  return static_cast<uint32_t>(level) < kLogLevels && appenders(level) != 0;
}

void Logger::writeCall(LogLevel level, std::string_view message, std::span<const LogArg> args) {
  // For calls like ("The purchase failed", e): the exception is attached to the line unless the message has a
  // placeholder for it.
  if (!args.empty() && !isInsideCall && !hasPlaceholder(message, args.size() - 1)) {
    if (std::exception_ptr error = args[0].Exception()) return Write(level, message, args.subspan(1), std::move(error));
  }
  Write(level, message, args);
}

void Logger::Write(LogLevel level, std::string_view message, std::span<const LogArg> args, std::exception_ptr error) {
  if (isInsideCall || message.empty() || static_cast<uint32_t>(level) >= kLogLevels) return;
  const uint32_t appenderMask = appenders(level);
  if (appenderMask == 0) return;
  const Guard guard;
  LogMessage line{level, name_};
  line.Message = args.empty() || message.find('{') == std::string_view::npos ? std::string(message)
                                                                             : formatMessage(message, args, error);
  line.Message = base::withoutSecret(std::move(line.Message));
  line.Exception = std::move(error);
  if (stacks_.load(std::memory_order_relaxed) >> static_cast<int>(level) & 1) line.StackTrace = base::currentStack(2);
  line.TimeOccurred = base::utcNow();
  for (int i = 0; i < Config::MaxAppenders; ++i) {
    if (!(appenderMask >> i & 1)) continue;
    const auto appender = Config::GetAppender(i);
    if (!appender) continue;
    try {
      if (auto* full = dynamic_cast<AppenderBase*>(appender.get())) {
        full->WriteMessage(line);
      } else {
        appender->WriteMessage(level, name_, line.Message, line.Exception);
      }
    } catch (...) {
      // A failing appender does not affect the others.
    }
  }
}

void Logger::ProcessLoggedMessages() {
  for (const auto& appender : Config::CompileAppenders()) {
    if (auto* full = dynamic_cast<AppenderBase*>(appender.get())) full->ProcessLoggedMessages();
  }
}

struct LoggerFactory::Loggers {
  std::mutex lock;
  std::unordered_map<std::string, std::unique_ptr<Logger>> byName;
};

// Never destroyed: lines are also written while the program ends.
LoggerFactory::LoggerFactory() : loggers_(*new Loggers) {}

LoggerFactory& LoggerFactory::Instance() {
  static auto* factory = new LoggerFactory;
  return *factory;
}

Logger& LoggerFactory::ForName(std::string_view name) {
  const std::lock_guard guard(loggers_.lock);
  auto& logger = loggers_.byName[std::string(name)];
  if (!logger) logger = std::make_unique<Logger>(std::string(name));
  return *logger;
}

}  // namespace sdk
