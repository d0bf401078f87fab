// The other people of this small world. Their cities can be visited, they take part in the contests, and one of them
// likes a building of every new city.
#pragma once

#include "backend/players/players.h"

namespace game {
class PlayerBlob;
}

namespace backend {

class GameServer;

// Lets those move in who are missing. All have points in the contest that runs and in the one before.
void settleNeighbours(Players& players, GameServer& server);

// The first visit to a city that was just founded.
void welcome(Players& players, sdk::Pid founder, const game::PlayerBlob& blob);

}  // namespace backend
