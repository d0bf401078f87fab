/*
 * Keeps one shared list of movers, created on first use, and passes the seconds to them, each in
 * its own guarded call.
 */
#include "engine/motion/moving.h"

#include "engine/scene/faults.h"

namespace engine {

static ActiveList<Moving>& moving() {
  static ActiveList<Moving> active;
  return active;
}

void Moving::startMoving() { moving().add(*this); }
void Moving::stopMoving() { moving().remove(*this); }

void moveAll(float seconds) {
  moving().walk([seconds](Moving& mover) { guarded("motion", [&] { mover.move(seconds); }); });
}

}  // namespace engine
