// From the logo to the playable city.
#include "base/error/error_as.h"
#include "engine/draw/camera.h"
#include "engine/scene/app.h"
#include "engine/scene/safely.h"
#include "game/data/observable/one_shot.h"
#include "game/data/save/newer_save.h"
#include "game/entry/content_screen.h"
#include "game/entry/force_upgrade.h"
#include "game/entry/game_component.h"
#include "game/performance/performance_system.h"
#include "game/play/city/player_city.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/screen_requests.h"
#include "game/reports/debug_log.h"
#include "game/reports/stat_manager.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/statistics.h"
#include "game/social/accounts/accounts.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/audio/sound_system.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/device_info.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/track/areas.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<GameComponent>;

namespace {

// Where each step begins on the progress bar; downloads are shown within their step's part.
constexpr float kTier0Share = 0.0f, kLoginShare = 0.4f, kSaveShare = 0.5f, kCityShare = 0.6f, kNewContentShare = 0.85f,
                kDoneShare = 1.0f;
constexpr int kMaxFreshStarts = 3;  // automatic restarts in a row before the player is asked
int failedStarts = 0;               // failed starts since the city was last shown

// Screens of the start have a camera of their own, as the city and its interface get ready behind them.
engine::SceneObject* showBuiltIn(const std::string& name) {
  constexpr int kStartLayer = 7;
  const auto original = engine::Assets::current().loadBuiltIn<engine::SceneObject>(name);
  if (!original) return nullptr;
  engine::SceneObject& screen = engine::copy(*original);
  screen.setPersistent(true);
  screen.setLayers(kStartLayer);
  if (auto* camera = screen.below<engine::Camera>()) {
    camera->setLayers({kStartLayer});
    camera->depth = 100;
  }
  return &screen;
}

// Shows the city before any dialog: others in the queue wait until the camera has arrived. Then the counters appear.
class FirstLook final : public GameController {
 public:
  std::string Name() const override { return screens::kFirstLook; }
  int32_t GetPriority() const override { return SUPERMAX; }
  void Enter() override {
    roomHold_ = HoldRoom({.hiddenButtons = {pieces::kBuildButton, pieces::kStoreButton, pieces::kTeamButton},
                          .alsoHidden = {pieces::kTopBar, pieces::kBooks}});
  }
  bool OnBackButton() override { return true; }
};

}  // namespace

base::Task<> GameComponent::showLogoAndStart() {
  sdk::LogExceptions(showLogo());
  const auto drawing = base::delay(0.01);  // otherwise, loading would hold up the picture of the logo
  co_await base::within(life_, drawing);
  showLoadingScreen();
  const auto startTask = start();
  std::exception_ptr failure;
  try {
    co_await base::within(life_, startTask);
  } catch (...) {
    failure = std::current_exception();
  }
  if (failure) handleFailure(failure);
}

// Covers the loading screen for a moment, while the game already loads. Gone before the clouds can show the city.
base::Task<> GameComponent::showLogo() {
  engine::Ref<engine::SceneObject> logo;
  {
    const LoadingStep step(&LoadReport, "LogoScreen");
    logo = engine::Ref<engine::SceneObject>(showBuiltIn(LogoPrefabName));
  }
  if (!logo) co_return;
  const base::Hold removesLogo([logo] { engine::destroy(logo); });
  const auto waiting = base::delay(LogoDurationSeconds);
  co_await base::within(life_, waiting);
}

void GameComponent::showLoadingScreen() {
  const LoadingStep step(&LoadReport, "LoadingScreen");
  if (engine::SceneObject* screen = showBuiltIn(LoadingPrefabName)) {
    loadingScreen_ = engine::Ref<LoadingScreenController>(screen->below<LoadingScreenController>());
  }
  if (PlayerPrefsManager::DoneWithBlackBackground.Value().empty()) {
    PlayerPrefsManager::DoneWithBlackBackground.Set("1");
  } else if (loadingScreen_) {
    loadingScreen_->DisableBlackBackground();
  }
}

void GameComponent::showProgress(const char* state, float progress) {
  if (loadingScreen_) loadingScreen_->UpdateProgress(state, progress);
}

base::Task<> GameComponent::start() {
  LoadReport.RecordStart("ZarediVireveLogin");
  const base::Subscription loginSubscription =
      packages_->LoginAttempted.Changed.on([this] { LoadReport.RecordEnd("ZarediVireveLogin"); });
  packages_->Start();
  static const game::BuildInfo unknown;  // accepts a release for any game version
  if (!BuildInfo) {
    JXDebugLog::SplunkLog("buildInfo was null while loading startup manifest", JXDebugLog::ErrorType::DLCSystem,
                          JXDebugLog::LogLevel::ERROR);
  }
  content_.emplace(GameLocations::Current(), BuildInfo ? *BuildInfo : unknown, ProtoDB, *assets_, *texts_, *packages_);
  {
    const LoadingStep step(&LoadReport, "Tier0DLCStartup");
    const auto loading = content_->Tier0DLCStartup(loadingScreen_, kTier0Share, kLoginShare);
    co_await base::within(life_, loading);
  }
  content_->Coordinator.AskForNewRelease();
  if (!ProtoDB.IsLoaded().Value()) throw base::BadFormat("The game's definitions cannot be read.");
  showProgress("Authenticating", kLoginShare);
  const auto attempting = awaitLogin();
  co_await base::within(life_, attempting);
  showProgress("LoadingBlob", kSaveShare);
  {
    const LoadingStep step(&LoadReport, "GameComponentInitialize");
    const auto initializing = initialize();
    co_await base::within(life_, initializing);
  }
  ComplianceHelper& compliance = *session_->Root.ComplianceHelper;
  if (compliance.HasGdprFlag() && packages_->LoggedIn.Value()) {  // it may have been lifted since the last start
    const auto pulling = session_->Root.TransactionProcessor->PullAsync();
    co_await base::within(life_, pulling);
  }
  if (compliance.CheckGDPRFlag()) {
    blockStart();
    while (compliance.HasGdprFlag()) {  // until the services lift it
      const auto pause = base::delay(1);
      co_await base::within(life_, pause);
    }
    co_return restart();
  }
  const bool hasStore = sdk::DeviceInfo::Platform() != sdk::Platform::Unknown;  // a desktop has none
  if (hasStore && ForceUpgrade::IsForceUpgradeRequired(ProtoDB)) {
    blockStart();
    ForceUpgrade::Show();
    content_->Coordinator.FetchNewReleases();  // if the demand was a mistake, a corrected release ends it
    co_return;
  }
  showProgress("CheckingForNewContent", kNewContentShare);
  {
    const LoadingStep step(&LoadReport, "Tier1DLCStartup");
    const auto loading = content_->Tier1DLCStartup(loadingScreen_, kNewContentShare, kDoneShare);
    co_await base::within(life_, loading);
  }
  enterCity();
}

// Shows the city behind the dialog that explains the block.
void GameComponent::blockStart() {
  if (loadingScreen_) loadingScreen_->Leave();
  firstLook_->Exit();
  content_->Coordinator.CrashRecovery.OnGameLoadBlocked();
  DLCStartupBlocked.SetValue(true);
}

// Waits for the first login attempt. It decides whether this start talks to the server at once; the city itself needs
// no login.
base::Task<> GameComponent::awaitLogin() {
  base::TaskSource<> attempted;
  const OneShotCallbackWhenTrue watcher(packages_->LoginAttempted, [attempted] { attempted.tryDone(); });
  const auto waiting = attempted.task();
  co_await base::within(life_, waiting);
}

base::Task<> GameComponent::initialize() {
  session_.emplace(ProtoDB, *packages_, object(), GameLocations::Current().player,
                   content_->Coordinator.GetFileLoader<ProtoDBLoader>(), BuildInfo.get(), &LoadReport);
  session_->Root.Texts = &*texts_;
  if (debugMenu_) debugMenu_->ExtraInits(session_->Root);
  const auto checking = session_->PerformStartupBlobCheckAsync([this] { return askToRetrySave(); });
  co_await base::within(life_, checking);
  showProgress("LoadingBlob", kCityShare);
  const LoadingStep step(&LoadReport, "Gameboard");
  const auto showing = showCity();
  co_await base::within(life_, showing);
}

// The save can be loaded neither here nor from the server: ask the player whether to try again.
base::Task<bool> GameComponent::askToRetrySave() {
  if (!loadingScreen_) co_return false;
  const auto question = loadingScreen_->ShowCorruptProgressMessageAsync();
  const auto chosen = co_await base::within(life_, question);
  const bool triesAgain = chosen == LoadingScreenController::ButtonType::TryAgain;
  loadingScreen_->DismissError();
  if (triesAgain) showProgress("SaveUnreadable", kSaveShare);
  co_return triesAgain;
}

base::Task<> GameComponent::showCity() {
  const auto loading = engine::App::current().scenes().load(GameboardSceneName)->task();
  co_await base::within(life_, loading);
  auto* city = engine::World::current().first<PlayerCity>();
  if (!city) throw base::NotFound("The scene " + GameboardSceneName + " has no city.");
  firstLook_ = std::make_shared<FirstLook>();
  session_->Root.InnerToDoList->Add(firstLook_);
  ShowTermsOfService();  // before any other dialog
  city->Initialize(session_->Root);
}

// Shows the city from far above, then moves the camera down to its street.
static engine::Routine lowerCamera(GameboardCameraSystem& camera, std::shared_ptr<GameController> firstLook) {
  constexpr float kSeconds = 1.2f;
  const float finalZoom = camera.ExtraZoomTarget();
  camera.ExtraZoom.SetValue(-camera.Zoom.Value());
  camera.SetExtraZoom(finalZoom, kSeconds, camera.zoomFrozen);
  co_yield engine::Seconds{kSeconds};
  firstLook->Exit();
}

void GameComponent::enterCity() {
  failedStarts = 0;
  sdk::LogExceptions(StatManager::TrackMilestone(&session_->Root, "finish_boot_sequence", "1"));
  TrackCount({"ftue", "step_1", "loading_screen", "view"});
  PerformanceSystem& performance = *session_->Root.PerformanceSystem;
  performance.Initialize();
  if (!performance.UseReducedAudio()) session_->Root.SoundSystem->PreCacheGameSounds();  // they take a lot of memory
  performance.OnLoadingTransitionStartingToFinish();
  if (loadingScreen_) {
    loadingScreen_->Leave([this] { object().start(lowerCamera(*session_->Root.GameboardCameraSystem, firstLook_)); });
  } else {
    firstLook_->Exit();
  }
  performance.OnLoadingTransitionFinished();
  content_->Coordinator.CrashRecovery.OnGameDidLoad();
  // The address of a new login could not be verified while the game left the city before.
  if (session_->Root.IsFirstLoad) sdk::LogExceptions(session_->Root.Accounts->ProveAddress());
  DLCStartupComplete.SetValue(true);
  followContent();
  if (const auto& analytics = packages_->Sdk().Analytics()) analytics->OnStartInteractive();
  if (const auto& areas = packages_->Sdk().TrackAreas()) areas->OnStartInteractive();
  LoadReport.LogReport();
}

// Handles content that arrives during play. The player decides when the city may change.
void GameComponent::followContent() {
  DLCUICoordinator& dialog = content_->Dialog;
  subscriptions_ += dialog.Opened.on(engine::safely([&dialog] { ShowContentDialog(dialog); }));
  subscriptions_ += dialog.RestartAccepted.on(engine::safely([this] { SwitchToNewRelease(); }));
  subscriptions_ += content_->Coordinator.NewReleaseReady.on(engine::safely([this, &dialog] {
    // To a newcomer, the whole city is new: their next start uses the release without a question.
    const bool isNewcomer = !session_->Root.LocalPlayerInfo->Blob.CompletedQuest.Value();
    if (!isNewcomer && !std::exchange(hasOfferedRelease_, true)) dialog.OpenDLCDialog(DLCDialogState::RestartRequired);
  }));
  subscriptions_ += content_->Coordinator.DiskFull.on(engine::safely([&dialog](const std::exception_ptr& error) {
    dialog.HandleException(error, false);
    dialog.OpenDLCDialog(DLCDialogState::OutOfStorage);
  }));
  subscriptions_ += session_->Root.ScreenRequests->DebugMenuRequested.on(engine::safely(DebugMenuController::Show));
}

void GameComponent::SwitchToNewRelease() {
  hasOfferedRelease_ = false;
  if (session_ && content_) session_->ReloadCityView([this] { return loadNewRelease(); });
}

base::Task<> GameComponent::loadNewRelease() {
  const auto taking = content_->Coordinator.DoDlcCheckpoint();
  std::exception_ptr failure;
  try {
    co_await base::within(life_, taking);
  } catch (...) {
    failure = std::current_exception();
  }
  if (!failure) co_return;
  Log::Error(failure, "The new release cannot be installed.");
  DLCDialogState state = DLCDialogState::Offline;
  try {
    std::rethrow_exception(failure);
  } catch (const RestartRequiredException&) {
    co_return restart();  // the next start repairs damaged files
  } catch (const OutOfStorageException&) {
    state = DLCDialogState::OutOfStorage;
  } catch (const base::IoError&) {  // an error of this device; network errors have other types
    co_return ShowLocalSaveFailure(false);
  } catch (...) {
  }
  content_->Dialog.HandleException(failure, false);
  content_->Dialog.OpenDLCDialog(state);
}

void GameComponent::handleFailure(const std::exception_ptr& error) {
  Log::Error(error, "The game could not start.");
  hasFailed_ = true;
  const bool hasFailedAgain = failedStarts++ > 0;
  EmergencyCrashRecoverySystem* recovery = content_ ? &content_->Coordinator.CrashRecovery : nullptr;
  if (recovery && base::errorAs<NewerSave>(error)) recovery->OnGameLoadBlocked();
  // The next start checks every file. After its second failure, a new release makes way for the last good one.
  const bool needsFreshStart =
      base::errorAs<RestartRequiredException>(error) || (recovery && recovery->Releases.IsOnTrial());
  if ((needsFreshStart && failedStarts <= kMaxFreshStarts) || !loadingScreen_) return restart();
  subscriptions_ += loadingScreen_->ButtonClicked.on([this](auto) { restart(); });
  loadingScreen_->HandleException(error, hasFailedAgain);
}

// Restarts the game from the beginning, with the files that are on the device by now.
void GameComponent::restart() {
  if (loadingScreen_) engine::destroy(loadingScreen_->object().root());
  engine::destroy(object());
  engine::App::current().scenes().load("Tallmast");
}

}  // namespace game
