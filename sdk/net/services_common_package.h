#pragma once

#include "sdk/net/net_package.h"
#include "sdk/net/service_client.h"

namespace sdk {

// The settings and the one client that all services share.
class ServicesCommonPackageBase {
 public:
  virtual ~ServicesCommonPackageBase() = default;
  virtual ServicesSettingsPtr Settings() const = 0;
  virtual ServiceClientPtr Client() const = 0;
  virtual void Dispose() = 0;
};

// Uses an existing client.
class ServicesCommonPreconfiguredClientPackage : public ServicesCommonPackageBase {
 public:
  ServicesCommonPreconfiguredClientPackage(ServiceClientPtr client, ServicesSettingsPtr settings)
      : settings_(std::move(settings)), client_(std::move(client)) {}
  ~ServicesCommonPreconfiguredClientPackage() override { Dispose(); }
  ServicesSettingsPtr Settings() const override { return usable() ? settings_ : nullptr; }
  ServiceClientPtr Client() const override { return usable() ? client_ : nullptr; }
  void Dispose() override {
    if (!std::exchange(isDisposed_, true)) client_->Dispose();
  }

 private:
  bool usable() const { return static_cast<bool>(Preconditions::False(isDisposed_, "disposed")); }
  ServicesSettingsPtr settings_;
  ServiceClientPtr client_;
  bool isDisposed_ = false;
};

class ServicesCommonPackage : public ServicesCommonPreconfiguredClientPackage {
 public:
  ServicesCommonPackage(const NetPackageBase& net, const ServicesSettingsPtr& settings)
      : ServicesCommonPreconfiguredClientPackage(std::make_shared<ServiceClient>(net.WebClient(), settings), settings) {
  }
};

}  // namespace sdk
