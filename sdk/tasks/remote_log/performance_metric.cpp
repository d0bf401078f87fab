/*
 * Builds performance records from a fixed table that lists the fields of each metric. The
 * constructor looks up the metric and creates all its fields as null; Set fills only fields that
 * exist, so a record cannot gain one that its metric lacks. Both translate property names with
 * keyOf, which keeps the keys consistent. ToJson works on a copy, so a record can be changed and
 * converted again.
 */
#include "sdk/tasks/remote_log/performance_metric.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/text/text.h"

namespace sdk {
namespace {

// Names are separated by spaces. The space at the end of a continued line is needed: without it,
// "WarningCount" and "SessionId" would become a single name.
constexpr std::string_view kDeviceFields =
    "BuildId DeviceManufacturer DeviceMemoryMB DeviceModel DeviceSKU DeviceType NetworkCarrier ErrorCount WarningCount "
    "SessionId";
constexpr std::string_view kLoadingFields = "DefconId LoadDataType LoadTimeMS SkillLevel";
constexpr std::string_view kLoginFields = "Category LoginType Context FunnelStep";

// The fields of a record in order, starting with the common ones.
struct MetricFields {
  std::string_view metric;
  // Unused places are empty and add no fields.
  std::string_view shared[2];
  std::string_view own;
};
// The first row with the name is used, so names must be unique. "level", for example, has ten
// device fields, four loading fields and two of its own, sixteen in all.
constexpr MetricFields kMetricFields[] = {
    {"device_info", {kDeviceFields}, "OSVersion"},
    {"between_levels", {kDeviceFields}, "AvgFrameTime Defcon LevelId MaxFrameTime MemUsage"},
    {"last_60_seconds", {kDeviceFields}, "AvgFrameTimeMS Defcon LevelId MaxFrameTimeMS MemUsageMB"},
    {"to_activity", {kDeviceFields}, "AvgFrameTime Defcon GameActionId MaxFrameTime MemUsage"},
    {"stutter_game_action", {kDeviceFields}, "GameActionId StutterRate"},
    {"stutter_last_60_seconds", {kDeviceFields}, "StutterRate"},
    {"stutter_level", {kDeviceFields}, "LevelId StutterRate"},
    {"stutter_load_to_interactive", {kDeviceFields}, "StutterRate"},
    {"complete", {kDeviceFields, kLoadingFields}, ""},
    {"first_click", {kDeviceFields, kLoadingFields}, ""},
    {"interactive", {kDeviceFields, kLoadingFields}, ""},
    {"lobby", {kDeviceFields, kLoadingFields}, ""},
    {"level", {kDeviceFields, kLoadingFields}, "LevelId Sequence"},
    {"load_to_interactive", {kDeviceFields, kLoadingFields}, "AvgFrameTime MaxFrameTime MemUsage Defcon"},
    {"login_funnel", {kLoginFields}, "ConfirmationMethod"},
    {"login_funnel_failure", {kLoginFields}, "ErrorMessage ConfirmationMethod"},
    {"login_funnel_view", {kLoginFields}, "ViewName"},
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

// "BuildId" becomes "buildId". The general rule would turn "OSVersion" into "oSVersion", so it is
// handled first. A name that already starts with a small letter stays as it is, which is why Set
// also accepts the key itself.
std::string keyOf(std::string_view property) {
  if (property == "OSVersion") return "osVersion";
  std::string key(property);
  if (!key.empty()) key[0] = static_cast<char>(key[0] | 0x20);
  return key;
}

}  // namespace

PerformanceMetric::PerformanceMetric(std::string_view metric) : metric_(metric), fields_(base::Value::map()) {
  const auto fields = std::find_if(std::begin(kMetricFields), std::end(kMetricFields),
                                   [&](const MetricFields& candidate) { return candidate.metric == metric; });
  if (fields == std::end(kMetricFields)) throw base::NotFound("There is no metric " + metric_ + ".");
  // Shared groups come first, then the metric's own fields.
  for (const std::string_view names : {fields->shared[0], fields->shared[1], fields->own}) {
    for (const std::string& name : base::split(names, " ", base::EmptyParts::Drop))
      fields_.asMap().set(keyOf(name), nullptr);
  }
}

PerformanceMetric& PerformanceMetric::Set(std::string_view property, std::string_view value) {
  base::Value* field = fields_.asMap().find(keyOf(property));
  // Tests whether the field exists, not whether it has a value: an unset field is found and holds
  // null. Setting a field again replaces its value.
  if (!field) throw base::NotFound(metric_ + " has no field " + std::string(property) + ".");
  *field = value;
  return *this;
}

base::Value PerformanceMetric::ToJson() const {
  base::Value fields = fields_;
  // The only field that is left out when it is empty.
  const base::Value& method = fields["confirmationMethod"];
  // Never set and set to "" both count as empty. The field is removed from the copy alone, so a
  // later Set still finds it.
  if (method.isNull() || method == base::Value("")) fields.asMap().remove("confirmationMethod");
  return fields;
}

}  // namespace sdk
