// The eye's way to a building that is cut by the edge of the picture or by a button.
#pragma once

#include "game/data/records/tile_coordinates.h"

namespace game {

struct ModelRoot;

// The shortest after which it is seen whole. Whoever looks at something else stays there.
// `byHand`: it is what he looks at, however far away.
void BringIntoPicture(const ModelRoot& root, TileCoordinates tile, float roof, bool byHand = false);

}  // namespace game
