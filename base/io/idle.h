#pragma once

#include "base/data/hold.h"

namespace base {

// Waits until every request has its response and the pool is idle. Call it before each step when stepping the game's
// time by hand: whatever takes real time is finished first, so a busy machine plays the same game. After half a minute
// it gives up the requests that are still open, and later calls do not wait for them either: a response may itself be
// waiting for the game's time, or never come.
void waitUntilIdle();

// While the hold lives, `waitUntilIdle` does not wait for one of the requests: its response is due later in the game's
// time, or will never come.
[[nodiscard]] Hold expectLateResponse();

}  // namespace base
