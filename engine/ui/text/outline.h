// The picture of a letter as the distance to its outline: 0 far outside, 128 on the outline, 255 deep inside.
#pragma once

#include <cstdint>
#include <vector>

namespace engine {

class Face;

struct DistancePicture {
  int width = 0, height = 0;    // 0: the letter has no outline
  int left = 0, top = 0;        // from the origin of the letter to the picture's corner, in pixels
  std::vector<uint8_t> pixels;  // rows from the top
};

// `pixels` is the height of an em; the distance is known up to `spread` pixels to both sides.
DistancePicture distancePicture(const Face& face, uint32_t glyph, int pixels, int spread);

}  // namespace engine
