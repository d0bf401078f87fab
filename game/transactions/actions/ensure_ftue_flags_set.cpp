#include "game/transactions/actions/ensure_ftue_flags_set.h"

#include <algorithm>

#include "game/data/records/quest.h"
#include "game/transactions/actions/turn.h"

namespace game {

void EnsureFTUEFlagsSet::SetCompletedFTUEFlags(const IProtoDatabase& db, PlayerBlob& blob) {
  const std::string last = blob.CompletedQuest.Value().value_or("");
  if (last.empty()) return;
  const auto quests = db.GetDataByType<ProtoQuest>();
  const auto first = std::find_if(quests.begin(), quests.end(), [](const ProtoQuest& one) { return one.first; });
  const ProtoQuest* quest = first == quests.end() ? nullptr : &*first;
  // A ring in the content must not hang the game.
  for (size_t steps = 0; quest && steps < quests.size(); ++steps) {
    for (const ProtoQuestReward& reward : quest->Rewards) {
      if (reward.flag.empty()) continue;
      blob.Flags.Set(reward.flag, 1);
      blob.IsDirty = true;
    }
    if (quest->id == last || quest->nextQuestId.empty()) return;
    quest = db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId);
  }
}

Outcome EnsureFTUEFlagsSet::Process(Turn& turn) {
  turn.checkpoint();
  SetCompletedFTUEFlags(turn.db, turn.blob);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(EnsureFTUEFlagsSet);
