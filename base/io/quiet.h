#pragma once

namespace base {

// Waits until every request is answered and the pool has nothing left to do. Whoever steps the game's time by hand does
// that before each step: what takes real time is over before the game's own goes on, so a busy machine plays the same
// game.
void awaitQuiet();

}  // namespace base
