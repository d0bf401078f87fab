// What the player has agreed to. His save remembers the terms that he has accepted; until they are those of this game,
// he is asked at each start, and nobody is told how he plays.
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
base::Task<bool> AcceptTerms(ClientTransactionProcessor& processor);  // whether his save has it now

// Set by rehearsals and tests that play as somebody who has agreed long ago: he does it without being asked.
bool& AgreesUnasked();

// Tells at once, and again whenever it changes: with another save, too.
class Consent {
 public:
  Consent(const PlayerBlob& blob, const IProtoDatabase& db, std::function<void(bool agreed)> tell);

 private:
  base::Subscription changed_;
};

}  // namespace game
