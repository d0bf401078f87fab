// Icons that look cut from card, like everything else: a few flat tones, and a light border all around. They are
// described on a field of 100 by 100 with y downwards:
//
//   "coin": [{"oval": [50, 52, 40], "paint": "orange"}, {"oval": [50, 48, 40], "paint": "sun"},
//            {"oval": [50, 48, 27], "paint": "#F5A623", "inside": true}]
//
// A piece is an oval [x, y, radius, radius], box [x, y, width, height], path of points, line of points, or star
// [x, y, radius, inner radius], and may have: paint, round (corners), width (of a line), soft (width of a blurred rim),
// inside (only within the last piece that lacks it), copies with around [x, y], mirror (about x = 50), turn [x, y,
// degrees]. {"use": NAME, "at": [x, y], "size": 0.5} inserts another sticker.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/value.h"
#include "content/looks_tool/book.h"
#include "engine/draw/texture.h"

namespace content {

class StickerBook {
 public:
  explicit StickerBook(const LookBook& colors) : colors_(colors) {}
  void readFolder(const std::string& folder);                 // throws BadFormat also for pictures
  void read(std::string_view text, const std::string& file);  // throws BadFormat
  std::vector<std::string> names() const;
  bool has(std::string_view name) const { return stickers_.count(std::string(name)) > 0; }
  // For particles and signs: {"texture": true, "make": [...]}, without a border. With "sheet" in place of "make" it has
  // sixteen pictures in rows of four, each a list of pieces.
  bool isTexture(const std::string& name) const;
  engine::Image draw(const std::string& name, int size) const;  // throws an error that names the sticker and the fault
  // {"film": SHEET, "seconds": 1.5, "paint": "night"}: the pictures of a sheet, one after the other.
  bool isFilm(const std::string& name) const;
  std::string film(const std::string& name, int height) const;  // in the format of VideoFile
  // Everything that a sticker's picture depends on: equal texts give equal pictures.
  std::string source(const std::string& name) const;

 private:
  engine::Image draw(const base::Value& list, bool isPlain, int size) const;
  void addSource(const base::Value& form, std::string& source) const;
  const LookBook& colors_;
  AuthoredFiles files_;
  std::map<std::string, base::Value, std::less<>> stickers_;
};

}  // namespace content
