/*
 * Handles the opening, edge scrolling and closing of a screen in which the player plans changes to
 * the city. Initialize() reserves room in the interface and subscribes to tool changes and board
 * loads. A plan started through CarryOut() may outlast the screen, so both report their end to
 * Exit(), where a shared counter lets only the last report restore the normal view.
 */
#include "game/play/tools/planning_controller.h"

#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/safely.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/input/input_system.h"
#include "game/play/hud/hud_room.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// The distance from there to the nearest open land, in tiles.
static float distanceToLand(const CitySystems& systems, const glm::vec2& position) {
  // Stays infinite when no tile is unlocked. A missing tile list gives 0 instead, which
  // ScrollAtEdge() never takes as too far.
  float nearest = INFINITY;
  const BoardTiles::Tiles* tiles = systems.GameboardModel->AllTiles();
  if (!tiles) return 0;
  for (const auto& [index, tileData] : *tiles) {
    const TileCoordinates coordinates(index);
    const float away = glm::distance(glm::vec2(coordinates.x, coordinates.y) + 0.5f, position);
    if (away < nearest && systems.LandSubdivisionSystem->IsUnlocked(index)) nearest = away;
  }
  return nearest;
}

// Stops before all land in the picture is wild.
void ScrollAtEdge(const CityRoot& root, engine::PointerEvent& finger) {
  constexpr float kEdgeShare = 0.1f;  // of the screen
  // A resting finger has only picked the building up.
  if (engine::isClick(finger)) return;
  // Distance to the nearer edge on each axis, as a share of the screen: x = 950 of 1000 gives 50 /
  // 1000 = 0.05, below 0.1, so the board scrolls.
  const glm::vec2 screen(engine::screenSize()), away = glm::min(finger.position, screen - finger.position) / screen;
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  if (std::min(away.x, away.y) >= kEdgeShare || !camera.EdgeDrag) return;
  constexpr float kFarthestTiles = 2.5f;
  const glm::vec2 before = camera.FocusPoint.Value();
  camera.EdgeDrag(finger);
  const float now = distanceToLand(*root.Systems, camera.FocusPoint.Value());
  // Undoes the step only if it led farther from land, so a camera already 4 tiles out can still
  // move back to 3.
  if (now > kFarthestTiles && now > distanceToLand(*root.Systems, before)) camera.Drag(before);
}

PlanningController::PlanningController(CityRoot& root, std::string id, std::vector<std::string> alsoHidden)
    : PanelController(std::move(id), MID), root_(root), alsoHidden_(std::move(alsoHidden)) {}

// The city and the counters stay usable.
void PlanningController::Initialize(engine::SceneObject&) {
  makeRoom();
  toolSubscription_ = root_.BuildModeModel->BuildMode.Changed.on(engine::safely([this] { makeRoom(); }));
  saveSubscription_ = root_.GameboardModel->OnGameboardInitialized.on(engine::safely([this] { Forget(); }));
  enabledUI_.push_back(root_.InputSystem->CatchAllObject);
  const UIContext& context = *root_.UIContext;
  for (const auto& part : {context.HUDRoot, context.GuitarPickRoot, context.TooltipRoot}) {
    if (part) enabledUI_.push_back(part);
  }
}

// The storage has a panel of its own.
void PlanningController::makeRoom() {
  const bool isStorage = root_.BuildModeModel->BuildMode.Value() == BuildModeType::STORAGE;
  roomHold_ = HoldRoom({.alsoHidden = alsoHidden_, .panel = isStorage ? pieces::kStorage : pieces::kTools});
}

void PlanningController::Forget() {
  root_.BuildModeModel->ClearPlanning();
  Close();
}

bool PlanningController::CarryOut(const std::function<bool(BuildModeModel::Done)>& begin) {
  // Counted before begin() runs, in case the callback comes at once: 1 becomes 2, and Exit() takes
  // it back to 1 instead of leaving while the screen is open. The callback's shared pointer keeps
  // this controller alive.
  ++unfinishedSteps_;
  const bool hasBegun = begin([self = shared_from_this()] { self->Exit(); });
  if (!hasBegun) --unfinishedSteps_;
  return hasBegun;
}

void PlanningController::WhenDialogIsHidden(const std::function<void()>& hidden) {
  root_.BuildModeModel->IsBuildPanel.SetValue(false);
  PanelController::WhenDialogIsHidden(hidden);
}

void PlanningController::Exit() {
  if (--unfinishedSteps_ > 0) return;
  // Ended before Leave(), so that changes made there can't call makeRoom() or Forget() on a
  // closing screen.
  saveSubscription_.end();
  toolSubscription_.end();
  tipHold_.release();
  root_.BuildModeModel->IsBuildPanel.SetValue(false);
  Leave();
  PanelController::Exit();
}

}  // namespace game
