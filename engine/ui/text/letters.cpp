/*
 * Keeps distance pictures of glyphs in one shared 2048 by 2048 texture. A request is answered from
 * cells_ if the glyph was seen before; otherwise its picture is made, given room by find and
 * copied in. When no room is left, the whole texture starts afresh and generation_ grows, so boxes
 * obtained earlier no longer match it.
 */
#include "engine/ui/text/letters.h"

#include <cstring>

#include "engine/ui/text/outline.h"

namespace engine {

namespace {
constexpr int kSide = 2048;
}

Letters& Letters::all() {
  static Letters* letters = new Letters();  // labels may die after static objects
  return *letters;
}

Letters::Letters() : texture_(std::make_shared<Texture>(kSide, kSide, PixelFormat::Alpha)) {
  texture_->name = "Letters";
}

// Fills rows from left to right, each as high as its tallest picture so far. On false, x and y
// stay untouched.
bool Letters::find(int width, int height, int& x, int& y) {
  if (x_ + width > kSide) {
    x_ = 0;
    y_ += rowHeight_;
    rowHeight_ = 0;
  }
  if (y_ + height > kSide) return false;
  x = x_;
  y = y_;
  x_ += width;
  rowHeight_ = std::max(rowHeight_, height);
  return true;
}

const Letters::Cell& Letters::cell(const Face& face, uint32_t glyph) {
  const auto [found, fresh] = cells_.try_emplace({&face, glyph});
  if (!fresh) return found->second;

  const DistancePicture picture = distancePicture(face, glyph, kPixels, kSpread);
  if (!picture.width) {
    found->second.empty = true;
    return found->second;
  }
  int x = 0, y = 0;
  // The extra texel keeps neighbours apart, so that filtering at a picture's edge does not reach
  // the next one.
  if (!find(picture.width + 1, picture.height + 1, x, y)) {
    cells_.clear();
    std::memset(texture_->pixels(), 0, texture_->rowBytes() * kSide);
    texture_->changed();
    x_ = y_ = rowHeight_ = 0;
    ++generation_;
    // Clearing cells_ has destroyed the entry behind `found`, so the glyph must be entered again.
    return cell(face, glyph);
  }
  const auto width = static_cast<size_t>(picture.width);
  for (int row = 0; row < picture.height; ++row) {
    std::memcpy(texture_->pixels() + static_cast<size_t>(y + row) * kSide + x,
                &picture.pixels[static_cast<size_t>(row) * width], width);
  }
  texture_->changed(y, y + picture.height);

  constexpr float em = 1.0f / kPixels, texel = 1.0f / kSide;
  const auto box = [](int left, int low, int right, int high, float scale) {
    return Box{glm::vec2(left, low) * scale, glm::vec2(right, high) * scale};
  };
  found->second.place = box(picture.left, picture.top - picture.height, picture.left + picture.width, picture.top, em);
  // Rows count downward but v counts upward: a picture 50 high at y = 0 spans 1998 to 2048 before
  // scaling.
  found->second.uv = box(x, kSide - y - picture.height, x + picture.width, kSide - y, texel);
  return found->second;
}

}  // namespace engine
