// Actions come from devices that may have been tampered with. Their content is saved, so texts and lists must not be
// longer than any that the game creates.
#pragma once

#include "game/transactions/processor/transaction.h"

namespace game {
class PlayerBlob;
}

namespace backend {

// Of a save's text. A full city takes 100 kB.
constexpr size_t kLargestSave = 1u << 20;

bool isTooLarge(const game::Transaction& action);
// Whether a save has more entries than the game could create. All of them are checksummed after every action.
bool isFull(const game::PlayerBlob& save);

}  // namespace backend
