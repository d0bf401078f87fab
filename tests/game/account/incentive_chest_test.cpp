/*
 * Checks that the gold an incentive chest announces before it is opened equals what a roll of its
 * loot table then gives, for a player who has opened none yet and for one who has opened three.
 */
#include "game/account/incentive_chest.h"

#include <gtest/gtest.h>

#include "game/data/progress/chest_loot_table_helper.h"
#include "game/data/records/loot.h"
#include "tests/kit/editable.h"
#include "tests/kit/game_server/world.h"

namespace game {
namespace {

TEST(IncentiveChests, PromiseWhatTheNextOneWillHold) {
  kit::World world;
  world.createPlayer(world.phone);
  const ProtoDatabase& db = *world.definitions.get({}, {});
  auto& chest = *kit::editable<ProtoChestLootTable>(db, "ChestForMessages");
  chest.FixedDrops.clear();
  chest.RandomDrops.resize(1);
  for (int32_t amount = 1; amount <= 100; ++amount) {
    ProtoFixedLootInfo& drop = chest.RandomDrops[0].protoRandomLootInfos.emplace_back();
    drop.Item = db.GetDataByTypeAndId<ProtoInventoryItem>("gold");
    drop.Amount = amount;
    // The hundred entries weigh the same and differ only in their amounts, so a promise drawn
    // apart from the real roll would hardly ever match it.
    drop.Random = ProtoRandomLootInfo{0.01f, ""};
  }
  PlayerBlob& blob = world.phone.blob();
  const IncentiveChest reward(world.phone.processor(), "pn_soft_prompt_incentive_chest_id");
  for (const int32_t opened : {0, 3}) {
    blob.ChestTypeOpenCounts.Set("PushNotifIncentive", opened);
    const int32_t promised = reward.Gold();
    const ChestProtoExpressionEvalContext context(world.expressions.FunctionTable, &blob, &db, base::OffsetDate());
    EXPECT_EQ(promised, ChestLootTableHelper::RollChestLootTable(&chest, blob, context).at(0).second);
  }
}

}  // namespace
}  // namespace game
