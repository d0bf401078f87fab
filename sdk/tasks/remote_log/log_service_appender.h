// Converts log lines to entries for the log server. Lines from any thread reach the service on the main thread.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "sdk/tasks/logging/appender.h"
#include "sdk/tasks/logging/log_sampler.h"
#include "sdk/tasks/remote_log/log_service.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

class LogServiceAppender : public AppenderBase {
 public:
  static constexpr size_t StackTraceMaxLength = 5000;  // UTF-16 units

  // May change the fields of every entry; called on the thread that logs.
  class IEntryModifier {
   public:
    virtual ~IEntryModifier() = default;
    virtual void Modify(LogEntry::Fields& entry) = 0;
  };

  // Without a sampler every line goes out; without a dispatcher the service is called on the logging thread.
  LogServiceAppender(std::shared_ptr<LogSampler> logSampler, std::shared_ptr<ILogService> logService,
                     std::shared_ptr<ThreadDispatcherBase> mainThread = nullptr,
                     std::vector<std::shared_ptr<IEntryModifier>> entryModifiers = {}, std::string engineVersion = {});

  void AddEntryModifier(std::shared_ptr<IEntryModifier> modifier);
  std::atomic<bool> SendsDeviceIds = true;  // if false, entries only contain the type of the device

  bool UsesStackTrace() const override { return true; }
  bool UsesStackTraceForLevel(LogLevel level) const override { return level == LogLevel::Error; }
  using AppenderBase::WriteMessage;
  void WriteMessage(const LogMessage& line) override;

 private:
  void send(const LogMessage& line, const std::exception_ptr& error);

  const std::shared_ptr<LogSampler> sampler_;
  const std::shared_ptr<ILogService> service_;
  const std::shared_ptr<ThreadDispatcherBase> mainThread_;
  using Modifiers = std::vector<std::shared_ptr<IEntryModifier>>;
  std::mutex lock_;
  std::shared_ptr<const Modifiers> modifiers_;  // immutable; replaced as a whole
  LogEntry::Fields device_;                     // sent with every batch
};

// Adds the package of the entry's logger. Every appender has one, between the modifiers it starts with and later ones.
struct EntryModifierPackageInfo final : LogServiceAppender::IEntryModifier {
  static constexpr const char *PackageNameKey = "PackageName", *PackageVersionKey = "PackageVersion";
  void Modify(LogEntry::Fields& entry) override;
};

}  // namespace sdk
