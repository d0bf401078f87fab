// Work that is spread over frames, a step each. On a slow device, a frame is worth several steps, so that the work
// takes as long as on a fast one:
//
//   for (const int32_t tile : tiles) {
//     search(tile);
//     co_yield steps_.Next();
//   }
#pragma once

#include <cmath>
#include <utility>

#include "engine/scene/frame_time.h"
#include "engine/scene/routine.h"

namespace game {

class FrameSteps {
 public:
  // Waits for the next frame if this one has had a step for each sixtieth of a second.
  engine::Wait Next() {
    const engine::FrameTime& time = engine::frameTime();
    if (std::exchange(frame_, time.frame) != time.frame) taken_ = 0;
    if (++taken_ >= std::lround(time.delta * 60)) return engine::NextFrame{};
    return engine::Wait([] { return true; });
  }

 private:
  int64_t frame_ = 0;
  int taken_ = 0;  // in this frame
};

}  // namespace game
