/*
 * Answers questions about a building from its scene objects: having a `CoinAnchor` makes it a
 * building, and the height of its roof is measured on the triangles of its model. Nothing is
 * cached, so each measurement goes through all the meshes again.
 */
#include "game/view/buildings/roof_height.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/mesh_renderer.h"

namespace game {

engine::SceneObject* RoofAnchor(const engine::SceneObject* object) {
  return object ? object->find("CoinAnchor") : nullptr;
}

bool IsBuilding(const engine::SceneObject& object) { return RoofAnchor(&object) != nullptr; }

// Height of the highest triangle at this position; 0 if there is none.
static float heightAt(const engine::Mesh& mesh, const glm::vec2& position) {
  const auto& corners = mesh.vertices();
  const auto& indices = mesh.indices();
  float highest = 0;
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    const glm::vec3 &a = corners[indices[i]].position, &b = corners[indices[i + 1]].position,
                    &c = corners[indices[i + 2]].position;
    // Twice the signed area of the triangle seen from above. As the weights are divided by it, the
    // winding does not matter.
    const float area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z);
    if (std::abs(area) < 1e-6f) continue;  // vertical triangle
    const float ofB = ((position.x - a.x) * (c.z - a.z) - (c.x - a.x) * (position.y - a.z)) / area,
                ofC = ((b.x - a.x) * (position.y - a.z) - (position.x - a.x) * (b.z - a.z)) / area;
    // The point is inside if no weight is negative; `a` has the rest. Heights 1, 2 and 3 with
    // weights of 0.25 for `b` and `c` give 1.75.
    if (ofB >= 0 && ofC >= 0 && ofB + ofC <= 1)
      highest = std::max(highest, a.y + ofB * (b.y - a.y) + ofC * (c.y - a.y));
  }
  return highest;
}

float HeightOfRoof(const engine::SceneObject& object) {
  constexpr float kSampleDistance = 0.12f;  // sample around the centre, where there may be a ridge or a gap
  float highest = 0;
  const engine::SceneObject* model = object.find("Model");
  if (!model) return highest;
  model->each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
    if (!part.mesh()) return;
    // The highest of four points counts, so a gap at one of them does not lower the result.
    for (const float x : {-kSampleDistance, kSampleDistance}) {
      for (const float z : {-kSampleDistance, kSampleDistance})
        highest = std::max(highest, heightAt(*part.mesh(), {x, z}));
    }
  });
  return highest;
}

}  // namespace game
