#include "game/play/projects/new_sights.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/frame_time.h"
#include "game/city/planning/build_mode_model.h"
#include "game/play/quests/interface_points.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

std::vector<Ref<SceneObject>> sightsOf(const ShownBoard& shown, const std::string& project) {
  std::vector<Ref<SceneObject>> found;
  const auto side = shown.sights.SideOf(project);
  const auto isFromProject = [&](const SceneObject& piece) {
    return piece.name() == TileModels::kSightName &&
           (!side || (piece.transform().localPosition().z > 0) == (*side == 1));
  };
  for (const TileCoordinates tile : shown.sights.TilesOf(project)) {
    SceneObject* street = shown.buildings.GetBuilding(tile);
    if (!street) continue;
    for (SceneObject* piece : street->children()) {
      if (isFromProject(*piece)) found.emplace_back(piece);
    }
  }
  return found;
}

// Tilts the camera down, as a street between houses is only visible from above.
engine::Routine lookDown(GameboardCameraSystem& camera, float degrees, float seconds) {
  CameraMove move = CameraMove::EaseOut({camera.ExtraPitch.Value(), 0}, {degrees, 0}, seconds);
  while (move.IsRunning()) {
    co_yield engine::NextFrame{};
    camera.ExtraPitch.SetValue(move.Advance(engine::frameSeconds()).x);
  }
  camera.ExtraPitch.SetValue(degrees);
}

// A brook is flat, so houses must fold down to show it; a stall is visible above their gardens.
bool isLow(const SceneObject& piece) {
  constexpr double kKneeHeight = 0.11;  // compared with the average height
  double sum = 0;
  size_t corners = 0;
  piece.each<engine::MeshFilter>(
      [&](const engine::MeshFilter& part) {
        if (!part.mesh()) return;
        for (const auto& corner : part.mesh()->vertices()) sum += corner.position.y;
        corners += part.mesh()->vertices().size();
      },
      engine::Search::All);
  return corners > 0 && sum < kKneeHeight * static_cast<double>(corners);
}

// How much of a home's front the camera sees.
float frontVisibility(const Ref<SceneObject>& atHome) {
  const engine::Transform& home = atHome->parent()->transform();
  const auto& camera = UIContext::Instance().CityCamera;
  if (!camera) return 0;
  const glm::vec3 toCamera = camera->transform().position() - home.position();
  return std::round(10 * glm::dot(home.toWorld({0, 0, 1}) - home.position(), glm::normalize(toCamera)));
}

// Keeps bubbles away from the new sights for some seconds.
engine::Routine keepBubblesAway(std::vector<Ref<SceneObject>> sights, float seconds) {
  constexpr glm::vec2 kReach(80, 60);  // size of a stall, in interface units
  OverlayPlace over;
  for (const double endsAt = engine::frameTime().now + seconds; engine::frameTime().now < endsAt;) {
    engine::Box bounds{glm::vec2(INFINITY), glm::vec2(-INFINITY)};
    for (const Ref<SceneObject>& sight : sights) {
      if (!sight) continue;
      const glm::vec2 position(CityToInterface(sight->transform().position()));
      bounds = {glm::min(bounds.low, position - kReach), glm::max(bounds.high, position + kReach)};
    }
    if (bounds.low.x < bounds.high.x) over.Take(OverlayKind::Hand, bounds);
    co_yield engine::NextFrame{};
  }
}

// The camera moves to the middle one; from there they appear towards both ends.
engine::Routine presentSights(const CityRoot& root, std::vector<Ref<SceneObject>> sights,
                              std::function<void(bool)> then) {
  const bool areAtHomes = IsBuilding(*sights.front()->parent());
  // Zoom factor; degrees. Windows are shown from close up and not from above.
  const float kNear = areAtHomes ? 1.28f : 1.16f, kDown = areAtHomes ? 0 : 22.0f;
  constexpr float kWaySeconds = 0.7f, kWayBackSeconds = 1.4f, kBetweenSightsSeconds = 0.09f, kPaintingSeconds = 0.8f,
                  kLookSeconds = 1.8f;
  const Flyoff::DialogDelay dialogDelay;
  const Ref<SceneObject> first =
      areAtHomes ? *std::ranges::max_element(sights, {}, frontVisibility) : sights[sights.size() / 2];
  const glm::vec3 middle = first->transform().position();
  const auto away = [&](const Ref<SceneObject>& sight) { return glm::distance(sight->transform().position(), middle); };
  std::ranges::stable_sort(sights, {}, away);
  float delaySeconds = kWaySeconds;
  for (size_t i = 0; i < sights.size(); ++i, delaySeconds += kBetweenSightsSeconds) {
    PlacementAnimation::Begin(*sights[i], {.delaySeconds = delaySeconds});
    // Play a sound for every second one, each a note higher.
    if (i % 2 == 0)
      RaiseAudio(
          {.id = "SightAppears", .delaySeconds = delaySeconds, .pitch = ClimbingNote(static_cast<int32_t>(i / 2))});
  }
  const float durationSeconds = delaySeconds + kPaintingSeconds;
  root.ShownBoard->root.start(keepBubblesAway(sights, durationSeconds + kLookSeconds));
  constexpr float kBelowWallsTiles = 0.5f;
  std::vector<glm::vec3> places;
  if (isLow(*sights.front()))
    for (const Ref<SceneObject>& sight : sights)
      places.push_back(sight->transform().position() - glm::vec3(0, kBelowWallsTiles, 0));
  if (!areAtHomes)
    root.ShownBoard->buildings.RevealPlace(middle, durationSeconds, places);  // for homes, no neighbour folds down
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  base::Hold presentation = camera.Present();
  camera.LookAtMe({middle.x, middle.z}, kWaySeconds);
  const float extraZoom = std::max(0.0f, kNear - camera.Zoom.Value());
  camera.SetExtraZoom(extraZoom, kWaySeconds);
  co_yield lookDown(camera, kDown, kWaySeconds);
  co_yield engine::Seconds{durationSeconds - kWaySeconds + kLookSeconds};
  if (camera.ExtraZoomTarget() == extraZoom)
    camera.SetExtraZoom(0, kWayBackSeconds);  // otherwise the player has moved on
  co_yield lookDown(camera, 0, kWayBackSeconds);
  presentation.release();  // the callback may move the camera
  then(!ToDoList::Busy() && !root.BuildModeModel->IsBuildPanel.Value());
}

// The board puts them there a frame or two after the project is paid for.
engine::Routine hideSights(const CityRoot& root, std::string project) {
  constexpr double kAppearsWithinSeconds = 0.5;
  constexpr float kLatestSeconds = 120;  // a limit in case they are never shown
  for (const double endsAt = engine::frameTime().now + kAppearsWithinSeconds;
       engine::frameTime().now < endsAt && root.ShownBoard;) {
    const auto sights = sightsOf(*root.ShownBoard, project);
    for (const Ref<SceneObject>& sight : sights) PlacementAnimation::Begin(*sight, {.delaySeconds = kLatestSeconds});
    if (!sights.empty()) co_return;
    co_yield engine::NextFrame{};
  }
}

}  // namespace

void HideNewSights(const CityRoot& root, const ProtoProject& project) {
  if (root.ShownBoard) root.ShownBoard->root.start(hideSights(root, project.id));
}

void ShowNewSights(const CityRoot& root, const ProtoProject& project, std::function<void(bool)> then) {
  const auto sights = root.ShownBoard ? sightsOf(*root.ShownBoard, project.id) : std::vector<Ref<SceneObject>>();
  if (sights.empty()) return then(true);
  root.ShownBoard->root.start(presentSights(root, sights, std::move(then)));
}

}  // namespace game
