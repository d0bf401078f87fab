/*
 * Computes how large lines and grids want to be and where their children go. measure stores its
 * result in wish_, which an enclosing group reads through sizeWish; place then divides the
 * rectangle the group really got into one slot per child. Children and their wishes are collected
 * again in each pass, since heights may depend on widths that were placed in between. LayoutWish
 * replaces parts of an object's wish, and FitSize turns a wish into the size of its own rectangle.
 */
#include "engine/ui/layout_groups.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/object.h"

namespace engine {

// Keeps the order of the object's children, which decides their order in lines and cells. A child
// without a Rect takes no place.
std::vector<Rect*> LayoutGroup::children() const {
  std::vector<Rect*> found;
  for (const SceneObject* child : object().children()) {
    if (!child->activeSelf() || child->gone()) continue;
    const LayoutWish* sizeWish = child->get<LayoutWish>();
    Rect* rect = sizeWish && sizeWish->ignored ? nullptr : child->get<Rect>();
    if (rect) found.push_back(rect);
  }
  return found;
}

LineRules LineLayout::rules(int axis) const {
  return {padding, spacing, axis ? sizesHeight : sizesWidth, axis ? spreadsHeight : spreadsWidth, (*align)[axis]};
}

// Returns one wish per child in the same order. When the group does not size its children, least
// and liked are both the current size, so there is nothing to shrink or stretch.
std::vector<SizeWish> LineLayout::wishes(int axis, const std::vector<Rect*>& children) const {
  const bool sizes = axis ? sizesHeight : sizesWidth;
  std::vector<SizeWish> out;
  for (const Rect* child : children) {
    const float now = child->size()[axis];
    // Without a preferred size, a child keeps its current one, but may shrink.
    out.push_back(sizes ? sizeWishOf(child->object(), axis, {0, now, 0}) : SizeWish{now, now, 0});
  }
  return out;
}

// An axis runs along the line if the line is vertical and the axis is 1, or neither is the case;
// otherwise it runs across.
void LineLayout::measureAs(int axis, bool isVertical) {
  const auto childWishes = wishes(axis, children());
  wish_[axis] = isVertical == (axis == 1) ? wishAlong(rules(axis), childWishes, axis)
                                          : wishAcross(rules(axis), childWishes, axis);
}

void LineLayout::placeAs(int axis, bool isVertical) {
  const std::vector<Rect*> rects = children();
  const float room = object().getOrAdd<Rect>().size()[axis];
  std::vector<Slot> slots;
  if (isVertical == (axis == 1))
    placeAlong(rules(axis), wishes(axis, rects), room, axis, slots);
  else
    placeAcross(rules(axis), wishes(axis, rects), room, axis, slots);
  // Slots are matched to children by index, so the chosen function has to fill one for each child.
  for (size_t i = 0; i < rects.size(); ++i) rects[i]->setSlot(axis, slots[i].at, slots[i].size);
}

// Evens out the lines when the number is free. At width 540 without padding, with cells of 100 and
// spacing 10, 5 cells fit; 6 children need 2 lines, so the result is 3 columns rather than lines
// of 5 and 1. The result is at least 1, and callers divide by it.
int GridLayout::columnsFor(float width, int count) const {
  if (columns > 0) return columns;
  const float room = width - padding->along(0) + spacing->x;
  // One spacing was added to the room because n cells have only n - 1 gaps. The small numbers
  // prevent a division by zero and keep an exact fit from being rounded down.
  const int fit = std::max(1, static_cast<int>(std::floor(room / std::max(cellSize->x + spacing->x, 1e-3f) + 1e-3f)));
  const int lines = std::max(1, (count + fit - 1) / fit);
  return std::max(1, (count + lines - 1) / lines);
}

// The width is not known yet on axis 0, so a free grid asks for a single line of all its children.
// On axis 1 the width has been placed, and the lines follow from it.
void GridLayout::measure(int axis) {
  const int count = static_cast<int>(children().size());
  const int columnCount =
      axis == 0 ? (columns > 0 ? columns : std::max(count, 1)) : columnsFor(object().getOrAdd<Rect>().size().x, count);
  const int cells = axis == 0 ? std::min(columnCount, std::max(count, 1)) : (count + columnCount - 1) / columnCount;
  const float liked = static_cast<float>(cells) * ((*cellSize)[axis] + (*spacing)[axis]) -
                      (cells ? (*spacing)[axis] : 0) + padding->along(axis);
  // A grid with free columns can be squeezed to one column, since it then grows in height. On the
  // other axis, or with fixed columns, it cannot shrink.
  const float least = axis == 0 && columns <= 0 ? cellSize->x + padding->along(0) : liked;
  wish_[axis] = {least, liked, 0};
}

void GridLayout::place(int axis) {
  const std::vector<Rect*> rects = children();
  const glm::vec2 room = object().getOrAdd<Rect>().size();
  const int count = static_cast<int>(rects.size()), columnCount = columnsFor(room.x, count);
  const int cells = axis == 0 ? std::min(columnCount, count) : (count + columnCount - 1) / columnCount;
  const float used =
      static_cast<float>(cells) * ((*cellSize)[axis] + (*spacing)[axis]) - (cells ? (*spacing)[axis] : 0);
  // Free space is shared out by the alignment: 80 left over at 0.5 moves the cells by 40. Cells
  // that need too much room start at the padding instead of before it.
  const float begin = padding->before(axis) + std::max(0.0f, room[axis] - padding->along(axis) - used) * (*align)[axis];
  for (int i = 0; i < count; ++i) {
    const int cell = axis == 0 ? i % columnCount : i / columnCount;
    rects[static_cast<size_t>(i)]->setSlot(
        axis, begin + static_cast<float>(cell) * ((*cellSize)[axis] + (*spacing)[axis]), (*cellSize)[axis]);
  }
}

SizeWish LayoutWish::sizeWish(int axis) {
  // Values not set here come from the object's other components.
  SizeWish out;
  for (const auto& component : object().components()) {
    auto* other = component->active() ? detail::cast<HasSizeWish>(*component) : nullptr;
    // Skipping itself prevents endless recursion. Ranks play no part here, unlike in sizeWishOf.
    if (!other || other == this) continue;
    const SizeWish sizeWish = other->sizeWish(axis);
    out = {std::max(out.least, sizeWish.least), std::max(out.liked, sizeWish.liked),
           std::max(out.stretch, sizeWish.stretch)};
  }
  // Zero counts as a set value, and each axis is decided alone: liked of (200, -1) fixes only the
  // width.
  if ((*least)[axis] >= 0) out.least = (*least)[axis];
  if ((*liked)[axis] >= 0) out.liked = (*liked)[axis];
  if ((*stretch)[axis] >= 0) out.stretch = (*stretch)[axis];
  return out;
}

// The order of the limits matters: a liked width of 500 with widest 300 becomes 300, but a parent
// 400 wide raises it to 400 again if fillsParent is set.
void FitSize::place(int axis) {
  if (axis ? !height : !width) return;
  const SizeWish sizeWish = sizeWishOf(object(), axis);
  float size = std::max(sizeWish.least, sizeWish.liked);
  if (axis == 0 && widest > 0) size = std::min<float>(size, widest);
  if (fillsParent) size = std::max(size, object().parent()->getOrAdd<Rect>().size()[axis]);
  object().getOrAdd<Rect>().setSize(axis, size);
}

}  // namespace engine

CITY_TABLE_OF(engine, Padding, field<&T::left>("left"), field<&T::right>("right"), field<&T::top>("top"),
              field<&T::bottom>("bottom"));
CITY_TABLE_OF(engine, LayoutGroup, watched<&T::padding>("padding"), watched<&T::align>("align"));
// Lists only what LineLayout adds; the header declares LayoutGroup as its base.
CITY_TABLE_OF(engine, LineLayout, watched<&T::vertical>("vertical"), watched<&T::spacing>("spacing"),
              watched<&T::sizesWidth>("sizesWidth"), watched<&T::sizesHeight>("sizesHeight"),
              watched<&T::spreadsWidth>("spreadsWidth"), watched<&T::spreadsHeight>("spreadsHeight"));
CITY_TABLE_OF(engine, GridLayout, watched<&T::cellSize>("cellSize"), watched<&T::spacing>("spacing"),
              watched<&T::columns>("columns"));
CITY_TABLE_OF(engine, LayoutWish, watched<&T::least>("least"), watched<&T::liked>("liked"),
              watched<&T::stretch>("stretch"), watched<&T::ignored>("ignored"));
CITY_TABLE_OF(engine, FitSize, watched<&T::width>("width"), watched<&T::height>("height"),
              watched<&T::widest>("widest"), watched<&T::fillsParent>("fillsParent"));
