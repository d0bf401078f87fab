#pragma once

namespace base {

// Waits until every request is answered and the pool is idle. Call it before each step when stepping the game's time by
// hand: whatever takes real time is finished first, so a busy machine plays the same game.
void awaitQuiet();

}  // namespace base
