/*
 * Checks that random rewards can be repeated exactly. A seed and a count lead to a draw, the draw
 * picks one drop from each random list of a chest, and filters and amount expressions decide what
 * can drop and how much. The tests go from the bare number sequence through single drops to whole
 * chests. The last one replaces the generator with given numbers to follow a shuffle and a
 * weighted pick.
 */
#include <gtest/gtest.h>

#include <set>

#include "game/data/expressions/expression.h"
#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/progress/full_cycle.h"
#include "game/data/progress/shuffler.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "tests/kit/content_maker.h"
#include "tests/kit/editable.h"

namespace {

using namespace game;

TEST(FullCycle, DrawsEachValueOnceBeforeItRepeats) {
  FullCycle draws(0, 100, 0);
  // A peek must not advance the sequence: the first NextInt below gives 37 again.
  EXPECT_EQ(draws.PeekInt(), 37);
  std::vector<int32_t> first;
  for (int i = 0; i < 100; ++i) first.push_back(draws.NextInt());
  // Each step adds 37 modulo 100: 37, 74, 111 - 100 = 11, 48. As 37 and 100 share no factor, all
  // hundred values come before a repeat, and the last is 0.
  EXPECT_EQ(std::vector<int32_t>(first.begin(), first.begin() + 4), (std::vector<int32_t>{37, 74, 11, 48}));
  EXPECT_EQ(first.back(), 0);
  EXPECT_EQ(std::set<int32_t>(first.begin(), first.end()).size(), 100u);
  EXPECT_EQ(draws.NextInt(), 42);
  EXPECT_EQ(FullCycle(1234, 100, 0).NextInt(), 77);
  // The state after a full pass. The next draw changes the prime to 41, so the second pass has
  // another order.
  int32_t current = 0, useCount = 100, prime = 37;
  EXPECT_EQ(draws.LCG(FullCycle::DefaultDist, current, useCount, prime), 42);
  EXPECT_EQ(prime, 41);
  EXPECT_THROW(FullCycle(-1, 100, 0), base::OutOfRange);
  EXPECT_THROW(FullCycle(0, 2, 0), base::BadOperation);
}

class ChestTest : public testing::Test {
 protected:
  static ProtoFixedLootInfo makeDrop(const char* item, int32_t amount, float rate) {
    ProtoFixedLootInfo loot;
    loot.ItemName = item;
    loot.Amount = amount;
    loot.Random = ProtoRandomLootInfo{rate, ""};
    return loot;
  }
  // An expression whose stream is one value evaluates to that value.
  static std::shared_ptr<ProtoExpression> constant(Variant value) {
    auto expression = std::make_shared<ProtoExpression>();
    expression->RPNStream = {value};
    return expression;
  }
  ChestTest() {
    loadMade(db, [](ContentMaker& content) {
      for (const char* item : {"gold", "wood", "gem"}) content.add<ProtoInventoryItem>(item);
      auto& chest = content.add<ProtoChestLootTable>("chest");
      chest.FixedDrops = {makeDrop("gold", 10, 0), makeDrop("wood", 10, 0)};
      chest.FixedDrops[1].FilterExpression = constant(false);
      chest.RandomDrops.resize(2);
      for (auto& list : chest.RandomDrops) {
        list.protoRandomLootInfos = {makeDrop("gold", 5, 0.5f), makeDrop("wood", 7, 0.3f), makeDrop("gem", 1, 0.2f)};
        list.protoRandomLootInfos[1].FilterExpression = constant(false);
        list.protoRandomLootInfos[2].AmountExpression = constant(3);
      }
    });
    chest = kit::editable<ProtoChestLootTable>(db, "chest");
  }
  ProtoDatabase db;
  PlayerBlob blob;
  // Points to blob and db and therefore stands after them.
  ChestProtoExpressionEvalContext context{std::make_shared<FunctionTable>(), &blob, &db, {}};
  ProtoChestLootTable* chest = nullptr;
};

TEST_F(ChestTest, ARollCountsItsDrawsAndAPeekShowsTheSame) {
  blob.ChestSeed.SetValue(1234);
  blob.ChestTypeOpenCounts.Set("IAP", 99);
  const auto peek = ChestLootTableHelper::PeekChestLootTable(chest, 1234, 99, context);
  EXPECT_EQ(blob.ChestTypeOpenCounts["IAP"], 99);
  const auto roll = ChestLootTableHelper::RollChestLootTable(chest, blob, context);
  EXPECT_EQ(roll, peek);
  // One fixed drop, as wood is filtered out, and one from each of the two random lists.
  EXPECT_EQ(roll.size(), 3u);
  EXPECT_EQ(roll[0].second, 10);
  // Two random draws move the count from 99 past the end of the cycle of 100 to 1.
  EXPECT_EQ(blob.ChestTypeOpenCounts["IAP"], 1);
  EXPECT_TRUE(blob.IsDirty);
  EXPECT_TRUE(ChestLootTableHelper::RollChestLootTable(nullptr, blob, context).empty());
}

// The share of an impossible drop goes to the others.
TEST_F(ChestTest, DropsAreDrawnByTheirShare) {
  for (int hundredths = 0; hundredths < 100; ++hundredths) {
    ChestLootTableHelper::Roll roll;
    ChestLootTableHelper::GetFilteredDropsAndDropRate(chest->RandomDrops[0], static_cast<float>(hundredths) / 100, roll,
                                                      context);
    ASSERT_EQ(roll.size(), 1u);
    // Without wood the rates 0.5 and 0.2 remain, so gold takes 0.5 / 0.7, about 0.714: a draw of
    // 0.71 is still gold and 0.72 is a gem.
    EXPECT_EQ(roll[0].first->id, hundredths <= 71 ? "gold" : "gem") << hundredths;
    EXPECT_EQ(roll[0].second, hundredths <= 71 ? 5 : 3);
  }
  // The range covers the random lists only: the fixed 10 gold do not show in it.
  const auto range = [&](const char* item) { return ChestLootTableHelper::GetAmountRange(*chest, item, context, {}); };
  EXPECT_EQ(range("gold"), "5");
  EXPECT_EQ(range("wood"), "");
  EXPECT_EQ(range("gem"), "3");
  for (const auto& [amount, expected] : {std::pair{9, "5-9"}, {0, "0-5"}}) {
    chest->RandomDrops[0].protoRandomLootInfos[0].Amount = amount;
    EXPECT_EQ(range("gold"), expected);
  }
}

// Device and server, every compiler and every build draw the same.
TEST_F(ChestTest, AThousandChestsHoldTheSameBits) {
  // Unsigned, because the sum is meant to wrap and signed overflow is undefined. Each step
  // multiplies the old sum, so the order of the drops matters too.
  uint32_t sum = 0;
  for (int32_t seed = 0; seed < 100; ++seed) {
    for (int32_t count = 0; count < 10; ++count) {
      for (const auto& [item, amount] : ChestLootTableHelper::PeekChestLootTable(chest, seed, count, context)) {
        for (const char letter : item->id) sum = sum * 31 + static_cast<uint32_t>(letter);
        sum = sum * 31 + static_cast<uint32_t>(amount);
      }
    }
  }
  EXPECT_EQ(sum, 2035750478u);
}

struct Dice {
  std::vector<int32_t> throws;
  int32_t Range(int32_t min, int32_t max) {
    // A range with one value or none uses up no throw, so an empty list of throws is enough for
    // it.
    if (max <= min + 1) return min;
    const int32_t value = throws.front();
    throws.erase(throws.begin());
    return value;
  }
};

TEST(RandomDraws, FollowTheGivenRandomNumbers) {
  std::vector<char> cards{'a', 'b', 'c', 'd', 'e'};
  Dice dice{{3, 1}};
  Shuffler::InPlaceShuffle(dice, cards, 2);
  // The throw 3 swaps a with d, and the throw 1 leaves b in place. Only the first two cards are
  // drawn; the rest is not shuffled further.
  EXPECT_EQ(std::string(cards.begin(), cards.end()), "dbcae");
  for (int32_t draw = 0; draw < 4; ++draw) {
    Dice singleDraw{{draw}};
    // The weights add up to 4: draws 0 to 2 fall to index 1 and draw 3 to index 2. Index 0 has no
    // weight and is not picked.
    EXPECT_EQ(DeckOfCards::PickIndex(singleDraw, {0, 3, 1}), draw < 3 ? 1 : 2);
  }
  EXPECT_EQ(DeckOfCards::PickIndex(dice, {0, 0}), -1);
}

}  // namespace
