// Promised names for the basic classes under the services, and small helpers.
#pragma once

#include <istream>
#include <ostream>

#include "base/data/hash.h"
#include "base/data/uniform_int.h"
#include "base/text/culture.h"
#include "sdk/core/json_patch.h"
#include "sdk/core/preferences.h"
#include "sdk/core/random_number_generator.h"
#include "sdk/core/vlq.h"
#include "sdk/net/service_client.h"
#include "sdk/tasks/remote_log/log_service_appender.h"
#include "sdk/tasks/remote_log/package_info.h"
#include "sdk/tasks/remote_log/performance_metric.h"

namespace sdk::forms {

using IPreferences = PreferencesBase;
using IJsonWriter = JsonWriter;
using IWebResponse = BasicWebResponse;
using ServiceClientCommon = ServiceClientBase;
using LogServiceBase = ILogService;

template <class T>
struct Log : sdk::Log<T> {
  static void LogOnce(LogLevel, std::string_view) {}  // has never written anything

  using Substitutions = std::span<const LogArg>;
  static void TraceParams(std::string_view message, Substitutions substitutions, std::exception_ptr e = nullptr) {
    Log::Instance().Write(LogLevel::Trace, message, substitutions, std::move(e));
  }
  static void DebugParams(std::string_view message, Substitutions substitutions, std::exception_ptr e = nullptr) {
    Log::Instance().Write(LogLevel::Debug, message, substitutions, std::move(e));
  }
  static void InfoParams(std::string_view message, Substitutions substitutions, std::exception_ptr e = nullptr) {
    Log::Instance().Write(LogLevel::Info, message, substitutions, std::move(e));
  }
  static void WarnParams(std::string_view message, Substitutions substitutions, std::exception_ptr e = nullptr) {
    Log::Instance().Write(LogLevel::Warn, message, substitutions, std::move(e));
  }
  static void ErrorParams(std::string_view message, Substitutions substitutions, std::exception_ptr e = nullptr) {
    Log::Instance().Write(LogLevel::Error, message, substitutions, std::move(e));
  }
};

struct PrintUtil : sdk::PrintUtil {
  template <class C>
  static std::string CollectionToStringNonGeneric(const C& items) {
    return CollectionToString(items);
  }
};
struct LogMessage : sdk::LogMessage {
  LogMessage(sdk::LogMessage line) : sdk::LogMessage(std::move(line)) {}
  const std::string& LogStackTraceAsString() const { return StackTrace; }
};

// The package of a logger; the SDK's own appender already adds it to every entry.
struct LogNameToPackageInfoCache {
  static void GetInfo(std::string_view loggerName, std::string& packageName, std::string& packageVersion) {
    const PackageInfo info = PackageInfo::For(loggerName);
    packageName = info.PackageName;
    packageVersion = info.PackageVersion;
  }
  static void Flush() {}  // nothing is cached
};
using sdk::EntryModifierPackageInfo;

// For a batch whose result does not matter: its entries count as checked, too.
inline void IgnoreErrors(const Task<sdk::LogBatchResult>& batch) {
  if (!batch) return;
  batch.onEnd([batch] {
    if (!batch.succeeded() || !batch.value().IsSuccessful()) return;
    for (const Result<>& entry : batch.value().EntryResults) entry.PreventUncheckedError();
  });
}

// Free functions for the methods of Result.
struct ResultExtensions {
#define RESULT_OPERATION(Name)                     \
  template <class R, class... A>                   \
  static auto Name(const R& result, A&&... args) { \
    return result.Name(std::forward<A>(args)...);  \
  }
  RESULT_OPERATION(Match)
  RESULT_OPERATION(SuccessOrDefault)
  RESULT_OPERATION(SuccessOrElse)
  RESULT_OPERATION(SuccessOrThrow)
  RESULT_OPERATION(And)
  RESULT_OPERATION(Or)
  RESULT_OPERATION(Map)
  RESULT_OPERATION(MapError)
#undef RESULT_OPERATION
  template <class R>
  static const R& ResetErrorCheck(const R& result) {
    result.ResetErrorCheck();
    return result;
  }
};
namespace VLQExtensions = sdk;

struct CryptoUtil {
  static std::string ComputeSHA1Hash(std::string_view data) { return base::sha1(data); }
  static std::string ComputeHMACSHA256Hash(std::string_view key, std::string_view data) {
    return base::hmacSha256(key, data);
  }
};

struct CultureUtil {
  static base::Culture GetCultureInfo(std::string_view languageCode) { return base::Culture::named(languageCode); }
};

// Reads and writes the state as a stream.
class RandomNumberGenerator : public Xorshift1024Star {
 public:
  using Xorshift1024Star::Xorshift1024Star;
  void WriteInternalStateToStream(std::ostream& stream) const { stream << WriteInternalState() << std::flush; }
  void ReadInternalStateFromStream(std::istream& stream) {
    std::string bytes(132, '\0');
    stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    std::string_view read(bytes.data(), static_cast<size_t>(stream.gcount()));
    ReadInternalState(read);
  }
};

inline int64_t NextLong(const base::RandomSource& random, int64_t min, int64_t max) {
  if (max <= min) throw base::OutOfRange("max must be > min!");
  return base::uniformInt(min, max, random);
}
inline int64_t NextLong(const base::RandomSource& random, int64_t max) { return NextLong(random, 0, max); }
inline int64_t NextLong(const base::RandomSource& random) { return NextLong(random, INT64_MIN, INT64_MAX); }

// ---- one class for each kind ----
template <JsonPatchOperation (*Make)(std::string, sdk::JsonFragment)>
struct PatchWithValue : JsonPatchOperation {
  PatchWithValue(std::string path, sdk::JsonFragment value)
      : JsonPatchOperation(Make(std::move(path), std::move(value))) {}
};
using JsonPatchOperationAdd = PatchWithValue<&JsonPatchOperation::Add>;
using JsonPatchOperationReplace = PatchWithValue<&JsonPatchOperation::Replace>;
using JsonPatchOperationTest = PatchWithValue<&JsonPatchOperation::Test>;

template <JsonPatchOperation (*Make)(std::string, std::string)>
struct PatchFromPlace : JsonPatchOperation {
  PatchFromPlace(std::string from, std::string path) : JsonPatchOperation(Make(std::move(from), std::move(path))) {}
};
using JsonPatchOperationCopy = PatchFromPlace<&JsonPatchOperation::Copy>;
using JsonPatchOperationMove = PatchFromPlace<&JsonPatchOperation::Move>;

struct JsonPatchOperationRemove : JsonPatchOperation {
  explicit JsonPatchOperationRemove(std::string path) : JsonPatchOperation(Remove(std::move(path))) {}
};

using PerformanceMetricWithDeviceInfo = PerformanceMetric;  // all metrics have every field
using PerformanceMetricWithLoadTime = PerformanceMetric;
using PerformanceMetricWithLoginFunnel = PerformanceMetric;

#define SDK_METRIC(Class, metric)          \
  struct Class : PerformanceMetric {       \
    Class() : PerformanceMetric(metric) {} \
  }
SDK_METRIC(PerformanceMetricDeviceInfo, "device_info");
SDK_METRIC(PerformanceMetricBetweenLevels, "between_levels");
SDK_METRIC(PerformanceMetricLast60Seconds, "last_60_seconds");
SDK_METRIC(PerformanceMetricToActivity, "to_activity");
SDK_METRIC(PerformanceMetricStutterGameAction, "stutter_game_action");
SDK_METRIC(PerformanceMetricStutterLast60Seconds, "stutter_last_60_seconds");
SDK_METRIC(PerformanceMetricStutterLevel, "stutter_level");
SDK_METRIC(PerformanceMetricStutterLoadToInteractive, "stutter_load_to_interactive");
SDK_METRIC(PerformanceMetricComplete, "complete");
SDK_METRIC(PerformanceMetricFirstClick, "first_click");
SDK_METRIC(PerformanceMetricInteractive, "interactive");
SDK_METRIC(PerformanceMetricLobby, "lobby");
SDK_METRIC(PerformanceMetricLevel, "level");
SDK_METRIC(PerformanceMetricLoadToInteractive, "load_to_interactive");
SDK_METRIC(PerformanceMetricLoginFunnel, "login_funnel");
SDK_METRIC(PerformanceMetricLoginFunnelFailure, "login_funnel_failure");
SDK_METRIC(PerformanceMetricLoginFunnelView, "login_funnel_view");
SDK_METRIC(PerformanceMetricLevelUp, "level_up");
SDK_METRIC(PerformanceMetricSessionInfo, "session_info");
SDK_METRIC(PerformanceMetricAppInfo, "app_info");
SDK_METRIC(PerformanceMetricNetworkPerf, "network_perf");
SDK_METRIC(PerformanceMetricDemographic, "demographic");
#undef SDK_METRIC

}  // namespace sdk::forms
