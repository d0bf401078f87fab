/*
 * Moves the camera so that a building, a lesson's tiles, a plot or the town comes into a useful
 * part of the screen. For boxes measured in interface units, ShiftIntoView finds a free place and
 * converts the way there into a ground offset, which is added to the camera's focus. Other
 * functions project board positions with isSeen, or sample the visible ground, and choose a target
 * from that. Nothing is kept between calls: the current camera is read afresh, and LookAtMe
 * carries out the move.
 */
#include "game/play/board/into_view.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/vector_relational.hpp>

#include "engine/draw/camera.h"
#include "game/city/board/road_access.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/markers/screen_box.h"
#include "game/shell/city_covered.h"
#include "game/shell/model_root.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/camera/gameboard_camera_controller.h"

namespace game {

// Where that place of the interface is on the ground.
static std::optional<glm::vec2> groundBelow(const UIContext& context, const glm::vec2& point) {
  // Callers must have tested both cameras of the context. The result holds the ground's x and z,
  // and is null without a controller or if it finds no ground there.
  const auto* controller = context.CityCamera->object().get<GameboardCameraController>();
  const glm::vec3 pixel = context.UICamera->worldToScreen({point.x, point.y, 0});
  const auto ground = controller ? controller->GroundAt(glm::vec2(pixel)) : std::nullopt;
  return ground ? std::optional(glm::vec2(ground->x, ground->z)) : std::nullopt;
}

std::optional<glm::vec2> ShiftIntoView(const UIContext& context, const engine::Box& picture, const glm::vec2& margin) {
  // The shift is measured at the foot of the picture: a ray through its centre meets the ground
  // behind the building, where the same way on the screen covers more ground.
  const glm::vec2 centre = picture.centre(), foot(centre.x, picture.low.y);
  const glm::vec2 shift = FreeRoom::NearestCentre(centre, picture.size() * 0.5f + margin) - centre;
  const auto from = groundBelow(context, foot), to = groundBelow(context, foot + shift);
  // The camera moves against the picture: to show the ground at (12, 5) where (10, 5) is now, the
  // focus gains (2, 0).
  return from && to ? std::optional(*from - *to) : std::nullopt;
}

void BringIntoView(const CityRoot& root, TileCoordinates tile, float roofHeight, IfFarAway ifFarAway) {
  constexpr float kShortestMove = 25;       // interface units
  constexpr glm::vec2 kMoveMargin(90, 40);  // margin for a move, as texts rise from the building
  constexpr float kCameraMoveSeconds = 0.8f;
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const UIContext& context = *root.UIContext;
  if (!context.CityCamera || !context.UICamera || !camera.IsFree() || root.GameboardInputSystem->IsInspecting() ||
      CityCoverHolds().held())
    return;
  const engine::Camera& interface = *context.UICamera;
  const engine::Box screen{glm::vec2(interface.screenToWorld(glm::vec3(0))),
                           glm::vec2(interface.screenToWorld({engine::screenSize(), 0}))};
  const engine::Box picture = ScreenBoxOf(*root.GameboardModel, tile, roofHeight);
  const glm::vec2 margin = picture.size() / 8.0f;  // the walls around the footprint's core
  // Tests the point of the widened picture that is nearest to the screen's centre. On a screen
  // from 0 to 1000, a picture from 1010 to 1170 gets a margin of 20; clamping 500 gives 990, so it
  // still counts as on screen.
  const bool isOnScreen = screen.contains(glm::clamp(screen.centre(), picture.low - margin, picture.high + margin));
  const glm::vec2 from = picture.centre(), reach = picture.size() * 0.5f;
  const glm::vec2 place(glm::vec2(tile.x, tile.y) + 0.5f);
  // A point behind the camera can still project to plausible screen coordinates, so the picture's
  // box proves nothing without this test of the depth.
  const bool isBehindCamera = context.CityCamera->worldToScreen({place.x, 0, place.y}).z <= 0;
  if (isBehindCamera || !isOnScreen) {
    if (ifFarAway == IfFarAway::Go) camera.LookAtMe(place, kCameraMoveSeconds);
    return;
  }
  // The move margin is left out here: a building that already fits stays put even close to an
  // edge, while one that has to move gets the extra room.
  if (glm::distance(from, FreeRoom::NearestCentre(from, reach)) < kShortestMove) return;
  const auto shift = ShiftIntoView(context, picture, kMoveMargin);
  // Near the horizon a short way on the screen is half the city, so the move is limited to keep the current view.
  const float offset = std::min(screen.size().x, screen.size().y) * 0.6f;
  const auto looksAt = groundBelow(context, screen.centre()),
             edge = groundBelow(context, screen.centre() + glm::vec2(offset, 0));
  if (!shift || !looksAt || !edge) return;
  // On a screen of 1000 by 600 units the offset is 360, so the longest move allowed is the ground
  // distance that 360 units to the right of the centre cover.
  if (ifFarAway == IfFarAway::Stay && glm::length(*shift) > glm::distance(*looksAt, *edge)) return;
  camera.LookAtMe(camera.FocusPoint.Value() + *shift, kCameraMoveSeconds);
}

static constexpr float kIntoViewSeconds = 0.9f;

// Whether a place on the board is in this part of the screen, from 0 to 1.
static bool isSeen(const engine::Camera& camera, const glm::vec2& position, const glm::vec2& low,
                   const glm::vec2& high) {
  const glm::vec3 point = camera.worldToViewport({position.x, 0, position.y});
  return point.z > 0 && glm::all(glm::greaterThan(glm::vec2(point), low)) &&
         glm::all(glm::lessThan(glm::vec2(point), high));
}

void BringReturnedIntoView(const CityRoot& root, const glm::vec2& position, const glm::vec2& focus) {
  constexpr glm::vec2 kLow(0.05f, 0.15f), kHigh(0.95f, 0.9f);  // between the counters and the buttons
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  if (camera && !isSeen(*camera, position, kLow, kHigh) && root.GameboardCameraSystem->IsFree())
    root.GameboardCameraSystem->LookAtMe(focus, kIntoViewSeconds);
}

// The middle of the player's own town, if the camera may go there now.
static std::optional<glm::vec2> townCentreIfFree(const CityRoot& root) {
  const auto town = FindNamedTile(*root.ProtoDB, kTownCentre);
  if (!root.UIContext->CityCamera || !root.GameboardModel->AllTiles() || !town || root.GameboardModel->IsVisiting() ||
      !root.GameboardCameraSystem->IsFree())
    return std::nullopt;
  return glm::vec2(town->x, town->y);
}

void FillViewWithTown(const CityRoot& root) {
  constexpr int32_t kPointsPerSide = 8, kStepsHome = 5;
  constexpr float kEnoughShare = 0.95f;  // of what the whole way would show
  const auto home = townCentreIfFree(root);
  const auto* controller = home ? root.UIContext->CityCamera->object().get<GameboardCameraController>() : nullptr;
  if (!controller) return;
  std::vector<glm::vec2> visiblePoints;
  for (int32_t i = 0; i < kPointsPerSide * kPointsPerSide; ++i) {
    // Takes the middles of an 8 by 8 grid, so the shares run from 0.0625 to 0.9375. Points that
    // show no ground are left out.
    const glm::vec2 share = (glm::vec2(i % kPointsPerSide, i / kPointsPerSide) + 0.5f) / float{kPointsPerSide};
    if (const auto ground = controller->GroundAt(share * glm::vec2(engine::screenSize())))
      visiblePoints.emplace_back(ground->x, ground->z);
  }
  const glm::vec2 focus = root.GameboardCameraSystem->FocusPoint.Value();
  const auto visibleTownTiles = [&](int32_t step) {
    // The samples are moved instead of the camera, as the visible ground shifts along with the
    // focus if height and direction stay the same. A tile hit by several samples counts several
    // times, so the sum stands for screen area, not for a number of tiles.
    const glm::vec2 shift = (*home - focus) * (static_cast<float>(step) / kStepsHome);
    return static_cast<float>(std::ranges::count_if(visiblePoints, [&](const glm::vec2& ground) {
      // Rounding down keeps places beyond the zero edge apart: -0.3 belongs to tile -1, but the
      // cast alone would make it 0.
      const glm::vec2 position = glm::floor(ground + shift);
      const TileCoordinates tile(static_cast<int32_t>(position.x), static_cast<int32_t>(position.y));
      return root.GameboardModel->Has(tile.index) && root.LandSubdivisionSystem->IsUnlocked(tile.index);
    }));
  };
  // Finds the shortest part of the way that shows nearly as much town as all of it. If the whole
  // way would show 60 samples, 57 are enough; if step 2 is the first to reach that, the camera
  // goes 40% of the way. If the present view is enough, or even the whole way shows no town, the
  // step stays 0 and nothing moves.
  int32_t step = 0;
  while (step < kStepsHome && visibleTownTiles(step) < visibleTownTiles(kStepsHome) * kEnoughShare) ++step;
  if (step > 0)
    root.GameboardCameraSystem->LookAtMe(focus + (*home - focus) * (static_cast<float>(step) / kStepsHome),
                                         kIntoViewSeconds);
}

void BringLessonIntoView(const CityRoot& root) {
  constexpr glm::vec2 kMargin(20, 20);
  const auto& tiles = root.BuildModeModel->EnabledTiles;
  // An empty set must end here, as `bounds` gets its first value from a tile and is dereferenced
  // after the loop.
  if (!tiles || tiles->empty() || !root.UIContext->CityCamera || !root.UIContext->UICamera) return;
  std::optional<engine::Box> bounds;
  for (const int32_t tileIndex : *tiles) {
    const engine::Box box = ScreenBoxOf(*root.GameboardModel, TileCoordinates(tileIndex), 0);
    bounds = bounds ? engine::Box{glm::min(bounds->low, box.low), glm::max(bounds->high, box.high)} : box;
  }
  const auto shift = ShiftIntoView(*root.UIContext, *bounds, kMargin);
  if (shift && *shift != glm::vec2(0))
    root.GameboardCameraSystem->LookAtMe(root.GameboardCameraSystem->FocusPoint.Value() + *shift, kIntoViewSeconds);
}

void ShowBelowWords(const CityRoot& root, const glm::vec2& place) {
  constexpr glm::vec2 kMiddle(0.5f, 0.5f), kFreePart(0.5f, 0.36f);  // shares of the screen, from its lower edge
  constexpr float kCameraMoveSeconds = 0.6f;
  const auto& camera = root.UIContext->CityCamera;
  const auto* controller = camera ? camera->object().get<GameboardCameraController>() : nullptr;
  const auto groundAt = [&](const glm::vec2& share) {
    return controller ? controller->GroundAt(share * glm::vec2(engine::screenSize())) : std::nullopt;
  };
  const auto middle = groundAt(kMiddle), lower = groundAt(kFreePart);
  const glm::vec3 shift = middle && lower ? *middle - *lower : glm::vec3(0);
  // Aims beyond the place by the ground distance between the two points of the screen, so that the
  // place itself appears at 36% of the height instead of in the middle. If either point shows no
  // ground, the shift is zero and the camera aims straight at the place.
  root.GameboardCameraSystem->LookAtMe(place + glm::vec2(shift.x, shift.z), kCameraMoveSeconds);
}

void BringTownIntoView(const CityRoot& root) {
  constexpr glm::vec2 kLow(0.1f, 0.3f), kHigh(0.9f, 0.85f);  // the part of the screen that no sheet covers
  const auto home = townCentreIfFree(root);
  if (!home) return;
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  const auto* tiles = root.GameboardModel->AllTiles();
  const bool isTownSeen = std::ranges::any_of(*tiles, [&](const auto& entry) {
    const TileCoordinates coordinates(entry.first);
    return isSeen(*camera, glm::vec2(coordinates.x, coordinates.y) + 0.5f, kLow, kHigh) &&
           root.LandSubdivisionSystem->IsUnlocked(coordinates.index);
  });
  if (!isTownSeen) root.GameboardCameraSystem->LookAtMe(*home, kIntoViewSeconds);
}

void BringFreePlotIntoView(const CityRoot& root) {
  constexpr glm::vec2 kLow(0.05f, 0.25f), kHigh(0.95f, 0.85f);  // the part of the screen that no sheet covers
  const engine::Camera* camera = root.UIContext->CityCamera.get();
  const auto* tiles = root.GameboardModel->AllTiles();
  if (!camera || !tiles || !root.ShownBoard || !root.GameboardCameraSystem->IsFree()) return;
  const glm::vec2 focus = root.GameboardCameraSystem->FocusPoint.Value();
  std::vector<glm::vec2> plots;  // their middles, the nearest first
  for (const auto& [index, tileData] : *tiles) {
    const TileCoordinates coordinates(index);
    if (tileData->ZoneType(*root.ProtoDB) == ZoneType::EMPTY && root.LandSubdivisionSystem->IsUnlocked(index) &&
        HasRequiredNeighbour(*root.GameboardModel, *root.ProtoDB, coordinates, AdjacencyRule::ROAD))
      plots.emplace_back(glm::vec2(coordinates.x, coordinates.y) + 0.5f);
  }
  // Both the search for a bare plot and the fallback to the first one rely on this order to give
  // the nearest.
  std::ranges::sort(plots, {}, [&](const glm::vec2& plot) { return glm::distance(plot, focus); });
  const auto isBare = [&](const engine::Ray& ray) { return !TouchedBuilding(ray, *root.ShownBoard, *root.Systems); };
  const auto isInSight = [&](const glm::vec2& plot) {
    return isSeen(*camera, plot, kLow, kHigh) &&
           isBare(camera->ray(glm::vec2(camera->worldToScreen({plot.x, 0, plot.y}))));
  };
  const auto isBareInTheMiddle = [&](const glm::vec2& plot) {  // of the picture, where the camera will bring it
    constexpr float kEyeDistance = 100;
    const glm::vec3 forward = camera->transform().forward();
    // Once the camera looks at the plot, the ray through the middle of the screen runs along
    // `forward`. Starting 100 units back on that line tests for buildings in the way before the
    // camera moves, provided that it keeps its direction.
    return isBare({glm::vec3(plot.x, 0, plot.y) - forward * kEyeDistance, forward});
  };
  // One plot in sight is enough to stay. The test for an empty list also protects `front()` below,
  // which is used if buildings hide all the plots.
  if (plots.empty() || std::ranges::any_of(plots, isInSight)) return;
  const auto barePlot = std::ranges::find_if(plots, isBareInTheMiddle);
  root.GameboardCameraSystem->LookAtMe(barePlot == plots.end() ? plots.front() : *barePlot, kIntoViewSeconds);
}

}  // namespace game
