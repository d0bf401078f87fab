/*
 * Picks the next dynamic quest and makes it the current one. The order follows from the seed in
 * the save, so the device that creates the action and the run that checks it reach the same quest
 * without storing the order. `Process` repeats the choice and accepts no other quest.
 */
#include "game/transactions/actions/start_dynamic_quest.h"

#include <algorithm>

#include "game/data/progress/shuffler.h"
#include "game/data/records/daily_task.h"
#include "game/transactions/actions/turn.h"
#include "sdk/core/random_number_generator.h"

namespace game {

StartDynamicQuest::StartDynamicQuest(const IProtoDatabase& db, const PlayerBlob& blob)
    : QuestId(Required(GetNextDynamicQuestId(db, blob).value_or(""), "Quest Id is invalid!")) {}

base::OptText StartDynamicQuest::GetNextDynamicQuestId(const IProtoDatabase& db, const PlayerBlob& blob) {
  const auto& completed = blob.CompletedDynamicQuests;
  return GetNextDynamicQuestId(db, &completed, completed.empty() ? "" : completed.back().value_or(""),
                               blob.DynamicQuestSeed);
}

// Tries up to three times. First it looks for a quest that is neither completed nor `last`, then
// with the next seed for one that is not `last`, and then for any quest. With A and B completed,
// `last` B and seed 7, the second try shuffles with seed 8 and returns A. The result is empty only
// if there are no quests.
base::OptText StartDynamicQuest::GetNextDynamicQuestId(const IProtoDatabase& db,
                                                       const std::vector<base::OptText>* completed,
                                                       const std::string& last, int32_t seed) {
  sdk::Xorshift1024Star dice(seed);
  std::vector<std::string> ids;
  for (const ProtoDynamicQuest& quest : db.GetDataByType<ProtoDynamicQuest>()) ids.push_back(quest.id);
  Shuffler::InPlaceShuffle(dice, ids);
  for (const std::string& id : ids) {
    if (id != last && !(completed && std::ranges::count(*completed, id))) return id;
  }
  const int32_t next = GetNextDynamicQuestSeed(seed);
  if (completed) return GetNextDynamicQuestId(db, nullptr, last, next);
  return last.empty() ? std::nullopt : GetNextDynamicQuestId(db, nullptr, "", next);
}

Outcome StartDynamicQuest::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  const auto& done = blob.CompletedDynamicQuests;
  // Both parts count: a current quest "a" with three completed ones is recorded as "a 3".
  if (turn.RecordOrCheckLate(blob.DynamicQuestId.Value().value_or("") + " " + std::to_string(done.size())))
    return TransactionResultType::Success;
  if (GetNextDynamicQuestId(turn.ProtoDB, blob).value_or("") != QuestId) return TransactionResultType::InvalidQuestId;
  turn.Checkpoint();
  const bool hasCurrent = turn.ProtoDB.GetDataByTypeAndId<ProtoDynamicQuest>(blob.DynamicQuestId.Value().value_or(""));
  // Collected items carry over only if the previous id still names a known quest.
  if (!hasCurrent) blob.DynamicQuestInventory.Clear();
  blob.DynamicQuestId.SetValue(QuestId);
  auto& completed = blob.CompletedDynamicQuests;
  // A completed quest is chosen again only when the round is over. Clearing the list and advancing
  // the seed together keeps later choices in the new round's order.
  if (std::find(completed.begin(), completed.end(), QuestId) != completed.end()) {
    completed.clear();
    blob.DynamicQuestSeed = GetNextDynamicQuestSeed(blob.DynamicQuestSeed);
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(StartDynamicQuest, field<&T::QuestId>("QuestId").wire(4));
