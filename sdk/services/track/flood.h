// Limits the number of events, so that a client cannot flood the server.
#pragma once

#include <deque>

#include "sdk/core/time_util.h"

namespace sdk::track {

class FloodWindow {
 public:
  // Adds an amount and returns how much of it exceeds the limit for this period. Without a period or a limit, the
  // excess is 0.
  int32_t AddAndGetExcess(int32_t amount, int32_t limit, base::TimeSpan length) {
    if (length.ticks <= 0 || limit < 1) return 0;
    const base::Date now = TimeUtil::CurrentDateTime();
    forget(now, length);
    const int32_t accepted = std::min(amount, limit - acceptedTotal_);
    if (accepted > 0) {
      // Amounts within a short time share one entry.
      if (!acceptedCounts_.empty() && now - acceptedCounts_.back().at < kMergeSpan) {
        acceptedCounts_.back().count += accepted;
      } else {
        acceptedCounts_.push_back({accepted, now});
      }
      acceptedTotal_ += accepted;
    }
    return amount - std::max(accepted, 0);
  }
  bool IsClosed(int32_t limit, base::TimeSpan length) {
    if (length.ticks <= 0 || limit < 1) return false;
    forget(TimeUtil::CurrentDateTime(), length);
    return acceptedTotal_ >= limit;
  }

 private:
  void forget(base::Date now, base::TimeSpan length) {
    // Entries from the future are dropped, too, or a clock that was set back would keep the window closed.
    while (!acceptedCounts_.empty() &&
           (now - acceptedCounts_.front().at > length || now < acceptedCounts_.front().at)) {
      acceptedTotal_ -= acceptedCounts_.front().count;
      acceptedCounts_.pop_front();
    }
  }

  static constexpr base::TimeSpan kMergeSpan{100 * base::TimeSpan::kMillisecond};
  struct Taken {
    int32_t count;
    base::Date at;
  };
  std::deque<Taken> acceptedCounts_;
  int32_t acceptedTotal_ = 0;
};

}  // namespace sdk::track
