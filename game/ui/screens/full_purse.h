#pragma once

#include <cstdint>

namespace game {

struct ModelRoot;

// True if a gift of this many coins does not fit; the player has then been told.
bool TellIfPurseFull(const ModelRoot& root, int32_t coins);

}  // namespace game
