/*
 * Rolls chest contents from a loot table, either against the player's save, whose draw count it
 * then advances, or from a given seed and count without side effects. Both ways share the same
 * steps: fixed drops that pass their conditions, then one number from a FullCycle sequence for
 * each random list, which is turned into at most one drop. The random lists must be visited in
 * table order, because each takes the next number of the sequence. The range functions skip the
 * draws and report which amounts of an item the random lists could give.
 */
#include "game/data/progress/chest_loot_table_helper.h"

#include "game/data/expressions/expression.h"
#include "game/data/progress/full_cycle.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {

using Roll = ChestLootTableHelper::Roll;

ChestProtoExpressionEvalContext chestContext(const ProtoExpressionBaseEvalContext& context, base::OffsetDate time) {
  return {context.FunctionTable, context.PlayerBlob, context.ProtoDB, time};
}

// Takes a draw for each list before any condition is checked. A list whose drops all fail
// therefore still uses up its number, and the lists after it get the same numbers whatever the
// conditions say.
void addRandom(const ProtoChestLootTable& table, FullCycle& draws, Roll& result,
               const ProtoExpressionEvalContext& context) {
  for (const ProtoRandomLootInfoList& list : table.RandomDrops) {
    // Scales the integer draw to a fraction: 37 becomes 0.37. The cast keeps the division from
    // being an integer one, which would cut it to 0.
    const float roll = static_cast<float>(draws.NextInt()) / ChestLootTableHelper::FullCycleMaxValue;
    ChestLootTableHelper::GetFilteredDropsAndDropRate(list, roll, result, context);
  }
}

}  // namespace

Roll ChestLootTableHelper::RollChestLootTable(const ProtoChestLootTable* lootTable, PlayerBlob& blob,
                                              const ChestProtoExpressionEvalContext& evalContext) {
  Roll result;
  // Without a table the result is empty and the save stays untouched.
  if (!lootTable) return result;
  ProcessFixedDrops(*lootTable, result, evalContext);
  ProcessRandomDrops(*lootTable, blob, result, evalContext);
  return result;
}

Roll ChestLootTableHelper::PeekChestLootTable(const ProtoChestLootTable* lootTable, int32_t seed, int32_t useCount,
                                              const ProtoExpressionBaseEvalContext& evalContext,
                                              base::OffsetDate time) {
  Roll result;
  if (!lootTable) return result;
  const auto context = chestContext(evalContext, time);
  ProcessFixedDrops(*lootTable, result, context);
  PeekRandomDrops(*lootTable, seed, useCount, result, context);
  return result;
}

void ChestLootTableHelper::ProcessFixedDrops(const ProtoChestLootTable& lootTable, Roll& rollResult,
                                             const ProtoExpressionEvalContext& evalContext) {
  for (const ProtoFixedLootInfo& drop : lootTable.FixedDrops) {
    if (LootInfoExtensions::FilterCheck(drop, evalContext))
      rollResult.emplace_back(drop.Item, LootInfoExtensions::GetAmount(drop, evalContext));
  }
}

void ChestLootTableHelper::ProcessRandomDrops(const ProtoChestLootTable& lootTable, PlayerBlob& blob, Roll& rollResult,
                                              const ProtoExpressionEvalContext& evalContext) {
  // Leaves before the save is touched, so a table with fixed drops only neither changes the count
  // nor marks the save as dirty.
  if (lootTable.RandomDrops.empty()) return;
  const std::string type = base::nameOf(lootTable.ChestType);
  // The count is stored under the name of the chest type, so different tables of one type continue
  // the same sequence. It counts draws: a table with two random lists takes two for each chest.
  FullCycle draws(blob.ChestSeed.Value(), FullCycleMaxValue, blob.ChestTypeOpenCounts[type]);
  blob.IsDirty = true;
  addRandom(lootTable, draws, rollResult, evalContext);
  // Has to follow the draws. Stored earlier, the count would be the old one, and the next chest
  // would repeat the same numbers.
  blob.ChestTypeOpenCounts.Set(type, draws.UseCount());
}

// Gives the same drops as the real roll if the caller passes the player's chest seed, the count
// stored for this chest type, and a context in which the conditions and amounts come out the same.
void ChestLootTableHelper::PeekRandomDrops(const ProtoChestLootTable& lootTable, int32_t seed, int32_t useCount,
                                           Roll& rollResult, const ProtoExpressionEvalContext& evalContext) {
  if (lootTable.RandomDrops.empty()) return;
  FullCycle draws(seed, FullCycleMaxValue, useCount);
  addRandom(lootTable, draws, rollResult, evalContext);
}

// Calculated in single precision, step by step, so that the server gets the same bits.
void ChestLootTableHelper::GetFilteredDropsAndDropRate(const ProtoRandomLootInfoList& randomDropList, float roll,
                                                       Roll& rollResult,
                                                       const ProtoExpressionEvalContext& evalContext) {
  float allRates = 0, validRates = 0;
  std::vector<const ProtoFixedLootInfo*> valid;
  for (const ProtoFixedLootInfo& drop : randomDropList.protoRandomLootInfos) {
    // Such drops enter neither sum, and RollRandomDrop relies on this when it reads the rate of
    // each valid drop unchecked.
    if (!drop.Random) continue;
    allRates += drop.Random->DropRate;
    if (!LootInfoExtensions::FilterCheck(drop, evalContext)) continue;
    validRates += drop.Random->DropRate;
    valid.push_back(&drop);
  }
  // Shrinks the roll instead of raising the rates. With rates 0.5, 0.3 and 0.2 and the second one
  // filtered out, the share is 0.7: a roll of 0.8 becomes 0.56, which passes 0.5 and lands on the
  // third drop. The total chance is kept as well: with rates 0.3 and 0.1 and only the first valid,
  // the share is 0.75 and rolls up to 0.4 still give a drop.
  float divisor = allRates;
  // Prevents a division of 0 by 0 when the list is empty or its rates are all 0.
  if (divisor == 0) divisor = validRates == 0 ? 1 : validRates;
  const float share = validRates / divisor;
  RollRandomDrop(rollResult, share * roll, valid, evalContext);
}

void ChestLootTableHelper::RollRandomDrop(Roll& rollResult, float roll,
                                          const std::vector<const ProtoFixedLootInfo*>& validDrops,
                                          const ProtoExpressionEvalContext& evalContext) {
  float sum = 0;
  for (const ProtoFixedLootInfo* drop : validDrops) {
    sum += drop->Random->DropRate;
    if (roll > sum) continue;
    rollResult.emplace_back(drop->Item, LootInfoExtensions::GetAmount(*drop, evalContext));
    return;
  }
}

std::pair<int32_t, int32_t> ChestLootTableHelper::GetMinAndMaxRange(const ProtoChestLootTable& lootTable,
                                                                    std::string_view itemId,
                                                                    const ProtoExpressionBaseEvalContext& evalContext,
                                                                    base::OffsetDate timestamp) {
  const auto context = chestContext(evalContext, timestamp);
  // -1 stands for nothing found yet, which works as long as amounts are not negative.
  int32_t smallest = -1, largest = -1;
  for (const ProtoRandomLootInfoList& list : lootTable.RandomDrops) {
    for (const ProtoFixedLootInfo& drop : list.protoRandomLootInfos) {
      // Compares the name written in the table, so this works without a resolved item. Drops with
      // a rate of 0 do not widen the range.
      const bool isPossible = drop.ItemName == itemId && drop.Random && drop.Random->DropRate > 0;
      if (!isPossible || !LootInfoExtensions::FilterCheck(drop, context)) continue;
      const int32_t amount = LootInfoExtensions::GetAmount(drop, evalContext);
      if (smallest < 0 || amount < smallest) smallest = amount;
      if (largest < 0 || amount > largest) largest = amount;
    }
  }
  return {smallest, largest};
}

std::string ChestLootTableHelper::GetAmountRange(const ProtoChestLootTable& lootTable, std::string_view itemId,
                                                 const ProtoExpressionBaseEvalContext& evalContext,
                                                 base::OffsetDate timestamp) {
  const auto [smallest, largest] = GetMinAndMaxRange(lootTable, itemId, evalContext, timestamp);
  // Empty text if no random drop can give the item; otherwise "5" when both ends are 5, and "5-10"
  // when they differ.
  if (smallest < 0) return {};
  return smallest == largest ? std::to_string(smallest) : std::to_string(smallest) + "-" + std::to_string(largest);
}

bool LootInfoExtensions::FilterCheck(const ProtoFixedLootInfo& loot, const ProtoExpressionEvalContext& evalContext) {
  // An unknown item passes, which also avoids reading its unlock condition below. It ends up in
  // the roll as a null item, and in a random list it keeps its share of the draw instead of
  // passing it to the others.
  if (!loot.Item) return true;
  // The drop's own condition and the item's unlock condition must both hold; each defaults to
  // true.
  return EvaluateOrDefault(loot.FilterExpression.get(), true, &evalContext) &&
         EvaluateOrDefault(loot.Item->UnlockExpression.get(), true, &evalContext);
}

// The fixed amount is the fallback for the expression.
int32_t LootInfoExtensions::GetAmount(const ProtoFixedLootInfo& loot, const ProtoExpressionEvalContext& evalContext) {
  return EvaluateOrDefault(loot.AmountExpression.get(), loot.Amount, &evalContext);
}

}  // namespace game
