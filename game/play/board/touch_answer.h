// Every finger on the city is answered at once, by motion and sound, also where it can do nothing: buildings bounce,
// trees and lamps sway, the ground gives a puff, the water a ring.
#pragma once

#include "game/view/shown_board.h"

namespace engine {
class Camera;
}

namespace game {

// By what stands on the tile, else by the ground. A building that gives its coins says nothing beside them.
void AnswerTouch(const ShownBoard& board, const BoardModels& models, TileCoordinates tile, const engine::Camera& eye,
                 const glm::vec2& point, bool givesCoins = false);
// By whatever one sees there besides the buildings.
void AnswerGround(const ShownBoard& board, const engine::Camera& eye, const glm::vec2& point);

}  // namespace game
