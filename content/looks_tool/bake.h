// From solids to a mesh: computes for every corner how much of the sky it sees, then merges equal corners.
#pragma once

#include <memory>

#include "content/looks_tool/shape.h"
#include "engine/draw/mesh.h"

namespace content {

struct Baking {
  int rays = 24;
  float reach = 0.55f;  // walls farther away do not darken
  float strength = 0.6f;
  bool groundDarkens = true;  // as walls do
};

void bakeLight(Shape& shape, const Baking& baking = {});
// `far` is the simpler form; without one the mesh looks the same at any distance.
std::shared_ptr<engine::Mesh> toMesh(const Shape& shape, const Shape& far, const std::string& name);

}  // namespace content
