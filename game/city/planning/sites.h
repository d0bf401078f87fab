// Buildings without a plan: finishes a site whose time is over, and starts a house that the city has offered, at the
// place chosen by the player.
#pragma once

#include <functional>

#include "game/city/board/gameboard_model.h"

namespace game {

class ClientTransactionProcessor;

// `onEnd` is called even if the action fails.
void FinishSite(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                std::function<void()> onEnd);
void BuildOffered(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates plot,
                  const ProtoBuilding& house, int32_t rotation, const base::OptText& palette);

}  // namespace game
