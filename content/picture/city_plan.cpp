/*
 * Turns a plan of letters into things on a Stage. The constructor only reads the plan; build then
 * walks it row by row, and the pieces, traffic and house fronts follow from the roads on
 * neighbouring tiles. Tiles are one unit wide, with row + 1 at -x and column + 1 at -z. One dice
 * with a fixed start serves the whole walk, so one roll more or less changes the choices that come
 * after it.
 */
#include "content/picture/city_plan.h"

#include <cmath>

#include "base/error/error.h"

namespace content {

namespace {
// pick draws an index, so a name that stands twice has two places: car_taxi has 2 of 12.
const std::vector<std::string> kCars = {"car_sedan",       "car_taxi",       "car_sedan_blue", "car_sedan_pink",
                                        "car_van",         "car_sedan_teal", "car_taxi",       "car_truck",
                                        "car_sedan_white", "car_van_red",    "car_bus",        "car_van_gold"};
const std::vector<std::string> kPeople = {"person",        "person_blue", "person_teal",  "person_gold",
                                          "person_plum",   "person_pink", "person_green", "person_red",
                                          "person_orange", "person_child"};
const std::vector<std::string> kTrees = {"tree",         "tree_light",   "tree_deep",  "tree",
                                         "tree_blossom", "tree_cypress", "tree_light", "tree_fir"};
}  // namespace

CityPlan::CityPlan(const base::Value& plan) {
  const auto& origin = plan["at"].asList();
  origin_ = {static_cast<float>(origin.at(0).asDouble()), 0, static_cast<float>(origin.at(1).asDouble())};
  for (const base::Value& row : plan["rows"].asList()) rows_.emplace_back(row.asText());
  // Only the first letter of a key counts. An empty list of names makes no entry, so build reports
  // its letter as missing and never takes a remainder by 0.
  for (const auto& [letter, names] : plan["looks"].asMap()) {
    for (const base::Value& name : names.asList()) looks_[std::string_view(letter)[0]].emplace_back(name.asText());
  }
  if (const base::Value* cars = plan.find("cars")) carChance_ = cars->asDouble();
  if (const base::Value* people = plan.find("people")) peoplePerTile_ = people->asDouble();
}

char CityPlan::letterAt(int row, int column) const {
  // Rows may differ in length. All outside the plan reads as a blank, so callers can ask for
  // neighbours of tiles at the edge.
  if (row < 0 || column < 0 || row >= static_cast<int>(rows_.size()) || column >= static_cast<int>(rows_[row].size()))
    return ' ';
  return rows_[row][column];
}

// Fronts face -z, which is one column to the right.
float CityPlan::towardsRoad(int row, int column) const {
  // The shortest reach wins, then the order of these tests. With roads two columns to the right
  // and three rows nearer, reach 2 finds the right one and the result is 0.
  for (int reach = 1; reach < 4; ++reach) {
    if (isRoad(row + reach, column)) return 90;  // -x, the nearer row
    if (isRoad(row, column + reach)) return 0;
    if (isRoad(row - reach, column)) return -90;
    if (isRoad(row, column - reach)) return 180;
  }
  return 90;
}

void CityPlan::addRoad(Stage& stage, int row, int column) {
  // Arms towards -x, +x, -z and +z.
  const bool hasNearer = isRoad(row + 1, column), hasFarther = isRoad(row - 1, column),
             hasRight = isRoad(row, column + 1), hasLeft = isRoad(row, column - 1);
  const int arms = hasNearer + hasFarther + hasRight + hasLeft;
  // A piece turned by +90 has its arm of -x towards +z.
  const auto [piece, turn] = [&]() -> std::pair<const char*, float> {
    if (arms == 4) return {"road_x", 0};
    // Unturned, road_t is closed towards +x. The turn brings that side to the missing arm: without
    // a left neighbour, -90 moves it from +x to +z.
    if (arms == 3) return {"road_t", !hasFarther ? 0 : !hasNearer ? 180 : !hasLeft ? -90 : 90};
    if (arms == 2 && hasNearer && hasFarther) return {"road_i", 0};
    if (arms == 2 && hasLeft && hasRight) return {"road_i", 90};
    // Straight pairs have returned above, so these two arms form a bend. Unturned, it joins -x and
    // -z.
    if (arms == 2) return {"road_l", hasNearer && hasRight ? 0 : hasNearer ? 90 : hasLeft ? 180 : -90};
    if (arms == 1) return {"road_c", hasNearer ? 0 : hasLeft ? 90 : hasFarther ? 180 : -90};
    return {"road_e", 0};
  }();
  stage.add({piece, place(row, column), turn, 1, 0, true});
}

void CityPlan::addLife(Stage& stage, int row, int column) {
  const glm::vec3 middle = place(row, column) + glm::vec3(0, 0.024f, 0);
  const bool runsAlongX = isRoad(row + 1, column) || isRoad(row - 1, column);
  // Bends count as crossings too: they get people, but no cars, lamps or trees.
  const bool isCrossing = runsAlongX && (isRoad(row, column + 1) || isRoad(row, column - 1));
  const glm::vec3 ahead = runsAlongX ? glm::vec3(1, 0, 0) : glm::vec3(0, 0, 1),
                  side = runsAlongX ? glm::vec3(0, 0, -1) : glm::vec3(1, 0, 0);
  const float yaw = runsAlongX ? 90 : 0;
  if (!isCrossing) {
    const auto offset = static_cast<float>(random_() * 0.5 - 0.25);
    if (random_() < carChance_) stage.add({pick(kCars), place(row, column) + side * 0.155f + ahead * offset, yaw});
    if (random_() < carChance_)
      stage.add({pick(kCars), place(row, column) - side * 0.155f - ahead * offset, yaw + 180});
    const bool hasLamp = (row + column) % 2 != 0;
    for (const float dir : {1.0f, -1.0f}) {
      // Just one of the two sides matches, so the tile gets one lamp and one tree, swapped on the
      // next tile: at row 2, column 3 the lamp is at +side, at column 4 at -side.
      if (hasLamp == (dir > 0))
        stage.add({"lamp", middle + side * (0.37f * dir) + ahead * 0.1f});
      else
        stage.add({"tree_street", middle + side * (0.38f * dir) - ahead * 0.3f, static_cast<float>(random_() * 360)});
    }
  }
  // The whole part is certain and the rest is a chance: 2.3 gives two people and sometimes a
  // third, 0.8 gives one or none.
  for (double left = peoplePerTile_; random_() < left; left -= 1) {
    const float dir = random_() < 0.5 ? 1 : -1;
    const auto walk = static_cast<float>(random_() * 0.8 - 0.4);
    const float across = isCrossing ? 0.42f : 0.4f + static_cast<float>(random_()) * 0.06f;
    const glm::vec3 spot = middle + side * (across * dir) + ahead * (isCrossing ? 0.42f * dir : walk);
    stage.add({pick(kPeople), spot, static_cast<float>(std::floor(random_() * 8) * 45)});
  }
}

void CityPlan::build(Stage& stage) {
  for (int row = 0; row < static_cast<int>(rows_.size()); ++row) {
    for (int column = 0; column < static_cast<int>(rows_[row].size()); ++column) {
      const char letter = letterAt(row, column);
      const glm::vec3 spot = place(row, column);
      if (letter == ' ' || letter == '_') continue;
      if (isRoad(row, column)) {
        addRoad(stage, row, column);
        if (letter == '#') addLife(stage, row, column);
        continue;
      }
      // Handled before the looks are searched, so looks listed for 'g' have no effect.
      if (letter == 'g') {  // a lawn with trees
        stage.add({(row + column) % 2 ? "lawn" : "lawn_dark", spot, 0, 1, 0, true});
        for (int i = 2 + static_cast<int>(random_() * 2); i > 0; --i) {
          const glm::vec3 off(static_cast<float>(random_() * 0.7 - 0.35), 0.03f,
                              static_cast<float>(random_() * 0.7 - 0.35));
          stage.add({pick(kTrees), spot + off, static_cast<float>(random_() * 360),
                     static_cast<float>(1.0 + random_() * 0.45)});
        }
        continue;
      }
      const auto found = looks_.find(letter);
      if (found == looks_.end()) throw base::BadFormat(std::string("the plan has no looks for '") + letter + "'");
      // The counter runs on through the whole city: with three looks, the fourth tile of a letter
      // gets the first look again.
      const std::string& look = found->second[nextLook_[letter]++ % found->second.size()];
      stage.add({look, spot, towardsRoad(row, column)});
    }
  }
}

}  // namespace content
