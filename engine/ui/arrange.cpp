/*
 * Divides the room of a line among its children in two steps. The wish functions sum the
 * children's wishes along the line, or take the largest across it; the place functions turn wishes
 * and the actual room into one slot per child. `placeAlong` calls `wishAlong` itself, so that both
 * count padding, spacing and stretch alike.
 */
#include "engine/ui/arrange.h"

#include <algorithm>

namespace engine {

SizeWish wishAlong(const LineRules& rules, std::span<const SizeWish> children, int axis) {
  SizeWish out;
  for (const SizeWish& child : children) {
    out.least += child.least;
    // A preferred size below the minimum counts as the minimum; the place functions do the same.
    out.liked += std::max(child.least, child.liked);
    out.stretch += rules.spreadsChildren ? std::max(child.stretch, 1.0f) : child.stretch;
  }
  // Three children have two gaps. Without children, size() - 1 would wrap around to a huge number.
  const float fixed =
      rules.padding.along(axis) + (children.empty() ? 0 : rules.spacing * static_cast<float>(children.size() - 1));
  out.least += fixed;
  out.liked += fixed;
  return out;
}

SizeWish wishAcross(const LineRules& rules, std::span<const SizeWish> children, int axis) {
  SizeWish out;
  for (const SizeWish& child : children) {
    out.least = std::max(out.least, child.least);
    out.liked = std::max(out.liked, std::max(child.least, child.liked));
    out.stretch = std::max(out.stretch, child.stretch);
  }
  out.least += rules.padding.along(axis);
  out.liked += rules.padding.along(axis);
  return out;
}

void placeAlong(const LineRules& rules, std::span<const SizeWish> children, float room, int axis,
                std::vector<Slot>& out) {
  out.clear();
  const SizeWish total = wishAlong(rules, children, axis);
  // Below the preferred size, all children shrink in proportion; above it, the stretching ones share the rest.
  const float likedShare =
      total.liked > total.least ? std::clamp((room - total.least) / (total.liked - total.least), 0.0f, 1.0f) : 1.0f;
  const float spareRoom = std::max(0.0f, room - total.liked);
  float pen = rules.padding.before(axis);
  // The children move as a block only if none of them takes up the spare room; otherwise there is
  // nothing left to align.
  if (!rules.spreadsChildren && !(rules.sizesChildren && total.stretch > 0)) pen += spareRoom * rules.align;
  for (const SizeWish& child : children) {
    const float liked = std::max(child.least, child.liked);
    // Two children with least 20 and liked 60 in a room of 80 have a share of .5 and get 40 each.
    // If the room is smaller than all minimums, they keep those and run over the end.
    float size = child.least + (liked - child.least) * (rules.sizesChildren ? likedShare : 1);
    const float stretch = rules.spreadsChildren ? std::max(child.stretch, 1.0f) : child.stretch;
    // With 100 to spare, stretches of 1 and 3 receive 25 and 75.
    const float extra = total.stretch > 0 && stretch > 0 ? spareRoom * stretch / total.stretch : 0;
    if (rules.sizesChildren) {
      out.push_back({pen, size + extra});
      pen += size + extra + rules.spacing;
    } else {
      // A child with a fixed size is aligned within its share.
      const float share = rules.spreadsChildren ? extra : 0;
      out.push_back({pen + share * rules.align, size});
      pen += size + share + rules.spacing;
    }
  }
}

void placeAcross(const LineRules& rules, std::span<const SizeWish> children, float room, int axis,
                 std::vector<Slot>& out) {
  out.clear();
  const float inner = room - rules.padding.along(axis);
  for (const SizeWish& child : children) {
    const float liked = std::max(child.least, child.liked);
    // With 100 inside, least 20 and liked 60, a child gets 60, or 100 if it may grow. With only 10
    // inside it keeps 20, and align .5 lets it stick out by 5 on both sides.
    const bool mayGrow = rules.sizesChildren && (rules.spreadsChildren || child.stretch > 0);
    const float size =
        !rules.sizesChildren ? liked : std::clamp(inner, child.least, mayGrow ? std::max(inner, child.least) : liked);
    out.push_back({rules.padding.before(axis) + (inner - size) * rules.align, size});
  }
}

}  // namespace engine
