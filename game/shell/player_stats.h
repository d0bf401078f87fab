// What is told of a player beyond single events: milestones, once in his life, and how his daily tasks go.
#pragma once

#include <string>
#include <vector>

#include "base/tasks/task.h"

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;
class PlayerBlob;
class Scheduler;

// Once for each player: his save remembers it under this name.
base::Task<> TrackMilestone(ClientTransactionProcessor& processor, std::string milestone, std::string value = "1");

class StatManager {
 public:
  StatManager(const IProtoDatabase& db, const PlayerBlob& blob, Scheduler& scheduler);  // which all outlive this
  void CheckDailyTasks();

 private:
  enum class State { Normal, Ready, Complete };
  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::vector<State> seen_;
};

}  // namespace game
