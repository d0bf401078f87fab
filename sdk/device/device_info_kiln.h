// What the engine and the native side know about the device.
#pragma once

#include "sdk/core/device_info.h"

namespace sdk {

// Storage path and device id, the same on every platform with the engine.
class DeviceInfoKilnCommon : public DeviceInfoDefault {
 public:
  static constexpr std::string_view deviceIdKey = "Qorvane_Core_KilnUtil_DeviceInfo_DeviceUniqueIdentifierKey";
  base::OptText PersistentDataPath() override;
  base::OptText DeviceUniqueIdentifier() override;  // made at the first start and kept in the preferences
};

// For development: only what the engine knows.
class DeviceInfoKilnEditor : public DeviceInfoKilnCommon {
 public:
  std::string TypeName() const override { return "Qorvane.Core.Platform.DeviceInfoKilnEditor"; }
  sdk::Platform Platform() override { return sdk::Platform::Android; }
  double DeviceMemoryMB() override;
  double CurrentMemoryMB() override;
  int ScreenHeight() override;
  int ScreenWidth() override;
  double ScreenDpi() override;
};

// Asks the native class "com.qorvane.core.platform.DeviceInfo".
class DeviceInfoKilnAndroid : public DeviceInfoKilnCommon {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Platform.DeviceInfoKilnAndroid";
  static constexpr std::string_view deviceInfoJavaClassName = "com.qorvane.core.platform.DeviceInfo";
  std::string TypeName() const override { return std::string(FullName); }

  base::OptText PersistentDataPath() override;
  TriState AreRemoteNotificationsEnabled() override;
  TriState AreNotificationsDisplayed() override;
  base::OptText CarrierName() override;
  base::OptText ConnectionType() override;
  TriState IsAdTrackingEnabled() override;
  base::OptText LocaleCode() override;
  base::OptText TimeZone() override;
  sdk::FormFactor FormFactor() override;
  sdk::ClientId ClientId() override;
  base::OptText OperatingSystem() override;
  sdk::Platform Platform() override;
  base::OptText Manufacturer() override;
  base::OptText DeviceModel() override;
  base::OptText DeviceName() override;
  double DeviceMemoryMB() override;
  double CurrentMemoryMB() override;
  double RemainingMemoryMB() override;
  int ScreenHeight() override;
  int ScreenWidth() override;
  double ScreenDpi() override;
  base::OptText AndroidId() override;
  base::OptText GoogleAdvertisingId() override;

 private:
  bool isAmazon();
  bool hasAdvertisingId(std::string_view caller);
};

// Answers from what the engine knows, on platforms without a native side.
void AddDeviceInfoStandIn();

// The engine's screen, read each time; 0 on failure.
struct ScreenInfo {
  static int Width();
  static int Height();
  static float Dpi();
};

}  // namespace sdk
