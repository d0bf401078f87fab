#include "game/play/hud/hud_root.h"

#include "engine/device/facts.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/city/planning/twins.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/setting.h"
#include "game/input/input_system.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/show.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/attention.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/exit_game.h"
#include "game/ui/screens/full_purse.h"
#include "game/ui/screens/settings.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"

// The four kinds of buildings. Templates name each member with its end: ZoneStatusHome, NotAtZoneLimitHome,
// ZoneCountRemainingHome, GetZonePercentHome, GetHomeCost, GetHomeShake and OnBuildHomePressed, and so on with
// ...Shop, ...Office and ...Factory.
// clang-format off
#define ZONES(ROW, ...) \
  ROW(Home, HOME __VA_OPT__(, ) __VA_ARGS__) ROW(Shop, SHOP __VA_OPT__(, ) __VA_ARGS__) \
  ROW(Office, OFFICE __VA_OPT__(, ) __VA_ARGS__) ROW(Factory, FACTORY __VA_OPT__(, ) __VA_ARGS__)
// clang-format on

namespace game::detail {

using Root = UIRootViewModel;
template <auto Get, ZoneType zone>
constexpr base::Entry ofZone(std::string_view name) {
  using Value = decltype((std::declval<const Root&>().*Get)(zone));
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Property;
  entry.type = &base::typeOf<Value>;
  entry.read = [](const void* object, void* to) { new (to) Value((static_cast<const Root*>(object)->*Get)(zone)); };
  return entry;
}
template <ZoneType zone>
constexpr base::Entry pressed(std::string_view name) {
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Call;
  entry.call = [](void* object, const void*) { static_cast<Root*>(object)->TakeTool(BuildModeType::ZONE, zone); };
  return entry;
}

}  // namespace game::detail

template <>
struct base::Fields<game::UIRootViewModel> {
  using Base = game::ViewModelBase;
  using T = game::UIRootViewModel;
  using Z = game::ZoneType;
#define ZONE(name, zone)                                                                 \
  game::detail::ofZone<&T::GetZoneStatus, Z::zone>("ZoneStatus" #name),                  \
      game::detail::ofZone<&T::NotAtZoneLimit, Z::zone>("NotAtZoneLimit" #name),         \
      game::detail::ofZone<&T::ZoneCountRemaining, Z::zone>("ZoneCountRemaining" #name), \
      game::detail::ofZone<&T::GetZonePercent, Z::zone>("GetZonePercent" #name),         \
      game::detail::ofZone<&T::CakeCost, Z::zone>("Get" #name "Cost"),                   \
      game::detail::ofZone<&T::GetToolShake, Z::zone>("Get" #name "Shake"),              \
      game::detail::pressed<Z::zone>("OnBuild" #name "Pressed"),
  static constexpr Entry list[] = {ZONES(ZONE) prop<&T::ZoneCountRemainingAll>("ZoneCountRemainingAll"),
                                   prop<&T::NotAtZoneLimitAny>("NotAtZoneLimitAny"),
                                   prop<&T::NumBuildingsStored>("NumBuildingsStored"),
                                   prop<&T::HasStorageBuilding>("HasStorageBuilding"),
                                   prop<&T::GetPopulation>("GetPopulation"),
                                   prop<&T::PopulationString>("PopulationString"),
                                   prop<&T::PopulationMilestoneRatio>("PopulationMilestoneRatio"),
                                   prop<&T::MeetsPopultationThreshold>("MeetsPopultationThreshold"),
                                   prop<&T::GiftInvites>("GiftInvites"),
                                   prop<&T::GetCityScore>("GetCityScore"),
                                   prop<&T::GetQuality>("GetQuality"),
                                   prop<&T::GetHoldPercent>("GetHoldPercent"),
                                   prop<&T::GetHoldFill>("GetHoldFill"),
                                   prop<&T::GetHoldAlpha>("GetHoldAlpha"),
                                   prop<&T::GetHoldPosition>("GetHoldPosition"),
                                   prop<&T::GetInspectState>("GetInspectState"),
                                   prop<&T::GetTaskAssistantHides>("TaskAssistantHides"),
                                   prop<&T::GetTaskAssistantAlpha>("GetTaskAssistantAlpha"),
                                   field<&T::inspectTargetTop>("inspectTargetTop"),
                                   field<&T::inspectTargetBottom>("inspectTargetBottom"),
                                   field<&T::tiltSlider>("tiltSlider"),
                                   field<&T::backplateIndex>("backplateIndex"),
                                   prop<&T::BackplateIndex, &T::SetBackplateIndex>("BackplateIndex"),
                                   prop<&T::GetBuildShake>("GetBuildShake"),
                                   field<&T::toolShakePosX>("toolShakePosX"),
                                   field<&T::toolShakePosY>("toolShakePosY"),
                                   field<&T::toolShakeRotZ>("toolShakeRotZ"),
                                   field<&T::toolShakeScale>("toolShakeScale"),
                                   field<&T::toolShakeDuration>("toolShakeDuration"),
                                   call<&T::OnPopulationPressed>("OnPopulationPressed"),
                                   call<&T::OnBuildPressed>("OnBuildPressed"),
                                   call<&T::OnBuildRoadsPressed>("OnBuildRoadsPressed"),
                                   call<&T::OnBuildErasePressed>("OnBuildErasePressed"),
                                   call<&T::OnStorageButtonPressed>("OnStorageButtonPressed"),
                                   call<&T::OnStoreButtonPressed>("OnStoreButtonPressed"),
                                   call<&T::GoToStorePanel>("GoToStorePanel"),
                                   call<&T::GoToCityPanel>("GoToCityPanel"),
                                   call<&T::OnTeamButtonPressed>("OnTeamButtonPressed"),
                                   call<&T::OnSettingsPressed>("OnSettingsPressed"),
                                   call<&T::ExitGame>("ExitGame"),
                                   call<&T::ExitVisit>("ExitVisit"),
                                   call<&T::OpenDebugMenu>("OpenDebugMenu")};
#undef ZONE
};
template <>
struct base::Names<game::UIRootViewModel::ZoneToolStatus> {
  using E = game::UIRootViewModel::ZoneToolStatus;
  static constexpr EnumName list[] = {{"Locked", E::Locked}, {"Active", E::Active}, {"New", E::New}, {"Max", E::Max}};
};

namespace game {

namespace {
constexpr float kHoldTime = 0.2f, kHoldHidden = 0.1f;  // the ring begins to fill after half of the time
engine::Ref<UIRootViewModel>& hudRoot() {
  static engine::Ref<UIRootViewModel> instance;
  return instance;
}
}  // namespace

UIRootViewModel* UIRootViewModel::Instance() { return hudRoot().get(); }

void UIRootViewModel::onStarted() {
  hudRoot() = this;
  Initialize();
  const ModelRoot* session = ModelRoot::Current();
  if (!session || !session->City || !session->LocalPlayerInfo) return NotifyAllPropertiesChanged();
  root_ = session;
  HUDTween::Hide("Diagram");  // none is shown yet
  GameboardModel& board = *root_->GameboardModel;
  following_ += board.OnGameboardInitialized.on(engine::safely([this] { cityChanged(); }));
  following_ += board.TilesChanged.on(engine::safely([this] { RefreshZoneProperties(); }));
  following_ += session->LocalPlayerInfo->Blob.CompletedQuest.Changed.on(engine::safely([this] {
    RefreshZoneProperties();
    NotifyPropertyChanged("GiftInvites");  // it may have brought a larger purse
  }));
  following_ += board.Population.Changed.on(engine::safely([this] {
    for (const char* name :
         {"GetPopulation", "MeetsPopultationThreshold", "GiftInvites", "PopulationMilestoneRatio", "PopulationString"})
      NotifyPropertyChanged(name);
  }));
  following_ += session->LocalPlayerInfo->Blob.PopulationMilestoneIndex.Changed.on(engine::safely([this] {
    for (const char* name : {"MeetsPopultationThreshold", "GiftInvites", "PopulationMilestoneRatio"})
      NotifyPropertyChanged(name);
  }));
  following_ += board.GetInventoryObservable(PlayerBlob::Inventory_Gold_ID).Changed.on(engine::safely([this] {
    NotifyPropertyChanged("GiftInvites");
  }));
  following_ += board.CityScore.Changed.on(engine::safely([this] { NotifyPropertyChanged("GetCityScore"); }));
  following_ += TaskAssistantHides.Changed.on(engine::safely([this] {
    for (const char* name : {"TaskAssistantHides", "GetTaskAssistantAlpha"}) NotifyPropertyChanged(name);
  }));
  following_ += root_->InnerToDoList->OnControllerChanged.on(engine::safely([this] {
    updateChecker();
    // It leaves the city bright, and has a large button of its own: ours would look like a second one.
    DiagramIsShown() ? HUDTween::Show("Diagram") : HUDTween::Hide("Diagram");
    NotifyPropertyChanged("GetInspectState");
  }));
  following_ += InputSystem::Instance().AnyTouch.on(engine::safely([this](const auto&) {
    lastTouch_ = engine::frameTime().realNow;
    if (tiltSlider && !engine::deviceFacts().touchScreen) tiltSlider->object().setActive(true);
  }));
  if (tiltSlider) {
    GameboardCameraSystem& eye = *root_->GameboardCameraSystem;
    tiltSlider->object().setActive(!engine::deviceFacts().touchScreen);  // two fingers can do it, a mouse cannot
    const auto follow = [this, &eye] { tiltSlider->Value.SetValue(eye.GetPitchPercent()); };
    follow();
    following_ += eye.Pitch.Changed.on(engine::safely(follow));
    following_ += tiltSlider->Value.Changed.on(engine::safely([this, &eye] {
      const float wanted = tiltSlider->Value.Value();
      if (std::abs(wanted - eye.GetPitchPercent()) > 1e-4f) eye.SetPitch(wanted);
    }));
  }
  cityChanged();
  NotifyAllPropertiesChanged();
}

void UIRootViewModel::onDestroyed() {
  life_.end();
  checker_.stop();
  following_.end();
  ofCity_.end();
  if (hudRoot().untilBuried() == this) hudRoot() = nullptr;
  ViewModelBase::onDestroyed();
}

void LeaveVisit(std::function<void()> atHome) {
  const auto leave = [atHome = std::move(atHome)] {
    if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->ExitVisit();
    if (atHome) atHome();
  };
  const auto& root = UIContext::Instance().DialogRoot;
  root ? ThroughClouds(*root, leave) : leave();
}

void UIRootViewModel::cityChanged() {
  ofCity_.end();
  if (const auto& blob = root_->GameboardModel->Blob()) {
    ofCity_ += blob->Storage.CollectionModified.on(engine::safely([this](const auto&...) {
      for (const char* name : {"HasStorageBuilding", "NumBuildingsStored", "ZoneCountRemainingAll"})
        NotifyPropertyChanged(name);
    }));
  }
  root_->GameboardModel->IsSocialEnabled() ? HUDTween::Show("SocialButtons") : HUDTween::Hide("SocialButtons");
  RefreshZoneProperties();
  if (!root_->GameboardModel->visiting()) ShowCityPanel();
  updateChecker();
}

void UIRootViewModel::countClick(const char* what) const {
  const int32_t score = DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, root_->LocalPlayerInfo->Blob);
  TrackCount({.counter = "hud_click", .kingdom = what, .phylum = "view", .genus = std::to_string(score)});
}

// ---- buildings -----------------------------------------------------------------------------------------------------

// Few things change with one tile; the widgets that show the others need not look.
void UIRootViewModel::RefreshZoneProperties() {
#define ZONE(name, zone)                                                                                 \
  for (const char* one :                                                                                 \
       {"ZoneStatus" #name, "NotAtZoneLimit" #name, "GetZonePercent" #name, "ZoneCountRemaining" #name}) \
    NotifyPropertyChanged(one);
  ZONES(ZONE)
#undef ZONE
  for (const char* name : {"NotAtZoneLimitAny", "HasStorageBuilding", "NumBuildingsStored", "ZoneCountRemainingAll"})
    NotifyPropertyChanged(name);
  ZonesChanged.raise();
}

UIRootViewModel::ZoneToolStatus UIRootViewModel::GetZoneStatus(ZoneType zone) const {
  if (const auto forced = forced_.find(zone); forced != forced_.end())
    return forced->second ? ZoneToolStatus::Locked : ZoneToolStatus::New;
  if (!root_ || root_->GameboardModel->GetZoneLimit(zone) == 0) return ZoneToolStatus::Locked;
  return ZoneCountRemaining(zone) > 0 ? ZoneToolStatus::Active : ZoneToolStatus::Max;
}

int32_t UIRootViewModel::ZoneCountRemaining(ZoneType zone) const {
  if (!root_) return 0;
  return root_->GameboardModel->GetZoneLimit(zone) - root_->GameboardModel->GetZoneCount(zone);
}

bool UIRootViewModel::NotAtZoneLimit(ZoneType zone) const { return ZoneCountRemaining(zone) > 0; }

float UIRootViewModel::GetZonePercent(ZoneType zone) const {
  if (!root_) return 0;
  const auto limit = static_cast<float>(root_->GameboardModel->GetZoneLimit(zone));
  const auto count = static_cast<float>(root_->GameboardModel->GetZoneCount(zone));
  return limit > 0 ? std::clamp(count / limit, 0.0f, 1.0f) : count > 0 ? 1.0f : 0.0f;
}

int32_t UIRootViewModel::CakeCost(ZoneType zone) const {
  if (!root_) return 0;
  const ProtoBuilding* base = ProtoBuilding::GetCake2(*root_->ProtoDB, zone, 0);
  if (!base) return 0;
  return BuffHelper::Apply(*root_->ProtoDB, root_->LocalPlayerInfo->Blob, BuffType::ZONE_COST,
                           base->ConstructionData.Cost, zone);
}

int32_t UIRootViewModel::ZoneCountRemainingAll() const {
  int32_t all = NumBuildingsStored();
  for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY})
    all += ZoneCountRemaining(zone);
  return all;
}

// Those that stand in a city, in the plan of the one on show, or are in the player's hand, are not in the store.
static int32_t unused(const ModelRoot& root, const PlayerBlob& blob, const base::OptText& held, const std::string& id,
                      int32_t stored) {
  stored -= held == id;
  const std::string& shown = root.GameboardModel->CityId.Value();
  for (const auto& [cityId, city] : blob.Cities.Items()) {
    stored -= city->Placed.Items().valueOr(id, 0);
    if (cityId == shown) stored -= root.BuildModeModel->GetPlanningCount(id);
  }
  return stored;
}

int32_t UIRootViewModel::NumBuildingsStored() const {
  if (!root_ || !root_->GameboardModel->Blob()) return 0;
  const PlayerBlob& blob = *root_->GameboardModel->Blob();
  const base::OptText held = HeldFromStore ? HeldFromStore() : base::OptText();
  int32_t all = 0;
  for (const auto& [id, stored] : blob.Storage.Items()) all += unused(*root_, blob, held, id, stored);
  return all;
}

void UIRootViewModel::SetBlockStorage(bool blocked) {
  storageBlocked_ = blocked;
  RefreshZoneProperties();
}

bool UIRootViewModel::HasStorageBuilding() const {
  if (storageBlocked_ || !root_ || !root_->GameboardModel->Blob()) return false;
  const PlayerBlob& blob = *root_->GameboardModel->Blob();
  const base::OptText held = HeldFromStore ? HeldFromStore() : base::OptText();
  for (const auto& [id, stored] : blob.Storage.Items()) {
    if (unused(*root_, blob, held, id, stored) > 0) return true;
  }
  return false;
}

void UIRootViewModel::ForceLockZone(ZoneType zone, bool locked) {
  forced_[zone] = locked;
  RefreshZoneProperties();
}

void UIRootViewModel::TakeTool(BuildModeType mode, ZoneType zone) {
  if (forced_.erase(zone)) RefreshZoneProperties();
  root_->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{mode, zone});
  askToBuild();
}

void UIRootViewModel::OnBuildPressed() {
  root_->BuildModeModel->BuildZone.SetValue(ZoneType::EMPTY);
  root_->BuildModeModel->BuildMode.SetValue(BuildModeType::NONE);
  askToBuild();
  shakeEmptiest();  // in the box it shows which one was meant
}

void UIRootViewModel::askToBuild() {
  if (!root_->BuildModeModel->IsBuildPanel.Value()) BuildAsked.raise();
}

bool UIRootViewModel::TakeStorage() {
  if (storageBlocked_) return false;
  countClick("storage");
  return true;
}

void UIRootViewModel::OnStorageButtonPressed() {
  if (!TakeStorage()) return;
  BuildModeModel& plan = *root_->BuildModeModel;
  if (!plan.IsBuildPanel.Value()) {
    plan.BuildMode.SetValue(BuildModeType::STORAGE);
    return MergeAsked.raise();
  }
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::STORAGE, ZoneType::EMPTY});
  plan.BuildModeTarget.SetValue(std::nullopt);  // who holds a building does not listen, and opens nothing later
}

void UIRootViewModel::OnMergePressed() {
  const auto twins = CheapestTwins(*root_->ProtoDB, *root_->GameboardModel);
  TwinsAsked.raise(twins ? &*twins : nullptr);
}

// While the shop is open, it says what both ways mean.
void UIRootViewModel::OnStoreButtonPressed() { OnGoToStorePanel ? GoToStorePanel() : StoreAsked.raise(); }
void UIRootViewModel::GoToStorePanel() {
  if (const auto go = OnGoToStorePanel) go();
}
void UIRootViewModel::GoToCityPanel() {
  if (const auto go = OnGoToCityPanel) go();
}

// ---- people --------------------------------------------------------------------------------------------------------

int32_t UIRootViewModel::GetPopulation() const { return root_ ? root_->GameboardModel->Population.Value() : 0; }
int32_t UIRootViewModel::GetCityScore() const { return root_ ? root_->GameboardModel->CityScore.Value() : 0; }

std::string UIRootViewModel::PopulationString() const { return ShortNumber(GetPopulation()); }

namespace {
// The milestone that was reached, and the next; none after the last.
std::pair<const ProtoPopulationMilestoneData*, const ProtoPopulationMilestoneData*> milestones(const ModelRoot* root) {
  const auto* record =
      root ? root->ProtoDB->GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population") : nullptr;
  if (!record) return {};
  const auto at = static_cast<size_t>(std::max(root->LocalPlayerInfo->Blob.PopulationMilestoneIndex.Value(), 0));
  const auto entry = [&](size_t i) { return i < record->Milestones.size() ? &record->Milestones[i] : nullptr; };
  return {entry(at), entry(at + 1)};
}
}  // namespace

float UIRootViewModel::PopulationMilestoneRatio() const {
  const auto [last, next] = milestones(root_);
  if (!last || !next || next->Population <= last->Population) return 0;
  return std::min(1.0f, static_cast<float>(GetPopulation() - last->Population) /
                            static_cast<float>(next->Population - last->Population));
}

bool UIRootViewModel::MeetsPopultationThreshold() const {
  const auto* next = milestones(root_).second;
  return next && GetPopulation() >= next->Population;
}

bool UIRootViewModel::GiftInvites() const {
  return MeetsPopultationThreshold() && FitsIntoPurse(*root_, milestones(root_).second->GoldReward);
}

// The number shown may be a neighbour's, or ahead of what is booked.
bool UIRootViewModel::hasBookedMilestone() const {
  const auto* next = milestones(root_).second;
  const auto* city = root_->LocalPlayerInfo->Blob.Cities.TryGetValue(root_->GameboardModel->CityId.Value());
  return next && city && !root_->GameboardModel->visiting() &&
         DailyTaskHelper::CalculatePopulation(**city) >= next->Population;
}

void UIRootViewModel::OnPopulationPressed() {
  if (busy_) return;
  countClick("population");
  if (!MeetsPopultationThreshold() || !hasBookedMilestone()) return ShowPopulationInfo();
  if (ShowPurseFullFor(milestones(root_).second->GoldReward)) return;
  advancePopulation().onEnd([life = engine::Ref<UIRootViewModel>(this)] {
    if (life) life->busy_ = false;  // however it ended
  });
}

base::Task<> UIRootViewModel::advancePopulation() {
  busy_ = true;
  const base::Hold frozen = root_->GameboardModel->FreezeInventory(
      {PlayerBlob::Inventory_Gold_ID});  // until whoever celebrates it lets the gift fly
  const auto committing = root_->TransactionProcessor->CommitAsync(
      std::make_shared<AdvancePopulation>(root_->GameboardModel->CityId.Value()));
  const TransactionResultPtr result = co_await base::within(life_, committing);
  if (!result || !result->IsSuccess()) co_return;
  for (const char* name : {"MeetsPopultationThreshold", "GiftInvites", "PopulationMilestoneRatio"})
    NotifyPropertyChanged(name);
  MilestoneReached.raise();
}

// ---- the rest ------------------------------------------------------------------------------------------------------

void UIRootViewModel::OnSettingsPressed() { ShowSettings(); }
void UIRootViewModel::ExitGame() { ShowExitGame(); }

std::string UIRootViewModel::GetInspectState() const { return BuildingIsInspected() ? "ON" : "OFF"; }

void UIRootViewModel::ShowCityPanel() {
  const bool projects = root_->LocalPlayerInfo->Blob.Flags.Items().valueOr("jobs", 0) >= 1;
  projects ? HUDPanels::Show("ProjectPanel") : ShowBuildPanel();
}

void UIRootViewModel::ShowBuildPanel() {
  countClick("market");
  // Beside the button that builds lie the project books, once he has some.
  const bool projects = root_->LocalPlayerInfo->Blob.Flags.Items().valueOr("jobs", 0) >= 1;
  HUDPanels::Show(projects ? "ProjectPanel" : "CityPanel");
  for (const char* name : {"HasStorageBuilding", "NumBuildingsStored"}) NotifyPropertyChanged(name);
}

void UIRootViewModel::ShowHold(float percent, glm::vec2 screenPoint) {
  hold_ = percent;
  if (const auto& camera = UIContext::Instance().UICamera)
    holdPlace_ = glm::vec2(camera->screenToWorld(glm::vec3(screenPoint, 0)));
  for (const char* name : {"GetHoldFill", "GetHoldAlpha", "GetHoldPosition"}) NotifyPropertyChanged(name);
}

float UIRootViewModel::GetHoldFill() const {
  return ShowHoldTool ? std::max(0.0f, (kHoldTime * hold_ - kHoldHidden) / (kHoldTime - kHoldHidden)) : 0;
}
float UIRootViewModel::GetHoldAlpha() const {
  const float fill = GetHoldFill();
  return fill >= 1 ? 0 : std::clamp(2 * fill, 0.0f, 1.0f);
}

// ---- an idle player sees where to go on ----------------------------------------------------------------------------

void UIRootViewModel::updateChecker() {
  const bool idle = !ToDoList::Busy();
  if (idle && !checker_.running()) checker_ = start(remind());
  if (!idle) checker_.stop();
}

engine::Routine UIRootViewModel::remind() {
  lastTouch_ = engine::frameTime().realNow;
  while (true) {
    const auto left = [&](double since, const char* setting) {
      return since + AsFloat(root_->ProtoDB->GetSetting(setting)) - engine::frameTime().realNow;
    };
    const double wait = std::max(left(lastTouch_, "buildToolShakeTouchCooldownSeconds"),
                                 left(lastShake_, "buildToolShakeCooldownSeconds"));
    if (wait > 0) {
      co_yield engine::RealSeconds{wait};
      continue;
    }
    co_yield engine::NextFrame{};
    if (InputSystem::Instance().Limits.hintUI()) continue;  // somebody points at something else
    const auto& offered = root_->GameboardModel->GhostTileList;
    if (offered && !offered().empty()) {  // a house that is offered asks for taps itself
      lastTouch_ = engine::frameTime().realNow;
      continue;
    }
    lastShake_ = engine::frameTime().realNow;
    shakeEmptiest();
  }
}

// The tool of which the fewest stand.
void UIRootViewModel::shakeEmptiest() {
  ZoneType emptiest = ZoneType::EMPTY;
  float least = 2;
  for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY}) {
    const auto forced = forced_.find(zone);
    const bool locked = forced != forced_.end() && forced->second;
    if (locked || !NotAtZoneLimit(zone) || GetZonePercent(zone) >= least) continue;
    least = GetZonePercent(zone);
    emptiest = zone;
  }
  if (emptiest != ZoneType::EMPTY) start(shakeOnce(emptiest));
}

engine::Routine UIRootViewModel::shakeOnce(ZoneType zone) {
  shaken_ = zone;
  const auto tell = [this] {
    for (const char* name : {"GetBuildShake", "GetHomeShake", "GetShopShake", "GetOfficeShake", "GetFactoryShake"})
      NotifyPropertyChanged(name);
  };
  for (float elapsed = 0; elapsed < toolShakeDuration;) {
    elapsed = std::min(elapsed + static_cast<float>(engine::frameTime().delta), toolShakeDuration);
    const float at = elapsed / toolShakeDuration;
    shake_ = {{toolShakePosX.at(at), toolShakePosY.at(at), 0},
              toolShakeRotZ.at(at),
              toolShakeScale.empty() ? 1 : toolShakeScale.at(at)};
    tell();
    co_yield engine::NextFrame{};
  }
  shake_ = {};
  tell();
}

void registerHudRoot() { engine::registerComponent<UIRootViewModel>(); }

}  // namespace game
