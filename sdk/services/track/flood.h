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
    const int32_t accepted = std::min(amount, limit - total_);
    if (accepted > 0) {
      // Amounts within a short time share one entry.
      if (!taken_.empty() && now - taken_.back().at < kMergeSpan) {
        taken_.back().count += accepted;
      } else {
        taken_.push_back({accepted, now});
      }
      total_ += accepted;
    }
    return amount - std::max(accepted, 0);
  }
  bool IsClosed(int32_t limit, base::TimeSpan length) {
    if (length.ticks <= 0 || limit < 1) return false;
    forget(TimeUtil::CurrentDateTime(), length);
    return total_ >= limit;
  }

 private:
  void forget(base::Date now, base::TimeSpan length) {
    // Entries from the future are dropped, too, or a clock that was set back would keep the window closed.
    while (!taken_.empty() && (now - taken_.front().at > length || now < taken_.front().at)) {
      total_ -= taken_.front().count;
      taken_.pop_front();
    }
  }

  static constexpr base::TimeSpan kMergeSpan{100 * base::TimeSpan::kMillisecond};
  struct Taken {
    int32_t count;
    base::Date at;
  };
  std::deque<Taken> taken_;
  int32_t total_ = 0;
};

}  // namespace sdk::track
