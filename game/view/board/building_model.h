// A building's model outside of the board's own layers: while it is held, or as a ghost.
#pragma once

#include "game/city/city_systems.h"
#include "game/view/board/board_look.h"

namespace game {

// Creates it in its palette's colours, at the centre of a footprint that starts at `tile`. Null if it has no model.
engine::SceneObject* SpawnBuildingModel(const CitySystems& systems, const TileData& data, TileCoordinates tile,
                                        engine::SceneObject& parent);

}  // namespace game
