#include "sdk/services/attribution/attribution_sdk.h"

namespace sdk::attribution {

void AttributionStandIn::AddSessionParameter(const std::string& key, const std::string& value) {
  for (auto& [storedKey, storedValue] : SessionParameters) {
    if (storedKey == key) return void(storedValue = value);
  }
  SessionParameters.emplace_back(key, value);
}

void AttributionStandIn::Track(Event event) {
  auto answer = [weak = std::weak_ptr(config_), token = event.Token, device = deviceId_] {
    const auto config = weak.lock();
    if (config && config->Answered) config->Answered({token, true, "", device});
  };
  answerTimers_.push_back(mainThread_->StartTimer(base::TimeSpan::exactSeconds(0.05), std::move(answer)));
  if (answerTimers_.size() > kMaxTrackedEvents) answerTimers_.erase(answerTimers_.begin());
  if (Tracked.size() < kMaxTrackedEvents) Tracked.push_back(std::move(event));
}

}  // namespace sdk::attribution
