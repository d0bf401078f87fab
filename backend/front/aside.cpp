/*
 * Hands work to a pool thread, unless three jobs are busy there; then the caller does it itself.
 */
#include "backend/front/aside.h"

#include <atomic>

#include "base/tasks/pool.h"

namespace backend {

void aside(base::Job work) {
  constexpr int kMost = 3;
  static std::atomic<int> busy = 0;
  // Counting before comparing keeps two callers from both taking the last place.
  if (++busy > kMost) {
    --busy;
    return work();
  }
  base::Pool::postApart([work = std::move(work)]() mutable {
    work();
    --busy;
  });
}

}  // namespace backend
