// What the city's board shows: the layers of the board and whatever handles its touches follow these models.
#pragma once

#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/offered_houses.h"

namespace game {

class CitySystems;

struct BoardModels {
  const IProtoDatabase& ProtoDB;
  GameboardModel& Board;
  BuildModeModel& Plan;
  LandSubdivisionSystem& Land;
  OfferedHouses& Offers;
  ClientTransactionProcessor* Processor = nullptr;  // finishes buildings; if null, their sites stay
};

BoardModels BoardModelsOf(const CitySystems& city);

}  // namespace game
