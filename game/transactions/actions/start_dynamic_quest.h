// Starts the next of the quests that ask for collected items.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct StartDynamicQuest final : Action<Loss::Major> {
  std::string QuestId;

  StartDynamicQuest() = default;
  // For the quest that is next. Throws BadArgument when there is none.
  StartDynamicQuest(const IProtoDatabase& db, const PlayerBlob& blob);

  // Goes through all quests in a shuffled order; a new round never begins with the quest that ended the last one.
  static base::OptText GetNextDynamicQuestId(const IProtoDatabase& db, const PlayerBlob& blob);
  // `completed`: of the present round; null begins a new one. When there is no other quest, `last` comes again.
  static base::OptText GetNextDynamicQuestId(const IProtoDatabase& db, const std::vector<base::OptText>* completed,
                                             const std::string& last, int32_t seed);
  static int32_t GetNextDynamicQuestSeed(int32_t seed) { return (seed + 1) % 2147483646; }

  std::string ToString() const override { return shown("StartDynamicQuest", QuestId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_BELOW(StartDynamicQuest, Transaction, 485);
