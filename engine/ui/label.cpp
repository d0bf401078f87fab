/*
 * Turns text into placed letters in two kept steps: shaping, which does not depend on the size,
 * and arranging, which fits the shaped text to a box. A changed field drops both, and each is
 * redone when next asked for. Painting, the cursor and links all use the same arrangement, so they
 * agree on where letters are.
 */
#include "engine/ui/label.h"

#include <algorithm>

#include "engine/ui/sprite_asset.h"
#include "engine/ui/theme.h"

namespace engine {

void Label::onFieldChanged() {
  shaped_.reset();
  // NAN equals nothing, itself included, so the next arrange() cannot take its early exit.
  arrangedFor_ = {glm::vec2(NAN), glm::vec2(NAN)};
  repaint();
  sizeWishChanged(*this);
}

void Label::setText(const std::string& text) {
  if (text == text_) return;
  text_ = text;
  onFieldChanged();
}

float Label::size() const { return size_->value_or(Theme::text(style_).size); }
Color Label::plainColor() const { return Theme::text(style_).paint.color; }

void Label::measureCursorStops(bool on) {
  if (on == measuresCursorStops_) return;
  measuresCursorStops_ = on;
  onFieldChanged();
}

const ShapedText& Label::shaped() {
  if (!shaped_)
    shaped_.emplace(rich ? readMarkup(text_) : withoutMarkup(text_), font->empty() ? Theme::text(style_).font : *font);
  return *shaped_;
}

// In a mirrored interface, names in Latin letters are right-aligned too.
TextAlign Label::side() const {
  // Only Start and End swap sides; an explicit Left or Right and the centre stay.
  if (!interfaceMirrored()) return align;
  return align == TextAlign::Start ? TextAlign::Right : align == TextAlign::End ? TextAlign::Left : *align;
}

ShapedText::Format Label::format(float width, float size) const {
  return {size, width, side(), Theme::text(style_).lineHeight, measuresCursorStops_};
}

SizeWish Label::sizeWish(int axis) {
  // The width wished for is that of unwrapped text, with a little slack against rounding.
  if (axis == 0) return {0, shaped().width() * size() + 0.01f};
  // Wrapped height depends on the present width, so the width must be settled first.
  return {0, shaped().measure(format(wraps ? rect().size().x : 1e9f, size())).y};
}

void Label::arrange(const Box& box) {
  if (arrangedFor_ == box) return;
  arrangedFor_ = box;
  const glm::vec2 room = box.size();
  float fittedSize = size();
  // Shrinks by 5% a step: from 40 with a least size of 37 it tries 40 and 38, then takes 37 even
  // if that does not fit.
  if (least > 0) {
    const auto fits = [&](float size) {
      if (!wraps) return shaped().width() * size <= room.x + 0.01f;
      return shaped().longestWord() * size <= room.x && shaped().measure(format(room.x, size)).y <= room.y + 0.01f;
    };
    while (fittedSize > least && !fits(fittedSize)) fittedSize = std::max(*least, fittedSize * 0.95f);
  }
  // A single line is also aligned if it is wider than the rectangle.
  const TextAlign to = side();
  float width = wraps ? room.x : std::max(room.x, shaped().width() * fittedSize);
  if (wraps && !measuresCursorStops_) {
    // Finds the narrowest width with the same number of lines, so that no line has just one word. Not while typing, as
    // the text would jump.
    const auto heightAt = [&](float triedWidth) { return shaped().measure(format(triedWidth, fittedSize)).y; };
    const float fullHeight = heightAt(width);
    // No narrower than the longest word, which would otherwise not fit on a line.
    float narrow = std::max(width * 0.5f, shaped().longestWord() * fittedSize);
    // The width is always one known to keep the height. Six halvings narrow a range of 200 units
    // to about 3.
    for (int i = 0; i < 6 && narrow < width; ++i) {
      const float middle = (narrow + width) / 2;
      (heightAt(middle) <= fullHeight + 0.01f ? width : narrow) = middle;
    }
  }
  placed_ = shaped().arrange(format(width, fittedSize));
  const float excess = width - room.x;
  const float share = to == TextAlign::Centre ? 0.5f : to == TextAlign::End || to == TextAlign::Right ? 1.0f : 0.0f;
  // Text narrowed to 200 in a room of 300 has an excess of -100, so centring moves it 50 to the
  // right. The origin is at the top of the text: rise 0 rests it on the bottom of the box, 1 puts
  // it at the top.
  origin_ = {box.low.x - excess * share, box.low.y + placed_.size.y + (room.y - placed_.size.y) * rise};
}

const PlacedText& Label::placed() {
  arrange(rect().box());
  return placed_;
}

glm::vec2 Label::origin() {
  arrange(rect().box());
  return origin_;
}

void Label::paint(Painter& painter, const Box& box) {
  // Must come before arrange(), which would otherwise keep the old placement. It also marks the
  // label stale again, so it is painted once more.
  if (shaped_ && shaped_->isStale()) onFieldChanged();
  arrange(box);
  const TextStyle& style = Theme::text(style_);
  TextPaint paint = style.paint;
  // Relative to the style's own opacity: a style at 0.5 and a label at 0.25 give 0.5. The minimum
  // avoids dividing by zero.
  const float opacity = alpha() / std::max(style.paint.color.a, 1e-3f);
  paint.color = color();
  // Measures given for the style's size become shares of it.
  paint.outline /= style.size;
  paint.shadow /= style.size;
  paint.shadowSoftness /= style.size;
  paint.outlineColor.a *= opacity;
  paint.shadowColor.a *= opacity;
  painter.text(placed_, shaped().source(), origin_, paint);
  for (const PlacedText::Piece& piece : placed_.sprites) {
    const Sprite& sprite = spriteNamed(shaped().source().sprites[piece.index]);
    // White keeps the sprite's own colours; only the label's opacity applies.
    paintSprite(painter, {origin_ + piece.box.low, origin_ + piece.box.high}, sprite, {Color(1, 1, 1, alpha())});
  }
}

std::optional<std::string> Label::linkAt(const glm::vec2& screenPoint) const {
  const auto point = screenToRect(rect(), screenPoint);
  if (!point) return std::nullopt;
  // Arranging on demand changes only kept results, hence the cast in a const method.
  auto& self = const_cast<Label&>(*this);
  const PlacedText::Piece* link = self.placed().linkAt(*point - self.origin());
  if (!link) return std::nullopt;
  return self.shaped().source().links[link->index];
}

}  // namespace engine

CITY_TABLE_OF(engine, Label, prop<&T::text, &T::setText>("text"), watched<&T::style_>("style"),
              watched<&T::size_>("size"), watched<&T::font>("font"), watched<&T::align>("align"),
              watched<&T::rise>("rise"), watched<&T::wraps>("wraps"), watched<&T::rich>("rich"),
              watched<&T::least>("least"));
