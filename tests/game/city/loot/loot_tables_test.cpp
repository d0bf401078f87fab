/*
 * Calculates what opening an item yields on average, down to the things that have no loot table.
 * Fixed drops count in full, weighted ones by their share of the weights that can be drawn, and an
 * item with a table of its own is opened in turn.
 */
#include "game/city/loot/loot_tables.h"

#include <gtest/gtest.h>

#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;
using Found = base::OrderedMap<std::string, float>;

// Tables refer to items by id, so a box can name a crate that is added after it.
void addLootItem(ContentMaker& content, const char* item, std::vector<ProtoCityLootDrop> fixed,
                 std::vector<ProtoCityLootDrop> weighted = {}) {
  content.add<ProtoCityItem>(item).LootTable = std::string(item) + "_loot";
  auto& table = content.add<ProtoCityLootTable>((std::string(item) + "_loot").c_str());
  table.FixedDrops = std::move(fixed), table.WeightedDrops = std::move(weighted);
}

TEST(LootTables, LeadToWhatThePlayerGets) {
  District city({"#"}, [](ContentMaker& content) {
    for (const char* id : {"Coin", "EPGreen"}) content.add<ProtoCityItem>(id);
    content.add<ProtoCityItem>("Secret").UnlockFlag = "told";
    addLootItem(content, "Bag", {{{}, "Coin", 10}},
                {{ProtoCityLootDropWeighted{1, ""}, "Coin", 5},
                 {ProtoCityLootDropWeighted{3, ""}, "EPGreen", 2},
                 {ProtoCityLootDropWeighted{9, ""}, "Secret", 1}});
    // Boxes that contain two of each other.
    addLootItem(content, "Box", {{{}, "Crate", 1}, {{}, "Crate", 1}, {{}, "Coin", 2}});
    addLootItem(content, "Crate", {{{}, "Box", 1}, {{}, "Box", 1}, {{}, "Coin", 3}});
  });
  const auto open = [&](const char* item, float amount, const char* withheld = "") {
    return LootTables(city.db, city.device.blob(), withheld).AverageYield(item, amount);
  };
  EXPECT_EQ(open("Coin", 2.5f), (Found{{"Coin", 2.5f}}));
  // The secret's weight of 9 is left out, so the weights sum to 4: 10 + 5 * 1/4 = 11.25 coins, and
  // 2 * 3/4 = 1.5 of the other.
  EXPECT_EQ(open("Bag", 1), (Found{{"Coin", 11.25f}, {"EPGreen", 1.5f}})) << "locked items are not drawn";
  EXPECT_EQ(open("Bag", 1, "EPGreen"), (Found{{"Coin", 15}})) << "what a quest withholds is not drawn";
  EXPECT_EQ(open("Nothing", 1), Found());
  // Just its own two coins count. The crates lead back to the box and add nothing.
  EXPECT_EQ(open("Box", 1), (Found{{"Coin", 2}})) << "a box that contains itself must not loop forever";
}

}  // namespace
}  // namespace game
