// Resolves an item through the city's loot tables to what the player really gets. The caller decides how to choose
// between drops: the running city draws one of them, the rates count each by its probability.
#pragma once

#include <functional>
#include <set>
#include <string>

#include "base/data/ordered.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"

namespace game {

class PlayerBlob;

// Drops that lead back to their own item. They are logged once and give nothing.
struct CircularLoot {
  explicit CircularLoot(const IProtoDatabase& db);
  std::set<std::pair<std::string, std::string>, std::less<>> drops;  // item, and the drop inside it
};

class LootTables {
 public:
  // `withheldItem` counts as locked; see GameboardModel.
  LootTables(const IProtoDatabase& db, const PlayerBlob& blob, std::string withheldItem)
      : db_(db), blob_(blob), withheldItem_(std::move(withheldItem)), circularLoot_(db.Derived<CircularLoot>()) {}

  // Null for locked items and for other ids.
  const ProtoCityItem* FindUnlocked(std::string_view id) const;

  // Draws one drop from each group by weight. A fraction of an item is the chance of one more.
  base::OrderedMap<std::string, int32_t> Draw(const std::string& id, float amount,
                                              const std::function<int32_t(int32_t range)>& random) const;

  // The average yield of this amount, by item.
  base::OrderedMap<std::string, float> AverageYield(const std::string& id, float amount) const;

  // `plain(id, amount)` is called for items without a loot table. `choose(drops, total, take)` is called for exclusive
  // drops with the sum of their weights, and calls take(drop, times) for the chosen ones.
  template <class Plain, class Choose>
  void Expand(const std::string& id, float amount, const Plain& plain, const Choose& choose) const {
    const ProtoCityItem* item = FindUnlocked(id);
    if (!item) return;
    const auto* table = item->LootTable.empty() ? nullptr : db_.GetDataByTypeAndId<ProtoCityLootTable>(item->LootTable);
    if (!table) return plain(id, amount);
    const auto take = [&](const ProtoCityLootDrop& drop, float times) {
      if (circularLoot_->drops.empty() || !circularLoot_->drops.contains({id, drop.ItemId}))
        Expand(drop.ItemId, drop.Amount * amount * times, plain, choose);
    };
    for (const ProtoCityLootDrop& drop : table->FixedDrops) take(drop, 1);
    for (const auto& [name, group] : groups(*table)) {
      float total = 0;
      for (const auto* drop : group) total += drop->Weighted->Weight;
      if (total > 0) choose(group, total, take);
    }
  }

 private:
  using Group = std::vector<const ProtoCityLootDrop*>;
  base::OrderedMap<std::string, Group> groups(const ProtoCityLootTable& table) const;

  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  const std::string withheldItem_;
  const std::shared_ptr<const CircularLoot> circularLoot_;
};

}  // namespace game
