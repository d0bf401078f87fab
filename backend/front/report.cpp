/*
 * Prints messages to the console under a lock, as single lines with a limit per minute; errors
 * also have repeats suppressed. Each of the two functions has its own console state, so a flood of
 * notices does not use up the errors' allowance.
 */
#include "backend/front/report.h"

#include <cstdio>
#include <mutex>
#include <set>

#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

namespace {
struct Console {
  std::FILE* file;
  const char* begin;
  const bool repeats;  // false: the same line at most once an hour, as a full disk makes every request fail
  std::mutex lock = {};
  std::set<std::string> written = {};
  int64_t minute = 0;
  int count = 0;

  void write(std::string_view message) {
    constexpr size_t kMaxText = 500;
    constexpr int kMaxReports = 200;
    const std::lock_guard guard(lock);
    const auto now = static_cast<int64_t>(base::steadyNow().totalSeconds() / 60);
    // Compares blocks of 60 minutes: going from minute 119 to 120 changes 1 to 2 and forgets the
    // lines seen so far.
    if (now / 60 != minute / 60) written.clear();
    if (std::exchange(minute, now) != now) count = 0;
    const std::string line = base::toValidUtf8(base::shortened(message, kMaxText));
    // The limit is tested first, so a line dropped because of it is not remembered as written and
    // can still appear later.
    if (count >= kMaxReports || (!repeats && !written.insert(line).second)) return;
    ++count;
    std::fprintf(file, "%s%s\n", begin, line.c_str());
    std::fflush(file);
  }
};
}  // namespace

void report(std::string_view message) {
  static Console console{stderr, "backend: ", false};
  console.write(message);
}
void notice(std::string_view message) {
  static Console console{stdout, "", true};
  console.write(message);
}

}  // namespace backend
