// The interface to the library that finds out which advertisement led to an install.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/tasks/thread_dispatcher.h"

namespace sdk::attribution {

using Parameters = std::vector<std::pair<std::string, std::string>>;

enum class LogLevel { Verbose = 1, Debug, Info, Warning, Error, Assert };

class AttributionSdk {
 public:
  struct Event {
    std::string Token;
    attribution::Parameters Parameters;
    double Revenue = 0;
    std::string Currency;
  };
  struct Response {
    std::string Token;
    bool Success = true;
    std::string Message;
    std::string DeviceId;  // the library's id for this device
  };
  // The advertisement behind this install.
  struct Attribution {
    std::string TrackerToken, TrackerName, Network, Campaign, AdGroup, Creative, ClickLabel, DeviceId;
  };
  struct Config {
    std::string AppToken;
    bool Sandbox = false;
    attribution::LogLevel LogLevel = attribution::LogLevel::Info;
    bool EventBuffering = false, SendInBackground = false;
    std::array<int64_t, 5> Secret{};  // all zero: none
    // Called on the main thread, never during a call to the library.
    std::function<void(const Response&)> Responded;
    std::function<void(const Attribution&)> AttributionChanged;
    std::function<void(const std::string& url)> DeepLinkOpened;
  };
  virtual ~AttributionSdk() = default;
  virtual void Start(Config config) = 0;
  virtual void SetEnabled(bool enabled) = 0;
  virtual void AddSessionParameter(const std::string& key, const std::string& value) = 0;
  virtual void Track(Event event) = 0;
};

// For platforms without the library: every event succeeds, and nothing is sent.
class AttributionStandIn final : public AttributionSdk {
 public:
  AttributionStandIn(std::shared_ptr<ThreadDispatcherBase> mainThread, std::string deviceId)
      : mainThread_(std::move(mainThread)), deviceId_(std::move(deviceId)) {}
  void Start(Config config) override { config_ = std::make_shared<Config>(std::move(config)); }
  void SetEnabled(bool) override {}
  void AddSessionParameter(const std::string& key, const std::string& value) override;
  void Track(Event event) override;

  std::vector<Event> Tracked;  // only the first ones of a run
  Parameters SessionParameters;

 private:
  static constexpr size_t kMaxTrackedEvents = 100;
  const std::shared_ptr<ThreadDispatcherBase> mainThread_;
  const std::string deviceId_;
  std::shared_ptr<Config> config_;
  std::vector<std::shared_ptr<ITimer>> responseTimers_;
};

}  // namespace sdk::attribution
