// Finishes a building site whose time is over.
#pragma once

#include <functional>

#include "game/city/board/gameboard_model.h"

namespace game {

class ClientTransactionProcessor;

// `onEnd` is called even if the action fails.
void FinishSite(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                std::function<void()> onEnd);

}  // namespace game
