#include "backend/front/report.h"

#include <cstdio>
#include <mutex>

#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

void report(std::string_view what) {
  constexpr size_t kLongest = 500;
  constexpr int kMost = 200;
  static std::mutex lock;
  static int64_t minute = 0;
  static int count = 0;
  const std::lock_guard guard(lock);
  const auto now = static_cast<int64_t>(base::steadyNow().totalSeconds() / 60);
  if (std::exchange(minute, now) != now) count = 0;
  if (++count > kMost) return;
  std::fprintf(stderr, "backend: %s\n", base::outward(base::shortened(what, kLongest)).c_str());
}

}  // namespace backend
