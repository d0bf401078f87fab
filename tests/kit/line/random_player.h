// Somebody who does everything a player can do, sensibly or not.
#pragma once

#include "base/data/random.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/transaction.h"

namespace kit {

// One action of any kind for the save as it is. Many will be refused: that is part of it.
game::TransactionPtr anyAction(base::Random& random, const game::PlayerBlob& blob,
                               const game::IProtoDatabase& definitions, const base::OffsetDate& now);

}  // namespace kit
