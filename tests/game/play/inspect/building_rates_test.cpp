#include "game/play/inspect/building_rates.h"

#include <gtest/gtest.h>

#include "game/data/save/player_blob.h"
#include "game/play/inspect/rotation.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

// What the bubbles of all buildings promise together for an hour.
std::map<std::string, float> promisedBy(kit::LivingTown& town) {
  std::map<std::string, float> promised;
  for (const auto& [index, tile] : *town.board.AllTiles()) {
    if (tile->Offset != TileReference::O) continue;
    const BuildingRates rates(town.db, town.board, town.device.blob(), town.rates, TileCoordinates(index));
    for (const auto* earnings : {&rates.fromGuests, &rates.fromCars}) {
      for (const auto& rate : *earnings) promised[rate.item->id] += rate.perHour;
    }
  }
  return promised;
}

// The bank pays as much while the player is away; while they play, the streets bring the same, apart from chance.
TEST(Inspect, ShowsWhatAnHourReallyBrings) {
  kit::LivingTown town(40, 2);  // without heroes, whose finds would be added
  town.rates.Recalculate();
  town.runUntilRatesAreKnown();
  const std::map<std::string, float> promised = promisedBy(town);
  ASSERT_GT(promised.at("Coin"), 100);
  const auto& paid = town.board.City()->AverageCurrencyPerHour;
  std::map<std::string, int64_t> before;
  for (const auto& [item, amount] : promised) {
    EXPECT_NEAR(paid.Items().valueOr(item, 0), amount, 1 + amount * 1e-4) << item;
    before[item] = town.collected(item);
  }
  town.live(3600);
  for (const auto& [item, amount] : promised)
    EXPECT_NEAR(static_cast<float>(town.collected(item) - before[item]), amount, 10 + amount * 0.08f) << item;
}

TEST(Inspect, ShowsNoShareOfACoin) {
  for (const auto& [amount, expected] : std::map<float, int32_t>{{0, 0}, {0.9f, 0}, {1, 1}, {2.1f, 3}, {36.0001f, 36}})
    EXPECT_EQ(RoundRateForDisplay(amount), expected) << amount;
}

}  // namespace
}  // namespace game
