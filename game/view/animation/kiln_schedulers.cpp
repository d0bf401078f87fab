/*
 * Measures real time from a single start point, taken when this file's static variables are
 * initialised.
 */
#include "game/view/animation/kiln_schedulers.h"

#include "base/tasks/clock.h"

namespace game {

static const base::TimeSpan began = base::steadyNow();

base::TimeSpan KilnRealtimeScheduler::Elapsed() const {
  return base::TimeSpan::seconds((base::steadyNow() - began).totalMilliseconds() / 1000);
}

}  // namespace game
