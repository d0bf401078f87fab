#pragma once

#include "engine/scene/component.h"
#include "engine/scene/routine.h"
#include "sdk/tasks/heart_beat.h"

namespace sdk {

// Ticks once a frame for as long as its component lives, or until it goes itself. Main thread only.
class KilnHeartBeat : public IHeartBeat {
 public:
  explicit KilnHeartBeat(engine::Component& script);
  ~KilnHeartBeat() override { Dispose(); }
  void Dispose() { beating_.stop(); }

 private:
  static engine::Routine beat(KilnHeartBeat* heart);
  engine::RoutineRef beating_;
};

}  // namespace sdk
