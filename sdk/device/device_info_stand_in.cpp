#include "base/text/date.h"
#include "engine/device/facts.h"
#include "engine/device/native_bridge.h"
#include "engine/device/screen.h"
#include "sdk/device/device_info_kiln.h"
#include "sdk/device/reachability.h"

namespace sdk {
namespace {

using base::Any;

// A value, in the field for its type.
class NativeValue : public engine::NativeTarget {
 public:
  explicit NativeValue(Any value) : value_(std::move(value)) {}
  Any call(std::string_view field, const engine::NativeArguments&) override {
    if (field == "exceptionString") return std::string();
    if (field == "boolResult") return value_.as<bool>() ? value_ : Any();
    if (field == "doubleResult") return value_.as<double>() ? value_ : Any();
    return value_.as<std::string>() ? value_ : Any();
  }

 private:
  Any value_;
};

class StandIn : public engine::NativeTarget {
 public:
  Any call(std::string_view method, const engine::NativeArguments&) override {
    const engine::DeviceFacts& facts = engine::deviceFacts();
    const std::string_view name = method.substr(std::string_view("Qorvane_Core_Platform_").size());
    if (name == "LocaleCode") return facts.locale.empty() ? std::string("en_US") : facts.locale;
    if (name == "TimeZone") return base::localZone();
    if (name == "OperatingSystem") return facts.system;
    if (name == "Manufacturer") return facts.manufacturer;
    if (name == "DeviceModel") return facts.model;
    return engine::NativeObject(std::make_shared<NativeValue>(fact(name, facts)));
  }

 private:
  static Any fact(std::string_view name, const engine::DeviceFacts& facts) {
    if (name == "AreRemoteNotificationsEnabled" || name == "IsAdTrackingEnabled" || name == "IsTablet") return false;
    if (name == "AreNotificationsDisplayed") return std::string("False");
    if (name == "CarrierName") return facts.carrier;
    if (name == "ConnectionType") return CurrentConnectionName();
    if (name == "DeviceName") return facts.name;
    if (name == "AndroidId") return facts.androidId;
    if (name == "GoogleAdvertisingId") return facts.advertisingId;
    if (name == "DeviceMemoryMB") return static_cast<double>(facts.memoryMb);
    if (name == "CurrentMemoryMB") return engine::usedMemoryMb();
    if (name == "RemainingMemoryMB") return engine::freeMemoryMb();
    if (name == "ScreenHeight") return static_cast<double>(engine::screen().native().y);
    if (name == "ScreenWidth") return static_cast<double>(engine::screen().native().x);
    if (name == "ScreenDpi") return static_cast<double>(engine::screen().dpi());
    return {};
  }
};

}  // namespace

void AddDeviceInfoStandIn() {
  engine::NativeBridge::current().add(std::string(DeviceInfoKilnAndroid::deviceInfoJavaClassName),
                                      std::make_shared<StandIn>());
}

}  // namespace sdk
