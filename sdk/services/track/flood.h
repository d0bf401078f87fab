// Keeps a client that tells too much from flooding the server.
#pragma once

#include <deque>

#include "sdk/core/time_util.h"

namespace sdk::track {

class FloodWindow {
 public:
  // Takes an amount now and gives what of it goes beyond the limit for a stretch of this length. Without a length or a
  // limit everything may pass.
  int32_t Excess(int32_t amount, int32_t limit, base::TimeSpan length) {
    if (length.ticks <= 0 || limit < 1) return 0;
    const base::Date now = TimeUtil::CurrentDateTime();
    forget(now, length);
    const int32_t accepted = std::min(amount, limit - total_);
    if (accepted > 0) {
      // What comes almost together leaves together.
      if (!taken_.empty() && now - taken_.back().at < kTogether) {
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
    // A clock that was set back must not keep the window closed.
    while (!taken_.empty() && (now - taken_.front().at > length || now < taken_.front().at)) {
      total_ -= taken_.front().count;
      taken_.pop_front();
    }
  }

  static constexpr base::TimeSpan kTogether{100 * base::TimeSpan::kMillisecond};
  struct Taken {
    int32_t count;
    base::Date at;
  };
  std::deque<Taken> taken_;
  int32_t total_ = 0;
};

}  // namespace sdk::track
