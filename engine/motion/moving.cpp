#include "engine/motion/moving.h"

#include "engine/scene/faults.h"

namespace engine {

static Active<Moving>& moving() {
  static Active<Moving> active;
  return active;
}

void Moving::startMoving() { moving().add(*this); }
void Moving::stopMoving() { moving().remove(*this); }

void moveAll(float seconds) {
  moving().walk([seconds](Moving& mover) { guarded("motion", [&] { mover.move(seconds); }); });
}

}  // namespace engine
