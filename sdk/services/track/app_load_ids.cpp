#include "sdk/services/track/app_load_ids.h"

#include <cstring>

#include "base/data/guid.h"
#include "sdk/services/track/calls.h"
#include "sdk/services/track/typed_events.h"

namespace sdk::track {
namespace {

constexpr const char *kColdLoadKey = "Qorvane_QDK_Services_Track_cold_app_load_id",
                     *kLoadCounterKey = "Qorvane_QDK_Services_Track_cold_app_load_id_counter",
                     *kWarmLoadKey = "Qorvane_QDK_Services_Track_warm_app_load_id",  // kept until its events are queued
                         *kVersionKey = "Qorvane_QDK_Services_Track_app_version";

using IdLog = Log<AppLoadIds>;

Property loadId(const char* name, std::optional<int64_t> id, const std::string& action, bool analyticsTriggered) {
  Property property{.Counter = name, .Value = id};
  (analyticsTriggered ? property.Kingdom : property.Phylum) = action;
  return property;
}
Property counter(const char* name, int64_t value) { return {.Counter = name, .Value = value}; }

base::OptText megabytes(double size) { return base::toText(size); }

}  // namespace

AppLoadIds::AppLoadIds(PreferencesBase& preferences, ServiceClientPtr client, Hooks& hooks, std::string appVersion,
                       bool forServer)
    : preferences_(preferences),
      client_(std::move(client)),
      hooks_(hooks),
      appVersion_(std::move(appVersion)),
      isForServer_(forServer) {}

int64_t AppLoadIds::Generate(bool forServer) {
  const auto bytes = base::Guid::random().storedBytes();
  int64_t id = 0;
  std::memcpy(&id, &bytes[8], sizeof id);
  return forServer ? ServerForm(id) : id | 1;
}

int64_t AppLoadIds::ServerForm(int64_t id) {
  id &= ~int64_t{1};
  return id == std::numeric_limits<int64_t>::min() ? id + 2 : id;
}

void AppLoadIds::renew() {
  current_ = Generate(isForServer_);
  client_->SetQvAppLoadId(ServerForm(*current_));
}

std::optional<int64_t> AppLoadIds::Initialize(const std::string& action, bool analyticsTriggered) {
  if (cold_) return cold_;
  IdLog::Trace("TrackAppLoadIdProvider: InternalInitializeAppLoadId called.");
  try {
    renew();
    cold_ = current_;
    const int64_t previous = preferences_.GetLong(kColdLoadKey, *cold_);
    preferences_.SetLong(kColdLoadKey, *cold_);
    preferences_.SetLong(kLoadCounterKey, preferences_.GetLong(kLoadCounterKey) + 1);
    refreshes_ = 0;
    reportNewRun(previous, action, analyticsTriggered);
    if (preferences_.HasKey(kWarmLoadKey)) preferences_.DeleteKey(kWarmLoadKey);
    preferences_.Save();
    hooks_.AppLoadIdInitialized.raise(*cold_);
  } catch (...) {
    IdLog::Error(std::current_exception(), "InternalInitializeAppLoadId() failed");
  }
  return cold_;
}

void AppLoadIds::reportNewRun(int64_t previous, const std::string& action, bool analyticsTriggered) {
  const auto send = [this](const Property& property) { LogEvent(MakeEvent(property)); };
  const auto isKnown = [](const std::string& fact) { return !fact.empty() && fact != DeviceInfo::UnknownValue; };
  send(loadId("cold_app_load_id", previous, action, analyticsTriggered));
  send(counter("server_load_id", ServerForm(*current_)));
  send({"qdk_version", "track", "2.2.1"});
  send({"qdk_language", "track", "csharp"});  // as the reports of earlier games say, which are counted together
  send({"client_build_version", appVersion_});
  send({"client_os_version", DeviceInfo::OperatingSystem()});
  send({"client_make", DeviceInfo::DeviceName()});
  send({"client_model_version", DeviceInfo::DeviceModel()});
  send({"client_network_carrier", DeviceInfo::CarrierName()});
  send({"client_network_connection", DeviceInfo::ConnectionType()});
  send(counter("cold_app_load_counter", preferences_.GetLong(kLoadCounterKey)));
  if (!appVersion_.empty() && preferences_.GetString(kVersionKey) != appVersion_) {
    send({"device_memory_capacity_bytes", megabytes(DeviceInfo::DeviceMemoryMB())});
    preferences_.SetString(kVersionKey, appVersion_);
  }
  if (isKnown(DeviceInfo::TimeZone())) send({"time_zone", DeviceInfo::TimeZone()});
  if (std::string locale = DeviceInfo::LocaleCode(); isKnown(locale)) {
    std::replace(locale.begin(), locale.end(), '-', '_');
    send({.Counter = "locale",
          .Kingdom = locale,
          .Phylum = "device_platform_lang",
          .Value = {},
          .Event = "device_locale"});
  }
  send({"client_memory", megabytes(DeviceInfo::RemainingMemoryMB())});
  if (const std::string model = DeviceInfo::DeviceModel(); !model.empty()) send({"client_model", model});
  send({"android_id", DeviceInfo::AndroidId()});
  send({"google_aid", DeviceInfo::GoogleAdvertisingId()});
  LogEvent(MakeEvent(PlayerDemographicsData{.SourceAppId = client_->Settings()->QorvaneAppId.value_or(""),
                                            .SurfaceLocation = "appLoadId-metadata",
                                            .SourceLocation = PlayerDemographicsData::Internal}));
}

std::optional<int64_t> AppLoadIds::Refresh(const std::string& action, bool analyticsTriggered) {
  IdLog::Trace("TrackAppLoadIdProvider: RefreshAppLoadId called.");
  try {
    if (!cold_) Initialize("OnRefreshAppLoadId", analyticsTriggered);
    if (preferences_.HasKey(kWarmLoadKey)) LogEvent(MakeEvent(Count{.Counter = "warm_app_load_id", .Value = cold_}));
    renew();
    preferences_.SetLong(kWarmLoadKey, *current_);
    const bool isQueued = LogEvent(MakeEvent(loadId("warm_app_load_id", cold_, action, analyticsTriggered))) &&
                          LogEvent(MakeEvent(counter("server_load_id", ServerForm(*current_)))) &&
                          LogEvent(MakeEvent(counter("warm_app_load_counter", ++refreshes_)));
    if (isQueued) preferences_.DeleteKey(kWarmLoadKey);
    preferences_.Save();
    hooks_.AppLoadIdRefreshed.raise(*current_);
    return current_;
  } catch (...) {
    IdLog::Error(std::current_exception(), "RefreshAppLoadId() failed");
    return std::nullopt;
  }
}

}  // namespace sdk::track
