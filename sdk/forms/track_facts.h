// Facts about the device and this run of the app, with an event for each:
//
//   QTrackAndroidId id;
//   id.AndroidId() = "7f";
//   service.LogEvent(id.ToTrackEvent());
#pragma once

#include "sdk/core/device_info.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::forms {

// Makes tracking events out of single facts, each a small type that presets the counter and some
// members of one property call. Some types read their fact from the device when they are
// constructed; others leave it to the caller, who sets it through a named accessor that returns a
// reference to an inherited member. The event is made from the members as they stand, so they must
// be set before `ToTrackEvent` is called.
struct QTrackAppLoadMetaData : track::Property {
  // A fact that consists of text keeps the default value 1. Types that report a number, or no
  // value at all, must pass `std::nullopt` explicitly, or they would send that 1.
  explicit QTrackAppLoadMetaData(std::string counter, base::OptText kingdom = {}, std::optional<int64_t> value = 1)
      : track::Property{.Counter = std::move(counter), .Kingdom = std::move(kingdom), .Value = value} {}
  track::EventPtr ToTrackEvent() const { return track::MakeEvent(*this); }
};

// The value comes from the device, or the caller sets it through the named member.
#define QTRACK_FACT(Class, counter, ...)                                   \
  struct Class : QTrackAppLoadMetaData {                                   \
    Class() : QTrackAppLoadMetaData(counter __VA_OPT__(, ) __VA_ARGS__) {} \
  }
// The caller's text goes to Kingdom, and the value stays 1: `QTrackIdfa` with "x" has counter
// "idfa", kingdom "x" and value 1. Until the caller sets it, Kingdom is empty.
#define QTRACK_NAMED_FACT(Class, counter, Name) \
  struct Class : QTrackAppLoadMetaData {        \
    Class() : QTrackAppLoadMetaData(counter) {} \
    base::OptText& Name() { return Kingdom; }   \
  }
// Clears the default value, so that a number nobody has set is absent and is not reported as 1.
// After `ServerLoadId() = 42`, Value is 42 and Kingdom is still empty.
#define QTRACK_NUMBER(Class, counter, Name)                                 \
  struct Class : QTrackAppLoadMetaData {                                    \
    Class() : QTrackAppLoadMetaData(counter, std::nullopt, std::nullopt) {} \
    std::optional<int64_t>& Name() { return Value; }                        \
  }
// The device is asked in the constructor, so an object keeps the answer of that moment. Create a
// new one to report a fact that can change, such as the connection type.
QTRACK_FACT(QTrackClientMake, "client_make", DeviceInfo::DeviceName());
QTRACK_FACT(QTrackClientModelVersion, "client_model_version", DeviceInfo::DeviceModel());
QTRACK_FACT(QTrackClientNetworkCarrier, "client_network_carrier", DeviceInfo::CarrierName());
QTRACK_FACT(QTrackClientNetworkConnection, "client_network_connection", DeviceInfo::ConnectionType());
QTRACK_FACT(QTrackClientOsVersion, "client_os_version", DeviceInfo::OperatingSystem());
QTRACK_FACT(QTrackTimeZone, "time_zone", DeviceInfo::TimeZone());
QTRACK_FACT(QTrackDeviceMemoryCapacityBytes, "device_memory_capacity_bytes",
            base::toText(double(DeviceInfo::DeviceMemoryMB())));
QTRACK_FACT(QTrackRemainingDeviceMemory, "client_memory", base::toText(double(DeviceInfo::RemainingMemoryMB())));
QTRACK_NAMED_FACT(QTrackAndroidId, "android_id", AndroidId);
QTRACK_NAMED_FACT(QTrackClientBuildVersion, "client_build_version", ClientBuildVersion);
QTRACK_NAMED_FACT(QTrackDeviceModel, "client_model", Model);
QTRACK_NAMED_FACT(QTrackGoogleAid, "google_aid", GoogleAid);
QTRACK_NAMED_FACT(QTrackIdfa, "idfa", Idfa);
QTRACK_NAMED_FACT(QTrackIdfv, "idfv", Idfv);
QTRACK_NUMBER(QTrackColdAppLoadCounter, "cold_app_load_counter", ColdAppLoadCounter);
QTRACK_NUMBER(QTrackWarmAppLoadCounter, "warm_app_load_counter", WarmAppLoadCounter);
QTRACK_NUMBER(QTrackServerLoadId, "server_load_id", ServerLoadId);
#undef QTRACK_FACT
#undef QTRACK_NAMED_FACT
#undef QTRACK_NUMBER

struct QTrackQdkVersion : QTrackAppLoadMetaData {
  QTrackQdkVersion() : QTrackAppLoadMetaData("qdk_version") {}
  // Package "a" with version "2" becomes kingdom "a" and phylum "2", with the default value 1.
  base::OptText& PackageName() { return Kingdom; }
  base::OptText& QdkVersion() { return Phylum; }
};
struct QTrackQdkLanguage : QTrackAppLoadMetaData {
  // Both texts are only starting values; the accessors below can replace them before the event is
  // made.
  QTrackQdkLanguage() : QTrackAppLoadMetaData("qdk_language", "track") { Phylum = "csharp"; }
  base::OptText& PackageName() { return Kingdom; }
  base::OptText& QdkLanguage() { return Phylum; }
};
struct QTrackDeviceLocale : QTrackAppLoadMetaData {
  QTrackDeviceLocale() : QTrackAppLoadMetaData("locale", DeviceInfo::LocaleCode(), std::nullopt) {
    // Changes every dash in place: "en-US" becomes "en_US", and "zh-Hant-TW" becomes "zh_Hant_TW".
    // This relies on the base constructor having filled Kingdom.
    std::replace(Kingdom->begin(), Kingdom->end(), '-', '_');
    Phylum = "device_platform_lang";
    Event = "device_locale";
  }
  base::OptText& DeviceLang() { return Kingdom; }
  base::OptText& LocaleType() { return Phylum; }
};

// The number of a run of the app, and its cause.
class QTrackLoadId : public QTrackAppLoadMetaData {
 public:
  // Also the accessor for the warm variant, which differs only in its counter. Empty until set.
  std::optional<int64_t>& ColdAppLoadId() { return Value; }
  void SetAction(const std::string& action) {
    // `SetAction("resume")` on an object made with false clears Kingdom and sets Phylum to
    // "resume". With true it sets Kingdom to "resume" and leaves Phylum alone.
    if (!analyticsTriggered_) Kingdom.reset();
    (analyticsTriggered_ ? Kingdom : Phylum) = action;
  }

 protected:
  QTrackLoadId(const char* counter, bool analyticsTriggered)
      : QTrackAppLoadMetaData(counter, std::nullopt, std::nullopt), analyticsTriggered_(analyticsTriggered) {}

 private:
  // Fixed at construction, so repeated calls of `SetAction` overwrite the same member and do not
  // leave an old action in the other one.
  const bool analyticsTriggered_;
};
struct QTrackColdAppLoadId : QTrackLoadId {
  explicit QTrackColdAppLoadId(bool analyticsTriggered = false)
      : QTrackLoadId("cold_app_load_id", analyticsTriggered) {}
};
struct QTrackWarmAppLoadId : QTrackLoadId {
  explicit QTrackWarmAppLoadId(bool analyticsTriggered = false)
      : QTrackLoadId("warm_app_load_id", analyticsTriggered) {}
};

}  // namespace sdk::forms
