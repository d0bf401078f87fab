/*
 * Drives the daily task sheet: its rows, the chest for collecting them all, and the screen that
 * holds it. A row shows the task at its index and passes collecting to the dialog, which forwards
 * it to TaskDay. updateDay turns the save and the refresh flag into one daily state, from which
 * the labels and the chest follow. Payouts keep a fixed order: check the purse, freeze the
 * counters through flyToCounters, then let TaskDay collect. Requests for new tasks end either in
 * refreshCallback or in a changed start time, and both clear the refresh flag.
 */
#include "game/play/tasks/daily_tasks.h"

#include "base/data/saturating_add.h"
#include "base/tasks/clock.h"
#include "base/text/number.h"
#include "engine/scene/safely.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/loot.h"
#include "game/data/schedule/timeline.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/tasks/delivery.h"
#include "game/play/tasks/task_day.h"
#include "game/play/tasks/task_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/full_purse.h"

namespace game {

using engine::SceneObject;

namespace {

// Null between two sessions.
TaskDay* taskDay() {
  const ModelRoot* root = ModelRoot::Current();
  return root ? root->TaskDay : nullptr;
}

// A null task or one without a prize yields 0. Several coin grants add up, stopping at the largest
// value instead of overflowing.
int32_t coinsFor(const IProtoDatabase& db, const DailyTaskData* task) {
  int32_t coins = 0;
  const ProtoDailyTaskReward* prize = TaskText(db, task).Prize();
  for (const ProtoDailyTaskRewardPair& grant : prize ? prize->grant : std::vector<ProtoDailyTaskRewardPair>()) {
    if (grant.item == kCoin) coins = base::saturatingAdd(coins, grant.amount);
  }
  return coins;
}

// The winnings fly to their counters. These stand still until the winnings have landed, even though the save has
// changed already.
void flyToCounters(const CitySystems& systems, const DooberWorker::Winnings& winnings,
                   const engine::Ref<SceneObject>& from, const DooberWorker::Pauses& pauses,
                   std::function<void()> landed = {}) {
  // Callers have to start the flight before the save changes, or the counters would jump ahead of
  // it. The hold is shared with the landing callback and lives as long as that does.
  const auto counterHold = std::make_shared<base::Hold>(systems.GameboardModel->FreezeInventory(winnings.keys()));
  std::make_shared<DooberWorker>(systems, winnings)
      ->Run([from](const std::string&) { return from.get(); }, pauses,
            [counterHold, landed = std::move(landed)] {
              if (landed) landed();
            });
}

}  // namespace

// ---- one task ------------------------------------------------------------------------------------------------------

void DailyTaskCellViewModel::onStarted() {
  root_ = ModelRoot::Current();
  Initialize();
  if (!root_ || !root_->LocalPlayerInfo) return;
  listen(root_->LocalPlayerInfo->Blob.DailyTaskStartTime.Changed, [this] { showTask(); });
  showTask();
}

// Binds the row to the task at its index, at the start and again when the day changes. The old
// subscriptions end first, so that the task shown before no longer updates this row.
void DailyTaskCellViewModel::showTask() {
  subscriptions_.end();
  const auto& tasks = root_->LocalPlayerInfo->Blob.DailyTasks;
  const auto row = static_cast<size_t>(index);
  task_ = row < tasks.size() ? tasks[row] : nullptr;
  if (task_) {
    subscriptions_ += task_->Progress.Changed.on(engine::safely([this] {
      NotifyPropertiesChanged({"GetCurrentProgress", "GetDone", "GetRatio", "IsReady", "GetState"});
    }));
    subscriptions_ += task_->Collected.Changed.on(engine::safely([this] {
      NotifyPropertiesChanged({"IsComplete", "GetState"});
      if (dialog_) dialog_->HandleDailyTaskCompleted();
    }));
  }
  object().setActive(task_ != nullptr);  // some days have fewer tasks than rows
  NotifyAllPropertiesChanged();
}

TaskText DailyTaskCellViewModel::taskText() const {
  return task_ ? TaskText(*root_->ProtoDB, task_.get()) : TaskText();
}

float DailyTaskCellViewModel::GetRatio() const {
  return GetAsked() > 0 ? static_cast<float>(GetDone()) / static_cast<float>(GetAsked()) : 0;
}

std::string DailyTaskCellViewModel::GetIcon() const {
  const ProtoDailyTaskGoal* goal = Goal();
  return goal ? goal->icon : "";
}

std::string DailyTaskCellViewModel::GetRewards() const {
  const ProtoDailyTaskReward* prize = taskText().Prize();
  std::string line;
  for (const ProtoDailyTaskRewardPair& grant : prize ? prize->grant : std::vector<ProtoDailyTaskRewardPair>()) {
    const auto* item = root_->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(grant.item);
    // An unknown item or an empty grant is left out and leaves no gap in the line.
    if (!item || grant.amount <= 0) continue;
    const std::string amount = base::toText(int64_t{grant.amount}, "N0", PlayersCulture());  // there is room for it
    line += (line.empty() ? "" : "   ") + ("<sprite name=\"" + item->FontSprite + "\"> +" + amount);
  }
  return line;
}

// Pays out a finished task. The purse is checked first, and nothing changes if it is full. The
// flight starts next, so that the counters are held, and then TaskDay collects through the dialog.
void DailyTaskCellViewModel::Collect() {
  if (!dialog_ || GetState() != State::READY) return;
  if (TellIfPurseFull(*root_->Purse, coinsFor(*root_->ProtoDB, task_.get()))) return;
  const ProtoDailyTaskReward* prize = taskText().Prize();
  std::vector<ProtoDailyTaskRewardPair> paid = prize ? prize->grant : std::vector<ProtoDailyTaskRewardPair>();
  std::erase_if(paid, [](const ProtoDailyTaskRewardPair& grant) { return grant.amount <= 0; });
  DooberWorker::Winnings winnings;
  // winnings has one amount per item, so two grants of the same item are added: 50 and 30 give 80.
  // paid keeps them apart for the texts below.
  for (const ProtoDailyTaskRewardPair& grant : paid)
    winnings.set(grant.item, base::saturatingAdd(winnings.valueOr(grant.item, 0), grant.amount));
  if (!paid.empty()) flyToCounters(*root_->Systems, winnings, flyOffAnchor, {.atOnce = true});
  dialog_->HandleDailyTaskCollect(index);
  const Flyoff* last = nullptr;
  // Runs backwards, because each text has to keep left of the one after it, which must exist by
  // then. For the grants A and B, the text of B comes first, then that of A to its left.
  for (auto grant = paid.rbegin(); flyOffAnchor && grant != paid.rend(); ++grant)
    last = dialog_->ShowFlyOff(*flyOffAnchor, "DailyTaskFlyoff_" + grant->item, grant->amount, last);
}

void DailyTaskCellViewModel::Go() {
  const ProtoDailyTaskGoal* goal = Goal();
  if (dialog_ && goal && !dialog_->GoTo(*goal)) OpenRewardTooltip();  // nowhere to go, so explain the task
}

void DailyTaskCellViewModel::OpenRewardTooltip() {
  FullTitle = taskText().Write("_desc");
  FullDetails = taskText().Write("_details");
  if (dialog_) dialog_->ShowTaskTooltip(*this);
}

// ---- the day -------------------------------------------------------------------------------------------------------

void DynamicQuestDialogViewModel::Initialize(const CityRoot& root) {
  root_ = &root;
  listen(root_->GameboardModel->DynamicQuestId.ChangedValue,
         [this](const auto& change) { questChanged(change.OldValue); });
  listen(root_->LocalPlayerInfo->Blob.DailyTaskStartTime.Changed, [this] {
    // A new start time means that the new tasks are here: the refresh is over and the chest can be
    // requested again.
    isRefreshing_ = isChestRequested_ = false;
    updateDay();
  });
  listen(root_->LocalPlayerInfo->Blob.DailyTasksRewardCollected.Changed, [this] { updateDay(); });
  listen(root_->ScreenRequests->CanPlayAtNeighbours.Changed, [this] { updateHint(); });
  showQuest();
  updateDeliveryState();
  updateHint();
  // Gives the rows their dialog; without one, Collect and Go do nothing.
  object().each<DailyTaskCellViewModel>([this](DailyTaskCellViewModel& row) { row.SetDialog(*this); },
                                        engine::Search::All);
  // Before :: the name means the action class, while the call runs this model's own method. That
  // sets isRefreshing_, so the updateDay below reports REFRESH while the tasks are awaited.
  if (RefreshDailyTasks::MayDrawAgain(root_->LocalPlayerInfo->Blob)) RefreshDailyTasks();
  updateDay();
}

void DynamicQuestDialogViewModel::onEnabled() {
  ScreenModel::onEnabled();
  start(countdown());
}

engine::Routine DynamicQuestDialogViewModel::countdown() {
  while (true) {
    NotifyPropertyChanged("GetDailyTaskSeconds");
    const bool isPlaying = IsInitialized() && taskDay();  // false while the game restarts
    // Repeats each second after the time is up, as MayEnd can still refuse. Once a request is
    // under way, isRefreshing_ keeps it from being sent twice.
    if (isPlaying && GetDailyTaskSeconds() <= 0) updateDay();
    co_yield engine::RealSeconds{1};
  }
}

int32_t DynamicQuestDialogViewModel::GetDailyTaskSeconds() const {
  if (!taskDay()) return 0;
  // Converting a double beyond the range of int32_t is undefined, hence the limit of a billion
  // either way.
  return static_cast<int32_t>(std::clamp(taskDay()->SecondsLeft(), -1e9, 1e9));
}

int32_t DynamicQuestDialogViewModel::GetCollected() const {
  if (!root_) return 0;
  const auto& tasks = root_->LocalPlayerInfo->Blob.DailyTasks;
  return static_cast<int32_t>(
      std::count_if(tasks.begin(), tasks.end(), [](const TaskPtr& task) { return task && task->Collected.Value(); }));
}

// Getters only report the state; changes due to the time happen here.
void DynamicQuestDialogViewModel::updateDay() {
  // Needs a session, as taskDay() is null between two of them; countdown checks this beforehand.
  if (!isRefreshing_ && taskDay()->MayEnd()) {
    isRefreshing_ = true;
    taskDay()->StartNext(refreshCallback());
  }
  const auto& tasks = root_->LocalPlayerInfo->Blob.DailyTasks;
  // Without the first test an empty task list would count as all collected, as 0 equals 0.
  const bool hasCollectedAll = GetCollected() > 0 && GetCollected() == static_cast<int32_t>(tasks.size());
  const bool isChestCollected = root_->LocalPlayerInfo->Blob.DailyTasksRewardCollected.Value();
  // The first match wins. After the chest is taken all tasks are still collected, so COMPLETE has
  // to be tested before READY.
  dailyState_ = isRefreshing_      ? DailyTaskState::REFRESH
                : isChestCollected ? DailyTaskState::COMPLETE
                : hasCollectedAll  ? DailyTaskState::READY
                                   : DailyTaskState::NORMAL;
  NotifyPropertiesChanged({"GetDailyTaskState", "GetTaskLabelKey", "IsShortDay", "GetSheetHeight", "GetChestTitleKey",
                           "GetCollected", "HasOne", "HasTwo", "HasThree", "ChestWaits", "GetChestState",
                           "ShowsChestSum"});
}

std::string DynamicQuestDialogViewModel::GetTaskLabelKey() const {
  switch (dailyState_) {
    case DailyTaskState::NORMAL:
      return IsShortDay() ? "DailyTaskLabel_Two" : "DailyTaskLabel_Normal";
    case DailyTaskState::READY:
      return "DailyTaskLabel_Ready";
    case DailyTaskState::COMPLETE:
      return "DailyTaskLabel_Complete";
    case DailyTaskState::REFRESH:
      break;
  }
  return "";
}

int32_t DynamicQuestDialogViewModel::GetChestCoins() const { return CompleteDailyTask::kBonusCoins; }

DynamicQuestDialogViewModel::ChestState DynamicQuestDialogViewModel::GetChestState() const {
  // The request is tested first: the chest goes on opening although the save may already say that
  // it is collected.
  if (isChestRequested_) return ChestState::OPENS;
  return dailyState_ == DailyTaskState::COMPLETE ? ChestState::EMPTY : ChestState::CLOSED;
}

bool DynamicQuestDialogViewModel::ShowsChestSum() const {
  return dailyState_ == DailyTaskState::NORMAL && root_ && isChestWorthASum();
}

// False once a single task pays more.
bool DynamicQuestDialogViewModel::isChestWorthASum() const {
  // Equal pay still leaves the chest worth a sum: if it held 100, a task paying 100 would keep the
  // sum on show and one paying 101 would hide it.
  return std::ranges::none_of(root_->LocalPlayerInfo->Blob.DailyTasks, [this](const TaskPtr& task) {
    return coinsFor(*root_->ProtoDB, task.get()) > GetChestCoins();
  });
}

bool DynamicQuestDialogViewModel::IsShortDay() const {
  return root_ && root_->LocalPlayerInfo->Blob.DailyTasks.size() == 2;
}

float DynamicQuestDialogViewModel::GetSheetHeight() const {
  // A day with two tasks needs one row less: 950 - 174 = 776.
  constexpr float kFullHeight = 950, kRowHeight = 174;
  return IsShortDay() ? kFullHeight - kRowHeight : kFullHeight;
}

std::string DynamicQuestDialogViewModel::GetChestTitleKey() const {
  return IsShortDay() ? "DailyTask_Tooltip_Both" : "DailyTask_Tooltip_Title";
}

void DynamicQuestDialogViewModel::RefreshDailyTasks() {
  // Set before the call, or a callback that comes at once would find it false and the sheet would
  // stay in REFRESH.
  isRefreshing_ = true;
  taskDay()->ReplaceTasks(refreshCallback());
}

std::function<void()> DynamicQuestDialogViewModel::refreshCallback() {
  // Holds a Ref instead of a plain pointer, since the dialog may be gone when the tasks arrive.
  return [self = engine::Ref<DynamicQuestDialogViewModel>(this)] {
    // The flag is already false if DailyTaskStartTime changed first: that handler has cleared it
    // and updated the day.
    if (!self || !std::exchange(self->isRefreshing_, false)) return;
    // With no time left, updateDay could request the next day again right from this callback;
    // countdown tries again within a second instead.
    if (self->GetDailyTaskSeconds() > 0) self->updateDay();  // new tasks for the same day
  };
}

void DynamicQuestDialogViewModel::HandleDailyTaskCollect(int32_t index) {
  RaiseAudio("DailyTaskRewardCollect");
  taskDay()->Collect(index);
}

void DynamicQuestDialogViewModel::collectCrate() {
  // Blocks a second tap until the next day starts, and turns the chest to OPENS.
  isChestRequested_ = true;
  NotifyPropertyChanged("GetChestState");
  RaiseAudio("DailyQuestRewardCollect");
  constexpr float kReadSeconds = 1.2f;  // after all have landed
  flyToCounters(*root_->Systems, {{kCoin, GetChestCoins()}}, DooberAnchor, {.minimum = 1, .after = 0.25f},
                [self = engine::Ref<DynamicQuestDialogViewModel>(this)] {
                  const ModelRoot* root = ModelRoot::Current();
                  // The coins can land after the session has ended, which leaves no timeline to
                  // wait on. self is checked later, when the delay is over, as the dialog may
                  // close by then.
                  if (!root) return;
                  root->BogTimeline->Insert(kReadSeconds, [self] {
                    // Stay open while a delivery can be completed or its thanks are shown.
                    if (self && self->deliveryState_ == State::NORMAL) self->Close();
                  });
                });
  // Same rule as in ShowsChestSum: no sum is shown where a single task pays more.
  if (DooberAnchor && isChestWorthASum()) ShowFlyOff(*DooberAnchor, "DailyTaskFlyoff_Coin", GetChestCoins());
  taskDay()->Collect(TaskDay::kChest);
}

void DynamicQuestDialogViewModel::DailyTaskCollectCrate() {
  // TellIfPurseFull stands last because it may speak to the player, which makes sense just when
  // the chest could otherwise be opened.
  if (dailyState_ == DailyTaskState::READY && !isChestRequested_ && !TellIfPurseFull(*root_->Purse, GetChestCoins()))
    collectCrate();
}

// Returns the new text so that the caller can pass it as next for the left neighbour. Null without
// a prefab, or if the prefab has no FlyoffTextSimple.
const Flyoff* DynamicQuestDialogViewModel::ShowFlyOff(const SceneObject& anchor, const std::string& key, int32_t amount,
                                                      const Flyoff* next) const {
  if (!flyoffPrefab) return nullptr;
  // The copy becomes a sibling of the dialog, not its child, so it does not go away with the
  // dialog object.
  SceneObject& instance = engine::copy(*flyoffPrefab, object().parent(), engine::Attach::Fresh);
  instance.transform().setPosition(anchor.transform().position());
  auto* words = instance.below<FlyoffTextSimple>(engine::Search::All);
  if (!words) return nullptr;
  words->durationSeconds = 3;
  words->keepsInside = true;
  words->KeepLeftOf(next);
  words->Initialize(key, amount);
  return words;
}

// ---- the screen ----------------------------------------------------------------------------------------------------

namespace {

// Opens the sheet as a screen and records its use. root_ is a reference, so the root has to
// outlive the controller.
class DynamicQuestDialogController final : public Screen<DynamicQuestDialogViewModel> {
 public:
  explicit DynamicQuestDialogController(const CityRoot& root)
      : Screen({.id = "DynamicQuestDialog",
                .makeRoom =
                    [] {
                      return HoldRoom(
                          {.hiddenButtons = {pieces::kDebugButton}, .shownInstead = {pieces::kDebugButtonAlt}});
                    }},
               [&root](DynamicQuestDialogViewModel& model) { model.Initialize(root); }),
        root_(root) {}

  bool MayOpenDuringLesson() const override { return true; }

  void Enter() override {
    // While another city is being visited the screen leaves at once, before a delivery can be
    // started.
    if (root_.GameboardModel->IsVisiting()) return Exit();
    trackUse("view");
    // A delivery begins when the player first sees it; the daily tasks are there without one, too.
    if (Deliveries::HasNewDelivery(*root_.Systems))
      CommitDetached(root_.TransactionProcessor,
                     std::make_shared<StartDynamicQuest>(*root_.ProtoDB, root_.LocalPlayerInfo->Blob));
    Screen::Enter();
  }

  void Exit() override {
    trackUse("close");
    Screen::Exit();
  }

 private:
  void trackUse(const char* phylum) const {
    TrackCount(DailyTasksCount(*root_.ProtoDB, root_.LocalPlayerInfo->Blob, phylum));
  }
  const CityRoot& root_;
};

}  // namespace

void ShowDailyTasks() {
  ToDoList::Instance().Add(std::make_shared<DynamicQuestDialogController>(ModelRoot::Instance()));
}

void RegisterDailyTasks() { engine::registerComponents<DailyTaskCellViewModel, DynamicQuestDialogViewModel>(); }

}  // namespace game
