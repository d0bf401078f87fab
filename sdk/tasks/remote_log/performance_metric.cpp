#include "sdk/tasks/remote_log/performance_metric.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/text/text.h"

namespace sdk {
namespace {

constexpr std::string_view kDevice =
    "BuildId DeviceManufacturer DeviceMemoryMB DeviceModel DeviceSKU DeviceType NetworkCarrier ErrorCount WarningCount "
    "SessionId";
constexpr std::string_view kLoading = "DefconId LoadDataType LoadTimeMS SkillLevel";
constexpr std::string_view kLogin = "Category LoginType Context FunnelStep";

// The fields of a record in order, starting with the common ones.
struct Shape {
  std::string_view metric;
  std::string_view shared[2];
  std::string_view own;
};
constexpr Shape kShapes[] = {
    {"device_info", {kDevice}, "OSVersion"},
    {"between_levels", {kDevice}, "AvgFrameTime Defcon LevelId MaxFrameTime MemUsage"},
    {"last_60_seconds", {kDevice}, "AvgFrameTimeMS Defcon LevelId MaxFrameTimeMS MemUsageMB"},
    {"to_activity", {kDevice}, "AvgFrameTime Defcon GameActionId MaxFrameTime MemUsage"},
    {"stutter_game_action", {kDevice}, "GameActionId StutterRate"},
    {"stutter_last_60_seconds", {kDevice}, "StutterRate"},
    {"stutter_level", {kDevice}, "LevelId StutterRate"},
    {"stutter_load_to_interactive", {kDevice}, "StutterRate"},
    {"complete", {kDevice, kLoading}, ""},
    {"first_click", {kDevice, kLoading}, ""},
    {"interactive", {kDevice, kLoading}, ""},
    {"lobby", {kDevice, kLoading}, ""},
    {"level", {kDevice, kLoading}, "LevelId Sequence"},
    {"load_to_interactive", {kDevice, kLoading}, "AvgFrameTime MaxFrameTime MemUsage Defcon"},
    {"login_funnel", {kLogin}, "ConfirmationMethod"},
    {"login_funnel_failure", {kLogin}, "ErrorMessage ConfirmationMethod"},
    {"login_funnel_view", {kLogin}, "ViewName"},
    {"level_up", {}, "LevelId Timestamp"},
    {"session_info", {}, "NetworkConnection ResumeType SessionId"},
    {"app_info", {}, "AppBuildNumber AppVersion BuildId GameSKU SessionId"},
    {"network_perf",
     {},
     "ConnTime ConnType DeviceModel DeviceType ReqContLength ReqHost ReqMethod ReqSendTime ReqUri ResCompressed "
     "ResContLength ResStatus"},
    {"demographic",
     {},
     "AgeMax AgeMin Birthdate City Country Email EmailStatus FirstName Gender IpCountry LastName Locale Phone "
     "PictureUrl State Timezone UserName Zip"},
};

std::string keyOf(std::string_view property) {
  if (property == "OSVersion") return "osVersion";
  std::string key(property);
  if (!key.empty()) key[0] = static_cast<char>(key[0] | 0x20);
  return key;
}

}  // namespace

PerformanceMetric::PerformanceMetric(std::string_view metric) : metric_(metric), fields_(base::Value::map()) {
  const auto shape =
      std::find_if(std::begin(kShapes), std::end(kShapes), [&](const Shape& s) { return s.metric == metric; });
  if (shape == std::end(kShapes)) throw base::NotFound("There is no metric " + metric_ + ".");
  for (const std::string_view names : {shape->shared[0], shape->shared[1], shape->own}) {
    for (const std::string& name : base::split(names, " ", true)) fields_.asMap().set(keyOf(name), nullptr);
  }
}

PerformanceMetric& PerformanceMetric::Set(std::string_view property, std::string_view value) {
  base::Value* field = fields_.asMap().find(keyOf(property));
  if (!field) throw base::NotFound(metric_ + " has no field " + std::string(property) + ".");
  *field = value;
  return *this;
}

base::Value PerformanceMetric::ToJson() const {
  base::Value fields = fields_.clone();
  // The only field that is left out when it is empty.
  const base::Value& method = fields["confirmationMethod"];
  if (method.isNull() || method == base::Value("")) fields.asMap().remove("confirmationMethod");
  return fields;
}

}  // namespace sdk
