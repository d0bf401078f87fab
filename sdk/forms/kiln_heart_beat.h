#pragma once

#include "engine/scene/component.h"
#include "engine/scene/routine.h"
#include "sdk/tasks/heart_beat.h"

namespace sdk {

// Ticks once per frame until its component or the object itself is destroyed. Main thread only.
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
