// Time as the frames count it: fixed within a frame.
#pragma once

#include <algorithm>
#include <cstdint>

namespace engine {

struct FrameTime {
  // Settings of the game.
  double maxAdvance = 0.1;  // seconds; longer frames advance game time only this far
  double scale = 1;
  int targetRate = 60;      // frames a second
  double fixedStep = 0.02;  // not used by the engine

  double delta = 0;      // game seconds since the last frame: min(real, maxAdvance) * scale
  double now = 0;        // sum of all deltas
  double realDelta = 0;  // by the clock
  double realNow = 0;
  int64_t frame = 0;
  double sceneStart = 0;  // when the last scene was made
  bool isWatched = true;  // false while frames are fewer on purpose, as nobody seems to look

  void advance(double seconds) {
    realDelta = std::max(seconds, 0.0);
    realNow += realDelta;
    delta = std::min(realDelta, maxAdvance) * scale;
    now += delta;
    ++frame;
  }
};

const FrameTime& frameTime();  // of the running game
inline float frameSeconds() { return static_cast<float>(frameTime().delta); }

}  // namespace engine
