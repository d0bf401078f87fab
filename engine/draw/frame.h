// Everything one frame shows. Rebuilt for each frame; the back end only reads it.
#pragma once

#include <vector>

#include "engine/draw/queue.h"
#include "engine/draw/view.h"

namespace engine {

struct Frame {
  std::vector<View> views;  // drawn in order of depth
  std::vector<DrawItem> items;
  ValueBlock globals;      // values for all shaders
  float time = 0;          // seconds, for animated shaders
  int layerOverride = -1;  // set by canvases: overrides the layer of the objects being added

  void clear() {
    views.clear();
    items.clear();
  }
};

// What drawing a frame cost; the counts are the same on every machine.
struct DrawCost {
  int calls = 0, instances = 0, triangles = 0;
  int shadowTriangles = 0;   // drawn into the shadow map
  size_t uploadedBytes = 0;  // sent to the graphics memory
};

// The light of the board, under the names of its globals; scenes and tools start from it.
void setEveningLight(ValueBlock& globals);

}  // namespace engine
