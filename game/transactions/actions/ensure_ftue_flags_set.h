// Sets the flags that the quests finished so far have earned, in case some are missing.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct ProtoQuest;

struct EnsureFTUEFlagsSet final : Action<Loss::Trivial> {
  EnsureFTUEFlagsSet() = default;

  static void SetCompletedFTUEFlags(const IProtoDatabase& db, PlayerBlob& blob);
  static void SetFlags(const ProtoQuest& quest, PlayerBlob& blob);  // those of one quest's rewards
  // Whether running this would change anything: a later release may give a flag to a quest that is done already.
  static bool AreFlagsMissing(const IProtoDatabase& db, const PlayerBlob& blob);

  std::string ToString() const override { return shown("EnsureFTUEFlagsSet"); }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_BELOW(EnsureFTUEFlagsSet, Transaction, 415);
