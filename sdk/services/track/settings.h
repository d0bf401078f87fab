// How the tracking client queues, stores and limits events.
#pragma once

#include "sdk/core/preconditions.h"
#include "sdk/services/track/standard_props.h"
#include "sdk/tasks/batcher.h"

namespace sdk::track {

// Limits for the number of events in a period. They may change while the app is running.
struct FloodLimits {
  int32_t MaxBatchesSentBeforeFlood = 100, MaxCallsSentBeforeFlood = 50000, MaxCallsQueuedBeforeFlood = 50000;
  base::TimeSpan FloodTime{60 * base::TimeSpan::kSecond};
  friend bool operator==(const FloodLimits&, const FloodLimits&) = default;
  void Check(MultiPreconditions& checks) const {
    checks.True(MaxBatchesSentBeforeFlood >= 0, "MaxBatchesSentBeforeFlood >= 0");
    checks.True(MaxCallsSentBeforeFlood >= 0, "MaxCallsSentBeforeFlood >= 0");
    checks.True(MaxCallsQueuedBeforeFlood >= 0, "MaxCallsQueuedBeforeFlood >= 0");
    checks.True(FloodTime.ticks >= 0, "FloodTime.TotalSeconds >= 0");
  }
};

struct Settings : FloodLimits {
  // maximum queued events, concurrent requests, events per request, seconds between requests, retries
  BatcherSettings Normal{2000, 1, 1000, 5, 0}, HighPriority{10000, 1, 1000, 5, 5};
  std::string StoragePath;  // for unsent events; if empty, they are stored in the preferences
  StandardProps StandardPropsStrategy = WriteFolio;
  std::string AppVersion;
  bool InitializeForServer = false;
  int32_t HeartbeatIntervalSecs = 60;
  std::string HeartbeatAppId = "1";  // app id for the client's own statistics

  // Invalid settings are logged, and tracking is then disabled.
  bool AreUsable() const {
    MultiPreconditions checks;
    Check(checks);
    checks.True(HeartbeatIntervalSecs > 0, "Interval > TimeSpan.Zero");
    return checks.IsSuccessful();
  }
};

}  // namespace sdk::track
