// The button for the daily tasks. A note introduces it, and appears again when a task is done or when yesterday's
// prizes are left.
#include <set>
#include <sstream>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/notice_order.h"
#include "game/play/tasks/daily_task_text.h"
#include "game/play/tasks/delivery.h"
#include "game/play/tasks/task_day.h"
#include "game/play/tasks/task_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/processor/save_replaced.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

// Model of the button and its note. Changes of tasks, delivery, flags or day end in updateState,
// which recomputes GetState, shows or hides the button and picks at most one note. showNote sets
// news_ and starts showNoteWhenFree, which waits for its turn, shows the note until it counts as
// read and calls updateState again for what came up meanwhile. notifiedGoals_ prevents repeats: a
// goal enters it when its note is picked, but reaches the preferences through saveNotifiedGoals,
// after the note has run or when the list opens.
class DynamicQuestButtonViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { OFFSCREEN, NEW, ONSCREEN, COMPLETE };
  enum class ToastState : int32_t { OFFSCREEN, TASKCOMPLETE, QUESETCOMPLETE };
  float initialCooldownSeconds = 2, cooldownSeconds = 2;
  std::string flag;  // the player's flag that unlocks the tasks

  State GetState() const;
  bool ShouldShowNotif() const { return GetState() == State::NEW; }  // a delivery that the player has not seen yet
  // Constant, as the note is moved in and out by HUDTween instead.
  ToastState GetToastState() const { return ToastState::OFFSCREEN; }
  std::string GetToastLocKey() const;
  std::string GetToastText() const;
  int32_t GetToastTaskTargetProgress() const { return taskText().Target(); }
  int32_t GetToastTaskLevel() const { return taskText().Level(); }
  sdk::localization::TokenPtr GetToastTaskCritterToken() const { return taskText().Critter(); }
  sdk::localization::TokenPtr GetToastTaskBuildingToken() const { return taskText().Building(); }
  sdk::localization::TokenPtr GetToastTaskItemToken() const { return taskText().Item(); }
  sdk::localization::TokenPtr GetToastTaskTypeToken() const { return taskText().Type(); }
  void OpenDynamicQuestDialog();
  void onStarted() override;

 private:
  TaskText taskText() const { return root_ ? TaskText(*root_->ProtoDB, taskInNote_.get()) : TaskText(); }
  const ProtoDynamicQuest* quest() const;
  bool hasTasks() const;
  bool isDeliveryReady() const;
  std::vector<std::string> reachedGoals() const;  // not collected yet
  void saveNotifiedGoals();
  void loadNotifiedGoals();
  void resetForOtherSave();
  void updateState();
  void followTasks();
  void followQuest();
  engine::Routine coolDown(float seconds);
  enum class News { Task, Yesterday, FirstDay };  // subject of the note
  void showNote(News news);
  engine::Routine showNoteWhenFree();
  void showYesterdaysPrizes();

  const CityRoot* root_ = nullptr;
  base::Subscriptions taskSubscriptions_, deliverySubscriptions_;
  bool isCoolingDown_ = false, isShowingNote_ = false;
  bool isKnown_ = true;     // the player has seen the button before
  bool hasLooked_ = false;  // at the list, before the note appeared
  News news_ = News::Task;
  TaskPtr taskInNote_;                   // task in the note
  base::OffsetDate day_;                 // the day of the current tasks
  std::set<std::string> notifiedGoals_;  // goals that the note or the list has shown
};

void DynamicQuestButtonViewModel::onStarted() {
  Initialize();
  HUDTween::Hide(pieces::kDynamicQuestToast);
  root_ = ModelRoot::Current();
  // Without a city root_ stays null: GetState then reports OFFSCREEN and nothing is subscribed.
  if (!root_ || !root_->GameboardModel || !root_->LocalPlayerInfo) {
    root_ = nullptr;
    return;
  }
  GameboardModel& board = *root_->GameboardModel;
  const PlayerBlob& blob = root_->LocalPlayerInfo->Blob;
  listen(board.DynamicQuestId.Changed, [this] {
    followQuest();
    // When a delivery ends, the button leaves for cooldownSeconds. A second cool-down must not
    // overlap a running one, as the first to finish would clear isCoolingDown_ for both.
    if (!quest() && !isCoolingDown_) start(coolDown(cooldownSeconds));
  });
  listen(board.OnGameboardInitialized, [this] { followTasks(); });
  // Tasks that are unlocked at the start count as known, so the FirstDay note is left for players
  // who unlock them later.
  isKnown_ = hasTasks();
  day_ = blob.DailyTaskStartTime.Value();
  listen(blob.DailyTaskStartTime.Changed, [this, &blob] {
    // Keep it if the server's save brings the same tasks.
    const base::OffsetDate now = blob.DailyTaskStartTime.Value();
    if (std::exchange(day_, now) != now) notifiedGoals_.clear();
    followTasks();
  });
  for (base::Event<>* event : SaveReplacedEvents(*root_->TransactionProcessor))
    listen(*event, [this] { resetForOtherSave(); });
  listen(blob.Flags.CollectionModified, [this](const auto&...) { updateState(); });
  observe("ShouldShowNotif", ObserveFrequency::Second);  // new wishes raise no event
  start(coolDown(initialCooldownSeconds));
  followQuest();
  // Compares the stored day with day_, so day_ must be set before. Goals loaded here raise no note
  // in updateState.
  loadNotifiedGoals();
  followTasks();
}

// Subscribes anew to the current tasks. The old subscriptions end first, or tasks of a past day
// would go on calling updateState.
void DynamicQuestButtonViewModel::followTasks() {
  taskSubscriptions_.end();
  for (const TaskPtr& task : root_->LocalPlayerInfo->Blob.DailyTasks) {
    if (!task) continue;
    taskSubscriptions_ += task->Progress.Changed.on(engine::safely([this] { updateState(); }));
    taskSubscriptions_ += task->Collected.Changed.on(engine::safely([this] { updateState(); }));
  }
  updateState();
}

// Follows the stock of the items that the current delivery asks for, two at most, so that the
// button turns COMPLETE, or back, as the stock changes.
void DynamicQuestButtonViewModel::followQuest() {
  deliverySubscriptions_.end();
  const ProtoDynamicQuest* current = quest();
  for (const auto* goal : {current ? &current->goal1 : nullptr, current ? &current->goal2 : nullptr}) {
    if (!goal || !*goal || (*goal)->item.empty()) continue;
    deliverySubscriptions_ +=
        root_->GameboardModel->GetDynamicQuestInventoryObservable((*goal)->item).Changed.on(engine::safely([this] {
          updateState();
        }));
  }
  updateState();
}

const ProtoDynamicQuest* DynamicQuestButtonViewModel::quest() const {
  const base::OptText& id = root_->GameboardModel->DynamicQuestId.Value();
  return id ? root_->ProtoDB->GetDataByTypeAndId<ProtoDynamicQuest>(*id) : nullptr;
}

bool DynamicQuestButtonViewModel::isDeliveryReady() const {
  return quest() && Deliveries::IsUnlocked(*root_->Systems) &&
         CompleteDynamicQuest::IsQuestCompletable(root_->LocalPlayerInfo->Blob, *quest());
}

bool DynamicQuestButtonViewModel::hasTasks() const {
  // The flag is a number, and 1 or more unlocks the tasks. Without a flag name they are open from
  // the start.
  return flag.empty() || root_->LocalPlayerInfo->Blob.GetFlag(flag) >= 1;
}

// The order decides: a finished task that is not collected gives COMPLETE even while a delivery
// still lacks items. NEW needs unlocked deliveries and no current quest. For example, no finished
// task and a quest that lacks items give ONSCREEN.
DynamicQuestButtonViewModel::State DynamicQuestButtonViewModel::GetState() const {
  if (!root_ || isCoolingDown_ || root_->GameboardModel->IsVisiting() || !hasTasks()) return State::OFFSCREEN;
  if (!CompletedTasks(root_->LocalPlayerInfo->Blob).empty()) return State::COMPLETE;
  if (!Deliveries::IsUnlocked(*root_->Systems)) return State::ONSCREEN;
  if (quest()) return isDeliveryReady() ? State::COMPLETE : State::ONSCREEN;
  return Deliveries::HasNewDelivery(*root_->Systems) ? State::NEW : State::ONSCREEN;
}

// Brings the button in line with GetState, then starts at most one note, in this order: first day,
// yesterday's prizes, a reached goal.
void DynamicQuestButtonViewModel::updateState() {
  if (gone()) return;  // the city is being closed, while its tasks still change
  const State state = GetState();
  NotifyPropertiesChanged({"GetState", "ShouldShowNotif"});
  if (state == State::OFFSCREEN) return HUDTween::Hide(pieces::kDynamicQuestContents);
  // Taken once, since exchange sets isKnown_ in the same step. The button stays hidden until the
  // note brings it along.
  if (!std::exchange(isKnown_, true)) return showNote(News::FirstDay);
  if (news_ != News::FirstDay) HUDTween::Show(pieces::kDynamicQuestContents);
  // No further note while one runs. Its end calls updateState again, which picks up prizes and
  // goals that saveNotifiedGoals has not marked.
  if (isShowingNote_) return;
  if (root_->TaskDay && !root_->TaskDay->UnshownPrizes.empty()) return showNote(News::Yesterday);
  // The first new goal gets the note. If two are reached at once, saveNotifiedGoals marks the
  // other one too.
  for (const std::string& goal : reachedGoals()) {
    if (!notifiedGoals_.insert(goal).second) continue;
    const std::vector<TaskPtr> tasks = CompletedTasks(root_->LocalPlayerInfo->Blob);
    const auto task =
        std::ranges::find(tasks, goal, [](const TaskPtr& candidate) { return candidate->GoalId.value_or(""); });
    // Null when no finished task has this goal, as with a delivery; the note then uses a general
    // text.
    taskInNote_ = task == tasks.end() ? nullptr : *task;
    return showNote(News::Task);
  }
}

std::vector<std::string> DynamicQuestButtonViewModel::reachedGoals() const {
  std::vector<std::string> goals;
  for (const TaskPtr& task : CompletedTasks(root_->LocalPlayerInfo->Blob)) goals.push_back(task->GoalId.value_or(""));
  if (isDeliveryReady()) goals.push_back(quest()->id);
  return goals;
}

// Goals that the player has been told about, so that a restart does not repeat the messages. The value is the start of
// the day followed by the goals, separated by spaces.
static constexpr PrefKey<std::string> kNotifiedGoals{"toldTasks"};

// Adds all reached goals, not just the one in the note, so those finished beside it raise no note
// of their own. With a day of 500 ticks and the goals a and b, the text is "500 a b".
void DynamicQuestButtonViewModel::saveNotifiedGoals() {
  for (const std::string& goal : reachedGoals()) notifiedGoals_.insert(goal);
  std::string text = std::to_string(day_.utcTicks());
  for (const std::string& goal : notifiedGoals_) text += " " + goal;
  kNotifiedGoals.Set(text);
}

void DynamicQuestButtonViewModel::loadNotifiedGoals() {
  std::istringstream text(kNotifiedGoals.Value());
  std::string word;
  // Goals of another day are ignored: the first word must equal the ticks of day_. An empty
  // preference yields no word at all.
  if (text >> word && word == std::to_string(day_.utcTicks())) {
    while (text >> word) notifiedGoals_.insert(word);
  }
}

// Another save was loaded. Its player may know the tasks already, or not yet.
void DynamicQuestButtonViewModel::resetForOtherSave() {
  notifiedGoals_.clear();
  kNotifiedGoals.Set("");
  news_ = News::Task;
  // False lets updateState show the FirstDay note once this player unlocks the tasks.
  isKnown_ = hasTasks();
  updateState();
}

// While the flag is set GetState reports OFFSCREEN, so updates during the wait keep the button
// hidden. It must be cleared before updateState, or the button would stay away until the next
// change.
engine::Routine DynamicQuestButtonViewModel::coolDown(float seconds) {
  isCoolingDown_ = true;
  HUDTween::Hide(pieces::kDynamicQuestContents);
  co_yield engine::Seconds{seconds};
  isCoolingDown_ = false;
  updateState();
}

void DynamicQuestButtonViewModel::showNote(News news) {
  news_ = news;
  start(showNoteWhenFree());
}

// Shown once per task, however long that waits to be collected: the button keeps its mark. Tasks finished meanwhile
// need no note, as the player opens the list anyway.
engine::Routine DynamicQuestButtonViewModel::showNoteWhenFree() {
  constexpr double kReadingSeconds = 5, kGlanceSeconds = 1.5;  // after kGlanceSeconds it counts as read
  isShowingNote_ = true;
  hasLooked_ = false;
  const Notice notice = news_ == News::Yesterday ? Notice::YesterdaysPrizes : Notice::TaskNote;
  // Repeats the note until it has been on view long enough. Covered after 1 second, it is hidden,
  // waits for another turn and comes again; covered after 2 seconds, it has passed kGlanceSeconds
  // and counts as read. Uncovered, it stays for the full 5 seconds.
  for (bool wasRead = false; !wasRead;) {
    co_yield TurnOf(notice, *root_);
    if (news_ != News::Yesterday && hasLooked_) break;  // the player has seen it
    // The wait for a turn can be long: the task or delivery may have been collected in the
    // meantime.
    if (news_ == News::Task && reachedGoals().empty()) break;
    NotifyPropertiesChanged({"GetToastLocKey", "GetToastText"});
    if (news_ == News::FirstDay) HUDTween::Show(pieces::kDynamicQuestContents);
    HUDTween::Show(pieces::kDynamicQuestToast);
    if (news_ == News::Yesterday) {
      showYesterdaysPrizes();
    } else {
      RaiseAudio("sndUIAlert");
    }
    const Flyoff::DialogDelay dialogDelay;
    // Ends the wait when the time is up or something covers the button. wasRead is captured by
    // reference and lives in the coroutine, so it outlasts the wait.
    const engine::Wait reading([&wasRead, shownAt = engine::frameTime().now] {
      const double shownSeconds = engine::frameTime().now - shownAt;
      const bool isCovered = !IsTaskButtonVisible();
      wasRead = shownSeconds >= (isCovered ? kGlanceSeconds : kReadingSeconds);
      return wasRead || isCovered;
    });
    co_yield reading;
    HUDTween::Hide(pieces::kDynamicQuestToast);
    if (news_ == News::Yesterday) break;  // the prizes have come, even if the note was covered soon
  }
  // exchange resets news_ whatever it was, which lets updateState show the button by itself after
  // a FirstDay note. If the player has looked, OpenDynamicQuestDialog has saved the goals already.
  if (std::exchange(news_, News::Task) == News::Task && !hasLooked_) saveNotifiedGoals();
  isShowingNote_ = false;
  updateState();
}

void DynamicQuestButtonViewModel::showYesterdaysPrizes() {
  TaskDay* day = root_->TaskDay;
  if (!day || day->UnshownPrizes.empty()) return;
  RaiseAudio("DailyTaskRewardCollect");
  // The prizes have to be gone from UnshownPrizes afterwards, or updateState would pick the same
  // note again.
  day->ShowPrizes(*root_->Systems, [this](const std::string&) { return object().find("Button"); });
}

std::string DynamicQuestButtonViewModel::GetToastLocKey() const {
  if (news_ == News::Yesterday) return "DailyTasks_Yesterday";
  if (news_ == News::FirstDay) return "DailyTasks_First";
  if (root_ && isDeliveryReady()) return "DynamicQuest_HUDToaster_CompleteQuest";
  return taskInNote_ ? taskText().LocKey() + "_completed" : "DynamicQuest_HUDToaster_CompleteTask";
}
std::string DynamicQuestButtonViewModel::GetToastText() const {
  // taskInNote_ can be left from an earlier note, so news_ is checked too. Other notes are written
  // from the key alone.
  return taskInNote_ && news_ == News::Task ? taskText().Write("_completed") : T("Dialogs", GetToastLocKey());
}

void DynamicQuestButtonViewModel::OpenDynamicQuestDialog() {
  const int32_t score = DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, root_->LocalPlayerInfo->Blob);
  TrackCount({.counter = "hud_click", .kingdom = "daily_quest", .phylum = "view", .genus = std::to_string(score)});
  // Lets showNoteWhenFree drop a note that still waits, unless it brings yesterday's prizes.
  hasLooked_ = true;
  saveNotifiedGoals();
  ShowDailyTasks();
  RaiseAudio("PlanShow");
}

}  // namespace game

template <>
struct base::Names<game::DynamicQuestButtonViewModel::State> {
  using S = game::DynamicQuestButtonViewModel::State;
  static constexpr EnumName list[] = {
      {"OFFSCREEN", S::OFFSCREEN}, {"NEW", S::NEW}, {"ONSCREEN", S::ONSCREEN}, {"COMPLETE", S::COMPLETE}};
};
template <>
struct base::Names<game::DynamicQuestButtonViewModel::ToastState> {
  using S = game::DynamicQuestButtonViewModel::ToastState;
  static constexpr EnumName list[] = {
      {"OFFSCREEN", S::OFFSCREEN}, {"TASKCOMPLETE", S::TASKCOMPLETE}, {"QUESETCOMPLETE", S::QUESETCOMPLETE}};
};
// The strings passed to NotifyPropertiesChanged, such as "GetToastText", are spelled like the
// members in this list, so rename both together.
BINDABLE(DynamicQuestButtonViewModel, ViewModelBase, initialCooldownSeconds, cooldownSeconds, flag, GetState,
         ShouldShowNotif, GetToastState, GetToastLocKey, GetToastText, GetToastTaskTargetProgress, GetToastTaskLevel,
         GetToastTaskCritterToken, GetToastTaskBuildingToken, GetToastTaskItemToken, GetToastTaskTypeToken,
         OpenDynamicQuestDialog);

namespace game {

void RegisterDailyButton() { engine::registerComponent<DynamicQuestButtonViewModel>(); }

}  // namespace game
