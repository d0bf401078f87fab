// Computer-controlled neighbours. Their cities can be visited, they take part in the contests, and they like a home of
// every new city, and of players who have liked theirs.
#pragma once

#include <span>

#include "backend/players/players.h"
#include "backend/players/storage.h"
#include "base/data/event.h"

namespace game {
class PlayerBlob;
struct VisitCity;
}  // namespace game

namespace backend {

class GameServer;
struct TownPlan;

constexpr int64_t kFirstNeighbourId = 30'000'000'000;  // the ids of players are lower

struct Neighbour {
  int64_t player;
  const char* name;
  int32_t points;  // in the best contest
  bool hasStadium;
  const TownPlan& plan;
};
std::span<const Neighbour> neighbours();
bool isNeighbour(std::string_view player);

// Creates missing neighbours. All take part in the contests: their points grow with time. Returns those with new
// points.
std::vector<const Neighbour*> updateNeighbours(Players& players, GameServer& server);

// The service that updates the neighbours' points.
class Contests {
 public:
  virtual ~Contests() = default;
  base::Event<const Neighbour&> pointsChanged;
};

void likeNewCity(Storage& storage, sdk::Pid founder, const game::PlayerBlob& blob);
// Does nothing if the player has not liked a neighbour's city.
void returnLike(Storage& storage, sdk::Pid player, const game::PlayerBlob& blob, const game::VisitCity& visit);

}  // namespace backend
