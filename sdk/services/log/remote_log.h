// Sends the log to the publisher's services while it exists:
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
  struct Needs {
    ServiceClientPtr client;
    std::shared_ptr<ThreadDispatcherBase> mainThread;
    std::string storagePath;           // for unsent entries; if empty, they are lost when the app ends
    std::string matchPattern = ".*";   // names of the loggers to send; empty: no rule
    LogLevel level = LogLevel::Error;  // lowest level to send
    double sampleRate = 1;             // share of the lines to send
    std::shared_ptr<BatcherSettings> logBatcher, performanceBatcher;  // null: the defaults
    std::string engineVersion;
  };

  explicit RemoteLog(Needs needs);
  ~RemoteLog();
  RemoteLog(const RemoteLog&) = delete;

  std::shared_ptr<BatchedLogService> Service() const { return package_.Service(); }
  LogServiceAppender& Appender() const { return *appender_; }  // use it to add data to each entry

 private:
  LogPackage package_;
  std::shared_ptr<LogServiceAppender> appender_;
  Config::Rule rule_;
};

// Adapts the services' client for the log.
std::shared_ptr<ILogServiceClient> LogClientOf(ServiceClientPtr client);

}  // namespace sdk
