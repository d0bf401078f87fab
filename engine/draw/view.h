// What one camera sees, as plain data. Left-handed: x right, y up, z forward.
#pragma once

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <memory>

#include "engine/draw/mesh.h"
#include "engine/draw/texture.h"

namespace engine {

class Material;

struct View {
  enum class Clear : uint8_t { Nothing, Depth, Color };

  glm::mat4 view{1}, projection{1};
  glm::vec3 eye{0};
  uint32_t layers = ~0u;       // bit n: draws layer n
  int depth = 0;               // lower ones are drawn first
  glm::vec4 part{0, 0, 1, 1};  // of the target: left, bottom, width, height
  Clear clear = Clear::Color;
  glm::vec4 background{0, 0, 0, 1};  // as displayed, not linear
  const Material* sky = nullptr;     // drawn behind everything
  std::shared_ptr<Texture> target;   // null: the screen

  // Maximum distance of shadows from the camera; 0 switches them off.
  float shadowDistance = 0;
  int shadowSize = 2048;
};

// A camera's matrix from its place and rotation axes.
glm::mat4 lookMatrix(const glm::vec3& eye, const glm::vec3& forward, const glm::vec3& up = {0, 1, 0});
glm::mat4 perspective(float degrees, float aspect, float near, float far);  // vertical field of view
glm::mat4 orthographic(float height, float aspect, float near, float far);  // visible height in world units

// The shadow map's matrix for this view, seen along the light. `toSun` must have length 1.
glm::mat4 shadowMatrix(const View& view, const glm::vec3& toSun);

// The six planes of what a matrix shows; tests boxes against them.
class Frustum {
 public:
  explicit Frustum(const glm::mat4& viewProjection);
  // `reach` extends the box to something else that belongs to it, such as the end of its shadow.
  bool sees(const Bounds& bounds, const glm::mat4& world, const glm::vec3& reach = glm::vec3(0)) const;

 private:
  glm::vec4 planes_[6];
};

}  // namespace engine
