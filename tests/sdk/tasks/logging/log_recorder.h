// Collects the log while it exists: everything from Trace on, whatever the usual rules are.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "sdk/tasks/logging/config.h"

namespace sdk {

class LogRecorder {
 public:
  // The current Config is saved before the body replaces it. The destructor relies on that to put
  // it back.
  explicit LogRecorder(LogLevel from = LogLevel::Trace)
      : previousConfig_(Config::Current()), store_(std::make_shared<Store>()) {
    Config::RegisterAppender("recorder", store_);
    Config::SetCurrent(std::make_shared<Config>(std::vector<Config::Rule>{
        std::make_shared<Config::LogConfig>(true, from, ".*", std::set<std::string>{"recorder"})}));
  }
  // Only the rules go back. The name "recorder" stays registered, and the store lives on as long
  // as something holds it.
  ~LogRecorder() { Config::SetCurrent(previousConfig_); }
  LogRecorder(const LogRecorder&) = delete;

  std::vector<LogMessage> lines() const {
    const std::lock_guard guard(store_->lock);
    return store_->lines;
  }
  // "ERROR a message"; only lines since the last call.
  std::vector<std::string> take() {
    const std::lock_guard guard(store_->lock);
    std::vector<std::string> texts;
    for (const LogMessage& line : store_->lines)
      texts.push_back(std::string(LevelText(line.Level)) + " " + line.Message);
    // Cleared under the same lock as the copy, so a line written by another thread is either
    // returned now or kept for the next call.
    store_->lines.clear();
    return texts;
  }

 private:
  struct Store : AppenderBase {
    void WriteMessage(const LogMessage& line) override {
      // Loggers may write from several threads while a test reads.
      const std::lock_guard guard(lock);
      lines.push_back(line);
    }
    mutable std::mutex lock;
    std::vector<LogMessage> lines;
  };
  std::shared_ptr<Config> previousConfig_;
  std::shared_ptr<Store> store_;
};

}  // namespace sdk
