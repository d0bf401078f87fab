#include "game/play/board/into_picture.h"

#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/markers/building_picture.h"
#include "game/shell/model_root.h"
#include "game/ui/context/city_covered.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/view/camera/gameboard_camera_controller.h"

namespace game {

void BringIntoPicture(const ModelRoot& root, TileCoordinates tile, float roof) {
  constexpr float kHardly = 25, kFar = 400;  // units of the interface: not worth a move; not what he looks at
  constexpr glm::vec2 kBreath(90, 40);       // around it, once it is worth one: words rise from it
  constexpr float kWay = 0.8f;               // seconds
  GameboardCameraSystem& eye = *root.GameboardCameraSystem;
  const UIContext& context = UIContext::Instance();
  if (!context.CityCamera || !context.UICamera || !eye.IsFree() || root.GameboardInputSystem->Inspecting() ||
      CityCovered().held())
    return;
  const auto* controller = context.CityCamera->object().get<GameboardCameraController>();
  const engine::Box picture = PictureOf(*root.ProtoDB, *root.GameboardModel, tile, roof);
  const glm::vec2 from = picture.centre(), reach = picture.size() * 0.5f;
  const float away = glm::distance(from, FreeRoom::Nearest(from, reach));
  if (!controller || away < kHardly || away > kFar) return;
  const auto ground = [&](const glm::vec2& place) {
    return controller->groundAt(glm::vec2(context.UICamera->worldToScreen({place.x, place.y, 0})));
  };
  const auto now = ground(from), then = ground(FreeRoom::Nearest(from, reach + kBreath));
  if (now && then) eye.LookAtMe(eye.FocusPoint.Value() + glm::vec2(now->x - then->x, now->z - then->z), kWay);
}

}  // namespace game
