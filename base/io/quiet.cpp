#include "base/io/quiet.h"

#include <chrono>
#include <thread>

#include "base/io/http.h"
#include "base/tasks/pool.h"

namespace base {

void awaitQuiet() {
  Pool::settle();
  while (httpUnderWay() > 0) {
    std::this_thread::sleep_for(std::chrono::microseconds(50));
    Pool::settle();
  }
}

}  // namespace base
