// Schedulers that go by the time of the frames.
#pragma once

#include "engine/scene/frame_time.h"
#include "game/data/schedule/scheduler.h"

namespace game {

// Stands still with the game.
class KilnSimulationTimeScheduler final : public UnsortedListScheduler {
 public:
  base::TimeSpan Elapsed() const override { return base::TimeSpan::seconds(engine::frameTime().now); }
};

}  // namespace game
