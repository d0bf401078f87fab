/*
 * Checks predicted coin income against what a running town then really earns. Each test asks for
 * the prediction first, makes the same change in the town, lets the rates settle and compares the
 * difference. RichTown supplies the money, room and land for this, and its build method settles
 * the rates again after placing a house. Income has to be read before the change, since the town
 * itself is altered.
 */
#include "game/city/tools/merge_gain.h"

#include <gtest/gtest.h>

#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/offered_houses.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

struct RichTown : kit::LivingTown {
  RichTown() : LivingTown(150, 4, Won::Everything) {
    device.blob().Inventory.Set("Coin", 20'000'000);
    device.blob().Flags.Set("MaxCaps", 3);  // room for more buildings
    for (const ProtoSubdivision& land : db.GetDataByTypeAndId<ProtoCity>("city_0")->Subdivisions)
      board.City()->UnlockedSubdivisions.Add(land.SubdivisionId);
    kit::acceptSave(device.processor());
    runUntilRatesAreKnown();
  }
  int32_t coinsPerHour() { return board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0); }
  void build(TileCoordinates tile, const std::string& id) {
    device.place(tile, id);
    computeRates();
  }
  void computeRates() {
    live(120, 0.5);
    runUntilRatesAreKnown();
  }
};

// The two places have other parks and other streets.
TEST(MergeGain, IsWhatTheMergeAddsToTheEarningsOfTheCity) {
  constexpr TileCoordinates kMeadow(-30, -30);  // far from all roads
  const std::vector<std::pair<std::string, bool>> cases{{"BuildingHomeBasic_3", false},
                                                        {"BuildingHomeBasic_3", true},
                                                        {"BuildingShop_3", false},
                                                        {"BuildingFactory_3", false},
                                                        {"BuildingOffice_3", false}};
  for (const auto& [id, isApart] : cases) {
    for (const bool reversed : {false, true}) {
      SCOPED_TRACE(id + (isApart ? ", one of them without a road" : "") + (reversed ? ", the other way" : ""));
      RichTown town;
      if (isApart) town.build(kMeadow, id);
      std::vector<int32_t> tiles;
      for (const int32_t tile : *town.board.GetTilesById(id)) tiles.push_back(tile);
      ASSERT_GT(tiles.size(), 1u);
      // The order matters: the merge leaves its result on pair[0] and vacates pair[1], where a new
      // house is offered below.
      std::vector<int32_t> pair{isApart ? kMeadow.index : tiles.back(), tiles.front()};
      if (reversed) std::swap(pair[0], pair[1]);
      const int32_t before = town.coinsPerHour(), promised = MergeGain(town.db, town.board, town.rates, pair);
      // Only a result that stays on the meadow, without a road, costs income; the same pair the
      // other way round must not.
      EXPECT_EQ(promised < 0, isApart && !reversed);
      const MergeAdvice advice = AdviseMerge(town.db, town.board, town.rates, pair);
      EXPECT_GT(advice.gain, 0) << "one of the two ways always pays";
      // For the pair with the meadow, carriesTwin has to be true when the meadow comes first and
      // false when it comes second. For two houses in town either answer is accepted.
      EXPECT_TRUE(!isApart || advice.carriesTwin != reversed);
      town.systems.BuildModeModel->Merge(pair, {});
      const ProtoBuilding& next = *ProtoBuilding::GetCake2(town.db, ProtoBuilding::Find(town.db, id).ZoneData->Type, 0);
      const TileCoordinates free(pair[1]);
      town.systems.OfferedHouses->Offer(free, next, 0, {}, OfferExpiry::OneMinute);
      town.runUntilRatesAreKnown();
      EXPECT_TRUE(town.systems.OfferedHouses->IsOffered(free)) << "it must not count before it is built";
      EXPECT_NEAR(promised, town.coinsPerHour() - before, 1);
    }
  }
}

TEST(RatesOfAPlan, IncludeAShopThatIsNotBuiltYet) {
  RichTown town;
  for (const auto& [tile, data] : *town.board.AllTiles()) {
    // Only the first empty plot is tried, because the loop returns after it; getting past the loop
    // means that there was none.
    if (!data->IsEmptyPlot()) continue;
    const int32_t before = town.coinsPerHour(), promised = town.rates.CoinsPerHourGained({{tile, "BuildingShop_0"}});
    town.build(TileCoordinates(tile), "BuildingShop_0");
    EXPECT_NE(promised, 0);
    const ShopAdvice advice = AdviseShops(town.db, town.rates, {{tile, "BuildingShop_0"}});
    ASSERT_TRUE(advice.paysFromLevel);
    // Levels count from 1 but ids from 0, so level 3 is BuildingShop_2. Level 1 therefore means
    // that BuildingShop_0 itself already pays.
    const std::string better = "BuildingShop_" + std::to_string(*advice.paysFromLevel - 1);
    EXPECT_GT(town.rates.CoinsPerHourGained({{tile, better}}), 0);
    EXPECT_EQ(*advice.paysFromLevel == 1, promised > 0);
    // A tenth of the promise plus one coin may be missing: a promise of 200 allows 21.
    EXPECT_NEAR(promised, town.coinsPerHour() - before, std::abs(promised) / 10 + 1);
    return;
  }
  FAIL() << "the town has no free plot";
}

}  // namespace
}  // namespace game
