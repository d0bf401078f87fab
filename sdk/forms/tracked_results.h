// Meant to find results that were never checked, but it never tracked any; callers can still switch it on. To see
// failures, listen to `Result<>::AnyError`.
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
