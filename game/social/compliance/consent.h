// What the player has agreed to. The save remembers the accepted terms; until they are this game's, the player is asked
// at each start, and nothing is reported about how they play.
#pragma once

#include <functional>

#include "base/data/event.h"
#include "base/tasks/task.h"

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;
class PlayerBlob;

int32_t AcceptedTerms(const PlayerBlob& blob);  // 0: none yet
bool HasAcceptedTerms(const PlayerBlob& blob, const IProtoDatabase& db);
base::Task<bool> AcceptTerms(ClientTransactionProcessor& processor);  // whether it is in the save now

// Set by rehearsals and tests whose player agreed long ago: accepts without asking.
bool& AcceptsTermsUnasked();

// Calls `changed` at once, and again at each change, also when another save is loaded.
class ConsentObserver {
 public:
  ConsentObserver(const PlayerBlob& blob, const IProtoDatabase& db, std::function<void(bool agreed)> changed);

 private:
  base::Subscription flagsSubscription_;
};

}  // namespace game
