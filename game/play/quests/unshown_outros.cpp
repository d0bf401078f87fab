/*
 * Queues completed quests until their outros have been shown, and keeps their ids in the player's
 * preferences for the next start. Add fills the queue, TakeFirst hands out one quest to tell, and
 * FinishCurrent then shortens the stored list to what still waits. toldIds_ outlives the queue
 * entries, so a quest reported twice is queued once. Restore rebuilds the queue and the ids from
 * the preference.
 */
#include "game/play/quests/unshown_outros.h"

#include "base/data/saturating_add.h"
#include "base/text/text.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/shell/player_prefs.h"

namespace game {

static constexpr PrefKey<std::string> kUnshownOutros{"untoldQuests"};

bool OpensLand(const ProtoQuest& quest) {
  return std::ranges::any_of(quest.Rewards, [](const auto& gift) { return !gift.subdivisionId.empty(); });
}

bool UnshownOutros::Add(const ProtoQuest& quest) {
  if (!toldIds_.insert(quest.id).second) return false;
  waitingQuests_.push_back(&quest);
  unshownIds_.push_back(quest.id);
  store(unshownIds_);
  return true;
}

// Quests completed in advance have no outro of their own: their rewards, and what their outros change in the city, are
// joined to the quest that the player was given. Quests that open land are told on their own.
const ProtoQuest& UnshownOutros::TakeFirst() {
  // Must not run on an empty queue, where front() is undefined.
  const ProtoQuest* quest = waitingQuests_.front();
  waitingQuests_.pop_front();
  const auto joins = [this] { return !waitingQuests_.empty() && !OpensLand(*waitingQuests_.front()); };
  if (!joins()) return *quest;
  // The definition is const, so the rewards are joined in a copy. Each copy has its own
  // allocation, so references handed out stay valid when joined_ grows.
  ProtoQuest& joined = *joined_.emplace_back(std::make_unique<ProtoQuest>(*quest));
  for (; joins(); waitingQuests_.pop_front()) {
    const ProtoQuest& next = *waitingQuests_.front();
    joined.nextQuestId = next.nextQuestId;
    for (ProtoQuestReward gift : next.Rewards) {  // add up the coins
      const auto coins = std::ranges::find_if(joined.Rewards, [](const auto& reward) { return reward.coinAmount > 0; });
      // With 50 coins in the joined quest and 30 in the gift, the first becomes 80 and the gift is
      // added without coins.
      if (coins != joined.Rewards.end())
        coins->coinAmount = base::saturatingAdd(coins->coinAmount, std::exchange(gift.coinAmount, 0));
      joined.Rewards.push_back(std::move(gift));
    }
    std::ranges::copy_if(next.Outro, std::back_inserter(joined.Outro), [](const ProtoQuestSequence& step) {
      using enum ProtoQuestSequenceType;
      return step.type != ADVISOR_SCENE && step.type != QUEST_COMPLETE && step.type != QUEST_OFFSCREEN;
    });
  }
  return joined;
}

// TakeFirst has removed the shown quest and those joined to it, so the waiting ids no longer
// include them.
void UnshownOutros::FinishCurrent() { store(waitingIds()); }
// Changes the preference alone: unshownIds_ keeps the current quest, so WillOpen still counts it.
void UnshownOutros::TryCurrentOnlyOnce() { kUnshownOutros.Set(base::join(waitingIds(), " ")); }

bool UnshownOutros::WillOpen(const std::string& subdivisionId) const {
  return std::ranges::any_of(unshownIds_, [&](const std::string& id) {
    const auto* quest = db_.GetDataByTypeAndId<ProtoQuest>(id);
    return quest &&
           std::ranges::find(quest->Rewards, subdivisionId, &ProtoQuestReward::subdivisionId) != quest->Rewards.end();
  });
}

void UnshownOutros::Restore() {
  unshownIds_ = base::split(kUnshownOutros.Value(), " ", base::EmptyParts::Drop);
  if (unshownIds_.empty()) return;
  // Ids are stored in the order of Add. If the last one differs from the save's CompletedQuest,
  // the whole list is dropped.
  if (unshownIds_.back() != blob_.CompletedQuest.Value()) return store({});  // of another save
  for (const std::string& id : unshownIds_) {
    const auto* quest = db_.GetDataByTypeAndId<ProtoQuest>(id);
    // Entering toldIds_ here makes a later Add of the same quest return false.
    if (quest && toldIds_.insert(id).second) waitingQuests_.push_back(quest);
  }
}

void UnshownOutros::MarkTold(const ProtoQuest& quest) { toldIds_.insert(quest.id); }
void UnshownOutros::UnmarkTold(const std::string& questId) { toldIds_.erase(questId); }

void UnshownOutros::Forget() {
  waitingQuests_.clear();
  toldIds_.clear();
  store({});
}

void UnshownOutros::store(std::vector<std::string> ids) {
  unshownIds_ = std::move(ids);
  kUnshownOutros.Set(base::join(unshownIds_, " "));
}

std::vector<std::string> UnshownOutros::waitingIds() const {
  std::vector<std::string> ids;
  for (const ProtoQuest* quest : waitingQuests_) ids.push_back(quest->id);
  return ids;
}

}  // namespace game
