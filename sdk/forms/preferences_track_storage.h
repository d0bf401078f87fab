// Stores unsent events in the device's preferences instead of files; only for few and small ones.
#pragma once

#include "sdk/net/preferences_job_storage.h"
#include "sdk/services/track/stored_events.h"

namespace sdk::track {

inline std::string toText(const Event& event) { return event.FullName(); }  // for the log

}  // namespace sdk::track

namespace sdk::forms {

class PreferencesTrackStorage : public PreferencesJobStorage<track::EventPtr> {
 public:
  PreferencesTrackStorage(std::shared_ptr<PreferencesBase> prefs, const std::string& storagePrefix,
                          std::shared_ptr<BatcherSettings> batcherSettings)
      : PreferencesJobStorage(std::move(prefs), std::move(batcherSettings), storagePrefix + "PreferencesTrackStorage-",
                              std::make_shared<track::StoredForm>()) {}
  auto& OnTrackEventsLoaded() { return OnJobLoaded; }
};

}  // namespace sdk::forms
