/*
 * Fetches a letter that a font stores as a coloured bitmap and returns it as RGBA with its place
 * in ems. `colourLetter` selects one of the font's fixed sizes, has FreeType load the glyph at
 * that size and passes the bitmap to `shrunk`, which reduces it and reorders its channels. If a
 * step fails, the result is empty.
 */
#include "engine/ui/text/colour_letter.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>

namespace engine {

namespace {

constexpr int kEnoughPixels = 54;  // pixels an em

// Scales down by averaging squares of `step` pixels. The input is BGRA with premultiplied alpha.
Image shrunk(const FT_Bitmap& from, int step) {
  const int width = static_cast<int>(from.width), height = static_cast<int>(from.rows);
  // Rounds up: 5 pixels with a step of 2 give 3, and the last block covers fewer pixels.
  Image image((width + step - 1) / step, (height + step - 1) / step);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      int sums[4] = {};
      for (int row = y * step; row < std::min(height, (y + 1) * step); ++row) {
        for (int column = x * step; column < std::min(width, (x + 1) * step); ++column) {
          const uint8_t* pixel = from.buffer + row * from.pitch + column * 4;
          for (int i = 0; i < 4; ++i) sums[i] += pixel[i];
        }
      }
      uint8_t* out = image.at(x, y);
      const int opacity = std::max(sums[3], 1);
      // Dividing by the summed opacity undoes the premultiplication, and `2 - i` turns BGR into
      // RGB. A blue of 100 at opacity 200 becomes 127.
      for (int i = 0; i < 3; ++i) out[i] = static_cast<uint8_t>(std::min(255, sums[2 - i] * 255 / opacity));
      out[3] = static_cast<uint8_t>(sums[3] / (step * step));
    }
  }
  return image;
}

}  // namespace

bool isColoured(const Face& face) { return !FT_IS_SCALABLE(face.outlines()) && FT_HAS_COLOR(face.outlines()); }

ColourLetter colourLetter(const Face& face, uint32_t glyph) {
  FT_Face file = face.outlines();
  // The smallest picture that is sharp enough, or else the largest.
  int best = -1;
  for (int i = 0; i < file->num_fixed_sizes; ++i) {
    const FT_Pos height = file->available_sizes[i].y_ppem,
                 bestHeight = best < 0 ? 0 : file->available_sizes[best].y_ppem;
    const bool isSharp = height >= kEnoughPixels * 64, isBestSharp = bestHeight >= kEnoughPixels * 64;
    // Sizes are in 1/64 pixel. Of 32, 109 and 136 pixels, 109 replaces 32 as the first sharp one,
    // and 136 does not replace it.
    if (isSharp && isBestSharp ? height < bestHeight : height > bestHeight) best = i;
  }
  if (best < 0 || FT_Select_Size(file, best) || FT_Load_Glyph(file, glyph, FT_LOAD_COLOR)) return {};
  const FT_GlyphSlot slot = file->glyph;
  if (slot->format != FT_GLYPH_FORMAT_BITMAP || slot->bitmap.pixel_mode != FT_PIXEL_MODE_BGRA) return {};
  const float em = static_cast<float>(file->available_sizes[best].y_ppem) / 64;
  const glm::vec2 corner(slot->bitmap_left, slot->bitmap_top), size(slot->bitmap.width, slot->bitmap.rows);
  // An em of 109 pixels gives a step of 2. The place uses the unshrunk em, so it does not depend
  // on the step.
  return {shrunk(slot->bitmap, std::max(1, static_cast<int>(em) / kEnoughPixels)),
          {glm::vec2(corner.x, corner.y - size.y) / em, glm::vec2(corner.x + size.x, corner.y) / em}};
}

}  // namespace engine
