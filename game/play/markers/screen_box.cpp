/*
 * Projects eight points, four around the footprint's centre at ground and at roof height, through
 * the city camera and then the interface camera, and returns the smallest upright box around them.
 * The caller makes sure beforehand that both cameras exist.
 */
#include "game/play/markers/screen_box.h"

#include <cmath>
#include <glm/common.hpp>

#include "engine/draw/camera.h"
#include "game/city/board/board_tiles.h"
#include "game/city/board/footprint.h"
#include "game/data/definitions/proto_database.h"
#include "game/ui/context/ui_context.h"

namespace game {

engine::Box ScreenBoxOf(const BoardTiles& board, TileCoordinates tile, float roofHeight) {
  constexpr float kCoreShare = 0.4f;  // of its footprint, to each side
  const UIContext& context = UIContext::Instance();
  const TilePtr tileData = board.Get(tile);
  const ProtoBuilding& building = board.BuildingAt(tile);
  const Footprint ground(building, tileData ? tileData->Rotation : 0);
  const glm::vec3 centre(static_cast<float>(tile.x) + ground.CentreX(), 0,
                         static_cast<float>(tile.y) + ground.CentreZ());
  // A footprint of 2 by 3 tiles reaches 0.8 and 1.2 from its centre, so 80% of its width and depth
  // counts.
  const glm::vec2 reach = kCoreShare * glm::vec2(ground.x, ground.z);
  // Inverted limits, so that the first point replaces both.
  glm::vec2 low(INFINITY), high(-INFINITY);
  for (const float height : {0.0f, roofHeight}) {
    for (const glm::vec2 corner : {glm::vec2(-1, -1), {-1, 1}, {1, -1}, {1, 1}}) {
      const glm::vec3 screen =
          context.CityCamera->worldToScreen(centre + glm::vec3(corner.x * reach.x, height, corner.y * reach.y));
      const glm::vec2 point(context.UICamera->screenToWorld({screen.x, screen.y, 0}));
      low = glm::min(low, point);
      high = glm::max(high, point);
    }
  }
  return {low, high};
}

}  // namespace game
