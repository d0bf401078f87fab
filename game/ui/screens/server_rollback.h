#pragma once

namespace game {

class IProtoDatabase;

// Whether a player is told at all that the server has taken much of what he did.
bool IsServerRollbackMessageEnabled(const IProtoDatabase& db);
void ShowServerRollback(const IProtoDatabase& db);  // if the definitions want it told

}  // namespace game
