// The tooltip that explains a daily task or the chest.
#include "game/play/quests/quest_story.h"
#include "game/play/tasks/daily_tasks.h"
#include "game/play/tasks/task_guide.h"
#include "game/play/tasks/task_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"

namespace game {

void DynamicQuestDialogViewModel::showTooltip(bool isShown) {
  // Callers set `tip_` and `explainedRow_` first, as the texts are derived from them. If the
  // tooltip goes from one row to another, the flag itself stays true, so the derived properties
  // are announced separately.
  SetProperty(isTooltipShown_, isShown, "ShouldShowTooltip");
  NotifyPropertiesChanged({"TipState", "TooltipTitle", "TooltipIcon", "TooltipDescription", "TooltipCTA",
                           "CanShowTooltipCTA", "GetChestTipKey"});
}

void DynamicQuestDialogViewModel::ShowRewardTooltip() {
  // A chest that is ready is collected instead of explained.
  if (ChestWaits()) return DailyTaskCollectCrate();
  tip_ = TooltipState::Reward;
  explainedRow_ = nullptr;
  showTooltip(true);
}
void DynamicQuestDialogViewModel::ShowTaskTooltip(DailyTaskCellViewModel& row) {
  tip_ = TooltipState::Task;
  explainedRow_ = engine::Ref<DailyTaskCellViewModel>(&row);
  showTooltip(true);
}
void DynamicQuestDialogViewModel::HideToolTip() {
  explainedRow_ = nullptr;
  SetProperty(isTooltipShown_, false, "ShouldShowTooltip");
}

std::string DynamicQuestDialogViewModel::TooltipTitle() const {
  if (tip_ == TooltipState::Reward) return T("Dialogs", GetChestTitleKey());
  return explainedRow_ ? explainedRow_->FullTitle : "";
}

std::string DynamicQuestDialogViewModel::GetChestTipKey() const {
  return dailyState_ == DailyTaskState::COMPLETE ? "DailyTask_Tooltip_Empty" : "DailyTask_Tooltip_Text";
}

std::string DynamicQuestDialogViewModel::TooltipCTA() const {
  LocalizationPackage* words = Localization();
  const std::string key = explainedRow_ ? explainedRow_->GetTipCTA() : "";
  // The row's own key is used only if the texts are loaded and contain it; in every other case the
  // button says "Okay".
  return T("Dialogs", words && !key.empty() && words->Translator().Exists("Dialogs", key) ? key : "Okay");
}

bool DynamicQuestDialogViewModel::CanShowTooltipCTA() const {
  // For the chest, or without a row, the button only closes the tooltip, which needs no place.
  if (tip_ == TooltipState::Reward || !explainedRow_) return true;
  const ProtoDailyTaskGoal* goal = explainedRow_->Goal();
  return goal && HasPlaceFor(*root_->Systems, *goal);
}

void DynamicQuestDialogViewModel::TooltipConfirm() {
  const ProtoDailyTaskGoal* goal = explainedRow_ ? explainedRow_->Goal() : nullptr;
  // Find returns null for a null goal, so the check below also covers a missing row, and `goal`
  // can be dereferenced in the other branch.
  const TaskGuide* guide = TaskGuide::Find(goal);
  if (!guide || guide->happensAnywhere) {
    HideToolTip();
  } else {
    GoTo(*goal);
  }
}

// Without an animation, so that the next screen can open at once.
void DynamicQuestDialogViewModel::CloseAtOnce() {
  if (auto* dialog = object().get<DialogSimple>()) dialog->OutSeconds = 0;
  Close();
}

bool DynamicQuestDialogViewModel::GoTo(const ProtoDailyTaskGoal& goal) {
  const TaskGuide* guide = TaskGuide::Find(&goal);
  QuestStory* story = root_->QuestStory;
  // With no scene due the guide runs at once, and its false means that the dialog is still open.
  if (!guide || !story || !story->IsPlaying()) return guide && guide->show(*root_, goal, [this] { CloseAtOnce(); });
  // A quest's scene is due, which would hide the place again.
  CloseAtOnce();
  // The dialog is already closed when this runs, so the callback does without `this` and passes an
  // empty `leave`. If there is no place after all, the list opens again.
  story->AfterStory(
      [guide, &root = *root_, &goal] {
        if (!guide->show(root, goal, [] {})) ShowDailyTasks();
      },
      false);
  return true;
}

}  // namespace game
