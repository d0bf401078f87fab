// Actions come from devices that anybody may have changed. What they carry ends up in the save, so no text and no list
// in them may be longer than any that the game makes.
#pragma once

#include "game/transactions/processor/transaction.h"

namespace game {
class PlayerBlob;
}

namespace backend {

bool isTooLarge(const game::Transaction& action);
// Nor does the game know as many names as would fill a save. Each of them is summed behind every action.
bool isFull(const game::PlayerBlob& save);

}  // namespace backend
