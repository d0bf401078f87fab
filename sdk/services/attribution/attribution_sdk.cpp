/*
 * Imitates the library without sending anything: a main-thread timer answers each event with a
 * success 50 ms after Track.
 */
#include "sdk/services/attribution/attribution_sdk.h"

namespace sdk::attribution {

void AttributionStandIn::AddSessionParameter(const std::string& key, const std::string& value) {
  for (auto& [storedKey, storedValue] : SessionParameters) {
    if (storedKey == key) return void(storedValue = value);
  }
  SessionParameters.emplace_back(key, value);
}

void AttributionStandIn::Track(Event event) {
  auto response = [weak = std::weak_ptr(config_), token = event.Token, device = deviceId_] {
    const auto config = weak.lock();
    if (config && config->Responded) config->Responded({token, true, "", device});
  };
  responseTimers_.push_back(mainThread_->StartTimer(base::TimeSpan::exactSeconds(0.05), std::move(response)));
  if (responseTimers_.size() > kMaxTrackedEvents) responseTimers_.erase(responseTimers_.begin());
  if (Tracked.size() < kMaxTrackedEvents) Tracked.push_back(std::move(event));
}

}  // namespace sdk::attribution
