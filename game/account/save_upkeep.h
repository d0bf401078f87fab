// Updates the player's save with what this phone and this release know better: the player's language, which friends'
// messages then use, and flags that completed quests grant only in newer content.
#pragma once

#include "base/data/event.h"

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;

class SaveUpkeep {
 public:
  SaveUpkeep(ClientTransactionProcessor& processor, const IProtoDatabase& db) : processor_(processor), db_(db) {}
  void Begin();  // once the save is loaded

 private:
  void saveLanguage();
  void grantFlags();

  ClientTransactionProcessor& processor_;
  const IProtoDatabase& db_;
  base::Subscriptions subscriptions_;
};

}  // namespace game
