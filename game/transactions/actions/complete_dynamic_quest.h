// Completes a dynamic quest whose items are all collected, and pays its reputation.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ProtoDynamicQuest;

struct CompleteDynamicQuest final : TimedAction<Loss::Major> {
  std::string QuestId;

  CompleteDynamicQuest() = default;
  // For the current quest. Throws BadArgument if there is none.
  CompleteDynamicQuest(const PlayerBlob& blob, const base::OffsetDate& timestamp);

  static bool IsQuestCompletable(const PlayerBlob& blob, const ProtoDynamicQuest& quest);

  std::string ToString() const override { return DescribeAction("CompleteDynamicQuest", QuestId); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CompleteDynamicQuest, TimeBasedTransaction, 440);
