/*
 * Draws a sprite, or a plain coloured surface where there is none, and offers the sprite's size to
 * layouts. A change of sprite asks for a repaint and a new size wish, while a new fill amount
 * needs just the repaint.
 */
#include "engine/ui/picture.h"

#include <algorithm>

#include "engine/ui/sprite_asset.h"

namespace engine {

const Sprite* Picture::shown() const {
  if (!sprite->empty()) return &spriteNamed(*sprite);
  return ownSprite_ ? &*ownSprite_ : nullptr;
}

void Picture::onFieldChanged() {
  if (!sprite->empty()) ownSprite_.reset();
  repaint();
  sizeWishChanged(*this);
}

void Picture::setSprite(const Sprite& newSprite) {
  // The name goes first: shown prefers a name to the own sprite, and onFieldChanged drops the own
  // sprite while a name is set.
  sprite = "";
  ownSprite_ = newSprite;
  repaint();
  sizeWishChanged(*this);
}

void Picture::setAmount(float amount) {
  if (amount == amount_) return;
  amount_ = amount;
  repaint();
}

SizeWish Picture::sizeWish(int axis) {
  const Sprite* shownSprite = shown();
  return shownSprite && shownSprite->border == glm::vec4(0) ? SizeWish{0, shownSprite->size[axis]} : SizeWish{};
}

Box Picture::drawnBox() const {
  const Box box = rect().box();
  const Sprite* shownSprite = shown();
  if (!shownSprite || !keepsShape || shownSprite->border != glm::vec4(0) || shownSprite->size.x <= 0 ||
      shownSprite->size.y <= 0)
    return box;
  // The smaller ratio makes the whole sprite fit: 200 x 100 in a box of 300 x 300 gives 1.5, so
  // 300 x 150 is drawn around the centre.
  const glm::vec2 half =
      shownSprite->size * std::min(box.size().x / shownSprite->size.x, box.size().y / shownSprite->size.y) * 0.5f;
  return {box.centre() - half, box.centre() + half};
}

bool Picture::fillsBack() const {
  const bool isAlongLines = fill != FillKind::Vertical && fill != FillKind::Radial;
  // Two reversals cancel out: a reversed horizontal bar in a mirrored interface fills from the
  // left again.
  return reversed != (isAlongLines && interfaceMirrored());
}

void Picture::paint(Painter& painter, const Box&) {
  const Sprite* shownSprite = shown();
  // Without a sprite it is a plain surface, as designers use for washes of colour.
  if (!shownSprite) {
    const Box box = rect().box();
    return painter.quad({box.low, {box.low.x, box.high.y}, box.high, {box.high.x, box.low.y}}, color());
  }
  paintSprite(painter, drawnBox(), *shownSprite, {color(), fill, amount_, fillsBack()});
}

}  // namespace engine

CITY_TABLE_OF(engine, Picture, watched<&T::sprite>("sprite"), watched<&T::fill>("fill"),
              prop<&T::amount, &T::setAmount>("amount"), watched<&T::reversed>("reversed"),
              watched<&T::keepsShape>("keepsShape"));
