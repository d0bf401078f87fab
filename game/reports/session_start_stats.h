// Statistics at the start of a session, sent once after the start and again when the player returns to the game: money,
// people and score, projects, and every city's buildings and land.
#pragma once

#include <functional>

#include "base/tasks/life.h"
#include "base/tasks/task.h"

namespace game {

class LocalPlayerInfo;
class ClientTransactionProcessor;
class IProtoDatabase;

class SessionStartStats {
 public:
  // `isConnected`: the player is logged in, or has been before.
  SessionStartStats(const IProtoDatabase& db, const LocalPlayerInfo& player, ClientTransactionProcessor& processor,
                    std::function<bool()> isOnline, std::function<bool()> isConnected)
      : db_(db),
        player_(player),
        processor_(processor),
        isOnline_(std::move(isOnline)),
        isConnected_(std::move(isConnected)) {}

  base::Task<> LogSessionStartStats();
  void LogSessionStartStatsSafe();  // logs errors instead of throwing

 private:
  const IProtoDatabase& db_;
  const LocalPlayerInfo& player_;
  ClientTransactionProcessor& processor_;
  const std::function<bool()> isOnline_, isConnected_;
  base::Life life_;
};

}  // namespace game
