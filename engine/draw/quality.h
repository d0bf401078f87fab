// What a weak graphics chip may leave out. Set for the device; takes effect with the next frame.
#pragma once

namespace engine {

struct GraphicsQuality {
  int samples = 4;  // per pixel, for smooth edges; 1: no smoothing
  int shadowSize = 2048;
  bool shadows = true;
  float simpleBelow = 0.05f;  // use the simplified form below this size, as a share of half the picture's height
  // The resolution of the world behind the interface, as a share of the screen's; the interface stays sharp.
  float worldScale = 1;
  float minWorldScale = 0.1f, maxWorldScale = 1;
  int minWorldSide = 0, maxWorldSide = 0;  // limits for its shorter side in pixels, if both are set
  bool sharpWorld = false;                 // full resolution for now, whatever is set above
  bool alwaysSharpWorld = false;           // the same, set by the current scene
  bool waitsForDisplay = true;             // prevents tearing; off: limited only by the target frame rate
};
GraphicsQuality& graphicsQuality();

}  // namespace engine
