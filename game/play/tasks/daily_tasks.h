// The daily tasks: three rows, and a chest for completing them all. Below are the deliveries for neighbours (dynamic
// quests), which only social play starts.
#pragma once

#include "engine/scene/object.h"
#include "game/data/records/daily_task.h"
#include "game/play/tasks/daily_task_text.h"
#include "game/ui/screens/screen.h"

namespace game {

// Declared ahead because a row refers to its dialog, while the dialog, defined further down,
// refers back to the row in its tooltip.
class DynamicQuestDialogViewModel;
class Flyoff;
struct CityRoot;

// One row of the list. It stores no state of its own: the getters work out progress, state and
// texts from task_ whenever they are asked, so a view has to be notified when the task changes.
class DailyTaskCellViewModel final : public ViewModelBase {
 public:
  enum class State : int32_t { NORMAL, READY, COMPLETE };
  int32_t index = 0;  // index of its task
  engine::Ref<engine::SceneObject> flyOffAnchor;

  const ProtoDailyTaskGoal* Goal() const { return taskText().Goal(); }
  int32_t GetTargetProgress() const { return taskText().Target(); }
  // Adds StartAmount back, so that a task which began at 500 and has advanced by 30 shows 530.
  // GetDone leaves the start out and would give 30 here, or less if Requirement is lower.
  int32_t GetCurrentProgress() const { return task_ ? task_->Progress.Value() + task_->StartAmount : 0; }
  // Progress towards the amount asked for; a city score counts from its value at the start.
  int32_t GetDone() const { return task_ ? std::min(task_->Progress.Value(), task_->Requirement) : 0; }
  int32_t GetAsked() const { return task_ ? task_->Requirement : 0; }
  float GetRatio() const;
  // Compares the totals that include the start amount, so it must be paired with GetTargetProgress
  // and not with GetAsked.
  bool IsReady() const { return GetCurrentProgress() >= GetTargetProgress(); }
  bool IsComplete() const { return task_ && task_->Collected.Value(); }
  // Completion is tested first: a collected task may still meet its target, and would otherwise
  // show as READY again.
  State GetState() const { return IsComplete() ? State::COMPLETE : IsReady() ? State::READY : State::NORMAL; }
  // Titles, details and tips are returned as localization keys, made of the task's key and a
  // suffix. GetTitleText instead has TaskText write the text for the same "_desc" suffix.
  std::string GetTitle() const { return taskText().LocKey() + "_desc"; }
  std::string GetDetails() const { return taskText().LocKey() + "_details"; }
  std::string GetTipCTA() const { return taskText().LocKey() + "_tipcta"; }
  std::string GetTitleText() const { return taskText().Write("_desc"); }
  int32_t GetLevel() const { return taskText().Level(); }
  sdk::localization::TokenPtr GetCritterToken() const { return taskText().Critter(); }
  sdk::localization::TokenPtr GetBuildingToken() const { return taskText().Building(); }
  sdk::localization::TokenPtr GetItemToken() const { return taskText().Item(); }
  sdk::localization::TokenPtr GetTypeToken() const { return taskText().Type(); }
  std::string GetIcon() const;
  std::string GetRewards() const;
  std::string FullTitle, FullDetails;

  void SetDialog(DynamicQuestDialogViewModel& dialog) { dialog_ = engine::Ref<DynamicQuestDialogViewModel>(&dialog); }
  void Collect();
  void OpenRewardTooltip();
  void Go();  // shows where to do it
  void onStarted() override;

 private:
  void showTask();
  TaskText taskText() const;
  const CityRoot* root_ = nullptr;
  // May be null. The progress getters then return 0 and IsComplete returns false.
  TaskPtr task_;
  engine::Ref<DynamicQuestDialogViewModel> dialog_;
  base::Subscriptions subscriptions_;
};

// Two independent parts share this dialog: the day with its tasks and chest, tracked by
// dailyState_, and the delivery, tracked by deliveryState_. The delivery's methods are in
// delivery.cpp and use only the delivery's fields, root_ and the screen.
class DynamicQuestDialogViewModel final : public ScreenModel {
 public:
  // State of the delivery. updateDeliveryState moves it from NORMAL to READY, and questChanged
  // sets COLLECTING when no current delivery is left.
  enum class State : int32_t { NORMAL, READY, COLLECTING };
  enum class DailyTaskState : int32_t { REFRESH, NORMAL, READY, COMPLETE };
  enum class ChestState : int32_t { CLOSED, OPENS, EMPTY };  // opens: while its coins fly out
  // Tells the view whether to make room for the delivery below the tasks; GetCombinedState chooses
  // it.
  enum class CombinedState : int32_t { DAILY_TASKS, DAILY_TASKS_AND_DYNAMIC_QUEST };
  enum class TooltipState : int32_t { Reward, Task };
  // RadialAnchor is the parent of the delivery's gauges. Its children are destroyed whenever the
  // gauges are made anew, so nothing else should be placed under it. The delivery's reward also
  // flies out from there.
  engine::Ref<engine::SceneObject> DooberAnchor, flyoffPrefab, RadialAnchor;
  // Originals that makeRadials copies. An item without an entry gets no gauge, but still counts
  // towards the delivery.
  base::OrderedMap<std::string, engine::Ref<engine::SceneObject>> Radials;  // by item id

  // ---- the day ----
  DailyTaskState GetDailyTaskState() const { return dailyState_; }
  int32_t GetDailyTaskSeconds() const;
  std::string GetTaskLabelKey() const;
  int32_t GetChestCoins() const;
  bool IsShortDay() const;       // two tasks instead of three
  float GetSheetHeight() const;  // depends on its rows
  std::string GetChestTitleKey() const;
  std::string GetChestTipKey() const;
  int32_t GetCollected() const;
  // These three are cumulative, not exclusive: with two tasks collected, HasOne and HasTwo are
  // true and HasThree is false.
  bool HasOne() const { return GetCollected() >= 1; }
  bool HasTwo() const { return GetCollected() >= 2; }
  bool HasThree() const { return GetCollected() >= 3; }
  bool ChestWaits() const { return dailyState_ == DailyTaskState::READY; }
  ChestState GetChestState() const;
  bool ShowsChestSum() const;  // not if it looks small beside the prizes
  void RefreshDailyTasks();
  void HandleDailyTaskCompleted() { updateDay(); }
  void HandleDailyTaskCollect(int32_t index);
  // `next`: the text that follows in the same line.
  const Flyoff* ShowFlyOff(const engine::SceneObject& anchor, const std::string& key, int32_t amount,
                           const Flyoff* next = nullptr) const;
  void DailyTaskCollectCrate();

  // ---- a delivery ----
  State GetState() const { return deliveryState_; }
  CombinedState GetCombinedState() const;
  int32_t GetReward() const;
  // While fulfilled_ is set, the title is the same for all deliveries, but the body below still
  // comes from the completed one, with "_thanks" in place of "_body".
  std::string GetTitleKey() const { return fulfilled_ ? "Delivery_Thanks" : questKey("_title"); }
  std::string GetBodyKey() const { return questKey(fulfilled_ ? "_thanks" : "_body"); }
  std::string GetBanner() const;
  void OnComplete();
  void OnGoToTeamPlay();  // opens the neighbours' games

  // ---- the tooltip of a task or the chest ----
  bool ShouldShowTooltip() const { return isTooltipShown_; }
  TooltipState TipState() const { return tip_; }
  std::string TooltipTitle() const;
  // Without an explained row, icon and description are empty strings, so callers need no check for
  // null.
  std::string TooltipIcon() const { return explainedRow_ ? explainedRow_->GetIcon() : ""; }
  std::string TooltipDescription() const { return explainedRow_ ? explainedRow_->FullDetails : ""; }
  std::string TooltipCTA() const;
  bool CanShowTooltipCTA() const;
  void ShowRewardTooltip();
  void ShowTaskTooltip(DailyTaskCellViewModel& row);
  void HideToolTip();
  void TooltipConfirm();
  void CloseAtOnce();
  bool GoTo(const ProtoDailyTaskGoal& goal);  // false if there is nowhere to go yet; the list stays open

  void OnClose() { Close(); }
  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root);
  void onEnabled() override;

 private:
  // Null if there is no id or the database has no such delivery. The overload without a parameter
  // looks up the board's current id, and is also null while root_ is.
  const ProtoDynamicQuest* quest(const base::OptText& id) const;
  const ProtoDynamicQuest* quest() const;
  std::string questKey(const char* suffix) const;
  void updateDay();
  std::function<void()> refreshCallback();
  void updateDeliveryState();
  void showQuest();
  void makeRadials();
  void updateHint() const;
  // Needs the id from before the change, as the board no longer has it by then and the thanks are
  // written for that delivery.
  void questChanged(const base::OptText& before);
  bool isChestWorthASum() const;
  void collectCrate();
  void showTooltip(bool isShown);
  engine::Routine countdown();

  // quest() accepts null here, but updateHint, OnComplete and OnGoToTeamPlay use it directly and
  // so need Initialize to have run.
  const CityRoot* root_ = nullptr;
  DailyTaskState dailyState_ = DailyTaskState::NORMAL;
  State deliveryState_ = State::NORMAL;
  bool isRefreshing_ = false, isChestRequested_ = false, isTooltipShown_ = false;
  // Points to the database's record and does not own it. Once set, it takes precedence over the
  // current delivery in questKey.
  const ProtoDynamicQuest* fulfilled_ = nullptr;  // the completed delivery, while its thanks are shown
  TooltipState tip_ = TooltipState::Reward;
  engine::Ref<DailyTaskCellViewModel> explainedRow_;  // the task in the tooltip
  // Listens to the items of the current delivery only. makeRadials ends these before it subscribes
  // again, or handlers would pile up with each new delivery.
  base::Subscriptions deliverySubscriptions_;
};

}  // namespace game

// Pairs each enum value with its name as text. A value added to one of these enums needs an entry
// in its list as well, and the specializations must come before anything that uses them.
template <>
struct base::Names<game::DailyTaskCellViewModel::State> {
  using S = game::DailyTaskCellViewModel::State;
  static constexpr EnumName list[] = {{"NORMAL", S::NORMAL}, {"READY", S::READY}, {"COMPLETE", S::COMPLETE}};
};
template <>
struct base::Names<game::DynamicQuestDialogViewModel::State> {
  using S = game::DynamicQuestDialogViewModel::State;
  static constexpr EnumName list[] = {{"NORMAL", S::NORMAL}, {"READY", S::READY}, {"COLLECTING", S::COLLECTING}};
};
template <>
struct base::Names<game::DynamicQuestDialogViewModel::DailyTaskState> {
  using S = game::DynamicQuestDialogViewModel::DailyTaskState;
  static constexpr EnumName list[] = {
      {"REFRESH", S::REFRESH}, {"NORMAL", S::NORMAL}, {"READY", S::READY}, {"COMPLETE", S::COMPLETE}};
};
template <>
struct base::Names<game::DynamicQuestDialogViewModel::ChestState> {
  using S = game::DynamicQuestDialogViewModel::ChestState;
  static constexpr EnumName list[] = {{"CLOSED", S::CLOSED}, {"OPENS", S::OPENS}, {"EMPTY", S::EMPTY}};
};
template <>
struct base::Names<game::DynamicQuestDialogViewModel::CombinedState> {
  using S = game::DynamicQuestDialogViewModel::CombinedState;
  static constexpr EnumName list[] = {{"DAILY_TASKS", S::DAILY_TASKS},
                                      {"DAILY_TASKS_AND_DYNAMIC_QUEST", S::DAILY_TASKS_AND_DYNAMIC_QUEST}};
};
template <>
struct base::Names<game::DynamicQuestDialogViewModel::TooltipState> {
  using S = game::DynamicQuestDialogViewModel::TooltipState;
  static constexpr EnumName list[] = {{"Reward", S::Reward}, {"Task", S::Task}};
};
// Members that can be reached by name. Notifications use the same names as strings, such as
// "GetState", so a renamed member has to be changed there too.
BINDABLE(DailyTaskCellViewModel, ViewModelBase, index, flyOffAnchor, GetTargetProgress, GetCurrentProgress, GetDone,
         GetAsked, GetRatio, GetLevel, GetCritterToken, GetBuildingToken, GetItemToken, GetTypeToken, IsReady,
         IsComplete, GetState, GetTitle, GetDetails, GetTipCTA, GetTitleText, GetIcon, GetRewards, FullTitle,
         FullDetails, Collect, OpenRewardTooltip, Go);
// ShowTaskTooltip, GoTo and the Handle methods are left out of this list, so they can be called
// from C++ but not bound by name.
BINDABLE(DynamicQuestDialogViewModel, ScreenModel, DooberAnchor, flyoffPrefab, RadialAnchor, Radials, GetDailyTaskState,
         GetDailyTaskSeconds, GetTaskLabelKey, GetChestCoins, IsShortDay, GetSheetHeight, GetChestTitleKey,
         GetChestTipKey, GetCollected, HasOne, HasTwo, HasThree, ChestWaits, GetChestState, ShowsChestSum,
         RefreshDailyTasks, DailyTaskCollectCrate, GetState, GetCombinedState, GetReward, GetTitleKey, GetBodyKey,
         GetBanner, OnComplete, OnGoToTeamPlay, ShouldShowTooltip, TipState, TooltipTitle, TooltipIcon,
         TooltipDescription, TooltipCTA, CanShowTooltipCTA, ShowRewardTooltip, HideToolTip, TooltipConfirm, OnClose);
