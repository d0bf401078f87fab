#pragma once

#include "sdk/net/service_client.h"
#include "sdk/tasks/remote_log/log_service.h"

namespace sdk {

// Lets the remote log send through the services client. It must not log what the log itself sends: whatever holds
// "log/v1" is dropped there.
class LogServiceClient : public ILogServiceClient {
 public:
  explicit LogServiceClient(ServiceClientPtr client) : client_(std::move(client)) {
    ready_ = client_->Events().Ready.on([this] { Ready.raise(); });
  }
  bool HasUserAuth() const override { return client_->HasUserAuth(); }
  bool HasInternalAuth() const override { return client_->HasInternalAuth(); }
  std::string AppId() const override {
    const auto settings = client_->Settings();
    return settings ? settings->QorvaneAppId.value_or("") : "";
  }
  int Snid() const override {
    const auto session = client_->Session();
    return session ? static_cast<int>(session->Snid()) : 0;
  }
  Task<Reply> PostJson(std::string uri, base::Value body) override;

 private:
  ServiceClientPtr client_;
  base::Subscription ready_;
};

}  // namespace sdk
