// Kinds of land, rules for placing buildings, and kinds of targets for trips.
#pragma once

#include "base/data/names.h"

namespace game {

// The order matters, because `IsHomeOrWorkplace` tests a range: SHOP is 4 and lies between HOME
// (3) and FACTORY (6), while HOLE (7) does not. A kind inserted between those two would count as a
// home or workplace.
enum class ZoneType : int32_t { EMPTY, ROAD, FROSTING, HOME, SHOP, OFFICE, FACTORY, HOLE };  // FROSTING: parks, rewards
// A home, shop, office or factory.
constexpr bool IsHomeOrWorkplace(ZoneType zone) { return zone >= ZoneType::HOME && zone <= ZoneType::FACTORY; }

enum class AdjacencyRule : int32_t { FREE, ROAD, ANY };
// Each value is a bit of its own, so several tags fit into one number: HOME with SHOP is 1 + 8 =
// 9. A new tag needs the next power of two.
enum class RoutingTag : int32_t {
  HOME = 1,
  SHIPPING = 2,
  EMERGENCY = 4,
  SHOP = 8,
  PARK = 16,
  OFFICE = 32,
  FACTORY = 64
};

}  // namespace game

template <>
struct base::Names<game::ZoneType> {
  using enum game::ZoneType;
  static constexpr EnumName list[] = {{"EMPTY", EMPTY}, {"ROAD", ROAD},     {"FROSTING", FROSTING}, {"HOME", HOME},
                                      {"SHOP", SHOP},   {"OFFICE", OFFICE}, {"FACTORY", FACTORY},   {"HOLE", HOLE}};
};
template <>
struct base::Names<game::AdjacencyRule> {
  using enum game::AdjacencyRule;
  static constexpr EnumName list[] = {{"FREE", FREE}, {"ROAD", ROAD}, {"ANY", ANY}};
};
template <>
struct base::Names<game::RoutingTag> {
  using enum game::RoutingTag;
  static constexpr EnumName list[] = {{"HOME", HOME}, {"SHIPPING", SHIPPING}, {"EMERGENCY", EMERGENCY}, {"SHOP", SHOP},
                                      {"PARK", PARK}, {"OFFICE", OFFICE},     {"FACTORY", FACTORY}};
};
