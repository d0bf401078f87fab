// How much of each thing the player has, as it is shown: while a reward flies to its counter, that one thing shows a
// count of its own, which every arrival raises; at the end the save is seen again.
//
//   helper.StartTemporaryInventory("Coin", -100);  // the save has them already
//   helper.Add("Coin", 20);                        // five times
//   helper.EndTemporaryInventory("Coin");
#pragma once

#include <optional>
#include <string>

#include "game/data/observable/observable_dictionary.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"

namespace game {

// What a swarm of pickups brings, each its share.
struct TempInventory {
  std::string Item;
  int32_t Amount = 0, NumDoobersToSpawn = 1;
};

class ModelRootInventoryHelper {
 public:
  using Inventory = ObservableDictionary<std::string, int32_t>;
  explicit ModelRootInventoryHelper(const IProtoDatabase& db) : db_(db) {}
  void Follow(const std::shared_ptr<const PlayerBlob>& blob);  // from now on; what is held stays held

  int32_t GetCount(const std::string& item) const;
  bool IsHeld(const std::string& item) const { return temporary_.contains(item); }
  void StartTemporaryInventory(const std::string& item, int32_t delta = 0);  // once, whoever else asks for it
  void EndTemporaryInventory(const std::string& item);
  void Add(const std::string& item, int32_t amount);  // to what is held, up to what the player can own

  // The same for a swarm; `alreadyGranted`: the save has all of it.
  void StartTemporaryInventory(const std::optional<TempInventory>& swarm, bool alreadyGranted = false);
  void EndTemporaryInventory(const std::optional<TempInventory>& swarm);
  void Add(const TempInventory& arrived);  // one of them

  // The save's changes, but for what is held; and those of what is held.
  base::Event<const Inventory::ModifiedEventArgs&> CollectionModified;

 private:
  int32_t stored(const std::string& item) const { return blob_ ? blob_->Inventory.Items().valueOr(item, 0) : 0; }
  void tell(const std::string& item, int32_t before, int32_t now);

  const IProtoDatabase& db_;
  std::shared_ptr<const PlayerBlob> blob_;
  base::OrderedMap<std::string, int32_t> temporary_;
  base::Subscription changed_;
};

}  // namespace game
