/*
 * Checks that a chest may be opened, rolls its loot table and puts the loot into the inventory.
 * ValidateAndGrantChest is the whole path: validation, then the turn's checkpoint, then
 * GrantChest. They share the player's save, in which GrantedChests holds the right to open a chest
 * and loses the id once the roll has proved usable.
 */
#include "game/transactions/actions/chests.h"

#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome ChestTransactionHelper::ValidateAndGrantChest(Turn& turn, const std::string& chestId,
                                                      const base::OffsetDate& timestamp) {
  const Outcome valid = ValidateChest(turn.ProtoDB, turn.Blob, chestId);
  if (!valid.AsResult()->IsSuccess()) return valid;
  // A chest that is unknown or was not granted has been refused by now, before the checkpoint and
  // before the save is touched.
  turn.Checkpoint();
  return GrantChest(turn, chestId, timestamp);
}

Outcome ChestTransactionHelper::ValidateChest(const IProtoDatabase& db, const PlayerBlob& blob,
                                              const std::string& chestId) {
  if (!db.GetDataByTypeAndId<ProtoChestLootTable>(chestId)) return {TransactionResultType::UnknownProtoDataID, chestId};
  return ValidateChestGrantedInPlayerBlob(blob, chestId);
}

Outcome ChestTransactionHelper::ValidateChestGrantedInPlayerBlob(const PlayerBlob& blob, const std::string& chestId) {
  if (blob.GrantedChests.Contains(chestId)) return TransactionResultType::Success;
  return {TransactionResultType::ChestValidationFailed, "GrantedChests does not contain " + chestId};
}

// Doesn't check GrantedChests itself, so a caller that skips ValidateChest can open a chest that
// was never granted.
Outcome ChestTransactionHelper::GrantChest(Turn& turn, const std::string& chestId, const base::OffsetDate& timestamp) {
  PlayerBlob& blob = turn.Blob;
  const auto* chest = turn.ProtoDB.GetDataByTypeAndId<ProtoChestLootTable>(chestId);
  if (!chest) return {TransactionResultType::UnknownProtoDataID, chestId};
  const ChestProtoExpressionEvalContext context(turn.Context.ExpressionContext().FunctionTable, &blob, &turn.ProtoDB,
                                                timestamp);
  const auto roll = ChestLootTableHelper::RollChestLootTable(chest, blob, context);
  // With an empty roll the chest stays in GrantedChests.
  if (roll.empty()) {
    return {TransactionResultType::BadLootTableRoll,
            base::format("{0} roll for {1}'s seed {2} and UseCount {3} returned null or empty roll", chestId,
                         toText(turn.Context.PrimaryPid()), blob.ChestSeed.Value(),
                         blob.ChestTypeOpenCounts[base::nameOf(chest->ChestType)])};
  }
  // Looks through the whole roll before granting, so a null third item can't leave the first two
  // in the inventory with the chest still unopened.
  for (const auto& [item, amount] : roll) {
    if (!item) {
      return {TransactionResultType::ChestValidationFailed, "Null key in grantedItems for chest \"" + chest->id + "\""};
    }
  }
  blob.GrantedChests.Remove(chestId);
  for (const auto& [item, amount] : roll) {
    // Only the contents of IAP chests are entered as paid.
    GrantItem(blob, item->id, amount, chest->ChestType == ChestType::IAP);
  }
  auto result = std::make_shared<ChestClaimTransactionResult>();
  result->GrantedItems = roll;
  return turn.Done(std::move(result));
}

void ChestTransactionHelper::GrantItem(PlayerBlob& blob, const std::string& itemId, int32_t amount, bool isPaid) {
  blob.AddInventoryAmount(itemId, amount, isPaid);
}

bool ChestTransactionHelper::IsFreeChestEnabled(const IProtoDatabase& db) {
  const ProtoSetting* setting = db.GetSetting(SettingFreeChestEnabled);
  // Free chests are on unless the setting is exactly "0": a missing record or a text such as
  // "false" leaves them on.
  return !setting || setting->stringValue != "0";
}

}  // namespace game

CITY_TABLE(ChestClaimTransactionResult);
