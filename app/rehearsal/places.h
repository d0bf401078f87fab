// Where the things are on the screen that a script names, and what covers them.
#pragma once

#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <optional>
#include <string>

#include "app/rehearsal/script.h"

namespace engine {
class Rect;
class SceneObject;
}  // namespace engine

namespace app {

struct Place {
  glm::vec2 point{0};                     // pixels from the bottom-left
  engine::SceneObject* object = nullptr;  // null: the ground
  // Of a tile: what the finger touches, relative to the middle of the tile's ground, such as the roof of a house.
  glm::vec3 grip{0};
};

// `target`: the name of an object, a text on the screen, a tile or a point; see tests/rehearsals/README.md. For a tile
// to which a finger drags something, `grip` is that of the place where it took it.
std::optional<Place> findPlace(const Step::Word& target, std::optional<glm::vec3> grip = {});

glm::vec2 middleOf(const engine::Rect& rect);  // pixels from the bottom-left; negative without a camera

constexpr const char* kScreenEdge = "the edge of the screen";
std::optional<std::string> whatCovers(const Place& place);  // what a finger would touch instead

}  // namespace app
