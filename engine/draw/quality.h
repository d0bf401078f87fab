// What a weak graphics chip may leave out. Whoever knows the device sets it; the next picture heeds it.
#pragma once

namespace engine {

struct GraphicsQuality {
  int samples = 4;  // a pixel, for smooth edges; 1: as they fall
  int shadowSize = 2048;
  bool shadows = true;
  bool waitsForDisplay = true;  // no picture is torn; off: as many as the frame rate asks for
};
GraphicsQuality& graphicsQuality();

}  // namespace engine
