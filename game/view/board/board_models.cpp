/*
 * Builds one BoardModels from a city's session and systems, whose four dereferenced pointers must
 * already be set.
 */
#include "game/view/board/board_models.h"

#include "game/city/city_systems.h"

namespace game {

BoardModels BoardModelsOf(const CitySystems& city) {
  return {city.Session.ProtoDB,        *city.GameboardModel, *city.BuildModeModel,
          *city.LandSubdivisionSystem, *city.OfferedHouses,  city.Session.Processor};
}

}  // namespace game
