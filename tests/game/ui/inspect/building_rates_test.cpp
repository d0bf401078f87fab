/*
 * Adds up the hourly earnings computed for single buildings and compares them, item by item, with
 * the average that the city reports, then checks how an hourly amount becomes a whole number.
 */
#include "game/ui/inspect/building_rates.h"

#include <gtest/gtest.h>

#include "game/data/save/player_blob.h"
#include "game/ui/inspect/turning.h"
#include "tests/kit/town/town.h"

namespace game {
namespace {

// Whatever the bubbles of all buildings promise together is what the bank pays, but for the rounding of each.
TEST(Inspect, PromisesWhatTheBankPays) {
  kit::Town town(40, 2, true);
  town.device.Blob().Flags.Set("recalculating", 1);
  town.rates.Recalculate();
  // The city's average is read only after this, because Recalculate alone does not promise that
  // the rates are known.
  town.LiveUntilRatesAreKnown();
  std::map<std::string, float> promised;
  int buildings = 0;
  for (const auto& [index, tile] : *town.board.data()) {
    // A building may cover several tiles; counting only the tile with offset O adds its rates
    // once.
    if (tile->Offset != TileReference::O) continue;
    const BuildingRates rates(town.db, town.board, town.device.Blob(), town.rates, TileCoordinates(index));
    for (const auto* earnings : {&rates.fromGuests, &rates.fromCars}) {
      for (const auto& one : *earnings) promised[one.item->id] += one.perHour;
    }
    buildings += !rates.fromGuests.empty() || !rates.fromCars.empty();
  }
  EXPECT_GT(buildings, 5);
  const auto& paid = town.board.City()->AverageCurrencyPerHour;
  EXPECT_GT(promised["Coin"], 100);
  // An item the bank does not pay counts as 0. The tolerance grows with the amount: 20000 an hour
  // may differ by 3.
  for (const auto& [item, amount] : promised) EXPECT_NEAR(paid.Items().valueOr(item, 0), amount, 1 + amount * 1e-4) << item;
}

TEST(Inspect, ShowsNoShareOfACoin) {
  // Less than one shows as 0, and larger fractions round up, so 2.1 gives 3. A tiny excess such as
  // 36.0001 is dropped and does not become 37.
  for (const auto& [amount, shown] : std::map<float, int32_t>{{0, 0}, {0.9f, 0}, {1, 1}, {2.1f, 3}, {36.0001f, 36}})
    EXPECT_EQ(Hourly(amount), shown) << amount;
}

}  // namespace
}  // namespace game
