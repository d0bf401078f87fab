// A city written as rows of letters, as seen on the screen: the first row is the farthest, and each row runs to the
// right. Roads choose their pieces, houses face the nearest road, and lamps, trees, cars and people are added to the
// streets.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/data/value.h"
#include "content/looks_tool/dice.h"
#include "content/picture/stage.h"

namespace content {

class CityPlan {
 public:
  // {"at": [x, z], "rows": ["hh#o", ...], "looks": {"h": ["house_1", ...]}, "cars": 0.3, "people": 0.8}
  explicit CityPlan(const base::Value& plan);
  void build(Stage& stage);

 private:
  char letterAt(int row, int column) const;
  // '=' is an empty street.
  bool isRoad(int row, int column) const { return letterAt(row, column) == '#' || letterAt(row, column) == '='; }
  glm::vec3 place(int row, int column) const { return origin_ + glm::vec3(-row, 0, -column); }
  float towardsRoad(int row, int column) const;
  void addRoad(Stage& stage, int row, int column);
  void addLife(Stage& stage, int row, int column);
  const std::string& pick(const std::vector<std::string>& from) {
    return from[static_cast<size_t>(random_() * static_cast<double>(from.size()))];
  }

  glm::vec3 origin_{0};
  std::vector<std::string> rows_;
  std::map<char, std::vector<std::string>> looks_;
  std::map<char, size_t> nextLook_;  // the looks of a letter take turns, so that neighbours differ
  double carChance_ = 0.3, peoplePerTile_ = 0.8;
  Dice random_{7};
};

}  // namespace content
