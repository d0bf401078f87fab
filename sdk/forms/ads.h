// The ads library under the names of its first versions.
#pragma once

#include "sdk/services/ads/placements.h"
#include "sdk/services/ads/runner.h"

namespace sdk::forms {

struct NativeHandle : ads::Handle {
  using ads::Handle::Handle;
  static NativeHandle Zero() { return {}; }
  static NativeHandle CreateWithNativeMessage(const base::OptText& hash) {
    int32_t number = 0;
    if (hash && base::parse(*hash, number) != base::Parse::Ok) throw base::BadFormat("No number: " + *hash);
    return {nullptr, number};
  }
};
template <class T>
using WeakReferenceMap = ads::MessageReceiver<T>;
using ContentLoadedEventArgs = std::vector<ads::CustomContent>;
struct CustomContentLoader : ads::CustomContentLoader {
  static ContentLoadedEventArgs CreateCustomContent(const std::string& payload) {
    return ads::ContentsIn(base::split(payload, "|")).value_or(ContentLoadedEventArgs());
  }
};
using ClickEventArgs = ads::CustomContentLoader::Click;

struct NativeInterface {
  static constexpr const char* NativeMessageReceiverObjectName = ads::kReceiver;
  static void CreateNativeMessageReceiver() {
    if (ads::ReceiverFactory()) ads::ReceiverFactory()();
  }
};
struct NativeMessageReceiver {
  static void RaiseEventForNativeMessage(const std::string& message, const std::string& payload) {
    ads::Receive(message, payload);
  }
};

struct Logger : ads::Logger {
  static void LogWarning(const std::string&) {}  // has never written anything
};

struct TargetingParameter {
  std::string key, value;
};
struct TargetingContext : ads::TargetingContext {
  using ads::TargetingContext::AddTargetingParameter;
  void AddTargetingParameter(const TargetingParameter& one) { AddTargetingParameter(one.key, one.value); }
};

using HandlerAdFailedMemoryThreshold = std::function<void(const std::string& stage)>;
using HandlerAdDismissedWithResult = std::function<void(bool didReceiveCredit)>;

// Remembers its settings, even before the library is loaded.
struct AdsRunner : ads::AdsRunner {
  static constexpr const char *KilnSDKVersion = Version, *KilnSDKVersionKey = "client.kilnVersion";
  enum class QAPEnvironment { staging, production };
  using SDK = Network;
  using HandlerSessionStartSuccess = std::function<void(SDK, const std::string& message)>;
  using HandlerSessionStartFailure = HandlerSessionStartSuccess;
  using HandlerMediatorSdkInitializationFinished = HandlerSessionStartSuccess;
  static void SetEnvironment(QAPEnvironment environment) { SetProduction(environment == QAPEnvironment::production); }
  static void SetMemoryThresholdEnabled(bool enabled) {
    ads::AdsRunner::SetMemoryThresholdEnabled(memoryThresholdEnabled = enabled);
  }
  static void SetMemoryThreshold(int64_t bytes) { ads::AdsRunner::SetMemoryThreshold(memoryThreshold = bytes); }
  static inline bool memoryThresholdEnabled = false;
  static inline int64_t memoryThreshold = 0;
};

}  // namespace sdk::forms
