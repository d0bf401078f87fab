// The project books: one for each colour of points, side by side. A page offers the next project, or two to choose
// from.
#pragma once

#include "engine/motion/color.h"
#include "game/data/observable/observable.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/play/quests/advisor.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/screens/screen.h"
#include "game/ui/widgets/pages.h"

namespace game {

class CitySystems;
class EnhancementDialogViewModel;

// The points that a book collects; null without a book.
const ProtoCityItem* PointsOf(const IProtoDatabase& db, const ProtoProjectSchedule* schedule);
engine::Color32 ColorOf(const ProtoCityItem* points);
bool HasProjectText(const std::string& key);  // whether the texts of the projects have this key
// Tells the statistics that the player has opened ("view") or closed ("close") the book.
void TrackBook(const CitySystems& systems, const ProtoProjectSchedule& book, const char* phylum);

// Base of everything that shows the progress of a book's points.
class ProjectPointsViewModel : public ViewModelBase {
 public:
  std::string ProjectScheduleId() const { return schedule_ ? schedule_->id : ""; }
  std::string ProjectPointIcon() const;
  engine::Color32 ProjectPointColor() const { return ColorOf(points()); }
  std::string EPRatio() const;
  float SliderProgress() const;
  bool MeetsEPRequirements() const;
  std::string GetHint() const;        // how fast the page fills by itself, or that it takes more points than it needs
  void ShowTooltip();                 // how to earn the points
  void FreezeNumbers(bool isFrozen);  // until the page has closed

 protected:
  void setSchedule(const CitySystems& systems, const ProtoProjectSchedule* schedule);
  const CitySystems* systems_ = nullptr;
  const ProtoProjectSchedule* schedule_ = nullptr;
  bool isFrozen_ = false;

 private:
  const ProtoCityItem* points() const;
  base::Subscription progressSubscription_;
};

// The progress bar above a choice of two.
class EnhancementTempViewModel final : public ProjectPointsViewModel {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, const ProtoProjectSchedule& schedule);
};

// One line about a project's benefits.
class EnhancementInfoViewModel final : public ViewModelBase {
 public:
  using LineHeight = std::shared_ptr<Observable<float>>;  // the largest height of the lines that share it
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, std::string locKey, const ProtoProjectDescriptionIcon* icon,
                  bool hasDarkBackground, LineHeight lineHeight);
  std::string GetLocKey() const { return locKey_; }
  int32_t GetPurse() const;  // the coins that it holds now
  std::string GetIcon() const;
  std::string GetModel() const;  // shown instead of the icon
  bool HasIcon() const { return !GetIcon().empty(); }
  bool UseDarkBackground() const { return isDark_; }
  void onEnabled() override;
  void onUpdate() override;

 private:
  float height() const;
  void growToLineHeight();
  const CitySystems* systems_ = nullptr;
  std::string locKey_;
  const ProtoProjectDescriptionIcon* icon_ = nullptr;
  bool isDark_ = false;
  LineHeight lineHeight_;
  base::Subscription heightSubscription_;
};

// A project on offer.
class EnhancementContentViewModel final : public ProjectPointsViewModel {
 public:
  enum class RequirementState : int32_t { BASIC, DEPENDENCY, COMPLETE };
  engine::Ref<engine::SceneObject> ContentAnchor;  // parent of its lines
  engine::Ref<engine::SceneObject> _cantAffordFlyOffPrefab, _cantAffordFlyoffTransform;
  bool UseDarkInfoBackgrounds = false;

  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, EnhancementDialogViewModel* dialog, const ProtoProjectSchedule& schedule,
                  const ProtoProject* project, EnhancementInfoViewModel::LineHeight lineHeight);

  std::string TitleKey() const { return project_ ? project_->Title() : ""; }
  std::string DescriptionKey() const { return project_ ? project_->Description() : ""; }
  std::string SpeechBubbleKey() const;
  bool MeetsGoldRequirements() const;
  bool MeetsAllRequirements() const;
  RequirementState GetRequirementState() const {
    return MeetsEPRequirements() ? RequirementState::COMPLETE : RequirementState::BASIC;
  }
  bool IsScheduleComplete() const;
  std::string ScheduleCompleteKey() const { return ProjectScheduleId() + "_all_complete"; }
  std::string RewardIcon() const { return project_ ? project_->Icon : ""; }
  std::string RewardModel() const;
  bool UseRewardIcon() const { return RewardModel().empty(); }
  int32_t UnlockCost() const { return project_ ? project_->GoldCost : 999; }
  int32_t NumInfoPanels() const { return lineCount_; }
  bool IsTooltipVisible() const { return isTooltipShown_; }

  void TryCompleteProject();
  void TempDisabledBuyButtonPressed();
  void CloseDialog();
  void SpawnContent() {}  // unused, but older templates call them
  void HandleCellCountChanged() {}

 private:
  void showLines(const EnhancementInfoViewModel::LineHeight& lineHeight);
  base::Task<> completeProject();
  const ProtoProject* project_ = nullptr;
  engine::Ref<EnhancementDialogViewModel> dialog_;
  int32_t lineCount_ = 0;
  bool isTooltipShown_ = false, isCompleting_ = false;
};

// One page: the book of one colour, and its advisor.
class EnhancementSubPanelViewModel final : public ProjectPointsViewModel {
 public:
  std::string _projectScheduleId;
  engine::Ref<engine::SceneObject> SingleChoicePrefab, TwoChoicePrefab, ContentAnchor;

  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems, EnhancementDialogViewModel& dialog);
  const ProtoProjectSchedule* Schedule() const { return schedule_; }
  std::string SpeechBubbleKey() const;
  std::string AdvisorImage() const;
  std::string AdvisorModel() const { return AdvisorModelOf(AdvisorImage(), MeetsEPRequirements()); }
  std::string BookTitleKey() const { return _projectScheduleId + "_name"; }
  bool AllComplete() const;
  void CloseDialog();

 private:
  void showProjects(std::initializer_list<const ProtoProject*> projects);
  engine::Ref<EnhancementDialogViewModel> dialog_;
  const ProtoProjectChoice* activeChoice_ = nullptr;
  const ProtoProject* activeProject_ = nullptr;
};

class EnhancementDialogViewModel final : public ScreenModel {
 public:
  static base::Event<const std::string&>& OnEnhancementFocused();  // the visible schedule; empty when the books close

  int StartingIndex = -1;  // index of the book
  using ViewModelBase::Initialize;
  void Initialize(const CitySystems& systems);
  void FocusOnEnhancement(int sortIndex);
  bool IsScrollChildCorrectEnhancement(const engine::SceneObject& page) const;  // whether it shows that book
  int CurrentFocusIndex() const;
  std::string CurrentFocus() const;
  void CloseDialog() { Close(); }
  void onDestroyed() override;

 private:
  int pageOf(int sortIndex) const;
  int sortIndexOf(int page) const;
  void onPageFocused(int page, CustomScrollRect::FocusDirection direction);

  const CitySystems* systems_ = nullptr;
  engine::Ref<CustomScrollRect> scroll_;
  std::vector<engine::Ref<EnhancementSubPanelViewModel>> pageModels_;
  std::vector<int> pageOfBook_;  // by the book's index; -1: hidden
  base::Subscription focusSubscription_;
};

void ShowProjectPointsTooltip(const ProtoProjectSchedule& schedule);
base::Event<bool>& PointsTooltipToggled();

}  // namespace game

template <>
struct base::Names<game::EnhancementContentViewModel::RequirementState> {
  using S = game::EnhancementContentViewModel::RequirementState;
  static constexpr EnumName list[] = {{"BASIC", S::BASIC}, {"DEPENDENCY", S::DEPENDENCY}, {"COMPLETE", S::COMPLETE}};
};
BINDABLE(ProjectPointsViewModel, ViewModelBase, ProjectScheduleId, ProjectPointIcon, ProjectPointColor, EPRatio,
         SliderProgress, MeetsEPRequirements, GetHint, ShowTooltip);
BINDABLE(EnhancementTempViewModel, ProjectPointsViewModel);
BINDABLE(EnhancementInfoViewModel, ViewModelBase, GetLocKey, GetPurse, GetIcon, GetModel, HasIcon, UseDarkBackground);
BINDABLE(EnhancementContentViewModel, ProjectPointsViewModel, ContentAnchor, _cantAffordFlyOffPrefab,
         _cantAffordFlyoffTransform, UseDarkInfoBackgrounds, TitleKey, DescriptionKey, SpeechBubbleKey,
         MeetsGoldRequirements, MeetsAllRequirements, GetRequirementState, IsScheduleComplete, ScheduleCompleteKey,
         RewardIcon, RewardModel, UseRewardIcon, UnlockCost, NumInfoPanels, IsTooltipVisible, TryCompleteProject,
         TempDisabledBuyButtonPressed, CloseDialog, SpawnContent, HandleCellCountChanged);
BINDABLE(EnhancementSubPanelViewModel, ProjectPointsViewModel, _projectScheduleId, SingleChoicePrefab, TwoChoicePrefab,
         ContentAnchor, SpeechBubbleKey, AdvisorImage, AdvisorModel, BookTitleKey, AllComplete, CloseDialog);
BINDABLE(EnhancementDialogViewModel, ScreenModel, CloseDialog);
