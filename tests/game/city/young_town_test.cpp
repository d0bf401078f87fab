#include <gtest/gtest.h>

#include "tests/kit/town/living_town.h"

namespace game {
namespace {

// Guests of a new shop would otherwise have gone to another one, so it has to bring something of its own. Early quests
// ask for both kinds.
TEST(YoungTown, EveryNewShopAndOfficeRaisesItsIncome) {
  kit::LivingTown town(16, 0);
  const auto earned = [&] {
    town.runUntilRatesAreKnown();
    return town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0);
  };
  int32_t before = earned();
  for (const char* building : {"BuildingShop_0", "BuildingOffice_0"}) {
    for (const int32_t plot : TileSet(town.board.empty)) {
      const TileCoordinates tile(plot);
      if (!std::ranges::any_of(TileCoordinates::CardinalNeighbors,
                               [&](TileCoordinates step) { return town.board.IsRoad(tile + step); }))
        continue;
      town.device.place(tile, building);
      break;
    }
    const int32_t after = earned();
    EXPECT_GT(after, before + 20) << building;
    before = after;
  }
}

}  // namespace
}  // namespace game
