// For sounds that come in a row, such as coins: each is a note higher, and all fit the music.
#pragma once

#include <cstdint>

namespace game {

// Pitch factor of C, D, E, G, A and the next C for the steps 0 to 5. A longer row repeats its last three notes.
float ClimbingNote(int32_t step);

}  // namespace game
