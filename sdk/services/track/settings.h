#pragma once

#include "sdk/core/preconditions.h"
#include "sdk/services/track/standard_props.h"
#include "sdk/tasks/batcher.h"

namespace sdk::track {

// How much may be told within a stretch of time. They may change while the app runs.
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
  // most waiting events, requests at a time, events in a request, seconds between requests, tries after a failed one
  BatcherSettings Normal{2000, 1, 1000, 5, 0}, HighPriority{10000, 1, 1000, 5, 5};
  std::string StoragePath;  // for events that wait; empty: they stand among the preferences
  StandardProps StandardPropsStrategy = writeFolio;
  std::string AppVersion;
  bool InitializeForServer = false;
  int32_t HeartbeatIntervalSecs = 60;
  std::string HeartbeatAppId = "1";  // under which the client's own counts are filed

  // With others nothing is tracked. The log tells what is wrong with them.
  bool AreUsable() const {
    MultiPreconditions checks;
    Check(checks);
    checks.True(HeartbeatIntervalSecs > 0, "Interval > TimeSpan.Zero");
    return checks.IsSuccessful();
  }
};

}  // namespace sdk::track
