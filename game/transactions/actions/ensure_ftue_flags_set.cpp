/*
 * Works out which quests a player has completed and sets the flags that their rewards name. The
 * code reads a single quest id from the blob, the last completed one, so completedQuests rebuilds
 * the list by following the content's chain from its first quest. Process and AreFlagsMissing both
 * start from that list: one writes the flags, the other only looks for one below 1.
 */
#include "game/transactions/actions/ensure_ftue_flags_set.h"

#include <algorithm>

#include "game/data/records/quest.h"
#include "game/transactions/actions/turn.h"

namespace game {

static std::vector<const ProtoQuest*> completedQuests(const IProtoDatabase& db, const PlayerBlob& blob) {
  std::vector<const ProtoQuest*> completed;
  const std::string last = blob.CompletedQuest.Value().value_or("");
  if (last.empty()) return completed;
  const auto quests = db.GetDataByType<ProtoQuest>();
  const auto first = std::find_if(quests.begin(), quests.end(), [](const ProtoQuest& quest) { return quest.first; });
  const ProtoQuest* quest = first == quests.end() ? nullptr : &*first;
  // Limited, so that a loop in the content cannot hang the game.
  while (quest && completed.size() < quests.size()) {
    completed.push_back(quest);
    // The quest is added before this test, so the last completed one counts too: with a chain of
    // A, B and C and B stored, the list is A and B.
    if (quest->id == last) break;
    quest = db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId);
  }
  return completed;
}

void EnsureFTUEFlagsSet::SetCompletedFTUEFlags(const IProtoDatabase& db, PlayerBlob& blob) {
  for (const ProtoQuest* quest : completedQuests(db, blob)) SetFlags(*quest, blob);
}

void EnsureFTUEFlagsSet::SetFlags(const ProtoQuest& quest, PlayerBlob& blob) {
  for (const ProtoQuestReward& reward : quest.Rewards) {
    if (!reward.flag.empty()) blob.SetFlag(reward.flag, 1);
  }
}

bool EnsureFTUEFlagsSet::AreFlagsMissing(const IProtoDatabase& db, const PlayerBlob& blob) {
  const auto isMissing = [&](const ProtoQuestReward& reward) {
    // A reward without a flag is not missing one. SetFlags skips it as well, so both agree on what
    // there is to do.
    return !reward.flag.empty() && blob.GetFlag(reward.flag) < 1;
  };
  return std::ranges::any_of(completedQuests(db, blob),
                             [&](const ProtoQuest* quest) { return std::ranges::any_of(quest->Rewards, isMissing); });
}

Outcome EnsureFTUEFlagsSet::Process(Turn& turn) {
  turn.Checkpoint();
  SetCompletedFTUEFlags(turn.ProtoDB, turn.Blob);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(EnsureFTUEFlagsSet);
