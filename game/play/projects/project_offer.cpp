// A project on a page of the books: its benefits, its cost, and buying it.
#include "base/data/hash.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/currencies.h"
#include "game/data/records/setting.h"
#include "game/data/save/player_blob.h"
#include "game/play/projects/project_books.h"
#include "game/play/projects/project_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/out_of_currency.h"
#include "sdk/tasks/task.h"

namespace game {

using engine::SceneObject;

// ---- its points ----------------------------------------------------------------------------------------------------

const ProtoCityItem* PointsOf(const IProtoDatabase& db, const ProtoProjectSchedule* schedule) {
  // A null schedule is allowed and gives null, as does an item id that the database does not know,
  // so callers check the result once.
  return schedule ? db.GetDataByTypeAndId<ProtoCityItem>(schedule->ItemId) : nullptr;
}

// Only a text of exactly six characters is read as hex; a null item or any other length gives
// white. "FF8000", for example, becomes 255, 128, 0, and alpha is 255 in both cases.
engine::Color32 ColorOf(const ProtoCityItem* points) {
  const std::string color = points && points->HexColor.size() == 6 ? base::fromHex(points->HexColor) : "\xff\xff\xff";
  const auto part = [&](size_t i) { return static_cast<uint8_t>(color[i]); };
  return {part(0), part(1), part(2), 255};
}

// False as long as there is no localization, so callers then treat the text as missing and hide
// what would show it.
bool HasProjectText(const std::string& key) {
  return Localization() && Localization()->Translator().Exists("Enhancements", key);
}

// Keeps pointers, not copies, so the systems and the schedule must outlive this model or be
// replaced by another call.
void ProjectPointsViewModel::setSchedule(const CitySystems& systems, const ProtoProjectSchedule* schedule) {
  systems_ = &systems;
  schedule_ = schedule;
  // Status changes arrive for each schedule, so the id is compared before the bindings are
  // refreshed. While the numbers are frozen the change is dropped, not queued;
  // FreezeNumbers(false) makes up for it by notifying everything.
  progressSubscription_ =
      systems.ProjectMonitoringSystem->OnProjectStatusChanged.on(engine::safely([this](const std::string& id) {
        if (!isFrozen_ && schedule_ && id == schedule_->id) NotifyAllPropertiesChanged();
      }));
}

static const ProjectMonitoringSystem::ProjectState* stateOf(const CitySystems* systems,
                                                            const ProtoProjectSchedule* schedule) {
  // Null without a schedule or without recorded progress. The callers below turn that into "0/0",
  // an empty bar, unmet requirements or no hint.
  return schedule ? systems->ProjectMonitoringSystem->GetProgress(schedule->id) : nullptr;
}

const ProtoCityItem* ProjectPointsViewModel::points() const {
  return schedule_ ? PointsOf(systems_->Session.ProtoDB, schedule_) : nullptr;
}

std::string ProjectPointsViewModel::ProjectPointIcon() const { return points() ? points()->Icon2 : ""; }
std::string ProjectPointsViewModel::EPRatio() const {
  const auto* state = stateOf(systems_, schedule_);
  if (!state) return "0/0";
  // The shown number stops at the maximum: 130 points of 100 read as 100 of 100. GetHint tells
  // about the surplus instead.
  return T("Dialogs", "RatioBold",
           {{"num1", base::Any(BriefNumber(std::min(state->Current, state->Max)))},
            {"num2", base::Any(BriefNumber(state->Max))}});
}
float ProjectPointsViewModel::SliderProgress() const {
  const auto* state = stateOf(systems_, schedule_);
  if (!state) return 0;
  // A page that needs no points counts as full, which also avoids dividing by zero. With 30 of 120
  // points the result is 0.25, and a surplus is cut off at 1.
  return state->Max > 0 ? std::min(1.0f, static_cast<float>(state->Current) / static_cast<float>(state->Max)) : 1;
}
bool ProjectPointsViewModel::MeetsEPRequirements() const {
  const auto* state = stateOf(systems_, schedule_);
  return state && state->Current >= state->Max;
}
std::string ProjectPointsViewModel::GetHint() const {
  const auto* state = stateOf(systems_, schedule_);
  if (!state) return "";
  // With a surplus on a complete page, the hint appears only while another page follows. With
  // three choices, pages 0 and 1 show it and page 2, the last, does not; a schedule without saved
  // progress counts as page 0.
  if (state->State == ProjectScheduleState::COMPLETE && state->Current > state->Max) {
    const int32_t page = systems_->Session.LocalBlob.ProjectScheduleProgress.Items().valueOr(schedule_->id, 0);
    return static_cast<size_t>(page) + 1 < schedule_->ProjectChoices.size() ? T("Dialogs", "PageTakesAll") : "";
  }
  // Otherwise the hint names the hourly income of these points, but only while some are still
  // missing and the income is above zero.
  const int32_t perHour = systems_->GameboardModel->GetAverageCurrencyPerHourObservable(schedule_->ItemId).Value();
  if (state->Current >= state->Max || perHour <= 0) return "";
  return T("Dialogs", "PageFillsItself", {{"num", base::Any(BriefNumber(perHour))}});
}
void ProjectPointsViewModel::FreezeNumbers(bool isFrozen) {
  // Thawing refreshes all properties, because changes that came in while frozen were ignored.
  // Freezing needs no notification, as what is on screen stays.
  isFrozen_ = isFrozen;
  if (!isFrozen) NotifyAllPropertiesChanged();
}
void ProjectPointsViewModel::ShowTooltip() {
  if (schedule_) ShowProjectPointsTooltip(*schedule_);
}

void EnhancementTempViewModel::Initialize(const CitySystems& systems, const ProtoProjectSchedule& schedule) {
  // A locked schedule hides the object before anything is subscribed, so setSchedule and the base
  // initialization are left out for it.
  if (!systems.ProjectMonitoringSystem->IsUnlocked(schedule)) return object().setActive(false);
  setSchedule(systems, &schedule);
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

// ---- its benefits ---------------------------------------------------------------------------------------------------

void EnhancementInfoViewModel::Initialize(const CitySystems& systems, std::string locKey,
                                          const ProtoProjectDescriptionIcon* icon, bool hasDarkBackground,
                                          LineHeight lineHeight) {
  // The height is shared by the lines that get the same lineHeight. Each line reports its own
  // height in onUpdate and listens here for a taller one, so in the end they match the tallest.
  systems_ = &systems;
  locKey_ = std::move(locKey);
  icon_ = icon;
  isDark_ = hasDarkBackground;
  lineHeight_ = std::move(lineHeight);
  heightSubscription_ = lineHeight_->Changed.on(engine::safely([this] { growToLineHeight(); }));
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

void EnhancementInfoViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  // Asks for updates again at each enabling; onUpdate switches them off at its first call, so
  // measuring costs one update and not one per frame.
  setUpdates(Updates::Update);
}

// After its text has been laid out.
void EnhancementInfoViewModel::onUpdate() {
  setUpdates(Updates::None);
  // The shared height only rises. Lines of 40, 64 and 52 set it to 40, then 64; the third leaves
  // it alone and grows to 64 itself. The checks for null cover a line that is enabled before
  // Initialize has given it a height.
  if (lineHeight_ && height() > lineHeight_->Value()) lineHeight_->SetValue(height());
  if (lineHeight_) growToLineHeight();
}

float EnhancementInfoViewModel::height() const {
  const auto* rect = object().get<engine::Rect>();
  return rect ? rect->size().y : 0;
}

void EnhancementInfoViewModel::growToLineHeight() {
  // Ends the exchange between the lines: one that is already tall enough changes nothing.
  // Otherwise only the least height is raised and the least width is kept.
  if (height() >= lineHeight_->Value()) return;
  if (auto* wish = object().get<engine::LayoutWish>()) wish->least = glm::vec2(wish->least->x, lineHeight_->Value());
}

int32_t EnhancementInfoViewModel::GetPurse() const {
  return BuffHelper::GetMaxGold(systems_->Session.ProtoDB, systems_->Session.LocalBlob);
}

std::string EnhancementInfoViewModel::GetIcon() const {
  if (!icon_) return "";
  const auto* item = systems_->Session.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(icon_->CityItemId);
  // The city item's own icon wins; the icon named in the description is used when the item is
  // unknown or has none.
  return item && !item->Icon.empty() ? item->Icon : icon_->Icon;
}

std::string EnhancementInfoViewModel::GetModel() const {
  if (!icon_) return "";
  // The first id that is set wins, in the order critter, building, car. If none is set, the result
  // is the empty car id.
  return !icon_->CritterId.empty() ? icon_->CritterId : !icon_->BuildingId.empty() ? icon_->BuildingId : icon_->CarId;
}

void EnhancementContentViewModel::Initialize(const CitySystems& systems, EnhancementDialogViewModel* dialog,
                                             const ProtoProjectSchedule& schedule, const ProtoProject* project,
                                             EnhancementInfoViewModel::LineHeight lineHeight) {
  // Dialog and project are stored even for a locked schedule, which is then hidden without
  // subscriptions or lines.
  dialog_ = engine::Ref<EnhancementDialogViewModel>(dialog);
  project_ = project;
  if (!systems.ProjectMonitoringSystem->IsUnlocked(schedule)) return object().setActive(false);
  setSchedule(systems, &schedule);
  ViewModelBase::Initialize(dialog);
  // The project may be null. The page then still shows its points, but has no lines, and its
  // requirements count as unmet.
  if (project) {
    // A change of coins affects only the two properties that depend on gold. During a purchase it
    // is ignored, so that paying does not make the button look unaffordable.
    listen(systems.GameboardModel->GetInventoryObservable(kCoin).Changed, [this] {
      if (isFrozen_) return;
      NotifyPropertiesChanged({"MeetsGoldRequirements", "MeetsAllRequirements"});
    });
    listen(PointsTooltipToggled(), [this](bool isShown) { SetProperty(isTooltipShown_, isShown, "IsTooltipVisible"); });
    showLines(lineHeight);
  }
  NotifyAllPropertiesChanged();
}

// One line for each existing text.
void EnhancementContentViewModel::showLines(const EnhancementInfoViewModel::LineHeight& lineHeight) {
  if (!ContentAnchor) return;
  for (SceneObject* child : ContentAnchor->children()) {
    auto* line = child->get<EnhancementInfoViewModel>();
    if (!line) continue;
    // The counter moves on only when a text exists, so the first gap ends the list. With texts 0
    // and 1 and four children, the third and the fourth both look for number 2, find nothing and
    // are hidden.
    const std::string key = project_->id + "_description" + std::to_string(lineCount_);
    const bool hasWords = HasProjectText(key);
    child->setActive(hasWords);
    if (!hasWords) continue;
    const auto& icons = project_->DescriptionIcons;
    const auto index = static_cast<size_t>(lineCount_++);
    // Icons belong to texts by index. There may be fewer icons than texts, or empty entries among
    // them; such a line gets null and shows no icon.
    line->Initialize(*systems_, key, index < icons.size() && icons[index] ? &*icons[index] : nullptr,
                     UseDarkInfoBackgrounds, lineHeight);
  }
}

std::string EnhancementContentViewModel::RewardModel() const { return project_ ? project_->RewardModel() : ""; }

std::string EnhancementContentViewModel::SpeechBubbleKey() const {
  if (!project_) return "";
  // The text for a full page is preferred once there are enough points, but only if it exists;
  // otherwise the usual one is tried, and without that the bubble stays empty.
  if (MeetsEPRequirements() && HasProjectText(project_->SpeechBubbleComplete()))
    return project_->SpeechBubbleComplete();
  return HasProjectText(project_->SpeechBubble()) ? project_->SpeechBubble() : "";
}

bool EnhancementContentViewModel::IsScheduleComplete() const {
  return schedule_ && systems_->ProjectMonitoringSystem->IsComplete(*schedule_);
}
bool EnhancementContentViewModel::MeetsGoldRequirements() const {
  return project_ && systems_->ProjectMonitoringSystem->MeetsGoldRequirement(*project_);
}
bool EnhancementContentViewModel::MeetsAllRequirements() const {
  return project_ && systems_->ProjectMonitoringSystem->MeetsAllRequirements(*project_);
}

// ---- buying it ------------------------------------------------------------------------------------------------------

void EnhancementContentViewModel::TryCompleteProject() {
  // isCompleting_ keeps a second press from starting another purchase while the first one is still
  // waiting for its result.
  if (!project_ || isCompleting_) return;
  if (MeetsAllRequirements()) return sdk::LogExceptions(completeProject());
  const int32_t coins = systems_->GameboardModel->GetInventoryObservable(kCoin).Value();
  // Missing coins are dealt with before missing points: with 320 coins and a cost of 500, the
  // player is told about the missing 180 even if points are short as well. Only with enough coins
  // does the small text fly off.
  if (coins < project_->GoldCost) return ShowOutOfCurrency(project_->GoldCost - coins);
  TempDisabledBuyButtonPressed();
}

base::Task<> EnhancementContentViewModel::completeProject() {
  // This page, its dialog or the whole root may be gone when the wait below ends. What is needed
  // afterwards is therefore taken into locals now, and members are not read after the co_await.
  const engine::Ref<EnhancementContentViewModel> self(this);
  const engine::Ref<EnhancementDialogViewModel> dialog = dialog_;
  const CitySystems& systems = *systems_;
  const ModelRoot* root = ModelRoot::Current();
  const ProtoProject& project = *project_;
  // Freezes the pages below the dialog and not just this one, since the purchase can change the
  // numbers of the others too. Without a dialog, it covers this object and what is below it.
  const auto freeze = [books = engine::Ref<SceneObject>(dialog ? &dialog->object() : &object())](bool isFrozen) {
    if (books)
      books->each<ProjectPointsViewModel>([isFrozen](ProjectPointsViewModel& page) { page.FreezeNumbers(isFrozen); },
                                          engine::Search::All);
  };
  // Undoes the preparations on each way out, including a failed transaction or an exception. The
  // offer is a Ref because the page may have been destroyed meanwhile.
  struct PurchaseGuard {
    engine::Ref<EnhancementContentViewModel> offer;
    decltype(freeze)& freezes;
    bool isClosing = false;  // bought: keep the numbers until the page has closed
    ~PurchaseGuard() {
      if (offer) offer->isCompleting_ = false;
      if (!isClosing) freezes(false);
    }
  } guard{self, freeze};
  isCompleting_ = true;
  // Has to come before the earnings are banked and the transaction runs, as both can change
  // numbers that the pages show.
  freeze(true);
  systems.GameboardModel->BankEarnings();
  // Held until the result is there, so that no gold is added while the transaction is being
  // processed.
  base::Hold paused = systems.GameboardModel->PauseGoldAccumulation();
  const auto committing = systems.Session.Processor->CommitAsync(
      std::make_shared<CompleteProject>(schedule_->id, project.id, base::offsetNow()));
  const TransactionResultPtr result = co_await committing;
  paused.release();
  // On a failure the guard thaws the pages and the dialog stays open. After a change of root, the
  // references taken above must not be used any more, so nothing is tracked or celebrated either.
  if (!result || !result->IsSuccess() || ModelRoot::Current() != root) co_return;
  TrackCount(
      {.counter = "hud_click",
       .kingdom = "project",
       .phylum = "complete",
       .class_ = project.ProjectScheduleId,
       .family = project.id,
       .genus = std::to_string(DailyTaskHelper::CalculateCityScore(systems.Session.ProtoDB, systems.Session.LocalBlob)),
       .value = project.GoldCost});
  // Set before closing, and only if there still is a dialog to close. Without one, the guard thaws
  // the numbers at once.
  guard.isClosing = static_cast<bool>(dialog);
  if (dialog) dialog->Close();
  ShowProjectComplete(project);
}

void EnhancementContentViewModel::TempDisabledBuyButtonPressed() {
  if (!_cantAffordFlyOffPrefab || !_cantAffordFlyoffTransform) return;
  // The copy goes next to the anchor, under the same parent, and then takes over its position.
  SceneObject& instance =
      engine::copy(*_cantAffordFlyOffPrefab, _cantAffordFlyoffTransform->parent(), engine::Attach::Fresh);
  instance.transform().setPosition(_cantAffordFlyoffTransform->transform().position());
  // Enough gold means that it is the points that are missing.
  const char* textKey = MeetsGoldRequirements() ? "NotEnoughPointsFlyoff" : "NotEnoughCoinFlyoff";
  if (auto* words = instance.below<FlyoffTextSimple>(engine::Search::All)) words->Initialize(textKey, 0);
}

void EnhancementContentViewModel::CloseDialog() {
  if (dialog_) dialog_->Close();
}

// ---- how points are earned -----------------------------------------------------------------------------------------

base::Event<bool>& PointsTooltipToggled() {
  // Created at the first call and shared from then on. The content pages listen to it and mirror
  // its value in IsTooltipVisible.
  static base::Event<bool> visible;
  return visible;
}

class EnhancementDialogTooltipViewModel final : public ScreenModel {
 public:
  const IProtoDatabase* db = nullptr;
  const ProtoProjectSchedule* schedule = nullptr;
  std::string TooltipKey() const { return schedule ? schedule->id + "_points_tooltip" : ""; }
  std::string ProjectPointIcon() const {
    const ProtoCityItem* item = schedule ? PointsOf(*db, schedule) : nullptr;
    return item ? item->Icon2 : "";
  }
  std::string Example1() const { return example(0); }
  std::string Example2() const { return example(1); }
  std::string Example3() const { return example(2); }
  void CloseDialog() { Close(); }

 private:
  // Up to three buildings whose guests bring such points; a setting lists them.
  std::string example(size_t index) const {
    // The setting is named after the item. If it holds "park,zoo", example(0) is "park",
    // example(1) is "zoo" and example(2) is empty. An unknown building leaves its own place empty
    // and the others do not move up.
    const ProtoSetting* setting = schedule ? db->GetSetting(schedule->ItemId + "_examples") : nullptr;
    const std::vector<std::string> ids = setting ? base::split(setting->stringValue, ",") : std::vector<std::string>();
    return index < ids.size() && db->GetDataByTypeAndId<ProtoBuilding>(ids[index]) ? ids[index] : "";
  }
};

void ShowProjectPointsTooltip(const ProtoProjectSchedule& schedule) {
  ShowScreen<EnhancementDialogTooltipViewModel>(
      {"EnhancementDialogTooltip", GameController::INSPECT, [] { PointsTooltipToggled().raise(false); }},
      [&schedule](auto& model) {
        // The model keeps a pointer to the schedule, which must therefore outlive the tooltip. The
        // true raised here is answered by the false in the options above, and the pages follow
        // both.
        model.db = ModelRoot::Instance().ProtoDB;
        model.schedule = &schedule;
        PointsTooltipToggled().raise(true);
      });
}

}  // namespace game

BINDABLE(EnhancementDialogTooltipViewModel, ScreenModel, TooltipKey, ProjectPointIcon, Example1, Example2, Example3,
         CloseDialog);

namespace game {

void RegisterProjectOffer() {
  engine::registerComponents<EnhancementTempViewModel, EnhancementInfoViewModel, EnhancementContentViewModel,
                             EnhancementDialogTooltipViewModel>();
}

}  // namespace game
