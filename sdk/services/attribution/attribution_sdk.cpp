#include "sdk/services/attribution/attribution_sdk.h"

namespace sdk::attribution {

void AttributionStandIn::AddSessionParameter(const std::string& key, const std::string& value) {
  for (auto& [known, held] : SessionParameters) {
    if (known == key) return void(held = value);
  }
  SessionParameters.emplace_back(key, value);
}

void AttributionStandIn::Track(Event event) {
  answers_.push_back(mainThread_->StartTimer(
      base::TimeSpan::exact(0.05), [config = std::weak_ptr(config_), token = event.Token, device = deviceId_] {
        const auto held = config.lock();
        if (held && held->Answered) held->Answered({token, true, "", device});
      }));
  if (answers_.size() > kRemembered) answers_.erase(answers_.begin());
  if (Tracked.size() < kRemembered) Tracked.push_back(std::move(event));
}

}  // namespace sdk::attribution
