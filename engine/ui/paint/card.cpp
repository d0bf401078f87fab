/*
 * Paints a card from back to front: shadow, cut edge, rim of light and finally the face.
 */
#include "engine/ui/paint/card.h"

#include <algorithm>

namespace engine {

void paintCard(Painter& painter, const Box& area, const CardPaint& card) {
  if (card.shadow.a) {
    // The inset takes at most a quarter of the width per side, so half of it remains.
    const glm::vec2 drop{0, card.shadowDrop}, inset{std::min(card.shadowSoftness * 0.5f, area.size().x * 0.25f), 0};
    painter.box({area.low - drop + inset, area.high - drop - inset}, card.radius, card.shadow, card.shadow,
                card.shadowSoftness);
  }
  const Box face{area.low + glm::vec2(0, card.edgeHeight), area.high};
  if (card.edgeHeight > 0)
    painter.boxBehind({area.low, area.high - glm::vec2(0, card.edgeHeight)}, card.radius, card.edge, card.edgeHeight);
  // A transparent rim takes no height from the face.
  const float rim = card.rim.a > 0 ? card.rimHeight : 0;
  if (rim > 0) painter.boxBehind(face, card.radius, card.rim, -rim);
  painter.box({face.low, face.high - glm::vec2(0, rim)}, card.radius, card.top, card.bottom);
}

}  // namespace engine
