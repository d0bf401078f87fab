#include "game/account/incentive_chest.h"

#include "base/tasks/clock.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/processor/detached.h"

namespace game {

base::OptText IncentiveChest::id() const {
  const ProtoSetting* chest = root_.ProtoDB->GetSetting(setting_);
  return chest ? base::OptText(chest->stringValue) : std::nullopt;
}

bool IncentiveChest::IsWaiting() const {
  const base::OptText chest = id();
  return chest && root_.LocalPlayerInfo->Blob.GrantedChests.Contains(*chest);
}

int32_t IncentiveChest::Gold() const {
  const PlayerBlob& blob = root_.LocalPlayerInfo->Blob;
  const base::OptText gold = PlayerBlob::GetHardCostCurrencyName(*root_.ProtoDB);
  const auto* chest = root_.ProtoDB->GetDataByTypeAndId<ProtoChestLootTable>(id().value_or(""));
  if (!chest) return 0;
  for (const auto& [item, amount] : ChestLootTableHelper::PeekChestLootTable(
           chest, blob.ChestSeed.Value(), blob.ChestTypeOpenCounts.Items().valueOr(base::nameOf(chest->ChestType), 0),
           *root_.ExpressionEvalContext)) {
    if (item && item->id == gold) return amount;
  }
  return 0;
}

void IncentiveChest::Claim() const {
  if (IsWaiting()) CommitDetached(root_.TransactionProcessor, std::make_shared<ChestClaim>(*id(), base::offsetNow()));
}

}  // namespace game
