// One picture that holds every letter in use, each as the distance to its outline: sharp at any size, and outlines and
// soft shadows come from the same picture.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>

#include "base/tasks/clock.h"
#include "engine/draw/texture.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/shape.h"

namespace engine {

class GlyphAtlas {
 public:
  // Letters are stored with 48 pixels per em and their distance up to 9 pixels around the outline; kReach is that in
  // ems.
  static constexpr int kPixelsPerEm = 48, kSpread = 9;
  static constexpr float kReach = static_cast<float>(kSpread) / kPixelsPerEm;

  struct Cell {
    Box place;  // in ems around the origin of the letter, with the reach on every side
    Box uv;
    bool empty = false;
  };

  static GlyphAtlas& shared();  // survives a restart of the game
  const Cell& cell(const Face& face, uint32_t glyph);
  const std::shared_ptr<Texture>& texture() const { return texture_; }

  // Call between frames. Each frame adds a limited number of new letters, and only while the texture has room: the
  // others wait for the next frame. Here the texture grows, or is cleared once it cannot grow.
  void makeRoom();
  // How many letters were missing so far: if it rises while painting, paint again.
  uint32_t missingLetters() const { return missingLetters_; }
  bool full() const { return isFull_; }  // letters missing now may stay missing for a while
  // Changes when letters have moved or further fonts are known: every label then places its letters again.
  uint32_t generation() const { return generation_ + deviceFontsKnown(); }

 private:
  GlyphAtlas();
  bool reservePlace(int width, int height, int& x, int& y);

  struct Key {
    const Face* face;
    uint32_t glyph;
    friend bool operator==(const Key&, const Key&) = default;
  };
  struct KeyHash {
    size_t operator()(const Key& key) const { return std::hash<const void*>()(key.face) * 31 + key.glyph; }
  };
  std::shared_ptr<Texture> texture_;
  std::unordered_map<Key, Cell, KeyHash> cells_;

  struct Area {  // filled row by row
    int left, top, right, bottom;
  };
  std::vector<Area> areas_;  // the last one is in use
  int x_ = 0, y_ = 0, rowHeight_ = 0;
  int lettersThisFrame_ = 0;
  bool isFull_ = false;
  base::TimeSpan cleanedAt_;
  uint32_t generation_ = 0, missingLetters_ = 0;
};

}  // namespace engine
