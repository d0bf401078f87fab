// The one shape that panels, buttons, bars and markers are made of: a piece of thick card with a cut edge below.
#pragma once

#include "engine/ui/paint/painter.h"

namespace engine {

struct CardPaint {
  float radius = 28;
  Color top, bottom;      // of its face
  Color rim{1, 1, 1, 0};  // light along the upper edge
  float rimHeight = 3;
  Color edge{1, 1, 1, 0};  // the cut edge
  float edgeHeight = 0;    // within the rectangle, so a card never extends beyond it
  Color shadow{1, 1, 1, 0};
  float shadowDrop = 0, shadowSoftness = 0;
};

void paintCard(Painter& painter, const Box& area, const CardPaint& card);

}  // namespace engine
