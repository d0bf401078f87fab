/*
 * Checks which locked areas carry a sign, and what happens when the player tries to open them. A
 * single city goes through the whole story, so each step relies on the land that was opened before
 * it. Visual changes, sign refreshes and counted taps go into one list, which therefore also
 * checks their order.
 */
#include "game/city/land/land_subdivision_system.h"

#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Land, PutsSignsOnTheCheapestAreas) {
  District city({"HH#.....", "HH#....."}, [](ContentMaker& content) {
    auto& cityRecord = content.add<ProtoCity>("city_0");
    int32_t x = 3;
    // Prices are out of step with positions, so that signs can't be right by accident: x = 3 to 7
    // cost 50, 10, 30, 20 and 40. Each area is a column of two tiles with its sign on the upper
    // one.
    for (const int32_t amount : {50, 10, 30, 20, 40}) {
      ProtoSubdivision area{"area" + std::to_string(amount), amount, SubdivisionType::LockedCityScore};
      area.Tiles = {{x, 0}, {x, 1}}, area.SignCoordinate = ProtoTileCoordinate{x, 0};
      cityRecord.Subdivisions.push_back(area);
      ++x;
    }
    ProtoSubdivision lake{"lake", 99, SubdivisionType::Premium};
    lake.Tiles = {{9, 0}}, lake.SignCoordinate = lake.Tiles.front();
    cityRecord.Subdivisions.push_back(lake);
    // The beach asks for less than any other area, yet it is missing from the first three signs.
    // It gets one later, after two of the areas have been opened.
    ProtoSubdivision beach{"beach", 5, SubdivisionType::Premium};
    beach.Tiles = {{10, 0}}, beach.SignCoordinate = beach.Tiles.front();
    cityRecord.Subdivisions.push_back(beach);
  });
  std::vector<std::string> events;
  const auto signs =
      city.land.SubdivisionVisualRefresh.on([&](TileCoordinates sign) { events.push_back("sign " + sign.ToString()); });
  const auto changes = city.land.SubdivisionVisualChange.on([&](const auto& tiles, SubdivisionVisualUpdate update) {
    events.push_back((update == SubdivisionVisualUpdate::AddBorder ? "border " : "enlarge ") +
                     std::to_string(tiles.size()));
  });
  const auto amounts = [&] {
    // The amounts stay in the order in which the system returns them, so the comparison checks the
    // sorting too.
    std::vector<int32_t> found;
    for (const ProtoSubdivision* area : city.land.GetActiveSignSubdivisions()) found.push_back(area->UnlockAmount);
    return found;
  };
  EXPECT_EQ(amounts(), (std::vector{10, 20, 30}));
  EXPECT_TRUE(city.land.IsClosestUnlock(District::at(4, 0)));
  EXPECT_FALSE(city.land.IsUnlocked(District::at(4, 1)));
  EXPECT_FALSE(city.land.IsActiveSign(District::at(9, 0))) << "a gift for a much larger city";

  const auto taps = CountTracked().on(
      [&](const CountStat& count) { events.push_back(count.class_.value_or("") + " " + count.phylum.value_or("")); });

  city.land.TryUnlockSubdivision({6, 0});  // needs a score of 20, which the city has
  EXPECT_TRUE(city.land.IsUnlocked(District::at(6, 1)));
  city.land.TryUnlockSubdivision({5, 0});  // needs 30
  EXPECT_FALSE(city.land.IsUnlocked(District::at(5, 0)));
  // Opening area20 leaves a free sign, which goes to the next cheapest area: 40, at x = 7, with a
  // border around its two tiles. The attempt on area30 is counted as a click and changes nothing.
  EXPECT_EQ(events, (std::vector<std::string>{"unlock area20", "enlarge 1", "sign 7,0", "border 2", "click area30"}));
  EXPECT_FALSE(city.board.FindOpenPlacementForBuilding(ProtoBuilding(), 2, 0))
      << "the areas beside the road are still locked";
  city.land.TryUnlockSubdivision({4, 0});
  EXPECT_TRUE(city.land.IsClosestUnlock(District::at(5, 0)));
  EXPECT_TRUE(city.land.IsActiveSign(District::at(10, 0)));
  city.land.TryUnlockSubdivision({10, 0});
  EXPECT_FALSE(city.land.IsActiveSign(District::at(10, 0))) << "the land is open";
  // Comes last, because from here on the board shows another player's city.
  city.board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, &city.db), "0", std::make_shared<CityData>());
  EXPECT_TRUE(amounts().empty()) << "nobody can buy land in a neighbour's city";
}

}  // namespace
}  // namespace game
