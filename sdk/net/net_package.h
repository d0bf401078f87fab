#pragma once

#include "sdk/net/net_status.h"
#include "sdk/net/transport.h"

namespace sdk {

// The network classes that the rest of the SDK needs.
class NetPackageBase {
 public:
  virtual ~NetPackageBase() = default;
  virtual const std::shared_ptr<WebClientBase>& WebClient() const = 0;
  virtual const std::shared_ptr<const NetSettings>& Settings() const = 0;
  virtual const std::shared_ptr<NetStatusBase>& NetStatus() const = 0;
  virtual const std::shared_ptr<TransportFactoryBase>& TransportFactory() const = 0;
  virtual void Dispose() = 0;
};

class NetPackage : public NetPackageBase {
 public:
  // Without `netStatus` it creates the default one, which it disposes with itself, unlike the web client.
  NetPackage(std::shared_ptr<WebClientBase> webClient, std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
             std::shared_ptr<const NetSettings> settings, std::shared_ptr<NetStatusBase> netStatus = nullptr)
      : webClient_(std::move(webClient)), settings_(std::move(settings)), netStatus_(std::move(netStatus)) {
    if (!netStatus_) netStatus_ = std::make_shared<sdk::NetStatus>(webClient_, std::move(threadDispatcher), settings_);
  }
  ~NetPackage() override { Dispose(); }

  const std::shared_ptr<WebClientBase>& WebClient() const override { return webClient_; }
  const std::shared_ptr<const NetSettings>& Settings() const override { return settings_; }
  const std::shared_ptr<NetStatusBase>& NetStatus() const override { return netStatus_; }
  const std::shared_ptr<TransportFactoryBase>& TransportFactory() const override { return transportFactory_; }
  void Dispose() override {
    if (!std::exchange(isDisposed_, true)) netStatus_->Dispose();
  }

 private:
  std::shared_ptr<WebClientBase> webClient_;
  std::shared_ptr<const NetSettings> settings_;
  std::shared_ptr<NetStatusBase> netStatus_;
  std::shared_ptr<TransportFactoryBase> transportFactory_ = std::make_shared<TcpTransportFactory>();
  bool isDisposed_ = false;
};

}  // namespace sdk
