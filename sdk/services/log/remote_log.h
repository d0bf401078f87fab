// Sends the log to the maker's services for as long as it lives:
//
//   RemoteLog remoteLog({.client = services, .mainThread = dispatcher, .storagePath = folder});
#pragma once

#include "sdk/net/service_client.h"
#include "sdk/tasks/logging/config.h"
#include "sdk/tasks/remote_log/log_package.h"
#include "sdk/tasks/remote_log/log_service_appender.h"

namespace sdk {

class RemoteLog {
 public:
  struct Options {
    ServiceClientPtr client;
    std::shared_ptr<ThreadDispatcherBase> mainThread;
    std::string storagePath;           // for entries that wait; empty: they are lost when the app ends
    std::string matchPattern = ".*";   // loggers whose lines are sent; empty: no rule
    LogLevel level = LogLevel::Error;  // and from which level on
    double sampleRate = 1;             // the share of them
    std::shared_ptr<BatcherSettings> logBatcher, performanceBatcher;  // none: the queues' own
    std::string engineVersion;
  };

  explicit RemoteLog(Options options);
  ~RemoteLog();
  RemoteLog(const RemoteLog&) = delete;

  const std::shared_ptr<BatchedLogService>& Service() const { return package_.Service(); }
  LogServiceAppender& Appender() const { return *appender_; }  // takes what the game adds to each entry

 private:
  LogPackage package_;
  std::shared_ptr<LogServiceAppender> appender_;
  Config::Rule rule_;
};

// The services' client as the log sees it.
std::shared_ptr<ILogServiceClient> logClientOf(ServiceClientPtr client);

}  // namespace sdk
