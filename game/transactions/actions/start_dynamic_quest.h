// Starts the next dynamic quest, which asks for collected items.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct StartDynamicQuest final : Action<Loss::Major> {
  std::string QuestId;

  StartDynamicQuest() = default;
  // For the next quest. Throws BadArgument if there is none.
  StartDynamicQuest(const IProtoDatabase& db, const PlayerBlob& blob);

  // Goes through all quests in random order; a new round never begins with the last quest of the previous one.
  static base::OptText GetNextDynamicQuestId(const IProtoDatabase& db, const PlayerBlob& blob);
  // `completed`: quests of the current round; null starts a new one. If there is no other quest, `last` is returned
  // again.
  static base::OptText GetNextDynamicQuestId(const IProtoDatabase& db, const std::vector<base::OptText>* completed,
                                             const std::string& last, int32_t seed);
  static int32_t GetNextDynamicQuestSeed(int32_t seed) { return (seed + 1) % 2147483646; }

  std::string ToString() const override { return DescribeAction("StartDynamicQuest", QuestId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(StartDynamicQuest, Transaction, 485);
