// The number of this run of the app, through the promised tracking services.
#pragma once

#include "sdk/services/track/app_load_ids.h"

namespace sdk::forms {

// `Service` must provide `loadIds()`, which returns null after its end.
template <class Service>
class NamedLoadIds {
 public:
  using LoadId = std::optional<int64_t>;
  LoadId AppLoadId() {
    return ask([](track::AppLoadIds& ids) { return ids.Cold(); });
  }
  LoadId CurrentAppLoadId() {
    return ask([](track::AppLoadIds& ids) { return ids.Current(); });
  }
  LoadId InitializeAppLoadId(const std::string& action = "DeprecatedAPI", bool analyticsTriggered = false) {
    return ask([&](track::AppLoadIds& ids) { return ids.Initialize(action, analyticsTriggered); });
  }
  LoadId RefreshAppLoadId(const std::string& action = "DeprecatedAPI", bool analyticsTriggered = false) {
    return ask([&](track::AppLoadIds& ids) { return ids.Refresh(action, analyticsTriggered); });
  }

 private:
  template <class Question>
  LoadId ask(Question question) {
    track::AppLoadIds* ids = static_cast<Service*>(this)->loadIds();
    return ids ? question(*ids) : std::nullopt;
  }
};

}  // namespace sdk::forms
