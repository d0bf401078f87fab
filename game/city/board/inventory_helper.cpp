/*
 * Merges two sources into one shown amount for each item: a temporary count where one exists,
 * otherwise the save's inventory. Changes in the save are passed on only for items without a
 * temporary count, while those counts raise the same event when they change. A count is started
 * once, added to as pickups arrive, and ended, which returns the item to the save's amount.
 */
#include "game/city/board/inventory_helper.h"

#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"

namespace game {

void ModelRootInventoryHelper::Follow(const std::shared_ptr<const PlayerBlob>& blob) {
  blob_ = blob;
  // Without a save, stored amounts read as 0 and nothing is passed on.
  if (!blob) return inventorySubscription_.end();
  inventorySubscription_ = blob->Inventory.CollectionModified.on([this](const Inventory::ModifiedEventArgs& change) {
    // A clear is passed on even while items are held.
    if (change.Modification == DictionaryModification::Clear || (!change.Key.empty() && !IsHeld(change.Key)))
      CollectionModified.raise(change);
  });
}

int32_t ModelRootInventoryHelper::GetCount(const std::string& item) const {
  const int32_t* temporary = temporaryCounts_.find(item);
  return temporary ? *temporary : stored(item);
}

int32_t ModelRootInventoryHelper::stored(const std::string& item) const {
  return blob_ ? blob_->Inventory.Items().valueOr(item, 0) : 0;
}

void ModelRootInventoryHelper::raiseModified(const std::string& item, int32_t before, int32_t now) {
  CollectionModified.raise({DictionaryModification::Set, item, before, now});
}

void ModelRootInventoryHelper::StartTemporaryInventory(const std::string& item, int32_t delta) {
  if (IsHeld(item)) return;
  const int32_t before = stored(item);
  temporaryCounts_.set(item, before + delta);
  if (delta != 0) raiseModified(item, before, before + delta);
}

void ModelRootInventoryHelper::EndTemporaryInventory(const std::string& item) {
  const int32_t* temporary = temporaryCounts_.find(item);
  if (!temporary) return;
  const int32_t before = *temporary, now = stored(item);
  // Removed before the event, so that a listener that calls `GetCount` reads the save's amount.
  temporaryCounts_.remove(item);
  if (now != before) raiseModified(item, before, now);
}

void ModelRootInventoryHelper::Add(const std::string& item, int32_t amount) {
  const int32_t* temporary = temporaryCounts_.find(item);
  if (!temporary || amount == 0) return;
  const int32_t before = *temporary;
  int64_t now = int64_t{before} + amount;
  const auto* record = db_.GetDataByTypeAndId<ProtoInventoryItem>(item);
  // The limit stops growth but takes nothing away: with a limit of 100, 95 + 10 shows 100, and 120
  // + 5 stays 120.
  if (record && record->MaxInventoryCount > 0 && now > record->MaxInventoryCount)
    now = std::max(before, record->MaxInventoryCount);
  temporaryCounts_.set(item, static_cast<int32_t>(std::clamp<int64_t>(now, INT32_MIN, INT32_MAX)));
  raiseModified(item, before, *temporaryCounts_.find(item));
}

void ModelRootInventoryHelper::StartTemporaryInventory(const std::optional<TempInventory>& swarm, bool isGranted) {
  if (swarm) StartTemporaryInventory(swarm->Item, isGranted ? -swarm->Amount : 0);
}

void ModelRootInventoryHelper::EndTemporaryInventory(const std::optional<TempInventory>& swarm) {
  if (swarm) EndTemporaryInventory(swarm->Item);
}

void ModelRootInventoryHelper::Add(const TempInventory& arrived) {
  if (arrived.NumDoobersToSpawn < 1) throw base::BadArgument("At least one pickup must be created.");
  // The division rounds down: 100 in 3 pickups adds 33 each, and the last 1 shows when the
  // temporary count ends.
  Add(arrived.Item, arrived.Amount / arrived.NumDoobersToSpawn);
}

}  // namespace game
