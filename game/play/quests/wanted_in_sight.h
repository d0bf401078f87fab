// If what a quest asks for waits on a roof outside the screen or below a button, moves the camera there once.
#pragma once

#include <string>

#include "base/data/event.h"
#include "engine/scene/routine.h"

namespace game {

struct CityRoot;

class WantedInSight {
 public:
  explicit WantedInSight(const CityRoot& root) : root_(root) {}
  ~WantedInSight() { showRoutine_.stop(); }
  void Begin();
  void Forget() { shownForQuest_.clear(); }  // for another player, who has the same quests

 private:
  void checkForWanted();
  engine::Routine showWanted();
  const CityRoot& root_;
  base::Subscriptions following_;
  engine::RoutineRef showRoutine_;
  std::string shownForQuest_;  // the quest for which it was shown
};

}  // namespace game
