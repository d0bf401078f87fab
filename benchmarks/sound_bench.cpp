// The cost of sound while the game is in the background. SDL's dummy sound card wakes the mixer as often as a real one.
#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <thread>

#include "base/error/error.h"
#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "engine/sound/card/speakers.h"
#include "engine/sound/decoder.h"
#include "tests/kit/game_server/link.h"

namespace {

using Threads = std::vector<std::string>;
Threads threads() { return base::listFolders("/proc/self/task"); }

// How often all these threads have gone to sleep so far.
int64_t countSleeps(const Threads& ids) {
  int64_t sum = 0;
  for (const std::string& id : ids) {
    std::ifstream status("/proc/self/task/" + id + "/status");
    for (std::string word; status >> word;) {
      int64_t count = 0;
      if (word == "voluntary_ctxt_switches:" && status >> count) sum += count;
    }
  }
  return sum;
}

double wakingsASecond(bool paused) {
  ::setenv("SDL_AUDIODRIVER", "dummy", 1);
  const Threads before = threads();
  engine::Speakers speakers;
  if (speakers.silent()) throw base::BadOperation("SDL has no dummy sound card here.");
  speakers.play({});
  speakers.setPaused(paused);
  std::this_thread::sleep_for(std::chrono::milliseconds(100));  // until ending threads are gone
  Threads itsOwn = threads();
  std::erase_if(itsOwn, [&](const std::string& id) { return std::ranges::find(before, id) != before.end(); });
  const int64_t first = countSleeps(itsOwn);
  std::this_thread::sleep_for(std::chrono::seconds(1));
  return static_cast<double>(countSleeps(itsOwn) - first);
}

const bench::Figure silence("sound: wakings a second while it mixes silence", [] { return wakingsASecond(false); });
const bench::Figure background(
    "sound: wakings a second in the background", [] { return wakingsASecond(true); }, 0.5);

// The processor's time for a second of music.
double songCost() {
  const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
  const std::string score = base::readFile(base::joinPath(content, "clips/MainTheme.song"));
  const auto decoder = engine::decodeSound(std::make_shared<const std::string>(score));
  const engine::SoundFormat& format = decoder->format();
  std::vector<int16_t> second(static_cast<size_t>(format.rate * format.channels));
  const std::clock_t began = std::clock();
  while (decoder->read(second.data(), format.rate) > 0) {
  }
  return static_cast<double>(std::clock() - began) / CLOCKS_PER_SEC / format.seconds() * 1000;
}
const bench::Figure song("sound: a second of music, computed from its score", songCost, 10, "ms");

}  // namespace
