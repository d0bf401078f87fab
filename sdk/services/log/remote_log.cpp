#include "sdk/services/log/remote_log.h"

#include "base/io/files.h"
#include "sdk/core/json.h"
#include "sdk/net/file_job_storage.h"
#include "sdk/tasks/remote_log/log_service_appender.h"

namespace sdk {
namespace {

class LogClient : public ILogServiceClient {
 public:
  explicit LogClient(ServiceClientPtr client) : client_(std::move(client)) {
    readySubscription_ = client_->Events().Ready.on([this] { Ready.raise(); });
  }
  bool HasUserAuth() const override { return client_->HasUserAuth(); }
  bool HasInternalAuth() const override { return client_->HasInternalAuth(); }
  std::string AppId() const override {
    return client_->Settings() ? client_->Settings()->QorvaneAppId.value_or("") : "";
  }
  int Snid() const override { return client_->Session() ? static_cast<int>(client_->Session()->Snid()) : 0; }

  Task<Response> PostJson(std::string uri, base::Value body) override {
    const auto sendTask = client_->RequestJson(std::move(uri), WebMethod::Post, ServiceBody(std::move(body)));
    const JsonResult result = co_await sendTask.inlined();
    co_return toResponse(result);
  }

 private:
  static Response toResponse(const JsonResult& result) {
    Response response{result.IsSuccessful(), result.ResponseValue, result.Result<>::ErrorInfo()};
    if (!response.IsSuccessful && result.Response)
      response.ResponseValue = Json::TryDeserialize(result.Response->Text);  // contains the reason
    return response;
  }
  const ServiceClientPtr client_;
  base::Subscription readySubscription_;
};

LogPackage::Needs needsOfPackage(const RemoteLog::Needs& needs) {
  LogPackage::Needs packageNeeds{LogClientOf(needs.client), needs.mainThread->GenerateHeartBeat()};
  packageNeeds.logBatcher = needs.logBatcher ? needs.logBatcher : std::make_shared<BatcherSettings>();
  packageNeeds.performanceBatcher = needs.performanceBatcher;
  if (needs.storagePath.empty()) return packageNeeds;
  const auto storage = [&](const char* folder) {
    return std::make_shared<FileJobStorage<LogEntry>>(needs.mainThread, "logCalls",
                                                      base::joinPath(needs.storagePath, folder), "LogCalls",
                                                      packageNeeds.logBatcher, std::make_shared<LogJobSerializer>());
  };
  packageNeeds.logStorage = storage("logCalls");
  packageNeeds.queueStorage = storage("queuedCalls");
  return packageNeeds;
}

}  // namespace

std::shared_ptr<ILogServiceClient> LogClientOf(ServiceClientPtr client) {
  return std::make_shared<LogClient>(std::move(client));
}

RemoteLog::RemoteLog(Needs needs) : package_(needsOfPackage(needs)) {
  appender_ = std::make_shared<LogServiceAppender>(
      std::make_shared<LogSampler>(needs.sampleRate), Service(), needs.mainThread,
      std::vector<std::shared_ptr<LogServiceAppender::IEntryModifier>>(), std::move(needs.engineVersion));
  Config::RegisterAppender("splunk", appender_);
  if (needs.matchPattern.empty()) return;
  rule_ = Config::RuleFor("splunk", needs.level, needs.matchPattern);
  Config::Current()->AddLogConfig(rule_);
}

RemoteLog::~RemoteLog() { Config::Current()->RemoveLogConfig(rule_); }

}  // namespace sdk
