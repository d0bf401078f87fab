/*
 * Offers the state of the city to the templates of the interface and turns their button presses
 * into actions or requests. `onStarted` listens to the model; a change notifies the names of the
 * properties that depend on it, and their getters read the values anew. Several buttons merely
 * raise an event of `ScreenRequests` for others to answer. `root_` stays null until `onStarted`
 * finds a complete model: the bound getters then fall back to zero, empty or `Locked`, while
 * `SelectTool`, `trackClick` and `ShowCityPanel` need it set. Subscriptions to a single city are
 * kept apart and renewed by `cityChanged`.
 */
#include "game/play/hud/hud_root.h"

#include "engine/device/facts.h"
#include "engine/scene/safely.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/city.h"
#include "game/input/input_system.h"
#include "game/play/hud/city_titles.h"
#include "game/play/hud/hold_ring.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/screen_requests.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/full_purse.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/settings.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// For templates, which cannot pass a zone.
template <auto Get, ZoneType zone>
static constexpr base::Entry zoneProperty(std::string_view name) {
  using Hud = UIRootViewModel;
  using Value = decltype((std::declval<const Hud&>().*Get)(zone));
  // `Get` and `zone` are template arguments, so the lambda below captures nothing and can be
  // stored as a plain function in a constant table. The type of the entry follows from what the
  // getter returns.
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Property;
  entry.type = &base::typeOf<Value>;
  // Constructs the value in place: `to` must point to raw memory of the right size and alignment,
  // and whoever reads the property has to destroy the value, which matters for types such as
  // strings.
  entry.read = [](const void* object, void* to) { new (to) Value((static_cast<const Hud*>(object)->*Get)(zone)); };
  return entry;
}
template <ZoneType zone>
static constexpr base::Entry zoneButton(std::string_view name) {
  // A button passes no argument, so the zone is fixed in the entry itself and the second parameter
  // of the call is ignored.
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Call;
  entry.call = [](void* object, const void*) {
    static_cast<UIRootViewModel*>(object)->SelectTool(BuildModeType::ZONE, zone);
  };
  return entry;
}

}  // namespace game

template <>
struct base::Fields<game::UIRootViewModel> {
  using Base = game::ViewModelBase;
  using T = game::UIRootViewModel;
  using enum game::ZoneType;
  // The strings are the names that templates bind to and that the notifications below repeat, so a
  // new name has to be changed in both places. They need not match the method: `CakeCost` appears
  // as `GetHomeCost` for homes, and `GetTaskAssistantHides` as `TaskAssistantHides`.
  static constexpr auto list = game::detail::Entries(
      game::zoneProperty<&T::GetZoneStatus, HOME>("ZoneStatusHome"),
      game::zoneProperty<&T::GetZoneStatus, SHOP>("ZoneStatusShop"),
      game::zoneProperty<&T::GetZoneStatus, OFFICE>("ZoneStatusOffice"),
      game::zoneProperty<&T::GetZoneStatus, FACTORY>("ZoneStatusFactory"),
      game::zoneProperty<&T::NotAtZoneLimit, HOME>("NotAtZoneLimitHome"),
      game::zoneProperty<&T::NotAtZoneLimit, SHOP>("NotAtZoneLimitShop"),
      game::zoneProperty<&T::NotAtZoneLimit, OFFICE>("NotAtZoneLimitOffice"),
      game::zoneProperty<&T::NotAtZoneLimit, FACTORY>("NotAtZoneLimitFactory"),
      game::zoneProperty<&T::ZoneCountRemaining, HOME>("ZoneCountRemainingHome"),
      game::zoneProperty<&T::ZoneCountRemaining, SHOP>("ZoneCountRemainingShop"),
      game::zoneProperty<&T::ZoneCountRemaining, OFFICE>("ZoneCountRemainingOffice"),
      game::zoneProperty<&T::ZoneCountRemaining, FACTORY>("ZoneCountRemainingFactory"),
      game::zoneProperty<&T::GetZonePercent, HOME>("GetZonePercentHome"),
      game::zoneProperty<&T::GetZonePercent, SHOP>("GetZonePercentShop"),
      game::zoneProperty<&T::GetZonePercent, OFFICE>("GetZonePercentOffice"),
      game::zoneProperty<&T::GetZonePercent, FACTORY>("GetZonePercentFactory"),
      game::zoneProperty<&T::CakeCost, HOME>("GetHomeCost"), game::zoneProperty<&T::CakeCost, SHOP>("GetShopCost"),
      game::zoneProperty<&T::CakeCost, OFFICE>("GetOfficeCost"),
      game::zoneProperty<&T::CakeCost, FACTORY>("GetFactoryCost"),
      game::zoneProperty<&T::GetToolShake, HOME>("GetHomeShake"),
      game::zoneProperty<&T::GetToolShake, SHOP>("GetShopShake"),
      game::zoneProperty<&T::GetToolShake, OFFICE>("GetOfficeShake"),
      game::zoneProperty<&T::GetToolShake, FACTORY>("GetFactoryShake"), game::zoneButton<HOME>("OnBuildHomePressed"),
      game::zoneButton<SHOP>("OnBuildShopPressed"), game::zoneButton<OFFICE>("OnBuildOfficePressed"),
      game::zoneButton<FACTORY>("OnBuildFactoryPressed"), prop<&T::ZoneCountRemainingAll>("ZoneCountRemainingAll"),
      prop<&T::NotAtZoneLimitAny>("NotAtZoneLimitAny"), prop<&T::NumBuildingsStored>("NumBuildingsStored"),
      prop<&T::HasStorageBuilding>("HasStorageBuilding"), prop<&T::GetPopulation>("GetPopulation"),
      prop<&T::PopulationString>("PopulationString"), prop<&T::PopulationMilestoneRatio>("PopulationMilestoneRatio"),
      prop<&T::MeetsPopultationThreshold>("MeetsPopultationThreshold"), prop<&T::GetCityScore>("GetCityScore"),
      prop<&T::GetNextTitleAt>("GetNextTitleAt"), prop<&T::GetNextTitleIn>("GetNextTitleIn"),
      prop<&T::GetNextTitleKey>("GetNextTitleKey"), prop<&T::GetQuality>("GetQuality"),
      prop<&T::GetHoldPercent>("GetHoldPercent"), prop<&T::GetHoldFill>("GetHoldFill"),
      prop<&T::GetHoldAlpha>("GetHoldAlpha"), prop<&T::GetHoldPosition>("GetHoldPosition"),
      prop<&T::GetInspectState>("GetInspectState"), prop<&T::GetTaskAssistantHides>("TaskAssistantHides"),
      field<&T::inspectTargetTop>("inspectTargetTop"), field<&T::inspectTargetBottom>("inspectTargetBottom"),
      field<&T::tiltSlider>("tiltSlider"), field<&T::freeWithoutSlider>("freeWithoutSlider"),
      field<&T::freeAtHome>("freeAtHome"), field<&T::freeOnVisit>("freeOnVisit"),
      field<&T::backplateIndex>("backplateIndex"), prop<&T::BackplateIndex, &T::SetBackplateIndex>("BackplateIndex"),
      prop<&T::GetBuildShake>("GetBuildShake"), field<&T::toolShakePosX>("toolShakePosX"),
      field<&T::toolShakePosY>("toolShakePosY"), field<&T::toolShakeRotZ>("toolShakeRotZ"),
      field<&T::toolShakeScale>("toolShakeScale"), field<&T::toolShakeDuration>("toolShakeDuration"),
      call<&T::OnPopulationPressed>("OnPopulationPressed"), call<&T::OnBuildPressed>("OnBuildPressed"),
      call<&T::OnBuildRoadsPressed>("OnBuildRoadsPressed"), call<&T::OnBuildErasePressed>("OnBuildErasePressed"),
      call<&T::OnStorageButtonPressed>("OnStorageButtonPressed"),
      call<&T::OnStoreButtonPressed>("OnStoreButtonPressed"), call<&T::GoToStorePanel>("GoToStorePanel"),
      call<&T::GoToCityPanel>("GoToCityPanel"), call<&T::OnTeamButtonPressed>("OnTeamButtonPressed"),
      call<&T::OnSettingsPressed>("OnSettingsPressed"), call<&T::ExitGame>("ExitGame"),
      call<&T::ExitVisit>("ExitVisit"), call<&T::OpenDebugMenu>("OpenDebugMenu"));
};

namespace game {

UIRootViewModel* UIRootViewModel::Instance() { return engine::singleton<UIRootViewModel>.get(); }

void UIRootViewModel::onStarted() {
  engine::singleton<UIRootViewModel> = this;
  Initialize();
  addParts();
  const ModelRoot* root = ModelRoot::Current();
  // The ring and the shake exist by now, but nothing of the model is connected. Templates are
  // still told to read their properties, and get the fallback values.
  if (!root || !root->Systems || !root->LocalPlayerInfo) return NotifyAllPropertiesChanged();
  root_ = root;
  HUDTween::Hide(pieces::kDiagram);  // no diagram is open yet
  GameboardModel& board = *root_->GameboardModel;
  listen(board.OnGameboardInitialized, [this] { cityChanged(); });
  listen(root_->ToolBox->ZonesChanged, [this] { RefreshZoneProperties(); });
  listen(root_->ScreenRequests->CityPanelRequested, [this] {
    ShowCityPanel();
    GoToCityPanel();
  });
  listen(root_->ScreenRequests->BuildPanelRequested, [this] { ShowCityPanel(); });
  listen(root_->ScreenRequests->CityTapped, [this] {
    const HUDPanels* panels = HUDPanels::Instance();
    if (panels && panels->GetTopId() == pieces::kCityPanel) ShowCityPanel();  // leaves a speaking advisor alone
  });
  // The list has to name every property computed from the population, as a widget bound to a
  // forgotten one would keep its old value. `GetNextTitleAt` is absent because it depends on the
  // milestone alone.
  listen(board.Population.Changed, [this] {
    NotifyPropertiesChanged({"GetPopulation", "GetNextTitleIn", "MeetsPopultationThreshold", "PopulationMilestoneRatio",
                             "PopulationString"});
  });
  listen(root->LocalPlayerInfo->Blob.PopulationMilestoneIndex.Changed, [this] {
    NotifyPropertiesChanged({"MeetsPopultationThreshold", "PopulationMilestoneRatio", "GetNextTitleAt",
                             "GetNextTitleIn", "GetNextTitleKey"});
  });
  listen(board.CityScore.Changed, [this] { NotifyPropertyChanged("GetCityScore"); });
  listen(TaskAssistantHides.Changed, [this] {
    // Assigning an empty hold ends the previous one, which lets the card return. While the value
    // is above 0, the card stays hidden.
    hiddenQuestCard_ = TaskAssistantHides.Value() > 0 ? HUDTween::HoldHidden(pieces::kQuestCard) : base::Hold();
    NotifyPropertyChanged("TaskAssistantHides");
  });
  listen(root_->InnerToDoList->OnControllerChanged, [this] {
    // The diagram dialog has a large button of its own; a second one would confuse.
    if (IsDiagramOnTop())
      HUDTween::Show(pieces::kDiagram);
    else
      HUDTween::Hide(pieces::kDiagram);
    NotifyPropertyChanged("GetInspectState");
  });
  if (tiltSlider) connectTiltSlider();
  // Brings the interface in line with the city that is already there; the listener above covers
  // only later ones.
  cityChanged();
  shake_->Begin(*root_);
  NotifyAllPropertiesChanged();
}

void UIRootViewModel::connectTiltSlider() {
  // Runs once now and again on any touch, because a device may turn out to have no touch screen
  // only when it is used. The slider and `freeWithoutSlider` exclude each other.
  const auto showSlider = [this] {
    if (engine::deviceFacts().touchScreen) return;  // two fingers can tilt, a mouse cannot
    tiltSlider->object().setActive(true);
    if (freeWithoutSlider) freeWithoutSlider->setActive(false);
  };
  showSlider();
  listen(root_->InputSystem->AnyTouch, showSlider);
  GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  // Camera and slider follow each other. `showTilt` runs before the slider is listened to, so the
  // first value comes from the camera and not from the template.
  const auto showTilt = [this, &camera] { tiltSlider->Value.SetValue(camera.GetPitchPercent()); };
  showTilt();
  listen(camera.Pitch.Changed, showTilt);
  listen(tiltSlider->Value.Changed, [this, &camera] {
    const float pitch = tiltSlider->Value.Value();
    // Stops the echo: a slider that has just taken over the camera's value differs by less than
    // 0.0001 and must not set the camera again.
    if (std::abs(pitch - camera.GetPitchPercent()) > 1e-4f) camera.SetPitch(pitch);
  });
}

// Templates give this view model the curves of the shake, and bind to its properties.
void UIRootViewModel::addParts() {
  ring_ = object().add<HoldRing>();
  listen(ring_->Changed, [this] { NotifyPropertiesChanged({"GetHoldFill", "GetHoldAlpha", "GetHoldPosition"}); });
  shake_ = object().add<ToolShake>();
  // The curves come from the template's fields and have to be handed over before `onStarted` calls
  // `Begin`.
  shake_->PosX = toolShakePosX;
  shake_->PosY = toolShakePosY;
  shake_->RotZ = toolShakeRotZ;
  shake_->Scale = toolShakeScale;
  shake_->Duration = toolShakeDuration;
  listen(shake_->Changed, [this] {
    NotifyPropertiesChanged({"GetBuildShake", "GetHomeShake", "GetShopShake", "GetOfficeShake", "GetFactoryShake"});
  });
}

// Ending `life_` first also ends the wait in `claimMilestone`, so that the coroutine does not go
// on with a view model that is being taken down.
void UIRootViewModel::onDestroyed() {
  life_.end();
  citySubscriptions_.end();
  ViewModelBase::onDestroyed();
}

void LeaveVisit() {
  // Once at home, a second tap would show the clouds again, and a visit that begins meanwhile would get none.
  if (!ModelRoot::Instance().GameboardModel->IsVisiting()) return;
  // Looks up the model only when it runs. Behind the clouds that is later than the tap, and the
  // model of that moment may be gone.
  const auto leave = [] {
    if (const ModelRoot* root = ModelRoot::Current()) root->ScreenRequests->HomeRequested.raise();
  };
  // The clouds need a dialog root to appear on; without one the visit ends at once.
  if (const auto& root = UIContext::Instance().DialogRoot) return ChangeBehindClouds(*root, leave);
  leave();
}

void UIRootViewModel::cityChanged() {
  // Drops the listeners of the previous city first; otherwise its storage would go on notifying,
  // and a repeated call for the same city would notify twice.
  citySubscriptions_.end();
  if (const auto& blob = root_->GameboardModel->Blob()) {
    citySubscriptions_ += blob->Storage.CollectionModified.on(engine::safely([this](const auto&...) {
      NotifyPropertiesChanged({"HasStorageBuilding", "NumBuildingsStored", "ZoneCountRemainingAll"});
    }));
  }
  if (root_->GameboardModel->IsSocialEnabled())
    HUDTween::Show(pieces::kSocialButtons);
  else
    HUDTween::Hide(pieces::kSocialButtons);
  const bool isAtHome = !root_->GameboardModel->IsVisiting();
  if (freeAtHome) freeAtHome->setActive(isAtHome);
  if (freeOnVisit) freeOnVisit->setActive(!isAtHome);
  // On a visit the panel is left as it is, since the city's panel offers building.
  if (isAtHome) ShowCityPanel();
}

// The score is computed from the player's own save, so during a visit it is not the score of the
// city on screen.
void UIRootViewModel::trackClick(const char* button) const {
  const int32_t score = DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, root_->LocalPlayerInfo->Blob);
  TrackCount({.counter = "hud_click", .kingdom = button, .phylum = "view", .genus = std::to_string(score)});
}

// ---- buildings -----------------------------------------------------------------------------------------------------

// Notifies only what can change with a tile, to spare the other widgets.
void UIRootViewModel::RefreshZoneProperties() {
  NotifyPropertiesChanged(
      {"ZoneStatusHome",    "NotAtZoneLimitHome",    "GetZonePercentHome",    "ZoneCountRemainingHome",
       "ZoneStatusShop",    "NotAtZoneLimitShop",    "GetZonePercentShop",    "ZoneCountRemainingShop",
       "ZoneStatusOffice",  "NotAtZoneLimitOffice",  "GetZonePercentOffice",  "ZoneCountRemainingOffice",
       "ZoneStatusFactory", "NotAtZoneLimitFactory", "GetZonePercentFactory", "ZoneCountRemainingFactory",
       "NotAtZoneLimitAny", "HasStorageBuilding",    "NumBuildingsStored",    "ZoneCountRemainingAll"});
}

// Until the model is there, zones count as locked and nothing remains to be built.
UIRootViewModel::ZoneToolStatus UIRootViewModel::GetZoneStatus(ZoneType zone) const {
  return root_ ? root_->ToolBox->GetZoneStatus(zone) : ZoneToolStatus::Locked;
}
int32_t UIRootViewModel::ZoneCountRemaining(ZoneType zone) const {
  return root_ ? root_->ToolBox->ZoneCountRemaining(zone) : 0;
}
float UIRootViewModel::GetZonePercent(ZoneType zone) const { return root_ ? root_->ToolBox->GetZonePercent(zone) : 0; }
int32_t UIRootViewModel::CakeCost(ZoneType zone) const { return root_ ? root_->ToolBox->CakeCost(zone) : 0; }
int32_t UIRootViewModel::NumBuildingsStored() const { return root_ ? root_->ToolBox->NumBuildingsStored() : 0; }
bool UIRootViewModel::HasStorageBuilding() const { return root_ && root_->ToolBox->HasStorageBuilding(); }
void UIRootViewModel::ForceLockZone(ZoneType zone, bool locked) {
  if (root_) root_->ToolBox->ForceLockZone(zone, locked);
}

// Adds the stored buildings to what each of the four zones has left: 2 in storage and 1, 0, 3 and
// 0 in the zones make 6.
int32_t UIRootViewModel::ZoneCountRemainingAll() const {
  int32_t total = NumBuildingsStored();
  for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY})
    total += ZoneCountRemaining(zone);
  return total;
}

void UIRootViewModel::SelectTool(BuildModeType mode, ZoneType zone) {
  // Only asks for the tool; whoever listens to `BuildRequested` decides what happens. `root_` is
  // not checked here, so a press needs a connected model.
  root_->ScreenRequests->BuildRequested.raise({mode, zone});
}

void UIRootViewModel::OnStorageButtonPressed() {
  // Comes before the count, so a blocked press is not recorded as a click.
  if (root_->ToolBox->BlocksStorage()) return;
  trackClick("storage");
  SelectTool(BuildModeType::STORAGE, ZoneType::EMPTY);
}

// ---- people --------------------------------------------------------------------------------------------------------

int32_t UIRootViewModel::GetPopulation() const { return root_ ? root_->GameboardModel->Population.Value() : 0; }
int32_t UIRootViewModel::GetCityScore() const { return root_ ? root_->GameboardModel->CityScore.Value() : 0; }

std::string UIRootViewModel::PopulationString() const { return CounterNumber(GetPopulation()); }

// Computed from the save at each call, so the titles cannot lag behind it. Both `last` and `next`
// may be null: the callers have to check before they use them.
static CityTitles titlesOf(const CityRoot* root) {
  return root ? CityTitlesOf(*root->ProtoDB, root->LocalPlayerInfo->Blob) : CityTitles();
}

// 0 stands for no further title. `GetNextTitleIn` then gives 0 as well, just as it does once the
// population has reached the title.
int32_t UIRootViewModel::GetNextTitleAt() const {
  const auto* next = titlesOf(root_).next;
  return next ? next->Population : 0;
}
int32_t UIRootViewModel::GetNextTitleIn() const { return std::max(GetNextTitleAt() - GetPopulation(), 0); }
std::string UIRootViewModel::GetNextTitleKey() const {
  const auto* next = titlesOf(root_).next;
  return next ? next->CityTitleLocKey() : "";
}

float UIRootViewModel::PopulationMilestoneRatio() const {
  const auto [last, next] = titlesOf(root_);
  // Without two titles of rising population there is no distance to measure, and the division
  // below would be by zero or less.
  if (!last || !next || next->Population <= last->Population) return 0;
  // Measures from the last title, not from 0: between titles at 1000 and 3000, a population of
  // 1500 gives 0.25. Beyond 3000 it stays at 1 until the milestone is claimed.
  return std::min(1.0f, static_cast<float>(GetPopulation() - last->Population) /
                            static_cast<float>(next->Population - last->Population));
}

// False after the last title, although its population has long been reached: there is nothing left
// to claim.
bool UIRootViewModel::MeetsPopultationThreshold() const {
  const auto* next = titlesOf(root_).next;
  return next && GetPopulation() >= next->Population;
}

// The number shown may be a neighbour's, or ahead of the save.
bool UIRootViewModel::isMilestoneInSave() const {
  const auto* next = titlesOf(root_).next;
  // Looks for the board's city in the player's own save; null if the save does not contain it. Its
  // population is counted from the saved data, not taken from the board: if the board shows 3000
  // but the save holds 2900, a title at 3000 must wait.
  const auto* cityData = root_->LocalPlayerInfo->Blob.Cities.TryGetValue(root_->GameboardModel->CityId.Value());
  return next && cityData && !root_->GameboardModel->IsVisiting() &&
         DailyTaskHelper::CalculatePopulation(**cityData) >= next->Population;
}

void UIRootViewModel::OnPopulationPressed() {
  // Until the claim under way has ended, further taps are dropped and not even counted. Otherwise
  // a double tap could commit the same milestone twice.
  if (isClaiming_) return;
  trackClick("population");
  if (!MeetsPopultationThreshold() || !isMilestoneInSave()) return ShowPopulationInfo();
  // `next` cannot be null here, as both checks above have required it. A full purse stops the
  // claim before anything is committed, so the milestone stays available.
  if (TellIfPurseFull(*root_->Purse, titlesOf(root_).next->GoldReward)) return;
  // The view model may be destroyed before the task ends, hence the reference instead of a bare
  // `this`.
  claimMilestone().onEnd([self = engine::Ref<UIRootViewModel>(this)] {
    if (self) self->isClaiming_ = false;  // on success or failure
  });
}

base::Task<> UIRootViewModel::claimMilestone() {
  // `OnPopulationPressed` resets this at the end of the task, which covers each way out of the
  // coroutine.
  isClaiming_ = true;
  // Until the celebration releases the gift.
  const base::Hold frozen = root_->GameboardModel->FreezeInventory({kCoin});
  const auto committing = root_->TransactionProcessor->CommitAsync(
      std::make_shared<AdvancePopulation>(root_->GameboardModel->CityId.Value()));
  const TransactionResultPtr result = co_await base::within(life_, committing);
  // Covers both a missing result and a refused transaction. The hold on the coins ends with the
  // coroutine, and no celebration is asked for.
  if (!result || !result->IsSuccess()) co_return;
  NotifyPropertiesChanged({"MeetsPopultationThreshold", "PopulationMilestoneRatio"});
  // Raised while `frozen` still holds the coins, so a listener can take a hold of its own before
  // this one ends and the number shown does not jump in between.
  root_->ScreenRequests->MilestoneReached.raise();
}

// ---- other buttons --------------------------------------------------------------------------------------------------

void UIRootViewModel::request(base::Event<> ScreenRequests::*what) const {
  // The pointer to a member picks the event, so the check for a missing model is written once for
  // all these buttons.
  if (root_) (root_->ScreenRequests->*what).raise();
}
void UIRootViewModel::OnStoreButtonPressed() {
  // A handler that is set replaces the request altogether. It is copied, so it may clear the
  // member while it runs.
  if (const auto handler = OnGoToStorePanel) return handler();
  request(&ScreenRequests::StoreRequested);
}
void UIRootViewModel::GoToCityPanel() {
  if (const auto close = OnGoToCityPanel) close();  // a copy, as closing the shop clears it
}
void UIRootViewModel::OnTeamButtonPressed() { request(&ScreenRequests::TeamRequested); }
void UIRootViewModel::ExitVisit() { request(&ScreenRequests::HomeRequested); }
void UIRootViewModel::OpenDebugMenu() { request(&ScreenRequests::DebugMenuRequested); }
void UIRootViewModel::OnSettingsPressed() { ShowSettings(); }
void UIRootViewModel::ExitGame() { ShowExitGame(); }

std::string UIRootViewModel::GetInspectState() const { return IsBuildingCardOnTop() ? "ON" : "OFF"; }

void UIRootViewModel::ShowCityPanel() {
  // Whoever wants the city's panel should call this and not `ShowBuildPanel`, which would cover
  // the project panel while the books are open.
  if (root_->GameboardModel->AreProjectBooksOpen())
    return HUDPanels::Show(pieces::kProjectPanel);  // has the build button, too
  ShowBuildPanel();
}

void UIRootViewModel::ShowBuildPanel() {
  trackClick("market");
  HUDPanels::Show(pieces::kCityPanel);
  // Refreshes the storage values whenever the panel appears.
  NotifyPropertiesChanged({"HasStorageBuilding", "NumBuildingsStored"});
}

// With `ShowHoldTool` off, percent, fill and opacity read 0 and the ring cannot be seen. The place
// needs no such switch.
float UIRootViewModel::GetHoldPercent() const { return ring_ && ShowHoldTool ? ring_->Percent() : 0; }
float UIRootViewModel::GetHoldFill() const { return ring_ && ShowHoldTool ? ring_->Fill() : 0; }
float UIRootViewModel::GetHoldAlpha() const { return ring_ && ShowHoldTool ? ring_->Alpha() : 0; }
glm::vec2 UIRootViewModel::GetHoldPosition() const { return ring_ ? ring_->Place() : glm::vec2(0); }

// `addParts` adds the ring in code, but its type is registered here together with the view model.
void RegisterHudRoot() { engine::registerComponents<UIRootViewModel, HoldRing>(); }

}  // namespace game
