/*
 * Applies grants directly to the save: items, stored buildings, chests and the switch for the coin
 * limit. Only the chest id is looked up in the definitions before it is used.
 */
#include "game/transactions/actions/cheat_grants.h"

#include "game/data/progress/buff_helper.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/credit.h"

namespace game {

Outcome CheatInventoryItem::Process(Turn& turn) {
  turn.Blob.AddInventoryAmount(ProtoDataId, Amount, false);
  return TransactionResultType::Success;
}

Outcome CheatGrantStorageItem::Process(Turn& turn) {
  auto& storage = turn.Blob.Storage;
  // Adds to the stored number: 2 in storage and an Amount of 3 give 5, and a new id starts from 0.
  storage.Set(BuildingId, storage.Items().valueOr(BuildingId, 0) + Amount);
  return turn.Done();
}

Outcome CheatGrantChest::Process(Turn& turn) {
  if (!turn.ProtoDB.GetDataByTypeAndId<ProtoChestLootTable>(ChestId)) {
    return {TransactionResultType::UnknownProtoDataID, ChestId};
  }
  turn.Checkpoint();
  turn.Blob.AddGrantedChestIfNotPresent(ChestId);
  return TransactionResultType::Success;
}

Outcome CheatModifyGoldCap::Process(Turn& turn) {
  turn.Checkpoint();
  turn.Blob.Flags.Set("CheatGoldCap", Enable ? 1 : 0);
  // Asked after the flag is set, as the limit is worked out from the same blob.
  const int32_t maxGold = BuffHelper::GetMaxGold(turn.ProtoDB, turn.Blob);
  // With a limit of 500, 900 coins become 500, while 300 stay 300.
  if (!Enable && turn.Blob.Inventory[kCoin] > maxGold) turn.Blob.Inventory.Set(kCoin, maxGold);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CheatInventoryItem, field<&T::ProtoDataId>("ProtoDataId").wire(1), field<&T::Amount>("Amount").wire(2));

CITY_TABLE(CheatGrantStorageItem, field<&T::BuildingId>("BuildingId").wire(1), field<&T::Amount>("Amount").wire(2));

CITY_TABLE(CheatGrantChest, field<&T::ChestId>("ChestId").wire(1));

CITY_TABLE(CheatModifyGoldCap, field<&T::Enable>("Enable").wire(2));
