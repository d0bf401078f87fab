// Schedulers based on frame time.
#pragma once

#include "engine/scene/frame_time.h"
#include "game/data/schedule/scheduler.h"

namespace game {

// Stops while the game is paused.
class KilnSimulationTimeScheduler final : public UnsortedListScheduler {
 public:
  base::TimeSpan Elapsed() const override { return base::TimeSpan::seconds(engine::frameTime().now); }
};

// Continues while the game is paused, and advances within a frame: milliseconds since the program started.
class KilnRealtimeScheduler final : public UnsortedListScheduler {
 public:
  base::TimeSpan Elapsed() const override;
};

}  // namespace game
