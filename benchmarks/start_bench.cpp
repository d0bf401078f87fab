// From the first scene to the playable city, with everything packaged and nothing drawn. The logo's own time does not
// count: the game's clock is moved by hand.
#include <chrono>

#include "benchmarks/bench.h"
#include "tests/kit/start/start.h"

namespace {

double seconds() {
  kit::Start device;
  const auto began = std::chrono::steady_clock::now();
  device.play();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
}

const bench::Figure start("start: to the playable city, everything packaged", seconds, 1, "s");

}  // namespace
