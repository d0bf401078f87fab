// What goes up without a plan: a site whose time is over becomes its building, and a house that was offered begins
// where the player has taken it.
#pragma once

#include <functional>

#include "game/city/board/gameboard_model.h"

namespace game {

class ClientTransactionProcessor;

// `ended` comes whatever the save says to it.
void FinishSite(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                std::function<void()> ended);
void BuildOffered(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates plot,
                  const ProtoBuilding& house, int32_t rotation, const base::OptText& palette);

}  // namespace game
