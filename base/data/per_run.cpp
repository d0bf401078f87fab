#include "base/data/per_run.h"

#include <vector>

namespace base {
namespace {

struct Ends {
  std::mutex lock;
  std::vector<std::function<void()>> list;
};

Ends& ends() {
  static Ends* ends = new Ends;  // outlives every other static
  return *ends;
}

}  // namespace

namespace detail {
void atEndOfRun(std::function<void()> empty) {
  std::lock_guard guard(ends().lock);
  ends().list.push_back(std::move(empty));
}
}  // namespace detail

void endRun() {
  for (;;) {
    std::function<void()> empty;
    {
      std::lock_guard guard(ends().lock);
      if (ends().list.empty()) return;
      empty = std::move(ends().list.back());
      ends().list.pop_back();
    }
    empty();
  }
}

}  // namespace base
