// All facts about the device. Most are asked for once and cached for the run; what the platform fails to answer is
// logged and replaced by a fixed value, so callers need no error handling.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/data/names.h"
#include "base/text/text.h"

namespace sdk {

enum class TriState { False, True, Unknown };
enum class FormFactor { Unknown, Tablet, Phone, Desktop, NoValue };
enum class Platform { iOS, Android, Amazon, Windows, Web, Editor, Unknown, NoValue };
// The kind of client, as numbered by the publisher's services.
enum class ClientId {
  Unknown = -1,
  Web = 1,
  iPhone = 2,
  AndroidPhone = 3,
  AndroidTablet = 13,
  Kindle = 24,
  iPad = 25,
  NoValue = 464
};

// The answers of one platform. They may throw, or be `NoValue`, empty or negative if unknown.
class DeviceInfoBase {
 public:
  virtual ~DeviceInfoBase() = default;
  virtual std::string TypeName() const = 0;  // for the log

  virtual base::OptText PersistentDataPath() = 0;
  virtual TriState AreRemoteNotificationsEnabled() = 0;
  virtual TriState AreNotificationsDisplayed() = 0;
  virtual base::OptText CarrierName() = 0;
  virtual base::OptText ConnectionType() = 0;
  virtual TriState IsAdTrackingEnabled() = 0;
  virtual base::OptText LocaleCode() = 0;
  virtual base::OptText TimeZone() = 0;
  virtual sdk::FormFactor FormFactor() = 0;
  virtual sdk::ClientId ClientId() = 0;
  virtual base::OptText OperatingSystem() = 0;
  virtual sdk::Platform Platform() = 0;
  virtual base::OptText Manufacturer() = 0;
  virtual base::OptText DeviceModel() = 0;
  virtual base::OptText DeviceUniqueIdentifier() = 0;
  virtual base::OptText DeviceName() = 0;
  virtual double DeviceMemoryMB() = 0;
  virtual double CurrentMemoryMB() = 0;
  virtual double RemainingMemoryMB() = 0;  // -1 when unknown
  virtual int ScreenHeight() = 0;
  virtual int ScreenWidth() = 0;
  virtual double ScreenDpi() = 0;
  virtual base::OptText AndroidId() = 0;
  virtual base::OptText GoogleAdvertisingId() = 0;
};

class DeviceInfo {
 public:
  static constexpr std::string_view UnknownValue = "Unknown";

  // Until one is set, the platform's own is looked up by its name, else the default is used.
  static void InitializeWithCustomImplementation(std::shared_ptr<DeviceInfoBase> newValue);
  static std::shared_ptr<DeviceInfoBase> BaseInstance();
  static void InitCachedValues();  // caches what the start of the SDK needs
  static void ClearCache();
  static void Reset();  // the next read looks for an implementation again
  static std::optional<bool> OverrideIsTablet();
  static void SetOverrideIsTablet(std::optional<bool> value);

  // Kept for the run.
  static std::string PersistentDataPath();  // empty when unknown
  static std::string DeviceUniqueIdentifier();
  static std::string CarrierName();
  static std::string AndroidId();
  static std::string OperatingSystem();
  static std::string Manufacturer();
  static std::string DeviceModel();
  static sdk::FormFactor FormFactor();
  static sdk::ClientId ClientId();
  static sdk::Platform Platform();
  static double DeviceMemoryMB();
  static int ScreenWidth();
  static int ScreenHeight();
  static double ScreenDpi();

  // Asked for each time.
  static std::string ConnectionType();
  static std::string LocaleCode();
  static std::string TimeZone();
  static std::string GoogleAdvertisingId();
  static std::string DeviceName();
  static TriState AreRemoteNotificationsEnabled();
  static TriState AreNotificationsDisplayed();
  static TriState IsAdTrackingEnabled();
  static double CurrentMemoryMB();
  static double RemainingMemoryMB();
};

// The answers for a platform without an implementation of its own.
class DeviceInfoDefault : public DeviceInfoBase {
 public:
  std::string TypeName() const override { return "Qorvane.Core.Platform.DeviceInfoDefault"; }
  base::OptText PersistentDataPath() override { return ""; }
  TriState AreRemoteNotificationsEnabled() override { return TriState::Unknown; }
  TriState AreNotificationsDisplayed() override { return TriState::Unknown; }
  base::OptText CarrierName() override { return unknown(); }
  base::OptText ConnectionType() override { return unknown(); }
  TriState IsAdTrackingEnabled() override { return TriState::Unknown; }
  base::OptText LocaleCode() override;
  base::OptText TimeZone() override;
  sdk::FormFactor FormFactor() override { return sdk::FormFactor::Unknown; }
  sdk::ClientId ClientId() override;
  base::OptText OperatingSystem() override { return unknown(); }
  sdk::Platform Platform() override { return sdk::Platform::Unknown; }
  base::OptText Manufacturer() override { return unknown(); }
  base::OptText DeviceModel() override { return unknown(); }
  base::OptText DeviceUniqueIdentifier() override;
  base::OptText DeviceName() override { return unknown(); }
  double DeviceMemoryMB() override { return 0; }
  double CurrentMemoryMB() override { return 0; }
  double RemainingMemoryMB() override { return -1; }
  int ScreenHeight() override { return 0; }
  int ScreenWidth() override { return 0; }
  double ScreenDpi() override { return 0; }
  base::OptText AndroidId() override { return unknown(); }
  base::OptText GoogleAdvertisingId() override { return unknown(); }

 private:
  static std::string unknown() { return std::string(DeviceInfo::UnknownValue); }
  std::string deviceUniqueIdentifier_;
};

}  // namespace sdk

#define SDK_ENUM(Type) \
  template <>          \
  struct base::Names<sdk::Type>
SDK_ENUM(TriState) {
  using E = sdk::TriState;
  static constexpr EnumName list[] = {{"False", E::False}, {"True", E::True}, {"Unknown", E::Unknown}};
};
SDK_ENUM(FormFactor) {
  using E = sdk::FormFactor;
  static constexpr EnumName list[] = {{"Unknown", E::Unknown},
                                      {"Tablet", E::Tablet},
                                      {"Phone", E::Phone},
                                      {"Desktop", E::Desktop},
                                      {"NoValue", E::NoValue}};
};
SDK_ENUM(Platform) {
  using E = sdk::Platform;
  static constexpr EnumName list[] = {{"iOS", E::iOS},         {"Android", E::Android}, {"Amazon", E::Amazon},
                                      {"Windows", E::Windows}, {"Web", E::Web},         {"Editor", E::Editor},
                                      {"Unknown", E::Unknown}, {"NoValue", E::NoValue}};
};
SDK_ENUM(ClientId) {
  using E = sdk::ClientId;
  static constexpr EnumName list[] = {{"Unknown", E::Unknown},
                                      {"Web", E::Web},
                                      {"iPhone", E::iPhone},
                                      {"AndroidPhone", E::AndroidPhone},
                                      {"AndroidTablet", E::AndroidTablet},
                                      {"Kindle", E::Kindle},
                                      {"iPad", E::iPad},
                                      {"NoValue", E::NoValue}};
};
#undef SDK_ENUM
