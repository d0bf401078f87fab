// Letters that fonts store as small coloured pictures, such as emoji.
#pragma once

#include "engine/draw/texture.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/shape.h"

namespace engine {

bool isColoured(const Face& face);

struct ColourLetter {
  Image image;  // empty when the font has none for this letter
  Box place;    // in ems, relative to the letter's origin
};

ColourLetter colourLetter(const Face& face, uint32_t glyph);

}  // namespace engine
