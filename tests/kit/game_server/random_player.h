// A player who does everything that is possible, sensible or not.
#pragma once

#include <set>
#include <string_view>

#include "base/data/random.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/transaction.h"

namespace kit {

// One action of any kind for the save as it is. Many are refused, which is intended.
game::TransactionPtr anyAction(base::Random& random, const game::PlayerBlob& blob, const game::IProtoDatabase& db,
                               const base::OffsetDate& now);

// The classes of the actions that it chooses from: "PaintBuilding".
std::set<std::string_view> actionsToChoose();

}  // namespace kit
