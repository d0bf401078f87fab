#include "engine/ui/arrange.h"

#include <algorithm>

namespace engine {

SizeWish wishAlong(const Line& line, std::span<const SizeWish> children, int axis) {
  SizeWish out;
  for (const SizeWish& child : children) {
    out.least += child.least;
    out.liked += std::max(child.least, child.liked);
    out.stretch += line.spreadsChildren ? std::max(child.stretch, 1.0f) : child.stretch;
  }
  const float fixed =
      line.padding.along(axis) + (children.empty() ? 0 : line.spacing * static_cast<float>(children.size() - 1));
  out.least += fixed;
  out.liked += fixed;
  return out;
}

SizeWish wishAcross(const Line& line, std::span<const SizeWish> children, int axis) {
  SizeWish out;
  for (const SizeWish& child : children) {
    out.least = std::max(out.least, child.least);
    out.liked = std::max(out.liked, std::max(child.least, child.liked));
    out.stretch = std::max(out.stretch, child.stretch);
  }
  out.least += line.padding.along(axis);
  out.liked += line.padding.along(axis);
  return out;
}

void shareAlong(const Line& line, std::span<const SizeWish> children, float room, int axis, std::vector<Slot>& out) {
  out.clear();
  const SizeWish total = wishAlong(line, children, axis);
  // Below the preferred size, all children shrink in proportion; above it, the stretching ones share the rest.
  const float likedShare =
      total.liked > total.least ? std::clamp((room - total.least) / (total.liked - total.least), 0.0f, 1.0f) : 1.0f;
  const float spareRoom = std::max(0.0f, room - total.liked);
  float pen = line.padding.before(axis);
  if (!line.spreadsChildren && !(line.sizesChildren && total.stretch > 0)) pen += spareRoom * line.align;
  for (const SizeWish& child : children) {
    const float liked = std::max(child.least, child.liked);
    float size = child.least + (liked - child.least) * (line.sizesChildren ? likedShare : 1);
    const float stretch = line.spreadsChildren ? std::max(child.stretch, 1.0f) : child.stretch;
    const float extra = total.stretch > 0 && stretch > 0 ? spareRoom * stretch / total.stretch : 0;
    if (line.sizesChildren) {
      out.push_back({pen, size + extra});
      pen += size + extra + line.spacing;
    } else {
      // A child with a fixed size is aligned within its share.
      const float share = line.spreadsChildren ? extra : 0;
      out.push_back({pen + share * line.align, size});
      pen += size + share + line.spacing;
    }
  }
}

void shareAcross(const Line& line, std::span<const SizeWish> children, float room, int axis, std::vector<Slot>& out) {
  out.clear();
  const float inner = room - line.padding.along(axis);
  for (const SizeWish& child : children) {
    const float liked = std::max(child.least, child.liked);
    const bool mayGrow = line.sizesChildren && (line.spreadsChildren || child.stretch > 0);
    const float size =
        !line.sizesChildren ? liked : std::clamp(inner, child.least, mayGrow ? std::max(inner, child.least) : liked);
    out.push_back({line.padding.before(axis) + (inner - size) * line.align, size});
  }
}

}  // namespace engine
