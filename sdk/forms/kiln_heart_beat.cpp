/*
 * Raises HeartBeat each frame from an endless routine holding a plain pointer, hence the stop in
 * the destructor.
 */
#include "sdk/forms/kiln_heart_beat.h"

namespace sdk {

KilnHeartBeat::KilnHeartBeat(engine::Component& script) : beating_(script.start(beat(this))) {}

engine::Routine KilnHeartBeat::beat(KilnHeartBeat* heart) {
  for (;;) {
    heart->HeartBeat.raise();
    co_yield engine::NextFrame();
  }
}

}  // namespace sdk
