// The day of the daily tasks. When it is over, finished tasks are paid and new ones drawn, even while the player is
// playing or has not opened the list.
#pragma once

#include "base/data/event.h"
#include "engine/scene/routine.h"
#include "game/ui/pickups/doober_worker.h"

namespace game {

class CitySystems;
class GameboardModel;
class IProtoDatabase;
class PlayerBlob;
class Purse;
struct CitySession;
struct CountStat;

class TaskDay {
 public:
  TaskDay(const CitySession& session, GameboardModel& board, const Purse& purse);
  ~TaskDay() { watchRoutine_.stop(); }
  TaskDay(const TaskDay&) = delete;

  void Begin();                                                // starts checking for the end of the day
  double SecondsLeft() const;                                  // negative once it is over
  bool MayEnd() const;                                         // the time is up, and nothing else comes first
  void StartNext(std::function<void()> onDone = {});           // ends the day and begins the next
  void ReplaceTasks(std::function<void()> onDone = {}) const;  // draws other tasks, or only their prizes
  void Collect(int32_t index) const;                           // collects the prize of a task, or of `kChest`
  static constexpr int32_t kChest = -1;

  DooberWorker::Winnings UnshownPrizes;  // prizes of the last day: paid, but not shown yet
  void ShowPrizes(const CitySystems& systems, const DooberWorker::Anchor& from);

 private:
  bool isOver() const;
  bool isChestUncollected() const;
  DooberWorker::Winnings uncollectedPrizes() const;
  bool canChangeTasks() const;
  bool hasOutgrownPrizes() const;
  engine::Routine watch();

  const CitySession& session_;
  GameboardModel& board_;
  const Purse& purse_;
  const std::shared_ptr<bool> isChanging_ = std::make_shared<bool>(false);
  engine::RoutineRef watchRoutine_;
  std::weak_ptr<base::Hold> frozenCounters_;  // held until the prizes are shown
  base::Subscriptions subscriptions_;
};

// What the statistics are told about the use of the tasks' sheet.
CountStat DailyTasksCount(const IProtoDatabase& db, const PlayerBlob& blob, const char* phylum,
                          const base::OptText& kind = {}, const base::OptText& goal = {});

}  // namespace game
