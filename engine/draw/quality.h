// What a weak graphics chip may leave out. Whoever knows the device sets it; the next picture heeds it.
#pragma once

namespace engine {

struct GraphicsQuality {
  int samples = 4;  // a pixel, for smooth edges; 1: as they fall
  int shadowSize = 2048;
  bool shadows = true;
  float simpleBelow = 0.05f;  // things smaller than this part of half the picture's height show their simpler form
  // Of the pixels in each direction that the world behind the interface gets; words and buttons stay sharp.
  float worldScale = 1;
  float leastWorldScale = 0.1f, mostWorldScale = 1;
  int leastWorldSide = 0, mostWorldSide = 0;  // bounds of its shorter side, where both are given
  bool sharpWorld = false;                    // all its pixels for now, whatever stands above
  bool alwaysSharpWorld = false;              // the same, as the scene on show wants it
  bool waitsForDisplay = true;                // no picture is torn; off: as many as the frame rate asks for
};
GraphicsQuality& graphicsQuality();

}  // namespace engine
