// Helps the player find the points that a quest asks for: if they wait on a roof outside the screen or below a button,
// the camera moves there once.
#pragma once

#include <string>

#include "base/data/event.h"
#include "engine/scene/routine.h"

namespace game {

struct CityRoot;
struct ProtoQuest;

class QuestPointsFinder {
 public:
  explicit QuestPointsFinder(const CityRoot& root) : root_(root) {}
  ~QuestPointsFinder() { showRoutine_.stop(); }
  void Begin();
  void LeavePointFor(const ProtoQuest& quest);  // call when a quest begins; does nothing if it asks for more than one
  void Forget() { shownForQuestId_.clear(); }   // for another player, who has the same quests

 private:
  void checkForPoints();
  engine::Routine showPoints();
  const CityRoot& root_;
  base::Subscriptions subscriptions_;
  engine::RoutineRef showRoutine_;
  std::string shownForQuestId_;  // the quest for which it was shown
};

}  // namespace game
