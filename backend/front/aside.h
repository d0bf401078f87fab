// Runs computations on other threads. They must not use anything that belongs to the loop's thread.
#pragma once

#include "base/tasks/job.h"

namespace backend {

// Runs `work` on another thread. If several are busy already, it runs here and now: the game needs processors, too.
// It must not throw.
void aside(base::Job work);

}  // namespace backend
