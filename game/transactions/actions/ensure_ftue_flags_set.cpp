#include "game/transactions/actions/ensure_ftue_flags_set.h"

#include <algorithm>

#include "game/data/records/quest.h"
#include "game/transactions/actions/turn.h"

namespace game {

static std::vector<std::string> earnedFlags(const IProtoDatabase& db, const PlayerBlob& blob) {
  std::vector<std::string> flags;
  const std::string last = blob.CompletedQuest.Value().value_or("");
  if (last.empty()) return flags;
  const auto quests = db.GetDataByType<ProtoQuest>();
  const auto first = std::find_if(quests.begin(), quests.end(), [](const ProtoQuest& one) { return one.first; });
  const ProtoQuest* quest = first == quests.end() ? nullptr : &*first;
  // A ring in the content must not hang the game.
  for (size_t steps = 0; quest && steps < quests.size(); ++steps) {
    for (const ProtoQuestReward& reward : quest->Rewards) {
      if (!reward.flag.empty()) flags.push_back(reward.flag);
    }
    if (quest->id == last || quest->nextQuestId.empty()) break;
    quest = db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId);
  }
  return flags;
}

void EnsureFTUEFlagsSet::SetCompletedFTUEFlags(const IProtoDatabase& db, PlayerBlob& blob) {
  for (const std::string& flag : earnedFlags(db, blob)) {
    blob.Flags.Set(flag, 1);
    blob.IsDirty = true;
  }
}

bool EnsureFTUEFlagsSet::AreFlagsMissing(const IProtoDatabase& db, const PlayerBlob& blob) {
  const std::vector<std::string> earned = earnedFlags(db, blob);
  return std::any_of(earned.begin(), earned.end(),
                     [&](const std::string& flag) { return blob.Flags.Items().valueOr(flag, 0) < 1; });
}

Outcome EnsureFTUEFlagsSet::Process(Turn& turn) {
  turn.checkpoint();
  SetCompletedFTUEFlags(turn.db, turn.blob);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(EnsureFTUEFlagsSet);
