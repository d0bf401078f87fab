#include "engine/motion/moving.h"

#include "engine/scene/faults.h"

namespace engine {

static Active<Moving>& moving() {
  static Active<Moving> all;
  return all;
}

void Moving::startMoving() { moving().add(*this); }
void Moving::stopMoving() { moving().remove(*this); }

void moveAll(float seconds) {
  moving().walk([seconds](Moving& one) { guarded("motion", [&] { one.move(seconds); }); });
}

}  // namespace engine
