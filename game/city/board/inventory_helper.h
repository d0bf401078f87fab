// The amount of each item as it is shown. While a reward flies to its counter, that item has a temporary count, which
// increases with every arrival; at the end the save's amount is shown again.
//
//   helper.StartTemporaryInventory("Coin", -100);  // the save has them already
//   helper.Add("Coin", 20);                        // five times
//   helper.EndTemporaryInventory("Coin");
#pragma once

#include <optional>
#include <string>

#include "game/data/observable/observable_dictionary.h"
#include "game/data/records/i_proto_database.h"

namespace game {

class PlayerBlob;

// The total of several flying pickups, each with its share.
struct TempInventory {
  std::string Item;
  int32_t Amount = 0, NumDoobersToSpawn = 1;
};

class ModelRootInventoryHelper {
 public:
  using Inventory = ObservableDictionary<std::string, int32_t>;
  explicit ModelRootInventoryHelper(const IProtoDatabase& db) : db_(db) {}
  void Follow(const std::shared_ptr<const PlayerBlob>& blob);  // switches to a save; temporary counts stay

  int32_t GetCount(const std::string& item) const;
  bool IsHeld(const std::string& item) const { return temporaryCounts_.contains(item); }  // has a temporary count
  void StartTemporaryInventory(const std::string& item, int32_t delta = 0);  // does nothing if one has started already
  void EndTemporaryInventory(const std::string& item);
  void Add(const std::string& item, int32_t amount);  // to the temporary count, up to the player's limit

  // The same for a group of pickups. `isGranted`: the save already includes them.
  void StartTemporaryInventory(const std::optional<TempInventory>& swarm, bool isGranted = false);
  void EndTemporaryInventory(const std::optional<TempInventory>& swarm);
  void Add(const TempInventory& arrived);  // one pickup of the group

  // Changes of the shown amounts: temporary counts, and the save's for all other items.
  base::Event<const Inventory::ModifiedEventArgs&> CollectionModified;

 private:
  int32_t stored(const std::string& item) const;
  void raiseModified(const std::string& item, int32_t before, int32_t now);

  const IProtoDatabase& db_;
  std::shared_ptr<const PlayerBlob> blob_;
  base::OrderedMap<std::string, int32_t> temporaryCounts_;
  base::Subscription inventorySubscription_;
};

}  // namespace game
