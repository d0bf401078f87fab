#pragma once

#include <memory>

#include "sdk/core/device_info.h"

namespace sdk {

// Delegates to another implementation; subclasses override parts.
class DeviceInfoWrapper : public DeviceInfoBase {
 public:
  explicit DeviceInfoWrapper(std::shared_ptr<DeviceInfoBase> wrappedInstance) : wrapped_(std::move(wrappedInstance)) {}
  std::string TypeName() const override { return "Qorvane.Core.Platform.DeviceInfoWrapper"; }
  base::OptText PersistentDataPath() override { return wrapped_->PersistentDataPath(); }
  TriState AreRemoteNotificationsEnabled() override { return wrapped_->AreRemoteNotificationsEnabled(); }
  TriState AreNotificationsDisplayed() override { return wrapped_->AreNotificationsDisplayed(); }
  base::OptText CarrierName() override { return wrapped_->CarrierName(); }
  base::OptText ConnectionType() override { return wrapped_->ConnectionType(); }
  TriState IsAdTrackingEnabled() override { return wrapped_->IsAdTrackingEnabled(); }
  base::OptText LocaleCode() override { return wrapped_->LocaleCode(); }
  base::OptText TimeZone() override { return wrapped_->TimeZone(); }
  sdk::FormFactor FormFactor() override { return wrapped_->FormFactor(); }
  sdk::ClientId ClientId() override { return wrapped_->ClientId(); }
  base::OptText OperatingSystem() override { return wrapped_->OperatingSystem(); }
  sdk::Platform Platform() override { return wrapped_->Platform(); }
  base::OptText Manufacturer() override { return wrapped_->Manufacturer(); }
  base::OptText DeviceModel() override { return wrapped_->DeviceModel(); }
  base::OptText DeviceUniqueIdentifier() override { return wrapped_->DeviceUniqueIdentifier(); }
  base::OptText DeviceName() override { return wrapped_->DeviceName(); }
  double DeviceMemoryMB() override { return wrapped_->DeviceMemoryMB(); }
  double CurrentMemoryMB() override { return wrapped_->CurrentMemoryMB(); }
  double RemainingMemoryMB() override { return wrapped_->RemainingMemoryMB(); }
  int ScreenHeight() override { return wrapped_->ScreenHeight(); }
  int ScreenWidth() override { return wrapped_->ScreenWidth(); }
  double ScreenDpi() override { return wrapped_->ScreenDpi(); }
  base::OptText AndroidId() override { return wrapped_->AndroidId(); }
  base::OptText GoogleAdvertisingId() override { return wrapped_->GoogleAdvertisingId(); }

 private:
  const std::shared_ptr<DeviceInfoBase> wrapped_;
};

}  // namespace sdk
