// On weak chips the world is drawn at a lower resolution and stretched behind the interface. The graphics quality sets
// how much lower.
#pragma once

#include "engine/draw/frame.h"

namespace engine {

float worldScale(glm::ivec2 screen);  // within the allowed range; 1: the screen's resolution
glm::ivec2 worldPicturePixels();      // pixels of the picture behind the interface
void coarsenWorld(Frame& frame);      // once its views are gathered

}  // namespace engine
