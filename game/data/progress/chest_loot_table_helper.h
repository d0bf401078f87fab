// The contents of a chest: its fixed drops, then at most one drop from each random list. Draws depend only on the
// player's chest seed and the number of chests of that type opened so far, so the device and the server get the same
// result.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/tasks/clock.h"
#include "game/data/expressions/eval_context.h"

namespace game {

struct ProtoChestLootTable;
struct ProtoFixedLootInfo;
struct ProtoInventoryItem;
struct ProtoRandomLootInfoList;

struct ChestLootTableHelper {
  // The item is null when the content does not know it: such a roll must not be granted.
  using Roll = std::vector<std::pair<const ProtoInventoryItem*, int32_t>>;
  static constexpr int32_t FullCycleMaxValue = 100;

  // Stores the number of draws in the player's save.
  static Roll RollChestLootTable(const ProtoChestLootTable* lootTable, PlayerBlob& blob,
                                 const ChestProtoExpressionEvalContext& evalContext);
  // The same for a given seed and count, changing nothing. Actions pass their own time.
  static Roll PeekChestLootTable(const ProtoChestLootTable* lootTable, int32_t seed, int32_t useCount,
                                 const ProtoExpressionBaseEvalContext& evalContext,
                                 base::OffsetDate time = base::offsetNow());

  // Smallest and largest amount of an item among the random drops; -1 if there is none.
  static std::pair<int32_t, int32_t> GetMinAndMaxRange(const ProtoChestLootTable& lootTable, std::string_view itemId,
                                                       const ProtoExpressionBaseEvalContext& evalContext,
                                                       base::OffsetDate timestamp);
  static std::string GetAmountRange(const ProtoChestLootTable& lootTable, std::string_view itemId,
                                    const ProtoExpressionBaseEvalContext& evalContext,
                                    base::OffsetDate timestamp);  // "5-10"

  // The steps of a roll; each adds to the result.
  static void ProcessFixedDrops(const ProtoChestLootTable& lootTable, Roll& rollResult,
                                const ProtoExpressionEvalContext& evalContext);
  static void ProcessRandomDrops(const ProtoChestLootTable& lootTable, PlayerBlob& blob, Roll& rollResult,
                                 const ProtoExpressionEvalContext& evalContext);  // stores the number of draws
  static void PeekRandomDrops(const ProtoChestLootTable& lootTable, int32_t seed, int32_t useCount, Roll& rollResult,
                              const ProtoExpressionEvalContext& evalContext);
  // One draw; `roll` is from 0 to below 1. The share of drops whose condition fails goes to the others.
  static void GetFilteredDropsAndDropRate(const ProtoRandomLootInfoList& randomDropList, float roll, Roll& rollResult,
                                          const ProtoExpressionEvalContext& evalContext);
  // Picks the first drop at which the sum of the rates reaches the roll.
  static void RollRandomDrop(Roll& rollResult, float roll, const std::vector<const ProtoFixedLootInfo*>& validDrops,
                             const ProtoExpressionEvalContext& evalContext);
};

struct LootInfoExtensions {
  static bool FilterCheck(const ProtoFixedLootInfo& loot, const ProtoExpressionEvalContext& evalContext);
  static int32_t GetAmount(const ProtoFixedLootInfo& loot, const ProtoExpressionEvalContext& evalContext);
};

}  // namespace game
