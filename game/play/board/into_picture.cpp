/*
 * Measures a building's box in interface units, asks FreeRoom for the nearest place for it, and
 * turns the way there into a shift of the camera's focus on the ground. Until its last line it
 * only looks for reasons to leave the camera alone, so an early return changes nothing.
 */
#include "game/play/board/into_picture.h"

#include <algorithm>
#include <glm/common.hpp>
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

void BringIntoPicture(const ModelRoot& root, TileCoordinates tile, float roof, bool byHand) {
  constexpr float kHardly = 25;         // interface units; not worth a move
  constexpr glm::vec2 kBreath(90, 40);  // margin for a move, as texts rise from the building
  constexpr float kWay = 0.8f;          // seconds
  GameboardCameraSystem& eye = *root.GameboardCameraSystem;
  const UIContext& context = UIContext::Instance();
  if (!context.CityCamera || !context.UICamera || !eye.IsFree() || root.GameboardInputSystem->Inspecting() ||
      CityCovered().held())
    return;
  const auto* controller = context.CityCamera->object().get<GameboardCameraController>();
  const engine::Camera& interface = *context.UICamera;
  const engine::Box screen{glm::vec2(interface.screenToWorld(glm::vec3(0))),
                           glm::vec2(interface.screenToWorld({engine::screenSize(), 0}))};
  const engine::Box picture = PictureOf(*root.ProtoDB, *root.GameboardModel, tile, roof);
  const glm::vec2 walls = picture.size() / 8.0f;  // around the building's centre
  // Clamping the screen's centre to the widened box gives the point of the box nearest to it. If
  // even that point lies outside the screen, no part of the box shows and the camera stays.
  const bool isSeen = screen.contains(glm::clamp(screen.centre(), picture.low - walls, picture.high + walls));
  const glm::vec2 from = picture.centre(), reach = picture.size() * 0.5f;
  if (!controller || !isSeen || glm::distance(from, FreeRoom::Nearest(from, reach)) < kHardly) return;
  const auto ground = [&](const glm::vec2& place) {
    return controller->groundAt(glm::vec2(interface.worldToScreen({place.x, place.y, 0})));
  };
  const auto now = ground(from), then = ground(FreeRoom::Nearest(from, reach + kBreath));
  // Near the horizon a short way on the screen is half the city, so the move is limited to keep the current view.
  const float aside = std::min(screen.size().x, screen.size().y) * 0.6f;
  const auto looksAt = ground(screen.centre()), edge = ground(screen.centre() + glm::vec2(aside, 0));
  if (!now || !then || !looksAt || !edge) return;
  if (!byHand && glm::distance(*now, *then) > glm::distance(*looksAt, *edge)) return;
  // The focus moves against the way on the screen: if the building stands at x = 10 and its new
  // place shows x = 7, adding 3 to the focus puts 10 where 7 was.
  eye.LookAtMe(eye.FocusPoint.Value() + glm::vec2(now->x - then->x, now->z - then->z), kWay);
}

}  // namespace game
