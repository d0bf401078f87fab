#include "engine/ui/text/letters.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

#include <cstring>

namespace engine {

namespace {
constexpr int kSide = 2048;
}

Letters& Letters::all() {
  static Letters* letters = new Letters();  // labels may die after static objects
  return *letters;
}

Letters::Letters() : texture_(std::make_shared<Texture>(kSide, kSide, PixelFormat::Alpha)) { texture_->name = "Letters"; }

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

  FT_Face outlines = face.outlines();
  FT_Int spread = kSpread;
  FT_Property_Set(outlines->glyph->library, "sdf", "spread", &spread);
  FT_Set_Pixel_Sizes(outlines, 0, kPixels);
  const bool drawn = !FT_Load_Glyph(outlines, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) && outlines->glyph->outline.n_points &&
                     !FT_Render_Glyph(outlines->glyph, FT_RENDER_MODE_SDF);
  const FT_Bitmap& bitmap = outlines->glyph->bitmap;
  int x = 0, y = 0;
  if (!drawn || !bitmap.width || !bitmap.rows) {
    found->second.empty = true;
    return found->second;
  }
  const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
  if (!find(width + 1, height + 1, x, y)) {
    cells_.clear();
    std::memset(texture_->pixels(), 0, texture_->rowBytes() * kSide);
    texture_->changed();
    x_ = y_ = rowHeight_ = 0;
    ++generation_;
    return cell(face, glyph);
  }
  for (int row = 0; row < height; ++row) {
    std::memcpy(texture_->pixels() + static_cast<size_t>(y + row) * kSide + x, bitmap.buffer + row * bitmap.pitch, bitmap.width);
  }
  texture_->changed(y, y + height);

  constexpr float em = 1.0f / kPixels, texel = 1.0f / kSide;
  const glm::vec2 corner{static_cast<float>(outlines->glyph->bitmap_left), static_cast<float>(outlines->glyph->bitmap_top)};
  found->second.place = {{corner.x * em, (corner.y - static_cast<float>(height)) * em}, {(corner.x + static_cast<float>(width)) * em, corner.y * em}};
  found->second.uv = {{static_cast<float>(x) * texel, static_cast<float>(y) * texel},
                      {static_cast<float>(x + width) * texel, static_cast<float>(y + height) * texel}};
  return found->second;
}

}  // namespace engine
