// What weak devices save: the main thread's own time for a frame in each tier, with the software renderer that draws if
// there is no graphics card; and the ball game's physics in its worst moment.
#include <ctime>

#include "benchmarks/bench.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/quality.h"
#include "game/performance/performance_system.h"
#include "game/play/minigame/physics/simulation.h"
#include "tests/kit/screens/played_city.h"

namespace {

// Does not count the time in which other programs have the processor.
double ownMilliseconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

double frameIn(int32_t tier) {
  kit::PlayedCity city;
  const engine::gl::Offscreen context;
  engine::gl::Device device;
  engine::setScreenSize({1080, 1920});
  game::PerformanceSystem& performance = *city.root->PerformanceSystem;
  performance.ApplyPerfTierSettings(*performance.GetPerfTierFromIndex(tier));
  performance.InitQualitySettings();
  engine::Frame frame;
  double best = 1e9;
  for (int i = 0; i < 12; ++i) {
    const double from = ownMilliseconds();
    city.stage.frame();
    engine::collectVisible(frame);
    device.draw(frame, 1080, 1920);
    if (i > 2) best = std::min(best, ownMilliseconds() - from);
  }
  engine::graphicsQuality() = {};
  return best;
}

#define TIER(number)                                                                                              \
  const bench::Figure tier##number(                                                                               \
      "frame: main thread in tier " #number ", drawn without a graphics chip", [] { return frameIn(number); }, 0, \
      "ms")
TIER(0);
TIER(2);
TIER(4);
TIER(6);
#undef TIER

// A ball caught between two pegs closer than its width; shipped boards have no such place. Every run is the same, so a
// step counts with its quickest time.
std::vector<double> wedgedSteps() {
  using namespace game::MinigamePhysics;
  Simulation sim;
  sim.gravity = {0, -1500, 0};
  for (int i = 0; i < 60; ++i) {
    WorldSphere& peg = sim.worldSpheres.emplace_back();
    peg.position = {(i % 2 ? 15 : -15) + i / 2 * 200, 0, 0};
    peg.radius = 14;
  }
  Sphere& ball = sim.points.emplace_back();
  ball.radius = 21;
  ball.I = 176;
  ball.elastic = 0.5f;
  ball.friction = 0.2f;
  ball.position = {1, 100, 0};
  std::vector<double> took;
  for (int i = 0; i < 600; ++i) {
    const double from = ownMilliseconds();
    sim.Update(1.0f / 60);
    took.push_back(ownMilliseconds() - from);
  }
  return took;
}

const bench::Figure wedged(
    "minigame: a physics step at its worst",
    [] {
      std::vector<double> best = wedgedSteps();
      for (int run = 0; run < 10; ++run) {
        const std::vector<double> steps = wedgedSteps();
        for (size_t i = 0; i < best.size(); ++i) best[i] = std::min(best[i], steps[i]);
      }
      return *std::max_element(best.begin(), best.end());
    },
    0.05, "ms");

}  // namespace
