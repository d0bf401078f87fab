// The day of the tasks. When it is over, what was done for them is paid, and others take their place: also for somebody
// who plays on, or has yet to look at them.
#pragma once

#include "engine/scene/routine.h"
#include "game/ui/pickups/reward_run.h"

namespace base {
struct OffsetDate;
}

namespace game {

class TaskDay {
 public:
  TaskDay(const ModelRoot& root, engine::SceneObject& host) : root_(root), host_(host) {}  // which outlives this
  ~TaskDay() { watching_.stop(); }
  TaskDay(const TaskDay&) = delete;

  void Begin();                                       // from now on it ends by itself
  double SecondsLeft() const;                         // below 0 once it is over
  void Turn(std::function<void()> ended = {});        // to the next one
  void Draw(std::function<void()> ended = {}) const;  // other tasks
  void Collect(int32_t index) const;                  // a task's prize; below 0: the chest

  DooberWorker::Winnings Brought;  // by the last day when it went: paid already, and not yet seen
  void ShowBrought(const DooberWorker::Anchor& from);
  bool Brings() const;  // something is still to be seen, or on its way

 private:
  bool isOver() const;
  bool owesChest() const;
  DooberWorker::Winnings owed() const;
  bool mayEnd() const;
  engine::Routine watch();

  const ModelRoot& root_;
  engine::SceneObject& host_;
  const std::shared_ptr<bool> turning_ = std::make_shared<bool>(false);
  engine::RoutineRef watching_;
  std::weak_ptr<base::Hold> countersWait_;  // for what was brought
  std::weak_ptr<DooberWorker> arriving_;
};

// How the player uses the sheet of the tasks.
void TrackDailyTasks(const char* phylum, const base::OptText& kind = {}, const base::OptText& goal = {});

}  // namespace game
