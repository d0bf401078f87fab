/*
 * Keeps letters as distance pictures in one shared texture and remembers where each one lies.
 * `cell` returns a known letter at once, or draws it and copies it into a place from
 * `reservePlace`. When the frame's quota or the room is used up, it returns an empty cell and
 * counts the letter as missing. `makeRoom` then resets the quota and, if the texture was full,
 * enlarges or clears it and raises the generation, because stored positions no longer hold.
 */
#include "engine/ui/text/glyph_atlas.h"

#include <cstring>

#include "engine/device/facts.h"
#include "engine/ui/text/outline.h"

namespace engine {

namespace {
// Room for about a thousand complex letters, or four thousand.
constexpr int kAtlasSide = 2048, kMaxAtlasSide = 4096;
constexpr int kLettersPerFrame = 64;  // takes 3 ms
}  // namespace

GlyphAtlas& GlyphAtlas::shared() {
  static GlyphAtlas* atlas = new GlyphAtlas();  // never destroyed: labels may outlive static objects
  return *atlas;
}

GlyphAtlas::GlyphAtlas() : texture_(std::make_shared<Texture>(kAtlasSide, kAtlasSide, PixelFormat::Alpha)) {
  texture_->name = "Letters";
  areas_ = {{0, 0, kAtlasSide, kAtlasSide}};
}

bool GlyphAtlas::reservePlace(int width, int height, int& x, int& y) {
  // Letters fill rows from left to right, each row as high as its tallest letter. An area too low
  // for the next row is given up for good, and the one before it in the list starts at its corner.
  for (; !areas_.empty(); areas_.pop_back(), x_ = y_ = rowHeight_ = 0) {
    const Area& area = areas_.back();
    if (area.left + x_ + width > area.right) {
      x_ = 0;
      y_ += rowHeight_;
      rowHeight_ = 0;
    }
    if (area.top + y_ + height > area.bottom) continue;
    x = area.left + x_;
    y = area.top + y_;
    x_ += width;
    rowHeight_ = std::max(rowHeight_, height);
    return true;
  }
  return false;
}

void GlyphAtlas::makeRoom() {
  lettersThisFrame_ = 0;
  if (!std::exchange(isFull_, false)) return;
  const int side = texture_->width(), most = deviceFacts().largestTexture;
  if (side < kMaxAtlasSide && (most == 0 || most >= kMaxAtlasSide)) {
    texture_->extend(kMaxAtlasSide, kMaxAtlasSide);
    // The old square stays at the top left. The free rest is the square to its right and the whole
    // lower half, which is last and so fills first.
    areas_ = {{side, 0, kMaxAtlasSide, side}, {0, side, kMaxAtlasSide, kMaxAtlasSide}};
    const float share = static_cast<float>(side) / kMaxAtlasSide;
    // Rows count from the top but v from the bottom, so v shrinks towards 1: growing from 2048 to
    // 4096 turns 0.5 into 0.75, while u of 0.5 becomes 0.25.
    const auto rescale = [share](const glm::vec2& uv) { return glm::vec2(uv.x * share, 1 - (1 - uv.y) * share); };
    for (auto& [key, cell] : cells_) cell.uv = {rescale(cell.uv.low), rescale(cell.uv.high)};
  } else {
    // If a screen shows more letters than fit, the texture must not be cleared in each frame.
    constexpr base::TimeSpan kBetweenCleanups{10 * base::TimeSpan::kSecond};
    const base::TimeSpan now = base::steadyNow();
    // The areas are still used up, so the next letter that needs room sets `isFull_` again and
    // this is retried. The generation stays, as no letter has moved.
    if (cleanedAt_.ticks && now - cleanedAt_ < kBetweenCleanups) return;
    cleanedAt_ = now;
    cells_.clear();
    std::memset(texture_->pixels(), 0, texture_->rowBytes() * static_cast<size_t>(side));
    texture_->markChanged();
    areas_ = {{0, 0, side, side}};
  }
  x_ = y_ = rowHeight_ = 0;
  ++generation_;
}

const GlyphAtlas::Cell& GlyphAtlas::cell(const Face& face, uint32_t glyph) {
  static const Cell kLeftOut{.empty = true};
  if (const auto found = cells_.find({&face, glyph}); found != cells_.end()) return found->second;
  if (isFull_ || lettersThisFrame_ >= kLettersPerFrame) {
    ++missingLetters_;
    // Nothing is stored for this letter, so a later call tries it again.
    return kLeftOut;
  }

  ++lettersThisFrame_;
  const DistancePicture picture = distancePicture(face, glyph, kPixelsPerEm, kSpread);
  int x = 0, y = 0;
  // The extra column and row keep neighbours apart, so sampling at a letter's edge does not pick
  // up the next one.
  if (picture.width && !reservePlace(picture.width + 1, picture.height + 1, x, y)) {
    isFull_ = true;
    ++missingLetters_;
    return kLeftOut;
  }
  Cell& cell = cells_[{&face, glyph}];
  cell.empty = !picture.width;
  if (cell.empty) return cell;
  const auto width = static_cast<size_t>(picture.width);
  for (int row = 0; row < picture.height; ++row) {
    std::memcpy(texture_->pixels() + static_cast<size_t>(y + row) * texture_->rowBytes() + x,
                &picture.pixels[static_cast<size_t>(row) * width], width);
  }
  texture_->markChanged(y, y + picture.height);

  const int side = texture_->width();
  const auto box = [](int left, int low, int right, int high, int scale) {
    return Box{glm::vec2(left, low) / static_cast<float>(scale), glm::vec2(right, high) / static_cast<float>(scale)};
  };
  cell.place = box(picture.left, picture.top - picture.height, picture.left + picture.width, picture.top, kPixelsPerEm);
  // Flips the rows: a letter 60 pixels high at y = 0 in a side of 2048 spans v from 1988 / 2048 to
  // 1.
  cell.uv = box(x, side - y - picture.height, x + picture.width, side - y, side);
  return cell;
}

}  // namespace engine
