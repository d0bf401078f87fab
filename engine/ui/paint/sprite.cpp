/*
 * Makes sprites from images and paints them whole, partly filled, as a wedge or in nine parts.
 * Small images are copied into a common sheet, so that sprites painted one after the other can
 * share a part of the Painter; larger ones get their own texture. paintSprite selects the texture
 * first and then picks the way of painting, each of which ends in Painter::picture. Area and
 * texture coordinates are cut by the same fractions, so a partial fill reveals the picture instead
 * of squeezing it.
 */
#include "engine/ui/paint/sprite.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <glm/common.hpp>

namespace engine {

namespace {

constexpr int kAtlasSide = 1024, kAtlasGap = 8;  // the gap keeps neighbours from blending in the mipmaps

struct Sheet {
  std::shared_ptr<Texture> texture;
  int x = 0, y = 0, rowHeight = 0;
  // Fills rows from left to right, counted from the top. At x 1000 a width of 48 would pass 1024,
  // so a new row starts below the tallest entry of the last. After a false result the position may
  // have moved, which does not matter because sheetFor then replaces the sheet.
  bool reservePlace(int width, int height, int& left, int& top) {
    if (x + width > kAtlasSide) {
      x = 0;
      y += rowHeight;
      rowHeight = 0;
    }
    if (y + height > kAtlasSide) return false;
    left = x;
    top = y;
    x += width;
    rowHeight = std::max(rowHeight, height);
    return true;
  }
};

// Finds space on the current sheet, or starts a new one. A full sheet lives as long as its sprites do.
Sheet& sheetFor(int width, int height, int& left, int& top) {
  static Sheet* sheet = new Sheet();
  if (!sheet->texture || !sheet->reservePlace(width, height, left, top)) {
    *sheet = {std::make_shared<Texture>(kAtlasSide, kAtlasSide)};
    sheet->texture->name = "Sprites";
    sheet->texture->mipmaps = true;
    // The result needs no check as long as kMaxSharedPixels plus kAtlasGap is at most kAtlasSide,
    // since the sheet is empty here.
    sheet->reservePlace(width, height, left, top);
  }
  return *sheet;
}

// Draws the section `part` of a picture (0 to 1 in both directions).
void paintPart(Painter& painter, const Box& area, const Box& uv, const Box& part, const Color& color) {
  // Drops empty sections, such as an amount of 0 or a cell outside the filled part.
  if (part.high.x <= part.low.x || part.high.y <= part.low.y) return;
  const auto cut = [&](const Box& box) {
    return Box{box.low + box.size() * part.low, box.low + box.size() * part.high};
  };
  painter.picture(cut(area), cut(uv), color);
}

// The wedge from the top, clockwise, as quads around the middle.
void paintWedge(Painter& painter, const Box& area, const Box& uv, const SpritePaint& paint) {
  // In eighths of a turn: each ends at a corner or in the middle of a side.
  const float end = std::clamp(paint.amount, 0.0f, 1.0f) * 8;
  // Dividing by the larger coordinate pushes a point of the circle out to the square: one eighth
  // gives the upper right corner (1, 1), two give the middle of the right side (1, 0.5). Reversed
  // mirrors it, so the wedge runs the other way round.
  const auto pointAt = [&](float eighth) {
    const float angle = eighth * static_cast<float>(M_PI) / 4;
    glm::vec2 p{std::sin(angle), std::cos(angle)};
    p /= std::max(std::abs(p.x), std::abs(p.y));
    return glm::vec2(paint.reversed ? -p.x : p.x, p.y) * 0.5f + 0.5f;
  };
  // Each quad covers up to a quarter turn and includes the corner between its ends. An amount of
  // 0.4 ends at 3.2 eighths: the first quad uses 0, 1 and 2, the second 2, 3 and 3.2.
  for (float from = 0; from < end; from += 2) {
    const float to = std::min(end, from + 2), middle = std::min(to, from + 1);
    const glm::vec2 parts[4] = {{0.5f, 0.5f}, pointAt(from), pointAt(middle), pointAt(to)};
    painter.picture(area, uv, paint.color);
    // Fetched after the picture was added, as growing the vector can move its contents.
    Vertex* corner = &painter.vertices[painter.vertices.size() - 4];
    for (int i = 0; i < 4; ++i) {
      corner[i].position = {area.low + area.size() * parts[i], 0};
      corner[i].uv = uv.low + uv.size() * parts[i];
    }
  }
}

}  // namespace

// The border is read as left, bottom, right, top, in the same units as the size, that is, after
// dividing by pixelsPerUnit.
Sprite makeSprite(std::string name, const Image& image, float pixelsPerUnit, glm::vec4 border) {
  Sprite out;
  out.name = std::move(name);
  out.size = glm::vec2(image.width, image.height) / pixelsPerUnit;
  out.border = border;
  if (std::max(image.width, image.height) > kMaxSharedPixels) {
    out.texture = std::make_shared<Texture>(image);
    out.texture->mipmaps = true;
    return out;
  }
  int left = 0, top = 0;
  Sheet& sheet = sheetFor(image.width + kAtlasGap, image.height + kAtlasGap, left, top);
  out.texture = sheet.texture;
  // Half the gap goes on each side, which leaves 4 pixels around the picture and 8 between
  // neighbours.
  left += kAtlasGap / 2;
  top += kAtlasGap / 2;
  // Copies row by row because a row of the sheet is longer than one of the image. Both must have 4
  // bytes per pixel.
  for (int row = 0; row < image.height; ++row) {
    std::memcpy(sheet.texture->pixels() + (static_cast<size_t>(top + row) * kAtlasSide + static_cast<size_t>(left)) * 4,
                image.at(0, row), static_cast<size_t>(image.width) * 4);
  }
  sheet.texture->markChanged(top, top + image.height);
  // Texture coordinates start at the bottom.
  const glm::vec2 corner(left, kAtlasSide - top - image.height);
  // An image 100 pixels high at top 4 covers 920 to 1020 of 1024, counted from below.
  out.uv = {corner / static_cast<float>(kAtlasSide),
            (corner + glm::vec2(image.width, image.height)) / static_cast<float>(kAtlasSide)};
  return out;
}

Sprite makeSprite(std::shared_ptr<Texture> texture) {
  Sprite out;
  // The name and size are read before the texture is moved away.
  out.name = texture->name;
  out.size = {texture->width(), texture->height()};
  out.texture = std::move(texture);
  return out;
}

const Sprite& missingSprite() {
  static const Sprite* sprite = new Sprite(makeSprite(missingTexture()));
  return *sprite;
}

void paintSprite(Painter& painter, const Box& area, const Sprite& sprite, const SpritePaint& paint) {
  painter.use(sprite.texture);
  // A full radial fill is painted like a plain sprite below and keeps its border; a wedge ignores
  // the border.
  if (paint.kind == FillKind::Radial && paint.amount < 1) return paintWedge(painter, area, sprite.uv, paint);
  Box part{{0, 0}, {1, 1}};
  const float amount = std::clamp(paint.amount, 0.0f, 1.0f);
  // Reversed moves the lower bound instead of the upper: an amount of 0.3 then shows 0.7 to 1.
  if (paint.kind == FillKind::Horizontal)
    (paint.reversed ? part.low.x : part.high.x) = paint.reversed ? 1 - amount : amount;
  if (paint.kind == FillKind::Vertical)
    (paint.reversed ? part.low.y : part.high.y) = paint.reversed ? 1 - amount : amount;
  if (sprite.border == glm::vec4(0)) return paintPart(painter, area, sprite.uv, part, paint.color);

  // Nine parts: corners keep their size, sides stretch one way, the middle both ways. If there is too little space, the
  // corners shrink.
  const glm::vec2 size = area.size(), low(sprite.border.x, sprite.border.y), high(sprite.border.z, sprite.border.w);
  // Worked out per axis: borders of 30 and 30 in a width of 40 shrink to 20 each. The texture
  // coordinates below use the full border, so a shrunken corner still shows its whole picture.
  const glm::vec2 shrink = glm::min(size / glm::max(low + high, glm::vec2(1e-3f)), glm::vec2(1));
  const glm::vec2 at[4] = {area.low, area.low + low * shrink, area.high - high * shrink, area.high};
  const glm::vec2 scale = sprite.uv.size() / glm::max(sprite.size, glm::vec2(1e-3f));
  const glm::vec2 uv[4] = {sprite.uv.low, sprite.uv.low + low * scale, sprite.uv.high - high * scale, sprite.uv.high};
  const Box shownArea{area.low + size * part.low, area.low + size * part.high};
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      const Box cell{{at[x].x, at[y].y}, {at[x + 1].x, at[y + 1].y}};
      const glm::vec2 room = glm::max(cell.size(), glm::vec2(1e-6f));
      // Turns the filled section into fractions of this cell. At width 100, with borders of 20 and
      // half filled, the middle column from 20 to 80 is shown up to 0.5, and the right one becomes
      // empty and is dropped by paintPart.
      const Box cellPart{glm::clamp((shownArea.low - cell.low) / room, 0.0f, 1.0f),
                         glm::clamp((shownArea.high - cell.low) / room, 0.0f, 1.0f)};
      paintPart(painter, cell, {{uv[x].x, uv[y].y}, {uv[x + 1].x, uv[y + 1].y}}, cellPart, paint.color);
    }
  }
}

}  // namespace engine
