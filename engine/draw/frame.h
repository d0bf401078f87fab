// Everything one frame shows. Gathered anew each frame; the back end only reads it.
#pragma once

#include <vector>

#include "engine/draw/queue.h"
#include "engine/draw/view.h"

namespace engine {

struct Frame {
  std::vector<View> views;  // drawn by their depth
  std::vector<DrawItem> items;
  ValueBlock globals;  // what every shader may read
  float time = 0;      // seconds, for what moves by itself
  int layer = -1;      // what is being added belongs to this one, wherever its object is: canvases set it

  void clear() {
    views.clear();
    items.clear();
  }
};

// What drawing a frame cost; the counts are the same on every machine.
struct DrawCost {
  int calls = 0, instances = 0, triangles = 0;
  int shadowTriangles = 0;  // drawn once more from the sun
  size_t uploaded = 0;      // bytes sent to the graphics memory
};

// The light of the board as its globals are named; scenes and tools start from it.
void setEveningLight(ValueBlock& globals);

}  // namespace engine
