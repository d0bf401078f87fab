/*
 * Finishes the current dynamic quest, pays its reputation and clears the way for the next one.
 * Progress is read from DynamicQuestInventory, which CreditItem fills, so spending the items from
 * the normal inventory doesn't undo it.
 */
#include "game/transactions/actions/complete_dynamic_quest.h"

#include <algorithm>

#include "base/data/saturating_add.h"
#include "game/data/records/daily_task.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/turn.h"

namespace game {

CompleteDynamicQuest::CompleteDynamicQuest(const PlayerBlob& blob, const base::OffsetDate& timestamp)
    : TimedAction(timestamp), QuestId(Required(blob.DynamicQuestId.Value().value_or(""), "Quest Id is invalid!")) {}

bool CompleteDynamicQuest::IsQuestCompletable(const PlayerBlob& blob, const ProtoDynamicQuest& quest) {
  // A goal that is unset or names no item is skipped. Goals of 5 and 3 with 5 and 2 collected give
  // false.
  for (const auto& goal : {quest.goal1, quest.goal2}) {
    if (goal && !goal->item.empty() && blob.DynamicQuestInventory[goal->item] < goal->amount) return false;
  }
  return true;
}

Outcome CompleteDynamicQuest::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  auto& completed = blob.CompletedDynamicQuests;
  // Comes before the quest checks: a late action that is reported here ends in Success and pays
  // nothing, instead of being refused for a quest that is no longer current.
  if (turn.RecordOrCheckLate(blob.DynamicQuestId.Value().value_or(""))) return TransactionResultType::Success;
  const auto* quest = turn.ProtoDB.GetDataByTypeAndId<ProtoDynamicQuest>(QuestId);
  if (!quest || blob.DynamicQuestId.Value() != QuestId ||
      std::find(completed.begin(), completed.end(), QuestId) != completed.end()) {
    return TransactionResultType::InvalidQuestId;
  }
  if (!IsQuestCompletable(blob, *quest) && !turn.WasAccepted()) return TransactionResultType::QuestNotComplete;
  turn.Checkpoint();
  if (quest->reward > 0) {
    // Taken from the action's own time, so a late action still pays into the contest in which it
    // was made.
    const int32_t contest = AcknowledgeContest::GetContestNum(Timestamp);
    blob.Rep.Set(contest, base::saturatingAdd(blob.Rep[contest], quest->reward));
  }
  completed.push_back(QuestId);
  blob.DynamicQuestId.SetValue(std::nullopt);
  blob.DynamicQuestInventory.Clear();
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CompleteDynamicQuest, field<&T::QuestId>("QuestId").wire(4));
