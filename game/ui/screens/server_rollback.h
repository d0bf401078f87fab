#pragma once

namespace game {

class IProtoDatabase;

// Whether players are told that the server rejected much of their progress.
bool IsServerRollbackMessageEnabled(const IProtoDatabase& db);
void ShowServerRollback(const IProtoDatabase& db);  // if the definitions enable it

}  // namespace game
