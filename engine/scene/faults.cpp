/*
 * Writes faults and warnings to the current sink or to stderr, and thins out repeated faults by
 * counting equal texts; warnings are not counted.
 */
#include "engine/scene/faults.h"

#include <cstdio>
#include <unordered_map>

#include "base/error/error.h"

namespace engine {

static FaultSink& sink() {
  static FaultSink current;
  return current;
}

static std::unordered_map<std::string, int64_t>& counts() {  // how often each report occurred
  static std::unordered_map<std::string, int64_t> counts;
  return counts;
}

static void write(const std::string& text, std::exception_ptr error) {
  if (sink().write) return sink().write(text, std::move(error));
  std::fprintf(stderr, "%s\n", text.c_str());
}

// True for powers of ten: 100 goes to 10 and then 1, while 20 stops at 2. Zero would loop forever,
// so the count must be at least 1.
static bool isRoundCount(int64_t count) {
  while (count % 10 == 0) count /= 10;
  return count == 1;
}

void reportFault(std::string_view where, std::exception_ptr error) {
  std::string text = std::string(where) + ": " + base::describe(error);
  const int64_t count = ++counts()[text];
  if (!isRoundCount(count)) return;
  if (count > 1) text += " (" + std::to_string(count) + " times)";
  write(text, std::move(error));
}

void reportWarning(std::string_view text) { write(std::string(text), nullptr); }

void sendFaultsTo(FaultSink to) {
  sink() = std::move(to);
  // The next occurrence of a fault counts as its first again, so a new sink gets it.
  counts().clear();
}

}  // namespace engine
