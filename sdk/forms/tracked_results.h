// Results once were to be followed until somebody had looked at them. Nothing ever was; callers that switch it on go on
// as before. Whoever wants the failures listens to `Result<>::AnyError`.
#pragma once

#include <atomic>
#include <vector>

#include "sdk/core/result.h"

namespace sdk::forms {

struct UncheckedErrorEventArgs {
  sdk::Result<> Result;
  std::string StackTrace;
  std::string ToString() const {
    return "[Result: " + Result.ToString() + ", Stack trace on creation: \n" + StackTrace + "]";
  }
};

struct TrackedResults {
  static inline std::atomic<bool> TrackAllResults{false};
  static std::vector<sdk::Result<>> DrainTrackedResults() { return {}; }
  static base::Event<const UncheckedErrorEventArgs&>& UncheckedError() {
    static auto* event = new base::Event<const UncheckedErrorEventArgs&>;
    return *event;
  }
};

}  // namespace sdk::forms
