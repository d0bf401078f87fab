/*
 * Turns a word of a script into a point on the screen, and tells what a finger would meet there
 * first. A word is tried as a quoted text, a tile, a share of the screen and last as the name of
 * an object. Things in the city are projected by the main camera, interface elements by the camera
 * of their own rectangle. The answers hold for the current world and camera, so they go stale once
 * something moves.
 */
#include "app/rehearsal/places.h"

#include <cstdio>

#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/shell/model_root.h"
#include "game/view/board/board_touch.h"
#include "game/view/buildings/roof_height.h"

namespace app {

using engine::SceneObject;

// Tiles are one unit wide and the ground lies at height 0: tile (3, 5) has its middle at (3.5, 0,
// 5.5).
static glm::vec3 middleOf(game::TileCoordinates tile) {
  return {static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f};
}

// Takes the middle of the box, not the origin of the transform: a box from (0, 0) to (80, 40)
// gives (40, 20) before toWorld. The -1 fails isOnScreen, so whatCovers then names the edge of the
// screen.
glm::vec2 middleOf(const engine::Rect& rect) {
  const engine::Box box = rect.box();
  const glm::vec3 middle = rect.transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
  const engine::Camera* camera = engine::cameraOf(rect.object());
  return camera ? glm::vec2(camera->worldToScreen(middle)) : glm::vec2(-1);  // no camera between two scenes
}

static bool isOnScreen(const glm::vec2& point) {
  const glm::vec2 screen(engine::screenSize());
  return point.x >= 0 && point.y >= 0 && point.x < screen.x && point.y < screen.y;
}

// Where to touch what is on the tile, relative to the middle of its ground: the roof, or the part visible behind taller
// houses. With a building tool it is the ground itself.
static glm::vec3 touchableAt(game::TileCoordinates tile, const engine::Camera& camera) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (!root || !root->ShownBoard) return {};
  const game::BuildModeModel& plan = *root->BuildModeModel;
  // Erasing is the exception among the tools: there the building itself is the target, so the
  // search below still runs.
  if (plan.IsBuildPanel.Value() && plan.BuildMode.Value() != game::BuildModeType::ERASE) return {};
  const game::TileCoordinates origin = root->GameboardModel->GetOriginTile(tile);
  const SceneObject* roof = game::RoofAnchor(root->ShownBoard->buildings.GetBuilding(origin));
  const bool isSign = root->LandSubdivisionSystem->IsActiveSign(tile.index);
  if (!roof && !isSign) return {};
  constexpr float kSignHeight = 0.7f, kHeights[] = {0.75f, 1, 0.5f, 0.25f}, kOffsets[] = {0, -0.3f, 0.3f};
  const float high = roof ? roof->transform().position().y : kSignHeight;
  // The order is the preference: with a roof at height 2 the first try is 1.5 above the middle,
  // then the points around it, then heights 2, 1 and 0.5.
  for (const float height : kHeights) {
    for (const float x : kOffsets) {
      for (const float z : kOffsets) {
        const glm::vec3 part(x, height * high, z);
        const glm::vec2 point = camera.worldToScreen(middleOf(tile) + part);
        // Asks the game's own hit test, so a point counts just when a tap there would reach this
        // tile or the origin of its building.
        const auto touchedTile = game::TappedTile(camera.ray(point), *root->ShownBoard, *root->Systems);
        if (touchedTile && (*touchedTile == origin || *touchedTile == tile)) return part;
      }
    }
  }
  return {0, kHeights[0] * high, 0};
}

// A given `grip` replaces the search, so the target of a drag is aimed at with the same offset by
// which the thing was taken.
static std::optional<Place> findTile(game::TileCoordinates tile, const std::optional<glm::vec3>& grip) {
  const engine::Camera* camera = engine::Camera::main();
  if (!camera) return std::nullopt;
  const glm::vec3 part = grip ? *grip : touchableAt(tile, *camera);
  return Place{.point = camera->worldToScreen(middleOf(tile) + part), .grip = part};
}

static std::optional<Place> findText(const std::string& text) {
  for (engine::Label* label : engine::World::current().all<engine::Label>()) {
    if (label->text() == text) return Place{middleOf(*label->object().get<engine::Rect>()), &label->object()};
  }
  return std::nullopt;
}

static std::optional<Place> findObject(const std::string& name) {
  SceneObject* object = engine::World::current().find(name);
  if (!object) return std::nullopt;
  const engine::Rect* rect = object->get<engine::Rect>();
  if (!rect) {
    const engine::Camera* camera = engine::Camera::main();
    return camera ? std::optional(Place{camera->worldToScreen(object->transform().position()), object}) : std::nullopt;
  }
  Place place{middleOf(*rect), object};
  // If the first object of that name is off the screen, a visible button of the same name takes
  // its place. Without one the place off the screen is returned, and whatCovers can say why it is
  // out of reach.
  if (isOnScreen(place.point)) return place;
  // A book has a button on each page, but only the one on the open page is visible.
  for (engine::Button* button : engine::World::current().all<engine::Button>()) {
    if (button->object().name() != name) continue;
    const Place candidate{middleOf(*button->object().get<engine::Rect>()), &button->object()};
    if (isOnScreen(candidate.point)) place = candidate;
  }
  return place;
}

std::optional<Place> findPlace(const Step::Word& target, std::optional<glm::vec3> grip) {
  if (target.isQuoted) return findText(target.text);
  int x = 0, y = 0;
  if (std::sscanf(target.text.c_str(), "@%d,%d", &x, &y) == 2) return findTile({x, y}, grip);
  if (std::sscanf(target.text.c_str(), "%d%%,%d%%", &x, &y) == 2) {
    // Scripts count the height from the top, points from the bottom: "50%,25%" on a screen of 1000
    // by 2000 becomes (500, 1500).
    const glm::vec2 shares(static_cast<float>(x), static_cast<float>(100 - y));
    return Place{glm::vec2(engine::screenSize()) * shares / 100.0f};
  }
  return findObject(target.text);
}

std::optional<std::string> whatCovers(const Place& place) {
  if (!isOnScreen(place.point)) return kScreenEdge;
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(place.point, hits);
  if (hits.empty()) return std::nullopt;
  SceneObject* top = hits.front().object.get();
  const bool isInterface = hits.front().distance == 0;
  // On the ground a house in front is no cover, but an interface element is.
  if (!place.object) return isInterface && top->get<engine::Rect>() ? std::optional(top->name()) : std::nullopt;
  // Parent and child count as one thing: a finger on the label inside a button still reaches the
  // button.
  if (top->isBelow(*place.object) || place.object->isBelow(*top)) return std::nullopt;
  return top->name();
}

}  // namespace app
