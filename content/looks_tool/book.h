// Reads descriptions of looks and builds them. A file contains any of
//
//   "colors": {"cream": "#FFF1D8"},
//   "parts":  {"chimney": {"h": 0.2, "make": [{"box": [0.09, "h", 0.09], "paint": "brick"}, ...]}},
//   "looks":  {"cottage": [{"use": "chimney", "at": [0.1, 0.4, 0]}, ...],
//              "cottage_red": {"use": "cottage", "roof": "red"}}
//
// A piece is one solid (box, stack, lathe, ball, card, gable, awning, digits, star, ribbon, rope, glow, land) or the
// use of a part, and may have
//   at, turn, scale            its place; turn in degrees about the height, or about x, y and z
//   copies, step, around       how many, with `i` as their number; around: on a circle
//   mirror                     "x" or "z": also a copy on the other side
//   if                         a formula that must not be 0; `far` is 1 in the form for small sizes
//   paint, top, edge, bands    colours: a name, "name*0.8", "#RRGGBB", "one|another" at random, [foot, head]
//   shine, dye                 its own light; the palette's colour that replaces it, also as "wall@1"
//   clear                      how transparent it is
//   ground                     the yard, without which buildings are shown on panels
//   fine                       left out when it is small on the screen
//   soft, round                width of the shade on the ground; how round the faces look
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/data/value.h"
#include "content/looks_tool/land.h"
#include "content/looks_tool/shape.h"

namespace content {

// The texts of authored files, to tell where something is described.
class AuthoredFiles {
 public:
  // The names of the .json files. Throws BadFormat for a picture, as the game would never show it.
  static std::vector<std::string> listIn(const std::string& folder);
  void add(const std::string& file, std::string_view text) { texts_.emplace_back(file, text); }
  std::string placeOf(const std::vector<std::string_view>& path) const;  // "homes.json:12: ", or empty if unknown

 private:
  std::vector<std::pair<std::string, std::string>> texts_;
};

class LookBook {
 public:
  void read(std::string_view text, const std::string& file);  // throws BadFormat
  void readFolder(const std::string& folder);                 // throws BadFormat also for pictures
  std::vector<std::string> names() const;
  bool has(std::string_view name) const { return looks_.count(std::string(name)) > 0; }
  // Throws BadFormat or NotFound, which name the look, the piece and the fault.
  enum class Form : uint8_t { Full, Far };  // far: simplified
  Shape build(const std::string& name, Form form = Form::Full) const;
  // The land in a look, for looking up heights.
  Land land(const std::string& name) const;
  // Looks that cover the board's ground; a file lists them under "ground".
  bool isGround(std::string_view name) const { return ground_.count(std::string(name)) > 0; }
  // Buildings of the records, each with its possible looks; a file lists them under "buildings".
  const std::map<std::string, std::vector<std::string>>& buildings() const { return buildings_; }
  std::string placeOfBuilding(std::string_view id) const { return files_.placeOf({"buildings", id}); }
  // The template of a look, which decides what the building can do; a file lists them under "templates". Most looks use
  // the plain one.
  std::string templateOf(const std::string& look) const;
  glm::vec3 color(std::string_view name) const;
  std::string_view codeOfColor(std::string_view name) const;  // "#FFF1D8"; the name itself if it has none

 private:
  friend class Builder;
  std::map<std::string, std::string, std::less<>> colors_;
  std::map<std::string, base::Value, std::less<>> parts_, looks_;
  std::set<std::string> ground_;
  std::map<std::string, std::vector<std::string>> buildings_;
  std::map<std::string, std::string> templates_;
  AuthoredFiles files_;
};

}  // namespace content
