/*
 * Compares the extra income that MergeGain promises with what the town really earns after the
 * merges. For each kind of building it merges three pairs, lets the town live on and reads the
 * hourly coins again. The kinds share one town, so each starts from what the previous one left.
 */
#include "game/city/planning/merge_gain.h"

#include <gtest/gtest.h>

#include "game/city/planning/build_mode_model.h"
#include "game/data/records/building.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

// Merges matching buildings of a large town, then calculates its rates again.
TEST(MergeGain, TheCityThenEarnsAboutSoMuchMore) {
  kit::LivingTown town(150, 4, true);
  const auto earned = [&] { return town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0); };
  EXPECT_EQ(MergeGain(town.db, town.board, ProtoBuilding::Find(town.db, "BuildingHomeBasic_4")), 0) << "no rates yet";
  town.device.Blob().Inventory.Set("Coin", 20'000'000);
  town.device.Processor().InitializeLastProcessedChecksum();
  town.LiveUntilRatesAreKnown();
  // Nobody knows in advance which shops the guests will choose, and how long a delivery takes.
  for (const auto& [id, off] : std::map<std::string, double>{{"BuildingHomeBasic_3", 0.2},
                                                             {"BuildingHomeBasic_4", 0.2},
                                                             {"BuildingShop_3", 0.8},
                                                             {"BuildingFactory_3", 0.6}}) {
    const int32_t before = earned();
    int32_t promised = 0;
    for (int pair = 0; pair < 3; ++pair) {
      std::vector<int32_t> twins;
      // Read afresh for each pair, as a merge takes tiles from this list.
      for (const int32_t tile : *town.board.GetTilesById(id)) twins.push_back(tile);
      ASSERT_GT(twins.size(), 1u);
      // Has to be asked before the merge, since it judges the board as it stands.
      promised += MergeGain(town.db, town.board, ProtoBuilding::Find(town.db, id));
      town.city.BuildModeModel->Merge({twins[0], twins[1]}, {});
    }
    town.Live(120, 0.5);
    town.LiveUntilRatesAreKnown();
    EXPECT_GT(promised, 0) << id;
    EXPECT_NEAR(promised, earned() - before, off * promised) << id;
  }
}

}  // namespace
}  // namespace game
