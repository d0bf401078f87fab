// The one shape that panels, buttons, bars and markers are made of: a piece of thick card with a cut edge below.
#pragma once

#include "engine/ui/paint/painter.h"

namespace engine {

struct CardPaint {
  float radius = 28;
  Color32 top, bottom;            // of its face
  Color32 rim{255, 255, 255, 0};  // light along the upper edge
  float rimHeight = 3;
  Color32 edge{255, 255, 255, 0};  // the cut, seen from above
  float edgeHeight = 0;            // lies within the rectangle, so a card never reaches over its place
  Color32 shadow{255, 255, 255, 0};
  float shadowDrop = 0, shadowSoftness = 0;
};

void paintCard(Painter& painter, const Box& place, const CardPaint& card);

}  // namespace engine
