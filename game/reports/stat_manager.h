// Statistics that the game sends by itself: that the player's daily tasks are ready, and milestones that count only
// once per player.
#pragma once

#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/tasks/task.h"

namespace game {

class IProtoDatabase;
class PlayerBlob;
struct CityRoot;

class StatManager {
 public:
  StatManager(const IProtoDatabase& db, const PlayerBlob& blob);  // both must outlive this

  // Reported once per player on all devices, as the save remembers it; with `isRepeatingMilestone` each time. Finishes
  // when the milestone is reported and remembered, or need not be.
  static base::Task<> TrackMilestone(const CityRoot* root, std::string milestone, std::string value,
                                     bool isRepeatingMilestone = false);

 private:
  enum class State { NORMAL, READY, COMPLETE };
  std::vector<State> taskStates() const;
  void watchTasks();
  void reportChanges();

  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::vector<State> lastTaskStates_;
  base::Subscriptions blobSubscriptions_, taskSubscriptions_;
};

}  // namespace game
