#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string_view>
#include <utility>
#include <vector>

#include "benchmarks/bench.h"
#include "sdk/tasks/logging/config.h"

namespace {
thread_local long allocationCount = 0;
}

void* operator new(size_t size) {
  ++allocationCount;
  if (void* memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace bench {
namespace {

struct Row {
  std::string name, peer, unit;
  double aim;
  std::function<void()> ours, theirs;
  std::function<Comparison::Seconds()> both;
  std::function<double()> value;
};

std::vector<Row>& rows() {
  static std::vector<Row> rows;
  return rows;
}

std::function<void()>& freeing() {
  static std::function<void()> free;
  return free;
}
std::string_view kindOf(const Row& row) { return std::string_view(row.name).substr(0, row.name.find(':')); }

double nanoseconds(const std::function<void()>& work, int times) {
  const auto from = std::chrono::steady_clock::now();
  for (int i = 0; i < times; ++i) work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - from).count() / times;
}

// How many runs fit into some milliseconds.
int batchOf(const std::function<void()>& work) {
  work();  // the first run may create what all need
  int times = 1;
  while (times < (1 << 26) && nanoseconds(work, times) * times < 4e6) times *= 2;
  return times;
}

std::string readable(double ns) {
  char text[32];
  if (ns < 1e3)
    std::snprintf(text, sizeof text, "%.1f ns", ns);
  else if (ns < 1e6)
    std::snprintf(text, sizeof text, "%.1f us", ns / 1e3);
  else if (ns < 1e9)
    std::snprintf(text, sizeof text, "%.2f ms", ns / 1e6);
  else
    std::snprintf(text, sizeof text, "%.2f s", ns / 1e9);
  return text;
}

Comparison::Seconds inTurns(const Row& row) {
  const int ours = batchOf(row.ours), theirs = batchOf(row.theirs);
  double best = 1e300, peer = 1e300;
  for (int round = 0; round < 15; ++round) {
    best = std::min(best, nanoseconds(row.ours, ours));
    peer = std::min(peer, nanoseconds(row.theirs, theirs));
  }
  return {best / 1e9, peer / 1e9};
}

void compare(const Row& row) {
  const auto [ours, theirs] = row.both ? row.both() : inTurns(row);
  const double ratio = ours / theirs;
  std::printf("%-52s %12s %12s  %-18s %6.2f", row.name.c_str(), readable(ours * 1e9).c_str(),
              readable(theirs * 1e9).c_str(), row.peer.c_str(), ratio);
  if (row.aim > 0) std::printf("  aim %.2f%s", row.aim, ratio <= row.aim ? "" : "  <-- missed");
  std::printf("\n");
}

}  // namespace

Comparison::Comparison(std::string name, std::string peer, double aim, std::function<void()> ours,
                       std::function<void()> theirs) {
  rows().push_back({std::move(name), std::move(peer), "", aim, std::move(ours), std::move(theirs), nullptr, nullptr});
}

Comparison::Comparison(std::string name, std::string peer, double aim, std::function<Seconds()> both) {
  rows().push_back({std::move(name), std::move(peer), "", aim, nullptr, nullptr, std::move(both), nullptr});
}

Figure::Figure(std::string name, std::function<double()> value, double aim, std::string unit) {
  rows().push_back({std::move(name), "", std::move(unit), aim, nullptr, nullptr, nullptr, std::move(value)});
}

void afterThisKind(std::function<void()> free) { freeing() = std::move(free); }
long allocations() { return allocationCount; }

}  // namespace bench

// ./bench [WORD]: only the figures whose names contain the word.
int main(int count, char** arguments) {
  // While the game runs, its heap does not shrink between two saves. So it must not shrink here either, or each save
  // would pay for new memory.
  mallopt(M_TRIM_THRESHOLD, 256 << 20);
  mallopt(M_MMAP_THRESHOLD, 16 << 20);
  using namespace bench;
  // Drawing uses one thread, so that its time does not depend on how many others help. The drawing library reads this
  // only once.
  setenv("LP_NUM_THREADS", "1", 1);
  const char* only = count > 1 ? arguments[1] : "";
  std::stable_sort(rows().begin(), rows().end(), [](const Row& a, const Row& b) { return a.name < b.name; });
  const auto isWanted = [&](const Row& row) { return std::strstr(row.name.c_str(), only) != nullptr; };
  if (std::none_of(rows().begin(), rows().end(), isWanted)) {
    std::fprintf(stderr, "No figure's name contains \"%s\".\n", only);
    return 1;
  }
  std::printf("%-52s %12s %12s  %-18s %6s\n", "figure", "ours", "peer", "", "ratio");
  std::string_view kind;
  for (const Row& row : rows()) {
    if (!isWanted(row)) continue;
    if (std::exchange(kind, kindOf(row)) != kindOf(row))
      if (const auto free = std::exchange(freeing(), nullptr)) free();
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // no log lines between the figures
    if (row.value) {
      const double value = row.value();
      std::printf("%-52s %12.6g %s", row.name.c_str(), value, row.unit.c_str());
      if (row.aim > 0) std::printf("  aim %.6g%s", row.aim, value <= row.aim ? "" : "  <-- missed");
      std::printf("\n");
    } else {
      compare(row);
    }
    std::fflush(stdout);
  }
  if (freeing()) freeing()();
}
