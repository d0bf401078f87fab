/*
 * Computes the rectangle the camera may move in, and runs two scenes that take the camera over for
 * a moment. The rectangle is measured in tiles and written to the settings only once it is
 * complete. Each scene is a routine whose locals hold the presentation and the dialog delay, so
 * both last until it ends, at whichever exit. The land scene aims once and waits, while the
 * balloon scene steers frame by frame until the balloon, the time or an opened screen ends it.
 */
#include "game/play/city/city_camera.h"

#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/input/input_system.h"
#include "game/play/critters/balloon.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

void KeepCameraOverCity(const CitySystems& systems, GameboardCameraSettings& camera) {
  // Starts inside out, so that the first tile sets both corners. If no tile counts, it stays so
  // and the last check leaves the settings as they were.
  glm::vec2 low(1e9f), high(-1e9f);
  const BoardTiles::Tiles* tiles = systems.GameboardModel->AllTiles();
  if (!tiles) return;
  const auto& openAreas = systems.GameboardModel->City()->UnlockedSubdivisions;  // in a visit, the neighbour's
  for (const int32_t index : tiles->Keys()) {
    const base::OptText area = systems.LandSubdivisionSystem->GetSubdivisionId(index);
    // A tile that belongs to no area counts as open.
    if (area && !openAreas.Contains(area)) continue;
    const TileCoordinates coordinates(index);
    low = glm::min(low, glm::vec2(coordinates.x, coordinates.y));
    // A tile reaches one unit beyond its coordinates: tile (3, 5) alone gives (3, 5) to (4, 6).
    high = glm::max(high, glm::vec2(coordinates.x + 1, coordinates.y + 1));
  }
  for (const ProtoSubdivision* area : systems.LandSubdivisionSystem->GetActiveSignSubdivisions()) {
    if (!area->SignCoordinate || systems.GameboardModel->CityScore.Value() < area->UnlockAmount) continue;
    const TileCoordinates tile = area->SignCoordinate->ToTileCoordinates();
    low = glm::min(low, glm::vec2(tile.x, tile.y));
    high = glm::max(high, glm::vec2(tile.x + 1, tile.y + 1));
  }
  if (low.x > high.x || low.y > high.y) return;
  camera.Min = low;
  camera.Max = high;
}

// Beyond the area's last tile, as seen from the camera: the name there covers nothing that unfolds.
static glm::vec3 pointBehind(const ProtoSubdivision& area, const glm::vec3& sign, const engine::Camera* camera) {
  if (!camera) return sign;
  const glm::vec3 toSign = sign - camera->transform().position();
  const glm::vec3 forward = glm::normalize(glm::vec3(toSign.x, 0, toSign.z));
  float farthest = 0;
  for (const ProtoTileCoordinate& tile : area.Tiles) {
    const glm::vec3 middle(static_cast<float>(tile.X) + 0.5f, 0, static_cast<float>(tile.Z) + 0.5f);
    // Measures only along the view direction, so the distance to the side adds nothing. As it
    // starts at zero, the point is never nearer than the sign.
    farthest = std::max(farthest, glm::dot(middle - sign, forward));
  }
  return sign + farthest * forward;
}

engine::Routine PresentLand(const CityRoot& root, const ProtoSubdivision& area) {
  constexpr float kUnfoldSeconds = 3.8f;  // with time to look at it
  // Needs an area with a sign coordinate.
  const glm::vec3 sign(static_cast<float>(area.SignCoordinate->X) + 0.5f, 0,
                       static_cast<float>(area.SignCoordinate->Z) + 0.5f);
  const Flyoff::DialogDelay dialogDelay;
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const base::Hold presentation = camera.Present();
  const glm::vec3 far = pointBehind(area, sign, root.UIContext->CityCamera.get()), way = far - sign;
  constexpr float kAheadTiles = 2.8f;  // further away the land and its name would be under the counters
  // Stops 2.8 tiles short of the far point: if that is 7 tiles away, the factor is 0.6 and the
  // camera looks 4.2 tiles past the sign. At 2.8 tiles or fewer it stays at the sign, and the
  // inner maximum also prevents a division by zero.
  const glm::vec3 looksAt = sign + way * std::max(0.0f, 1 - kAheadTiles / std::max(glm::length(way), kAheadTiles));
  camera.ShowCloseUp(looksAt);
  co_yield engine::Seconds{GameboardCameraSystem::kCloseUpSeconds};
  engine::SceneObject& anchor = engine::makeObject("LandName", &root.ShownBoard->root);
  anchor.transform().setPosition(far + glm::vec3(0, 0.5f, 0));
  engine::destroyLater(&anchor, 4);
  SpawnFlyoff<FlyoffTextSimple>("ui/flyoff_land", anchor).Initialize(area.SubdivisionId + "_name", 0);
  co_yield engine::Seconds{kUnfoldSeconds};
}

engine::Routine PresentBalloon(const CityRoot& root, engine::Ref<HotAirBalloon> balloon) {
  constexpr double kFollowSeconds = 6, kBurstSeconds = 3.5;
  constexpr float kWayBackSeconds = 0.9f;
  const Flyoff::DialogDelay dialogDelay;
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const base::Hold presentation = camera.Present();
  const glm::vec2 focusBefore = camera.FocusTarget();
  double until = engine::frameTime().now + kFollowSeconds;
  const auto hasDragged = std::make_shared<bool>(false);
  const base::Subscription dragSubscription =
      root.InputSystem->AnyDrag.on([hasDragged](const engine::PointerEvent& finger) {
        *hasDragged |= glm::length(finger.delta) > InputSystem::kTouchSlopPixels;
      });
  RaiseAudio("TapSky");
  for (bool hasBurst = false; balloon && engine::frameTime().now < until && !root.InnerToDoList->Controller();) {
    if (balloon->Balloon && balloon->Balloon->active()) {
      if (!*hasDragged) camera.Follow(FocusPointFor(balloon->transform().position()));
    } else if (!std::exchange(hasBurst, true)) {
      // Happens once, in the first frame in which the inner object is inactive or gone. The time
      // starts anew from there: a burst after 1 second ends the scene at 4.5 seconds, one after 5
      // seconds at 8.5.
      until = engine::frameTime().now + kBurstSeconds;
    }
    co_yield engine::NextFrame{};
  }
  const bool returnsCamera = !*hasDragged && !root.InnerToDoList->Controller();
  if (!camera.followTransform) camera.StopFollowing();  // otherwise it follows something the player has just chosen
  if (!returnsCamera) co_return;
  camera.LookAtMe(focusBefore, kWayBackSeconds);
  // Keeps the presentation and the dialog delay until the camera's way back is over.
  co_yield engine::Seconds{kWayBackSeconds};
}

}  // namespace game
