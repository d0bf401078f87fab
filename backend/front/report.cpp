#include "backend/front/report.h"

#include <cstdio>
#include <mutex>

#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

namespace {
struct Console {
  std::FILE* file;
  const char* begin;
  std::mutex lock = {};
  int64_t minute = 0;
  int count = 0;

  void write(std::string_view what) {
    constexpr size_t kLongestText = 500;
    constexpr int kMostReports = 200;
    const std::lock_guard guard(lock);
    const auto now = static_cast<int64_t>(base::steadyNow().totalSeconds() / 60);
    if (std::exchange(minute, now) != now) count = 0;
    if (++count > kMostReports) return;
    std::fprintf(file, "%s%s\n", begin, base::outward(base::shortened(what, kLongestText)).c_str());
    std::fflush(file);
  }
};
}  // namespace

void report(std::string_view what) {
  static Console console{stderr, "backend: "};
  console.write(what);
}
void notice(std::string_view what) {
  static Console console{stdout, ""};
  console.write(what);
}

}  // namespace backend
