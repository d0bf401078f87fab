/*
 * Builds cards, bars and bubble tips from theme styles. Each paint takes its own copy of the style
 * and multiplies it by the graphic's colour, so the theme's card stays unchanged.
 */
#include "engine/ui/card.h"

#include <algorithm>

#include "engine/ui/theme.h"

namespace engine {

static CardPaint tinted(const std::string& style, const Color& tint) {
  CardPaint card = Theme::card(style);
  for (Color* part : {&card.top, &card.bottom, &card.rim, &card.edge}) {
    *part = {part->r * tint.r, part->g * tint.g, part->b * tint.b, part->a * tint.a};
  }
  // A shadow keeps its own colour and only fades with the tint.
  card.shadow.a *= tint.a;
  return card;
}

void Card::paint(Painter& painter, const Box& box) { paintCard(painter, box, tinted(style, color())); }

void Bar::paint(Painter& painter, const Box& box) {
  const float share = std::clamp(amount(), 0.0f, 1.0f);
  if (share <= 0) return;
  const bool isVertical = fill == FillKind::Vertical;
  const int axis = isVertical ? 1 : 0;
  // A bar 200 long and 20 high at 0.05 would be 10 long, but is drawn 20 long. The inner minimum
  // keeps that within a box shorter than it is broad.
  const float fullLength = box.size()[axis],
              length = std::max(fullLength * share, std::min(fullLength, box.size()[1 - axis]));
  Box part = box;
  if (fillsBack())
    part.low[axis] = part.high[axis] - length;
  else
    part.high[axis] = part.low[axis] + length;
  paintCard(painter, part, tinted(style, color()));
}

void Tail::paint(Painter& painter, const Box& box) {
  const CardPaint card = tinted(style, color());
  const auto wedge = [&](float drop, const Color& color) {
    const glm::vec2 tip{box.centre().x, box.low.y + card.edgeHeight - drop};
    const glm::vec2 left{box.low.x, box.high.y - drop}, right{box.high.x, box.high.y - drop};
    // Four corners, as the tip is slightly blunt.
    painter.quad({tip - glm::vec2(1.2f, 0), left, right, tip + glm::vec2(1.2f, 0)}, color);
  };
  // The edge comes first, its tip on the bottom of the box, so that the face then covers all but a
  // strip.
  if (card.edgeHeight > 0) wedge(card.edgeHeight, card.edge);
  wedge(0, card.bottom);
}

}  // namespace engine

CITY_TABLE_OF(engine, Card, watched<&T::style>("style"));
CITY_TABLE_OF(engine, Bar, watched<&T::style>("style"));
CITY_TABLE_OF(engine, Tail, watched<&T::style>("style"));
CITY_TABLE_OF(engine, Surround, watched<&T::radius>("radius"), watched<&T::width>("width"));
