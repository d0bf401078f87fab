#include <gtest/gtest.h>

#include "game/transactions/actions/modify_city.h"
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
      const auto house = std::make_shared<TileData>(building, plot);
      town.device.run<ModifyCity>("0", std::vector{ModifyCityAction{tile.x, tile.y, house}});
      break;
    }
    const int32_t after = earned();
    EXPECT_GT(after, before + 20) << building;
    before = after;
  }
}

}  // namespace
}  // namespace game
