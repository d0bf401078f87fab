/*
 * Turns an item and an amount into what its loot tables yield, either drawn at random or averaged
 * by probability. Both ways run through Expand, which walks nested tables and hands each item
 * without a table to a callback that sums it up. Drops that lead back to their own item are found
 * beforehand in CircularLoot, and Expand skips them because its recursion would not end otherwise.
 */
#include "game/city/loot/loot_tables.h"

#include <cmath>

#include "base/data/saturating_add.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
// Ignores whether items are unlocked, so circles are found independently of the player's progress.
std::vector<std::string> dropsOf(const IProtoDatabase& db, const std::string& item) {
  std::vector<std::string> ids;
  const auto* record = db.GetDataByTypeAndId<ProtoCityItem>(item);
  const auto* table = record ? db.GetDataByTypeAndId<ProtoCityLootTable>(record->LootTable) : nullptr;
  if (!table) return ids;
  for (const auto* drops : {&table->FixedDrops, &table->WeightedDrops}) {
    for (const ProtoCityLootDrop& drop : *drops) ids.push_back(drop.ItemId);
  }
  return ids;
}

// Searches with a list of open items instead of recursion. The seen set makes it end even in
// circles that do not contain the target. An item counts as leading to itself, which catches
// direct self-drops.
bool leadsTo(const IProtoDatabase& db, const std::string& from, const std::string& to) {
  std::set<std::string> seen{from};
  for (std::vector<std::string> open{from}; !open.empty();) {
    const std::string item = std::move(open.back());
    open.pop_back();
    if (item == to) return true;
    for (std::string& next : dropsOf(db, item)) {
      if (seen.insert(next).second) open.push_back(std::move(next));
    }
  }
  return false;
}
}  // namespace

CircularLoot::CircularLoot(const IProtoDatabase& db) {
  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) {
    for (const std::string& drop : dropsOf(db, item.id)) {
      // If A drops B and B drops A, both pairs are recorded. A drop listed twice in one table is
      // logged once, because the second insert fails.
      if (!leadsTo(db, drop, item.id) || !drops.insert({item.id, drop}).second) continue;
      sdk::Log<LootTables>::Error("The loot {0} of the item {1} contains the item itself and is ignored.", drop,
                                  item.id);
    }
  }
}

const ProtoCityItem* LootTables::FindUnlocked(std::string_view id) const {
  const auto* item = id.empty() || id == withheldItem_ ? nullptr : db_.GetDataByTypeAndId<ProtoCityItem>(id);
  return item && item->IsUnlocked(db_, blob_) ? item : nullptr;
}

// Converting a float outside the integer's range is undefined in C++, hence the clamp before the
// cast. Infinity and NaN become 0, not the limit.
static int32_t truncated(float amount) {
  constexpr float kMaxEarnings = 2'000'000'000;
  return std::isfinite(amount) ? static_cast<int32_t>(std::clamp(amount, -kMaxEarnings, kMaxEarnings)) : 0;
}

base::OrderedMap<std::string, int32_t> LootTables::Draw(const std::string& id, float amount,
                                                        const std::function<int32_t(int32_t range)>& random) const {
  constexpr float kMinDrawRange = 1'000'000;
  base::OrderedMap<std::string, int32_t> payload;
  Expand(
      id, amount,
      [&](const std::string& item, float count) {
        int32_t wholeCount = truncated(count);
        const float fraction = count - static_cast<float>(wholeCount);
        // A count of 2.3 gives two items, and a third if the draw is below 300 of 1000.
        if (fraction > 0 && static_cast<float>(random(1000)) / 1000 < fraction) ++wholeCount;
        payload.set(item, base::saturatingAdd(payload.valueOr(item, 0), wholeCount));
      },
      [&](const auto& group, float total, const auto& take) {
        // The random source gives whole numbers, so small totals are stretched for finer steps.
        // Weights 1 and 3 make a total of 4 and a scale of 250000. A draw of 600000 becomes 2.4;
        // minus 1 leaves 1.4, minus 3 is negative, so the second drop wins.
        const float scale = std::max(1.0f, kMinDrawRange / total);
        float left = static_cast<float>(random(truncated(total * scale))) / scale;
        for (const auto* drop : group) {
          if ((left -= drop->Weighted->Weight) < 0) return take(*drop, 1);
        }
      });
  return payload;
}

// In groups of exclusive drops, each drop counts by its probability.
base::OrderedMap<std::string, float> LootTables::AverageYield(const std::string& id, float amount) const {
  base::OrderedMap<std::string, float> yields;
  Expand(
      id, amount, [&](const std::string& item, float count) { yields.set(item, yields.valueOr(item, 0.0f) + count); },
      [](const auto& group, float total, const auto& take) {
        for (const auto* drop : group) take(*drop, drop->Weighted->Weight / total);
      });
  return yields;
}

base::OrderedMap<std::string, LootTables::Group> LootTables::groups(const ProtoCityLootTable& table) const {
  base::OrderedMap<std::string, Group> groups;
  // Locked drops are left out before Expand sums the weights, so their share passes to the rest.
  // With weights 1, 1 and 2 and the last one locked, the others get half each.
  for (const ProtoCityLootDrop& drop : table.WeightedDrops) {
    if (drop.Weighted && FindUnlocked(drop.ItemId)) groups[drop.Weighted->XorGroup].push_back(&drop);
  }
  return groups;
}

}  // namespace game
