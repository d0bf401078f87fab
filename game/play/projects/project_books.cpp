/*
 * Opens, fills and closes the screen of project books. ShowProjectBooks puts a controller on the
 * to-do list; once the screen's model exists, the controller gives it the starting book and
 * initialises it, and the model in turn initialises its pages, which pick their offer from the
 * player's saved progress. Focus changes in the scroll view come back through onPageFocused and go
 * out as the shared focus event, which the cards and shades listen to. Because locked books hide
 * their page, the position of a book and that of its visible page differ, and pageOf and
 * sortIndexOf translate between them.
 */
#include "game/play/projects/project_books.h"

#include "engine/motion/animator.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/save/player_blob.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/projects/project_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/ui/screens/open_screens.h"
#include "sdk/tasks/task.h"

namespace game {

using engine::SceneObject;
using Direction = CustomScrollRect::FocusDirection;

// The family pairs the saved step, 0 if the book has none, with the project already recorded as
// next, if there is one. It reads the live save, so call it before anything changes the progress
// that should be counted.
void TrackBook(const CitySystems& systems, const ProtoProjectSchedule& book, const char* phylum) {
  const PlayerBlob& blob = systems.Session.LocalBlob;
  const base::OptText* next = blob.ProjectChoiceNext.TryGetValue(book.id);
  TrackCount({.counter = "hud_click",
              .kingdom = "project",
              .phylum = phylum,
              .class_ = book.id,
              .family = book.StatProjectPair(blob.ProjectScheduleProgress.Items().valueOr(book.id, 0),
                                             next ? *next : std::nullopt),
              .genus = std::to_string(DailyTaskHelper::CalculateCityScore(systems.Session.ProtoDB, blob))});
}

// ---- a page --------------------------------------------------------------------------------------------------------

void EnhancementSubPanelViewModel::Initialize(const CitySystems& systems, EnhancementDialogViewModel& dialog) {
  // Set before the early return below, so that even a page that hides itself knows its dialog.
  dialog_ = engine::Ref<EnhancementDialogViewModel>(&dialog);
  const auto* schedule = systems.Session.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(_projectScheduleId);
  // A page without a known, unlocked schedule switches itself off and keeps a null schedule. The
  // dialog reads this active state right after the call to leave the page out of its numbering.
  if (!schedule || !systems.ProjectMonitoringSystem->IsUnlocked(*schedule)) return object().setActive(false);
  setSchedule(systems, schedule);
  ViewModelBase::Initialize();

  const PlayerBlob& blob = systems.Session.LocalBlob;
  const auto project = [&systems](const std::string& id) {
    return systems.Session.ProtoDB.GetDataByTypeAndId<ProtoProject>(id);
  };
  // A recorded next project wins over the choice at the current step, so a player who has already
  // chosen sees that project alone. An id that the database doesn't know falls through to the
  // steps.
  const base::OptText* next = blob.ProjectChoiceNext.TryGetValue(schedule->id);
  // Clamped at 0 before the cast, as a negative step would turn into a huge index and look like a
  // finished book.
  const auto step = static_cast<size_t>(std::max(0, blob.ProjectScheduleProgress.Items().valueOr(schedule->id, 0)));
  if (const ProtoProject* recorded = next && *next ? project(**next) : nullptr) {
    showProjects({recorded});
  } else if (step >= schedule->ProjectChoices.size()) {
    // Past the last step there is no project left. The null still counts as one entry, so the
    // single template is shown, with a null project.
    showProjects({nullptr});
  } else {
    // With two choices in the book, steps 0 and 1 pick an entry and step 2 has already taken the
    // branch above. The pointer refers into the schedule's own list, so it relies on the schedule
    // staying in place.
    activeChoice_ = &schedule->ProjectChoices[step];
    const ProtoProject *first = project(activeChoice_->Project1), *second = project(activeChoice_->Project2);
    if (first && second) {
      showProjects({first, second});
    } else if (first || second) {
      // If only one of the pair is in the database, it is offered alone. If neither is, no content
      // is created.
      showProjects({first ? first : second});
    }
  }
  NotifyAllPropertiesChanged();
}

void EnhancementSubPanelViewModel::showProjects(std::initializer_list<const ProtoProject*> projects) {
  // Stays null for a pair, which is how SpeechBubbleKey tells a single offer from a choice of two.
  if (projects.size() == 1) activeProject_ = *projects.begin();
  const auto& original = projects.size() == 1 ? SingleChoicePrefab : TwoChoicePrefab;
  if (!ContentAnchor || !original) return;
  // The old content goes before the copy is attached, since the copy becomes a child of the same
  // anchor and would be removed with it.
  for (SceneObject* old : ContentAnchor->children()) engine::destroy(engine::Ref<SceneObject>(old));
  SceneObject& instance = engine::copy(*original, ContentAnchor.get(), engine::Attach::Fresh);
  const auto views = instance.all<EnhancementContentViewModel>(engine::Search::All);
  const auto lineHeight = std::make_shared<Observable<float>>();  // two offers side by side share their line height
  // The shorter of the two lists sets the limit, so a template with spare views leaves them
  // uninitialised rather than reading past the projects.
  for (size_t i = 0; i < std::min(views.size(), projects.size()); ++i)
    views[i]->Initialize(*systems_, dialog_.get(), *schedule_, projects.begin()[i], lineHeight);
  if (auto* gauge = instance.below<EnhancementTempViewModel>(engine::Search::All))
    gauge->Initialize(*systems_, *schedule_);
}

// Collects candidate keys from the most specific to the most general and returns the first that
// has a text. With a choice of two and enough points, it tries the choice's complete text, then
// its ordinary one, then falls back to the schedule's id with "_dual_choice". The fallback is
// returned unchecked.
std::string EnhancementSubPanelViewModel::SpeechBubbleKey() const {
  if (!schedule_) return "";
  std::vector<std::string> keys;
  // Generic because the choice and the project are unrelated types that both offer these two keys.
  // A null source adds nothing.
  const auto offer = [&](const auto* source) {
    if (!source) return;
    if (MeetsEPRequirements()) keys.push_back(source->SpeechBubbleComplete());
    keys.push_back(source->SpeechBubble());
  };
  offer(activeChoice_);
  offer(activeProject_);
  for (const std::string& key : keys) {
    if (HasProjectText(key)) return key;
  }
  return schedule_->id + (activeProject_ ? "_single_choice" : activeChoice_ ? "_dual_choice" : "_all_complete");
}

std::string EnhancementSubPanelViewModel::AdvisorImage() const {
  return schedule_ ? AdvisorPicture(systems_->Session.ProtoDB, schedule_->Advisor) : "";
}

bool EnhancementSubPanelViewModel::AllComplete() const {
  return schedule_ && systems_->ProjectMonitoringSystem->IsComplete(*schedule_);
}

void EnhancementSubPanelViewModel::CloseDialog() {
  if (dialog_) dialog_->Close();
}

// ---- the books side by side ----------------------------------------------------------------------------------------

base::Event<const std::string&>& EnhancementDialogViewModel::OnEnhancementFocused() {
  // One event for the whole program, created on first use, so cards and shades can subscribe
  // before a dialog exists and keep their subscription across several openings.
  static base::Event<const std::string&> focused;
  return focused;
}

// StartingIndex must be set before this call, as the first snap uses it. Call it once for each
// model: the page lists are appended to, not cleared.
void EnhancementDialogViewModel::Initialize(const CitySystems& systems) {
  systems_ = &systems;
  int hidden = 0;
  for (auto* page : object().all<EnhancementSubPanelViewModel>(engine::Search::All)) {
    page->Initialize(systems, *this);
    const bool isShown = page->object().activeSelf();
    // Counts only the visible pages before this one. If the second of three pages is hidden, the
    // list becomes 0, -1, 1. The index into this list serves as the book's UISortIndex, so the
    // pages have to stand in that order, starting from 0.
    pageOfBook_.push_back(isShown ? static_cast<int>(pageModels_.size()) - hidden : -1);
    hidden += !isShown;
    // Hidden pages are kept too, so that pageModels_ and pageOfBook_ share the same index.
    pageModels_.emplace_back(page);
  }
  scroll_ = object().below<CustomScrollRect>(engine::Search::All);
  if (!scroll_) return;
  scroll_->SnapWhenReady = pageOf(StartingIndex);
  scroll_->SnapToChild = [this](const SceneObject& page) { return IsScrollChildCorrectEnhancement(page); };
  focusSubscription_ = scroll_->OnFocusTargetVisible.on(
      engine::safely([this](int page, Direction direction) { onPageFocused(page, direction); }));
}

bool EnhancementDialogViewModel::IsScrollChildCorrectEnhancement(const SceneObject& page) const {
  const auto* pageModel = page.get<EnhancementSubPanelViewModel>();
  return page.activeSelf() && pageModel && pageModel->Schedule() && pageModel->Schedule()->UISortIndex == StartingIndex;
}

// From a book's index to its place among the visible pages, -1 if hidden. An index outside the
// list comes back unchanged, so -1 stays -1.
int EnhancementDialogViewModel::pageOf(int sortIndex) const {
  return sortIndex >= 0 && static_cast<size_t>(sortIndex) < pageOfBook_.size()
             ? pageOfBook_[static_cast<size_t>(sortIndex)]
             : sortIndex;
}
int EnhancementDialogViewModel::sortIndexOf(int page) const {
  const auto found = std::find(pageOfBook_.begin(), pageOfBook_.end(), page);
  // Negative pages are refused first, because the search would otherwise match the -1 of a hidden
  // book. With the list 0, -1, 1, page 1 belongs to book 2.
  return page < 0 || found == pageOfBook_.end() ? -1 : static_cast<int>(found - pageOfBook_.begin());
}

void EnhancementDialogViewModel::FocusOnEnhancement(int sortIndex) {
  if (scroll_ && pageOf(sortIndex) >= 0) scroll_->FocusOnPoint(pageOf(sortIndex));
}
int EnhancementDialogViewModel::CurrentFocusIndex() const {
  // Without a scroll view, the book asked for at the start counts as focused.
  return scroll_ ? sortIndexOf(scroll_->CurrentFocus) : StartingIndex;
}
std::string EnhancementDialogViewModel::CurrentFocus() const {
  const int index = CurrentFocusIndex();
  const bool hasPage =
      index >= 0 && static_cast<size_t>(index) < pageModels_.size() && pageModels_[static_cast<size_t>(index)];
  return hasPage ? pageModels_[static_cast<size_t>(index)]->_projectScheduleId : "";
}

void EnhancementDialogViewModel::onPageFocused(int page, Direction direction) {
  const int index = sortIndexOf(page);
  if (index < 0 || !pageModels_[static_cast<size_t>(index)]) return;
  const EnhancementSubPanelViewModel& pageModel = *pageModels_[static_cast<size_t>(index)];
  // Indexed by the numeric value of FocusDirection, so the order here must follow that enum. A
  // value beyond the list sets no trigger.
  constexpr const char* kTriggers[] = {"in_from_down", "out", "cancel_out", "in_from_left", "in_from_right"};
  const auto trigger = static_cast<size_t>(direction);
  pageModel.object().each<engine::Animator>(
      [&](engine::Animator& animator) {
        if (trigger < std::size(kTriggers)) animator.setTrigger(kTriggers[trigger]);
      },
      engine::Search::All);
  OnEnhancementFocused().raise(pageModel._projectScheduleId);
  // Leaving a page or cancelling still animates and raises the event, but only arriving on a page
  // marks its project as viewed.
  if (direction != Direction::Exit && direction != Direction::Cancel)
    sdk::LogExceptions(systems_->ProjectMonitoringSystem->MarkProjectAsViewed(pageModel._projectScheduleId));
}

void EnhancementDialogViewModel::onDestroyed() {
  focusSubscription_.end();
  // The subscription ends first, so that no late focus change can follow this empty id, which
  // tells the listeners that the books are closed.
  OnEnhancementFocused().raise("");
  ScreenModel::onDestroyed();
}

// ---- the screen ----------------------------------------------------------------------------------------------------

namespace {

class EnhancementDialogController final : public Screen<EnhancementDialogViewModel, PanelController> {
 public:
  // Without a book, the place stays empty until one is asked for.
  EnhancementDialogController(const CityRoot& root, const ProtoProjectSchedule* schedule)
      : Screen({screens::kBooks},
               [this](EnhancementDialogViewModel& model) {
                 // Runs only once the model exists. It reads root_ and schedule_ at that moment,
                 // which matters because the base receives this lambda before those members are
                 // initialised.
                 model_ = engine::Ref<EnhancementDialogViewModel>(&model);
                 model.StartingIndex = schedule_->UISortIndex;
                 model.Initialize(*root_.Systems);
               }),
        root_(root),
        schedule_(schedule) {}

  bool Shows(const ProtoProjectSchedule& schedule) const {
    const bool hasFocus = model_ && model_->CurrentFocusIndex() >= 0;
    // Until the scroll view reports a book, the requested one counts as shown, so a second press
    // on its card closes the books even then.
    return hasFocus ? model_->CurrentFocus() == schedule.id : schedule_ && schedule.id == schedule_->id;
  }
  void Focus(const ProtoProjectSchedule& schedule) {
    if (model_) return model_->FocusOnEnhancement(schedule.UISortIndex);
    // The exchange stores the new book in either case. If no book was set, the pages are requested
    // now; if they were requested but have no model yet, the model will start at the newer book.
    if (!std::exchange(schedule_, &schedule)) showPages();
  }

  void Enter() override {
    isOpen_ = true;
    roomHold_ = HoldRoom({.hiddenButtons = {pieces::kStoreButton, pieces::kTeamButton, pieces::kDynamicQuestButton,
                                            pieces::kBuildPanelButton},
                          .panel = pieces::kProjectPanel,
                          .pausesQuests = true,
                          .hidesQuestCard = true});
    GameboardInputSystem& board = *root_.GameboardInputSystem;
    subscriptions_ += board.OnClick.on(engine::safely([this, &board](const auto&...) {
      // Consumed before closing, so that the touch that closes the books is spent here.
      board.ConsumeClick();
      Close();
    }));
    subscriptions_ += board.OnDrag.on(engine::safely([this](TileCoordinates, engine::PointerEvent& event) {
      // Movement within the touch slop is ignored, so an unsteady finger doesn't count as a drag.
      if (glm::length(event.delta) > InputSystem::kTouchSlopPixels) Close();
    }));
    // Accepts whatever arguments an event passes, so one handler serves all three requests.
    const auto close = engine::safely([this](const auto&...) { Close(); });
    subscriptions_ += root_.ScreenRequests->BuildRequested.on(close);
    subscriptions_ += root_.ScreenRequests->TwinsRequested.on(close);
    subscriptions_ += root_.ScreenRequests->MilestoneReached.on(close);
    showPages();
  }

  void Exit() override {
    subscriptions_.end();
    // Clearing the flag while testing it counts the closing once, even if Exit runs again. Without
    // a book nothing was opened, so nothing is counted.
    if (std::exchange(isOpen_, false) && schedule_) TrackBook(*root_.Systems, *schedule_, "close");
    Screen::Exit();
  }

 private:
  void showPages() {
    // Enter comes here even without a book and then skips the base. Focus calls this again when
    // the first book is chosen.
    if (schedule_) Screen::Enter();
    // The counters, the build button and the other books' cards stay active, and so does the city: a touch there closes
    // the books.
    enabledUI_.push_back(root_.UIContext->HUDRoot);
    enabledUI_.push_back(root_.InputSystem->CatchAllObject);
  }

  const CityRoot& root_;
  const ProtoProjectSchedule* schedule_;
  engine::Ref<EnhancementDialogViewModel> model_;
  base::Subscriptions subscriptions_;
  bool isOpen_ = false;
};

EnhancementDialogController* openBooks() {
  // Null if the current controller is of another kind or there is none, so callers treat both as
  // closed books.
  return dynamic_cast<EnhancementDialogController*>(ToDoList::Instance().Controller());
}

}  // namespace

// Works as a toggle: asking for the book in view closes the screen, and asking for another scrolls
// to it. A null schedule opens the place without a book, and does nothing if it is already open.
void ShowProjectBooks(const ProtoProjectSchedule* schedule) {
  if (EnhancementDialogController* open = openBooks()) {
    if (!schedule) return;
    return open->Shows(*schedule) ? open->Close() : open->Focus(*schedule);
  }
  ToDoList::Instance().Add(std::make_shared<EnhancementDialogController>(ModelRoot::Instance(), schedule));
}

void CloseProjectBooks() {
  if (EnhancementDialogController* open = openBooks()) open->Close();
}

void RegisterProjectBooks() { engine::registerComponents<EnhancementDialogViewModel, EnhancementSubPanelViewModel>(); }

}  // namespace game
