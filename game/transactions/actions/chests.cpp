#include "game/transactions/actions/chests.h"

#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome ChestTransactionHelper::ValidateAndGrantChest(Turn& turn, const std::string& chestId,
                                                      const base::OffsetDate& timestamp) {
  PlayerBlob& blob = turn.blob;
  const auto* chest = turn.db.GetDataByTypeAndId<ProtoChestLootTable>(chestId);
  if (!chest) return {TransactionResultType::UnknownProtoDataID, chestId};
  if (!blob.GrantedChests.Contains(chestId)) {
    return {TransactionResultType::ChestValidationFailed, "GrantedChests does not contain " + chestId};
  }
  turn.checkpoint();

  const ChestProtoExpressionEvalContext context(turn.session.ExpressionContext().FunctionTable, &blob, &turn.db,
                                                timestamp);
  const auto roll = ChestLootTableHelper::RollChestLootTable(chest, blob, context);
  if (roll.empty()) {
    return {TransactionResultType::BadLootTableRoll,
            base::format("{0} roll for {1}'s seed {2} and UseCount {3} returned null or empty roll", chestId,
                         toText(turn.session.PrimaryPid()), blob.ChestSeed.Value(),
                         blob.ChestTypeOpenCounts[base::nameOf(chest->ChestType)])};
  }
  for (const auto& [item, amount] : roll) {
    if (!item) {
      return {TransactionResultType::ChestValidationFailed, "Null key in grantedItems for chest \"" + chest->id + "\""};
    }
  }
  blob.GrantedChests.Remove(chestId);
  for (const auto& [item, amount] : roll) {
    blob.AddInventoryAmount(item->id, amount, chest->ChestType == ChestType::IAP);
  }
  auto result = std::make_shared<ChestClaimTransactionResult>();
  result->GrantedItems = roll;
  return turn.done(std::move(result));
}

bool ChestTransactionHelper::IsFreeChestEnabled(const IProtoDatabase& db) {
  const ProtoSetting* setting = db.GetSetting("ChestFreeEnabled");
  return !setting || setting->stringValue != "0";
}

}  // namespace game

CITY_TABLE(ChestClaimTransactionResult);
