// Sets missing flags of the completed quests.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ProtoQuest;

struct EnsureFTUEFlagsSet final : Action<Loss::Trivial> {
  EnsureFTUEFlagsSet() = default;

  static void SetCompletedFTUEFlags(const IProtoDatabase& db, PlayerBlob& blob);
  static void SetFlags(const ProtoQuest& quest, PlayerBlob& blob);  // flags of one quest's rewards
  // Whether this action would change anything: a later release may add a flag to a quest that is already completed.
  static bool AreFlagsMissing(const IProtoDatabase& db, const PlayerBlob& blob);

  std::string ToString() const override { return DescribeAction("EnsureFTUEFlagsSet"); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }  // without them, it sets nothing
};

}  // namespace game

CITY_FIELDS_DERIVED(EnsureFTUEFlagsSet, Transaction, 415);
