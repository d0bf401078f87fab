// Responds to every touch on the city with motion and sound, even if it has no other effect: buildings bounce, trees
// and lamps sway, the ground gives a puff, the water a ring.
#pragma once

#include "game/view/board/shown_board.h"

namespace engine {
class Camera;
}

namespace game {

// Depends on the object on the tile, or else on the ground. With `givesCoins` a building makes no sound, as the coins
// do.
void ShowTouchEffect(const ShownBoard& shown, const CitySystems& systems, TileCoordinates tile,
                     const engine::Camera& camera, const glm::vec2& point, bool givesCoins = false);
// For everything except buildings.
void ShowGroundEffect(const ShownBoard& shown, const engine::Camera& camera, const glm::vec2& point);

}  // namespace game
