#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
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

void measure(const Row& row) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // no log lines between the figures
  if (row.value) {
    const double value = row.value();
    std::printf("%-52s %12.6g %s", row.name.c_str(), value, row.unit.c_str());
    if (row.aim > 0) std::printf("  aim %.6g%s", row.aim, value <= row.aim ? "" : "  <-- missed");
    std::printf("\n");
    return;
  }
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

long allocations() { return allocationCount; }

}  // namespace bench

// ./bench [WORD]: only the figures whose names contain the word.
int main(int count, char** arguments) {
  // While the game runs, its heap does not shrink between two saves. So it must not shrink here either, or each save
  // would pay for new memory.
  mallopt(M_TRIM_THRESHOLD, 256 << 20);
  mallopt(M_MMAP_THRESHOLD, 16 << 20);
  setvbuf(stdout, nullptr, _IOLBF, 0);  // so that a failure loses no figure
  using namespace bench;
  // Drawing uses one thread, so that its time does not depend on how many others help. The drawing library reads this
  // only once.
  setenv("LP_NUM_THREADS", "1", 1);
  const char* only = count > 1 ? arguments[1] : "";
  std::erase_if(rows(), [&](const Row& row) { return row.name.find(only) == std::string::npos; });
  if (rows().empty()) {
    std::fprintf(stderr, "No figure's name contains \"%s\".\n", only);
    return 1;
  }
  std::ranges::stable_sort(rows(), {}, &Row::name);
  std::printf("%-52s %12s %12s  %-18s %6s\n", "figure", "ours", "peer", "", "ratio");
  bool hasFailed = false;
  for (auto row = rows().begin(); row != rows().end();) {
    const auto next = std::find_if(row, rows().end(), [&](const Row& other) { return kindOf(other) != kindOf(*row); });
    // Each kind has its own process, because a heap fragmented by others would slow it down.
    const pid_t child = fork();
    if (child == 0) {
      std::for_each(row, next, measure);
      return 0;
    }
    int status = 1;
    waitpid(child, &status, 0);
    if (status != 0) {
      hasFailed = true;
      std::fprintf(stderr, "The figures of \"%s\" failed.\n", std::string(kindOf(*row)).c_str());
    }
    row = next;
  }
  return hasFailed;
}
