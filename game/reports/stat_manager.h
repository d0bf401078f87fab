// What the game tells of a player by itself: that his tasks of the day are ready, and what counts only once for each
// player.
#pragma once

#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/tasks/task.h"

namespace game {

class IProtoDatabase;
class PlayerBlob;
struct ModelRoot;

class StatManager {
 public:
  StatManager(const IProtoDatabase& db, const PlayerBlob& blob);  // outlive this

  // Once for each player, whichever device he plays on: his save remembers it. With `isRepeatingMilestone` each time.
  // Ends when it is told and remembered, or need not be.
  static base::Task<> TrackMilestone(const ModelRoot* root, std::string milestone, std::string value,
                                     bool isRepeatingMilestone = false);

 private:
  enum class State { NORMAL, READY, COMPLETE };
  std::vector<State> states() const;
  void watchTasks();
  void check();

  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::vector<State> known_;
  base::Subscriptions following_, ofTasks_;
};

}  // namespace game
