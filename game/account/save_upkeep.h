// Tells the player's save what this phone and this release know better: the language he reads, in which his friends'
// messages then come, and flags that quests behind him grant only since the latest content.
#pragma once

#include "base/data/event.h"

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;

class SaveUpkeep {
 public:
  SaveUpkeep(ClientTransactionProcessor& processor, const IProtoDatabase& db) : processor_(processor), db_(db) {}
  void Begin();  // once the save is there

 private:
  void tellLanguage();
  void grantFlags();

  ClientTransactionProcessor& processor_;
  const IProtoDatabase& db_;
  base::Subscriptions following_;
};

}  // namespace game
