// One card for each project book, at the lower edge: the progress of its points, and whether a project is ready.
#include "game/city/city_systems.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "game/play/projects/project_books.h"
#include "game/play/projects/project_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/ui/binding/show_animation.h"

// HUDProjectCardViewModel::GetFace returns these names as text, so changing a spelling here also
// changes the value that the card's bindings receive.
template <>
struct base::Names<game::ProjectScheduleState> {
  using enum game::ProjectScheduleState;
  static constexpr EnumName list[] = {{"LOCKED", LOCKED},     {"JUST_UNLOCKED", JUST_UNLOCKED},
                                      {"NEW", NEW},           {"ACTIVE", ACTIVE},
                                      {"COMPLETE", COMPLETE}, {"ALL_COMPLETE", ALL_COMPLETE}};
};

namespace game {

// Mirrors the monitoring system's state of one book. onStarted subscribes and asks for the first
// state, show copies it into the fields, and the getters derive the card's look from them. Until a
// state arrives, the card stays LOCKED.
class HUDProjectCardViewModel final : public ViewModelBase {
 public:
  std::string _projectScheduleId;
  ProjectScheduleState CurrentState = ProjectScheduleState::LOCKED;
  bool ShowIcon = false, MeetsGoldRequirements = false, IsFocused = false;
  std::string ProgressText;
  float SliderProgress = 0;

  bool ShouldShowNotif() const { return CurrentState == ProjectScheduleState::NEW; }
  // Of several new pages, only the one that came last is marked.
  bool IsNewest() const {
    // Also keeps the lines below from using systems_ too early: the state becomes NEW only in
    // show, which runs after systems_ is set.
    if (!ShouldShowNotif()) return false;
    const auto& came = systems_->Session.LocalBlob.NewProjects;
    const base::OffsetDate* ownDate = came.find(_projectScheduleId);
    // Books that are no longer NEW don't compete. On equal dates the greater id wins, so exactly
    // one card keeps the mark: of "blue" and "red" that came together, "red" has it.
    return ownDate && std::ranges::none_of(came, [&](const auto& other) {
             const auto& [id, since] = other;
             const auto* state = systems_->ProjectMonitoringSystem->GetProgress(id);
             return state && state->State == ProjectScheduleState::NEW &&
                    (since > *ownDate || (since == *ownDate && id > _projectScheduleId));
           });
  }
  bool HasAnyProgress() const { return SliderProgress > 0; }
  // The first points may fill the first page at once.
  bool IsReady() const {
    // The state can still be JUST_UNLOCKED when the bar is already full, so the state alone would
    // miss this case.
    const bool isFull = CurrentState == ProjectScheduleState::JUST_UNLOCKED && SliderProgress >= 1;
    return isFull || CurrentState == ProjectScheduleState::COMPLETE;
  }
  // A page that cannot be paid is not ready, even with enough points; the card shows its price.
  std::string GetFace() const { return !IsReady() ? base::nameOf(CurrentState) : canBePaid_ ? "COMPLETE" : "DEAR"; }
  std::string GetPrice() const { return BriefNumber(price_); }
  bool IsOpen() const { return CurrentState != ProjectScheduleState::LOCKED; }
  std::string PointIcon() const { return points() ? points()->Icon : ""; }
  engine::Color32 GetPointColor() const { return ColorOf(points()); }

  void OnProjectCardPressed() {
    // The schedule is looked up as well, because it is dereferenced below and an unknown id gives
    // null.
    if (CurrentState == ProjectScheduleState::LOCKED || !schedule()) return;
    TrackBook(*systems_, *schedule(), "view");
    // If this book is already in view, the same call closes the books, so the card works as a
    // switch.
    ShowProjectBooks(schedule());
  }

  void onStarted() override {
    // Without a model root the card still initialises, but it stays locked and listens to nothing.
    if (const ModelRoot* root = ModelRoot::Current()) systems_ = root->Systems;
    Initialize();
    if (!systems_) return;
    ProjectMonitoringSystem& projects = *systems_->ProjectMonitoringSystem;
    const auto update = [this, &projects] { show(projects.GetProgress(_projectScheduleId)); };
    listen(projects.OnProjectStatusChanged, [this, update](const std::string& id) {
      if (id == _projectScheduleId) return update();
      // Another book's change can move the mark between cards, as IsNewest compares all new books.
      // Only a card that is NEW itself can be affected.
      if (ShouldShowNotif()) NotifyPropertyChanged("IsNewest");
    });
    // The empty id sent when the books close matches no card that has an id, so the focus is
    // cleared as well.
    listen(EnhancementDialogViewModel::OnEnhancementFocused(),
           [this](const std::string& id) { SetProperty(IsFocused, id == _projectScheduleId, "IsFocused"); });
    // The event reports only later changes, so the present state has to be fetched once.
    update();
  }

 private:
  // Looked up on each call instead of being stored. Null without systems or for an unknown id,
  // which callers must handle.
  const ProtoProjectSchedule* schedule() const {
    return systems_ ? systems_->Session.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(_projectScheduleId) : nullptr;
  }
  const ProtoCityItem* points() const { return systems_ ? PointsOf(systems_->Session.ProtoDB, schedule()) : nullptr; }
  // Both numbers have the unit of the second, "0.4/1.6M", which leaves room for large letters.
  static std::string ratioText(int32_t points, int32_t goal) {
    constexpr int64_t kFirstShortened = 1000;  // as the card is small
    // The goal alone picks the unit: it grows by thousands until fewer than 1000 units remain.
    // 1,600,000 gives a unit of 1,000,000, while 850 keeps a unit of 1.
    int64_t unit = 1;
    while (goal / unit >= kFirstShortened) unit *= 1000;
    // Counts tenths of a unit, rounded down and capped at the goal: 400,000 of 1,600,000 gives 4,
    // shown as 0.4. The product is 64-bit, since ten times a large int32_t would overflow.
    const int64_t tenths = int64_t{std::min(points, goal)} * 10 / unit;
    // From 10 units on, the decimal is dropped to save room: 25,400 of 30,000 gives 254 tenths,
    // shown as 25. Below that, a decimal of zero is left out.
    const bool isWhole = tenths % 10 == 0 || tenths >= 100;
    const std::string now = isWhole ? base::toText(tenths / 10, "N0", PlayersCulture())
                                    : base::toText(static_cast<double>(tenths) / 10, "N1", PlayersCulture());
    return T("Dialogs", "Ratio", {{"num1", base::Any(now)}, {"num2", base::Any(BriefNumber(goal, kFirstShortened))}});
  }
  void show(const ProjectMonitoringSystem::ProjectState* state) {
    // Without a state the card keeps what it showed before.
    if (!state) return;
    CurrentState = state->State;
    const bool hasNoGoal = state->Max <= 0;
    // A goal of zero or less would make the division meaningless, so such a book counts as full
    // unless it is locked. Otherwise surplus points are capped: 1800 of 1200 still gives 1.
    SliderProgress = hasNoGoal ? (CurrentState == ProjectScheduleState::LOCKED ? 0.0f : 1.0f)
                               : std::min(1.0f, static_cast<float>(state->Current) / static_cast<float>(state->Max));
    ProgressText = ratioText(state->Current, state->Max);
    ShowIcon = CurrentState == ProjectScheduleState::ACTIVE;
    MeetsGoldRequirements = state->MeetsGoldRequirement;
    price_ = state->MinGoldRequirement;
    // The first page of a new project costs little.
    canBePaid_ = MeetsGoldRequirements || CurrentState == ProjectScheduleState::JUST_UNLOCKED;
    // Getters such as GetFace, GetPrice and IsReady have no change signal of their own, so all
    // bindings are refreshed, after the last field is set.
    NotifyAllPropertiesChanged();
  }
  const CitySystems* systems_ = nullptr;
  int32_t price_ = 0;  // coins
  bool canBePaid_ = true;
};

// Darkens the city while a book is open.
class ProjectBooksShade final : public ViewModelBase {
 public:
  float GetRatio() const { return isOpen_ ? 1 : 0; }
  void onStarted() override {
    Initialize();
    // Any id means that a book is in view, and the empty one that the books have closed. The
    // change is announced as GetRatio, since that getter, not isOpen_, is what is bound.
    listen(EnhancementDialogViewModel::OnEnhancementFocused(),
           [this](const std::string& id) { SetProperty(isOpen_, !id.empty(), "GetRatio"); });
  }

 private:
  bool isOpen_ = false;
};

// Darkens all parts of the panel except the open book's card. Each part has a shade of its own shape.
class OtherCardsShade final : public engine::Component {
 public:
  // The position must equal the book's UISortIndex, because the handler below compares the two.
  // Empty entries are skipped.
  std::vector<engine::Ref<engine::SceneObject>> _targets;  // in the order of the books

  void onStarted() override {
    listen(EnhancementDialogViewModel::OnEnhancementFocused(), [this](const std::string& id) {
      const auto* book = ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoProjectSchedule>(id);
      for (size_t i = 0; i < _targets.size(); ++i) {
        engine::SceneObject* shade = _targets[i] ? _targets[i]->find("Shade") : nullptr;
        // With book 1 of three open, shades 0 and 2 appear and shade 1 goes. If the id belongs to
        // no book, all of them go.
        if (shade) ShowAnimated(*shade, book && static_cast<size_t>(book->UISortIndex) != i);
      }
    });
  }
};

}  // namespace game

// The strings passed to SetProperty and NotifyPropertyChanged, such as "IsNewest" and "IsFocused",
// repeat names from this list, so rename them together.
BINDABLE(HUDProjectCardViewModel, ViewModelBase, _projectScheduleId, CurrentState, ShowIcon, MeetsGoldRequirements,
         IsFocused, ProgressText, SliderProgress, ShouldShowNotif, IsNewest, HasAnyProgress, IsReady, GetFace, GetPrice,
         IsOpen, PointIcon, GetPointColor, OnProjectCardPressed);
BINDABLE(ProjectBooksShade, ViewModelBase, GetRatio);
AUTHORED(OtherCardsShade, _targets);

namespace game {

void RegisterProjectCard() {
  engine::registerComponents<HUDProjectCardViewModel, ProjectBooksShade, OtherCardsShade>();
}

}  // namespace game
