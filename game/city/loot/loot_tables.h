// Follows an item through the city's loot tables down to what the player really gets. Who asks decides what a choice
// means: the running city draws one of the drops, the rates count each by its chance.
#pragma once

#include <set>
#include <string>

#include "base/data/ordered.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"

namespace game {

class PlayerBlob;

// Drops that lead back to the item they are found in. They are told once and give nothing.
struct EndlessLoot {
  explicit EndlessLoot(const IProtoDatabase& db);
  std::set<std::pair<std::string, std::string>, std::less<>> drops;  // item, and what is found in it
};

class LootTables {
 public:
  LootTables(const IProtoDatabase& db, const PlayerBlob& blob)
      : db_(db), blob_(blob), endless_(db.Derived<EndlessLoot>()) {}

  // Null for locked items and for what is none.
  const ProtoCityItem* Unlocked(std::string_view id) const;
  static inline std::string Withheld;  // what a quest keeps back for a while

  // What so much of it is worth on the average, by item.
  base::OrderedMap<std::string, float> Expected(const std::string& id, float amount) const;

  // `plain(id, amount)` gets what holds nothing else. `choose(drops, total, take)` gets drops that exclude each other,
  // with the sum of their weights, and calls take(drop, times) for those that come.
  template <class Plain, class Choose>
  void Expand(const std::string& id, float amount, const Plain& plain, const Choose& choose) const {
    const ProtoCityItem* item = Unlocked(id);
    if (!item) return;
    const auto* table = item->LootTable.empty() ? nullptr : db_.GetDataByTypeAndId<ProtoCityLootTable>(item->LootTable);
    if (!table) return plain(id, amount);
    const auto take = [&](const ProtoCityLootDrop& drop, float times) {
      if (endless_->drops.empty() || !endless_->drops.contains({id, drop.ItemId}))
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
  const std::shared_ptr<const EndlessLoot> endless_;
};

}  // namespace game
