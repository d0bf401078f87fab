/*
 * Finds a chest through a setting, tells whether it is granted and how much gold it will give, and
 * claims it. The id is looked up anew in each call, so the answers follow the definitions and the
 * save as they are at that moment.
 */
#include "game/account/incentive_chest.h"

#include "base/tasks/clock.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"

namespace game {

base::OptText IncentiveChest::id() const {
  const ProtoSetting* chest = processor_.PrimaryPlayerBlob.ProtoDB()->GetSetting(setting_);
  return chest ? base::OptText(chest->stringValue) : std::nullopt;
}

bool IncentiveChest::IsWaiting() const {
  const base::OptText chest = id();
  return chest && processor_.PrimaryPlayerBlob.GrantedChests.Contains(*chest);
}

// Peeks at the loot with the save's present seed and the count of opened chests of this type, 0 if
// none is listed; the amount holds only while both stay the same. Loot of 50 wood and 20 gold
// gives 20.
int32_t IncentiveChest::Gold() const {
  PlayerBlob& blob = processor_.PrimaryPlayerBlob;
  const IProtoDatabase& db = *blob.ProtoDB();
  const auto* chest = db.GetDataByTypeAndId<ProtoChestLootTable>(id().value_or(""));
  if (!chest) return 0;
  const base::OptText gold = PlayerBlob::GetHardCostCurrencyName(db);
  const ProtoExpressionBaseEvalContext expressions(&blob, &db);
  TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions.FunctionTable);
  for (const auto& [item, amount] : ChestLootTableHelper::PeekChestLootTable(
           chest, blob.ChestSeed.Value(), blob.ChestTypeOpenCounts.Items().valueOr(base::nameOf(chest->ChestType), 0),
           expressions)) {
    if (item && item->id == gold) return amount;
  }
  return 0;
}

void IncentiveChest::Claim() const {
  // IsWaiting is true only if id() has a value, which makes *id() valid here.
  if (IsWaiting()) CommitDetached(&processor_, std::make_shared<ChestClaim>(*id(), base::offsetNow()));
}

}  // namespace game
