// Saves come from devices that may have been tampered with, and other players visit them: so none may be larger than
// what the game creates.
#pragma once

#include <cstddef>

namespace game {
class PlayerBlob;
}

namespace backend {

// Of a save's text. A full city takes 100 kB.
constexpr size_t kMaxSaveBytes = 1u << 20;
constexpr size_t kMaxCities = 10;  // reading one creates all of its plots, even if its text is "{}"

// Whether a save has more entries than the game could create, or far more tiles than its cities' land. All of them are
// checksummed after every action, and each house keeps the game of a visitor busy.
bool hasTooManyEntries(const game::PlayerBlob& blob);

}  // namespace backend
