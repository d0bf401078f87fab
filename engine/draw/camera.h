// The game's cameras. Screen points are pixels of the picture from the bottom-left; viewport points run from 0 to 1 in
// both directions. The third number of both is the distance from the camera, in world units.
#pragma once

#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/data/field_table.h"
#include "engine/draw/material_asset.h"
#include "engine/draw/view.h"
#include "engine/motion/color.h"
#include "engine/scene/component.h"

namespace engine {

// The size of the picture that everything is drawn into, whatever the window's size.
glm::ivec2 screenSize();
void setScreenSize(glm::ivec2 pixels);  // a minimised window has no size: the last one stays

struct Ray {
  glm::vec3 from{0}, direction{0, 0, 1};

  Ray in(const Transform& space) const;  // the same ray in an object's own space, where its distances stay the same
  std::optional<float> distanceTo(const Bounds& box) const;  // 0 inside the box; empty if the ray misses it
};

class Camera : public Component {
 public:
  bool parallel = false;   // without perspective
  float fieldOfView = 40;  // vertical, degrees
  float height = 10;       // visible height without perspective, in world units
  float nearest = 0.1f, farthest = 500;
  uint32_t mask = ~0u;         // bit n: draws layer n
  int depth = 0;               // lower ones are drawn first
  glm::vec4 part{0, 0, 1, 1};  // of the picture: left, bottom, width, height
  View::Clear clear = View::Clear::Color;
  Color background{0, 0, 0, 1};
  float shadowDistance = 0;  // 0: no shadows
  Ref<MaterialAsset> sky;
  std::shared_ptr<Texture> target;  // null: the screen

  std::vector<int> layers() const;  // the same as the mask, for templates
  void setLayers(const std::vector<int>& layers);

  glm::vec2 pixels() const;  // of its part of the picture
  float aspect() const { return pixels().x / pixels().y; }
  View view() const;  // with the current position and settings

  glm::vec3 worldToViewport(const glm::vec3& point) const;
  glm::vec3 viewportToWorld(const glm::vec3& point) const;
  glm::vec3 worldToScreen(const glm::vec3& point) const;
  glm::vec3 screenToWorld(const glm::vec3& point) const;
  Ray ray(const glm::vec2& screenPoint) const;
  bool draws(int layer) const { return mask >> layer & 1; }

  static std::span<Camera* const> all();  // the active ones, in the order in which they draw
  static Camera* main();                  // the first one that draws the board (layer 0)
  static Camera* forLayer(int layer);     // the first one that draws the layer, preferring those on the screen

  void onEnabled() override;
  void onDisabled() override;

 private:
  float viewHeight(float distance) const;  // visible height at that distance
};

}  // namespace engine

template <>
struct base::Names<engine::View::Clear> {
  static constexpr EnumName list[] = {{"Nothing", engine::View::Clear::Nothing},
                                      {"Depth", engine::View::Clear::Depth},
                                      {"Color", engine::View::Clear::Color}};
};

CITY_FIELDS_OF(engine, Camera);
