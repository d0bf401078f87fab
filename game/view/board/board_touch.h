// Finds what the player touches on the board: the visible object, not the ground behind it.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/draw/camera.h"
#include "game/view/board/shown_board.h"

namespace game {

// Converts a length designed for a screen 1920 pixels high into pixels of this screen.
inline float ToScreenPixels(float length) { return length * static_cast<float>(engine::screenSize().y) / 1920; }

// Distance along the ray to the object's meshes, tested by their boxes.
std::optional<float> DistanceToBoxes(const engine::Ray& ray, const engine::SceneObject& object);

// The same, tested by triangle.
std::optional<float> DistanceToFaces(const engine::Ray& ray, const engine::SceneObject& object,
                                     engine::Search search = engine::Search::Active);

// Distance along the ray to the hills, shore or water around the city, tested by triangle.
std::optional<float> DistanceToLandscape(const engine::Ray& ray);

// The tile of the touched house offer, or null.
std::optional<TileCoordinates> TouchedOffer(const engine::Ray& ray, const ShownBoard& shown);

// The tile of the building whose wall or roof was touched, also of a planned one. Null for ground and streets.
std::optional<TileCoordinates> TouchedBuilding(const engine::Ray& ray, const ShownBoard& shown,
                                               const CitySystems& systems);

// The tile of whatever is visible there: a building, an offer, a tree, a lamp or bare ground. Null beside the board.
std::optional<TileCoordinates> TouchedTile(const engine::Ray& ray, const ShownBoard& shown);

// The same, but plants and lamps on streets and open land let the touch through to a building behind them. Null if
// there is none.
std::optional<TileCoordinates> TappedTile(const engine::Ray& ray, const ShownBoard& shown, const CitySystems& systems);

// Whether the ray meets the object in front of everything on the board.
bool IsFrontmost(const engine::Ray& ray, const engine::SceneObject& object, const ShownBoard& shown);

// A person, a car or an animal, and what it does when it is tapped.
struct Tappable {
  const engine::SceneObject& object;
  std::function<void()> answer;
};

// The one that is drawn in front there answers, or else the nearest whose middle is just beside it. False if the tap
// means something else.
bool TapOneOf(const std::vector<Tappable>& agents, const engine::Camera& camera, const glm::vec2& point,
              const ShownBoard& shown, const CitySystems& systems);

}  // namespace game
