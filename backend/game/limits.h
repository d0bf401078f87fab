// Actions come from devices that anybody may have changed. What they carry ends up in the save, so no text and no list
// in them may be longer than any that the game makes.
#pragma once

#include "game/transactions/processor/transaction.h"

namespace backend {

bool isTooLarge(const game::Transaction& action);

}  // namespace backend
