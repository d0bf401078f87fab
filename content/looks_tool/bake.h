// From solids to a mesh: every corner learns how much of the sky it sees, then equal corners become one.
#pragma once

#include <memory>

#include "content/looks_tool/shape.h"
#include "engine/draw/mesh.h"

namespace content {

struct Baking {
  int rays = 24;
  float reach = 0.55f;  // what is farther away does not darken
  float strength = 0.6f;
  bool ground = true;  // the land below darkens too
};

void bakeLight(Shape& shape, const Baking& how = {});
// `far` is the simpler form; without one the mesh looks the same at any distance.
std::shared_ptr<engine::Mesh> toMesh(const Shape& shape, const Shape& far, const std::string& name);

}  // namespace content
