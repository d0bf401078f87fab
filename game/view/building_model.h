// A building as it stands on its tile, made for a place beside the board's own layers: in the hand, as a ghost.
#pragma once

#include "game/view/board_look.h"

namespace game {

// In the colours of its record, on the middle of its footprint when that begins at `tile`. None: it has no model.
engine::SceneObject* makeBuilding(const BoardModels& models, const TileData& data, TileCoordinates tile,
                                  engine::SceneObject& parent);

}  // namespace game
