/*
 * Shows the payout of finished quests on the screen: coins fly to the purse and a building flies
 * to its button, while a shared hold keeps the counter from following the save. HoldPurse has to
 * come before the grant, because FlyRewards learns from the gap between save and counter how many
 * coins may fly. Each flight shares the hold, and with the last quest the class gives up its own
 * share, so the counter is free once the last flight has ended.
 */
#include "game/play/quests/quest_payout.h"

#include "base/data/saturating_add.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/buff.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_screens.h"
#include "game/ui/pickups/doober_worker.h"

namespace game {

int32_t CoinsOf(const ProtoQuest& quest) {
  int32_t coins = 0;
  // A negative amount counts as 0, and the sum stops at the limit of int32_t instead of
  // overflowing.
  for (const ProtoQuestReward& reward : quest.Rewards)
    coins = base::saturatingAdd(coins, std::max(reward.coinAmount, 0));
  return coins;
}

// The coins for which the quest makes room in the purse.
static int32_t addedRoomOf(const IProtoDatabase& db, const ProtoQuest& quest) {
  int32_t room = 0;
  for (const ProtoQuestReward& reward : quest.Rewards) {
    if (const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId))
      room = base::saturatingAdd(room, AddedPurseRoom(*buff));
  }
  return room;
}

// The quest enlarges the purse after paying its coins, so leave that out.
bool MustSurplusWait(const IProtoDatabase& db, const PlayerBlob& blob, const ProtoQuest& quest) {
  // Example: a quest pays 200 coins and adds 100 room, which makes the maximum 1100. With 1000
  // coins in the save, 1100 - 1000 is not above 100, so the old purse is full and the rest must
  // wait. With 900 coins the difference is 200, so everything did fit.
  const int32_t coins = blob.Inventory.Items().valueOr(kCoin, 0), addedRoom = addedRoomOf(db, quest);
  return addedRoom < CoinsOf(quest) && BuffHelper::GetMaxGold(db, blob) - coins <= addedRoom;
}

bool EndsWithScene(const ProtoQuest& quest) {
  return std::ranges::find(quest.Outro, ProtoQuestSequenceType::ADVISOR_SCENE, &ProtoQuestSequence::type) !=
         quest.Outro.end();
}

void QuestPayout::HoldPurse() {
  // A second call keeps the hold that exists, so quests that finish one after another share it.
  if (!purseHold_) purseHold_ = std::make_shared<base::Hold>(board_.FreezeInventory({kCoin}));
}

void QuestPayout::PrepareMissedRewards(const std::deque<const ProtoQuest*>& quests) {
  int32_t coins = 0;
  for (const ProtoQuest* quest : quests) coins = base::saturatingAdd(coins, CoinsOf(*quest));
  // Takes off no more than the counter shows, even if some of the coins were spent since.
  coins = std::min(coins, board_.GetInventoryObservable(kCoin).Value());
  HoldPurse();
  board_.ChangeShownAmount(kCoin, -coins);  // subtract them until they arrive
  hasMissedRewards_ = true;
}

void QuestPayout::Forget() {
  ReleasePurse();
  hasMissedRewards_ = false;
}

void QuestPayout::FlyRewards(const CitySystems& systems, const ProtoQuest& quest, bool isLast) {
  // With the last quest the member gives up its share, so only the callbacks below still own the
  // hold. If nothing flies and no earlier flight is under way, it ends when this method returns.
  const std::shared_ptr<base::Hold> purseHold = isLast ? std::exchange(purseHold_, nullptr) : purseHold_;
  const QuestViewModel* card = QuestViewModel::Instance();
  const auto anchor = card ? card->DooberAnchor : engine::Ref<engine::SceneObject>();
  hasMissedRewards_ = hasMissedRewards_ && !isLast;
  // Only coins that fit into the purse fly, or the counter would seem to pay the rest back.
  const int32_t arrived =
      session_.LocalBlob.Inventory.Items().valueOr(kCoin, 0) - board_.GetInventoryObservable(kCoin).Value();
  // Example: the save has 500, the counter shows 420 and the quest pays 100, so 80 coins fly.
  const int32_t coins = std::clamp(arrived, 0, CoinsOf(quest));
  if (coins > 0) {
    const auto run = std::make_shared<DooberWorker>(systems, DooberWorker::Winnings{{kCoin, coins}});
    const auto from = [anchor](const std::string&) { return anchor.get(); };
    // The value is never read, only its lifetime counts: `flight_` expires when the callback that
    // owns it is gone, and HasLanded reports that.
    const auto flight = std::make_shared<bool>(true);
    flight_ = flight;
    run->Run(from, {.minimum = 2, .after = 0.6f}, [purseHold, flight] {});  // released when they have arrived
  }
  if (EndsWithScene(quest)) return;  // its other rewards flew from that scene
  for (const ProtoQuestReward& reward : quest.Rewards) {
    // Returns at the first building, so at most one flies for each quest. Its callback shares the
    // hold, too.
    if (!reward.buildingId.empty()) return FlyBuilding(reward.buildingId, anchor.get(), [purseHold] {});
  }
}

}  // namespace game
