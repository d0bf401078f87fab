// Letters that come as small pictures in colours of their own, as emoji do.
#pragma once

#include "engine/draw/texture.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/shape.h"

namespace engine {

bool isColoured(const Face& face);

struct ColourLetter {
  Image image;  // empty when the font has none for this letter
  Box place;    // in ems around the origin of the letter
};

ColourLetter colourLetter(const Face& face, uint32_t glyph);

}  // namespace engine
