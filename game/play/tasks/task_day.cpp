#include "game/play/tasks/task_day.h"

#include "base/data/saturating_add.h"
#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/city/board/city_session.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/play/tasks/daily_task_text.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/processor/detached.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/pickups/purse.h"

namespace game {

CountStat DailyTasksCount(const IProtoDatabase& db, const PlayerBlob& blob, const char* phylum,
                          const base::OptText& kind, const base::OptText& goal) {
  return {.counter = "dialog",
          .kingdom = "daily_quest",
          .phylum = phylum,
          .class_ = kind,
          .family = goal,
          .genus = std::to_string(DailyTaskHelper::CalculateCityScore(db, blob))};
}

TaskDay::TaskDay(const CitySession& session, GameboardModel& board, const Purse& purse)
    : session_(session), board_(board), purse_(purse) {
  for (base::Event<>* event : SaveReplacedEvents(*session.Processor))
    subscriptions_ += event->on([this] { UnshownPrizes.clear(); });
}

void TaskDay::Begin() {
  watchRoutine_.stop();
  watchRoutine_ = session_.StartRoutine(watch());
}

double TaskDay::SecondsLeft() const {
  constexpr double kDaySeconds = 24 * 60 * 60;
  const auto now = base::offsetNow();
  const double elapsedSeconds = (now - session_.LocalBlob.DailyTaskStartTime.Value()).totalSeconds();
  return kDaySeconds - std::max(elapsedSeconds, 0.0);  // the device's clock may have been ahead
}

// Also before the first day: what the player does before opening the tasks counts for them.
bool TaskDay::isOver() const {
  const PlayerBlob& blob = session_.LocalBlob;
  const bool hasTasks = !blob.DailyTasks.empty() || blob.GetFlag("dailytasks") > 0;
  return hasTasks && SecondsLeft() <= 0;
}

// The tasks change at 10:00 UTC, and the action takes the date from the clock it is given, so this clock shows midnight
// then. With UTC, players who came before 10:00 would keep their tasks for more than a day.
static base::OffsetDate clockOfTasks() {
  constexpr int kUtcOffsetMinutes = -10 * 60;
  return base::offsetNow().withOffset(kUtcOffsetMinutes);
}

void TaskDay::ReplaceTasks(std::function<void()> onDone) const {
  if (board_.IsVisiting()) return;
  CommitDetached(session_.Processor, std::make_shared<RefreshDailyTasks>(clockOfTasks()), std::move(onDone));
}

void TaskDay::Collect(int32_t index) const {
  if (board_.IsVisiting()) return;
  const auto& tasks = session_.LocalBlob.DailyTasks;
  const bool isTask = index >= 0 && static_cast<size_t>(index) < tasks.size();
  const base::OptText goal = isTask ? tasks[static_cast<size_t>(index)]->GoalId : std::nullopt;
  const CountStat count =
      DailyTasksCount(session_.ProtoDB, session_.LocalBlob, "collect", index == kChest ? "quest" : "task", goal);
  board_.BankEarnings();  // first, or the city's last earnings would find the purse full
  CommitDetached(session_.Processor, std::make_shared<CompleteDailyTask>(index, base::offsetNow()),
                 [count] { TrackCount(count); });
}

bool TaskDay::isChestUncollected() const {
  const PlayerBlob& blob = session_.LocalBlob;
  const auto collected =
      std::ranges::count_if(blob.DailyTasks, [](const TaskPtr& task) { return task && task->Collected.Value(); });
  const size_t doneCount = static_cast<size_t>(collected) + CompletedTasks(blob).size();
  return doneCount > 0 && doneCount == blob.DailyTasks.size() && !blob.DailyTasksRewardCollected.Value();
}

DooberWorker::Winnings TaskDay::uncollectedPrizes() const {
  DooberWorker::Winnings prizes;
  const auto add = [&](const std::string& item, int32_t amount) {
    if (amount > 0) prizes.set(item, base::saturatingAdd(prizes.valueOr(item, 0), amount));
  };
  for (const TaskPtr& task : CompletedTasks(session_.LocalBlob)) {
    const ProtoDailyTaskReward* prize = TaskText(session_.ProtoDB, task.get()).Prize();
    for (const ProtoDailyTaskRewardPair& grant : prize ? prize->grant : std::vector<ProtoDailyTaskRewardPair>())
      add(grant.item, grant.amount);
  }
  if (isChestUncollected()) add(kCoin, CompleteDailyTask::kBonusCoins);
  return prizes;
}

void TaskDay::StartNext(std::function<void()> onDone) {
  if (*isChanging_ || board_.IsVisiting()) return;
  *isChanging_ = true;
  const PlayerBlob& blob = session_.LocalBlob;
  const bool hasChest = isChestUncollected();
  for (const auto& [item, amount] : uncollectedPrizes()) {
    const int32_t arrives = item == kCoin ? std::min(amount, purse_.RoomForGift()) : amount;
    if (arrives > 0) UnshownPrizes.set(item, base::saturatingAdd(UnshownPrizes.valueOr(item, 0), arrives));
  }
  const std::vector<TaskPtr> completed = CompletedTasks(blob), tasks = blob.DailyTasks;
  for (size_t i = 0; i < tasks.size(); ++i) {
    if (std::ranges::find(completed, tasks[i]) != completed.end()) Collect(static_cast<int32_t>(i));
  }
  if (hasChest) Collect(kChest);
  ReplaceTasks([isChanging = isChanging_, onDone = std::move(onDone)] {
    *isChanging = false;
    if (onDone) onDone();
  });
}

// Not during a lesson, as its changes may be undone.
bool TaskDay::canChangeTasks() const {
  const bool isLessonOn = session_.Processor->GetSuspendStateWithoutWaiting() == SuspendState::Suspended;
  return !*isChanging_ && !isLessonOn && !board_.IsVisiting();
}

// The offline earnings come before yesterday's prizes, as the player waits for them.
bool TaskDay::MayEnd() const {
  return canChangeTasks() && SecondsLeft() <= 0 && (!board_.AreOfflineEarningsWaiting() || uncollectedPrizes().empty());
}

// A task may be left from last evening, when the town was smaller. Its prize does not grow while the player keeps
// playing, as a town that has just begun would be flooded with coins.
bool TaskDay::hasOutgrownPrizes() const {
  constexpr double kNightSeconds = 4 * 60 * 60;
  if (!board_.AreOfflineEarningsWaiting() || !canChangeTasks() || isOver()) return false;
  const base::TimeSpan away = base::offsetNow() - board_.City()->LastBankTime.Value();
  return away.totalSeconds() >= kNightSeconds &&
         RefreshDailyTasks::HasOutgrownReward(session_.ProtoDB, session_.LocalBlob);
}

// If the counters could not wait, they already include it.
void TaskDay::ShowPrizes(const CitySystems& systems, const DooberWorker::Anchor& from) {
  const auto prizes = std::make_shared<DooberWorker>(systems, std::exchange(UnshownPrizes, {}));
  if (const auto counterHold = frozenCounters_.lock())
    prizes->Run(from, {}, [counterHold] {});
  else
    prizes->FlyWithoutCounting(from);
}

// Asks the server first: the player may have begun the next day on another device, and new tasks would discard that
// progress. Offline, the day begins here.
engine::Routine TaskDay::watch() {
  constexpr double kAnswerSeconds = 5;
  constexpr float kRetrySeconds = 10;
  constexpr double kFlightSeconds = 8;
  while (true) {
    const engine::Wait dayEnd([this] { return (isOver() && MayEnd()) || hasOutgrownPrizes(); });
    co_yield dayEnd;
    if (!isOver()) {
      ReplaceTasks();
      co_yield engine::Seconds{kRetrySeconds};
      continue;
    }
    const auto pullTask = session_.Processor->PullAsync();
    const engine::Wait answered([pullTask, latestAt = engine::frameTime().now + kAnswerSeconds] {
      return pullTask.ended() || engine::frameTime().now >= latestAt;
    });
    co_yield answered;
    const bool isTooOld =
        pullTask.succeeded() && pullTask.value().ResultType == PullResultType::RemoteBlobRequiresClientUpgrade;
    if (!isTooOld && MayEnd()) {
      // The counters wait until the prizes arrive, but not for long if nothing can be shown now.
      const auto counterHold = std::make_shared<base::Hold>(board_.FreezeInventory(uncollectedPrizes().keys()));
      frozenCounters_ = counterHold;
      StartNext();
      const engine::Wait flies([this, latestAt = engine::frameTime().now + kFlightSeconds] {
        return UnshownPrizes.empty() || engine::frameTime().now >= latestAt;
      });
      co_yield flies;
    }
    co_yield engine::Seconds{kRetrySeconds};
  }
}

}  // namespace game
