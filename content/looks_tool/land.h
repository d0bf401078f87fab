// Hills and water as layers of card: one smooth field, cut at whole steps. Upwards every step is a layer of paper with
// a cream edge, downwards it is a band of water, with foam along the first.
#pragma once

#include <glm/vec2.hpp>
#include <glm/vec4.hpp>
#include <vector>

#include "content/looks_tool/shape.h"

namespace content {

struct LandPlan {
  glm::vec4 area{-40, -40, 40, 40};  // x and z of the lower corner, then of the upper one
  glm::vec4 flat{-10, -10, 10, 10};  // the area of the city, without hills
  float cell = 1;                    // finer cells make smoother outlines
  float waves = 1;                   // how far outlines wander
  struct Hill {
    glm::vec2 at;
    float radius, layers;
  };
  std::vector<Hill> hills;
  // Land rises beyond this line, in the direction of `riseTo`: (x, z) of a place on the line, (x, z) of the way up, in
  // layers per unit.
  glm::vec2 riseAt{0}, riseTo{0};
  float highest = 99;            // maximum number of layers, without the hills on top
  std::vector<glm::vec2> shore;  // the sea is to the right of this line
  std::vector<glm::vec2> river;
  float riverWidth = 4;
  float crosses = 2;  // distance of the pencil crosses on flat land; 0: no crosses
};

struct LandPaints {
  std::vector<Paint> layers, water;  // from the shore upwards, and downwards; the last one serves all others
  Paint edge, foam, pencil;
};

class Land {
 public:
  explicit Land(LandPlan plan) : plan_(std::move(plan)) {}
  Shape shape(const LandPaints& paints) const;
  float height(const glm::vec2& position) const;  // of the layer there; below 0 in the water
  bool isFlat(const glm::vec2& position) const;   // dry, and no hill

 private:
  float field(const glm::vec2& p) const;  // 0 and more: land, in layers; below: water, in bands
  float distanceToWater(const glm::vec2& p) const;
  void addCrosses(Shape& shape, const Paint& pencil) const;

  LandPlan plan_;
};

}  // namespace content
