// On weak chips the world is drawn with fewer pixels and lies stretched behind the interface. How much coarser it is
// stands in the graphics quality.
#pragma once

#include "engine/draw/frame.h"

namespace engine {

float worldScale(glm::ivec2 screen);  // within the bounds; 1: as fine as the screen
glm::ivec2 worldSize();               // pixels of the picture behind the interface
void coarsenWorld(Frame& frame);      // once its views are gathered

}  // namespace engine
