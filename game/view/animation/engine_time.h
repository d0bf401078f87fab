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

// Goes on while the game stands still, and within a frame: the time since the program began, in whole milliseconds.
class KilnRealtimeScheduler final : public UnsortedListScheduler {
 public:
  base::TimeSpan Elapsed() const override;
};

}  // namespace game
