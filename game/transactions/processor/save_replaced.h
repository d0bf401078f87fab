// Events after which the save is another player's, or holds another city. Forget what you know of the previous one:
//
//   for (base::Event<>* event : SaveReplacedEvents(processor)) listen(*event, [this] { reported_.clear(); });
#pragma once

#include <array>

#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

inline std::array<base::Event<>*, 2> SaveReplacedEvents(ClientTransactionProcessor& processor) {
  return {&processor.Owner.Changed, &processor.CityReturned};
}

}  // namespace game
