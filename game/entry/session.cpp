#include "game/entry/session.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/account/experiment_views.h"
#include "game/account/purchased_goods.h"
#include "game/account/save_upkeep.h"
#include "game/account/synchronisation.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/save/player_summary_cache.h"
#include "game/data/schedule/scheduler.h"
#include "game/data/schedule/timeline.h"
#include "game/entry/client_expressions.h"
#include "game/entry/force_upgrade.h"
#include "game/entry/wardling.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/performance/performance_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/city/city_sounds.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/hud/show.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/show.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/reports/loading_report.h"
#include "game/reports/session_start_stats.h"
#include "game/reports/stat_manager.h"
#include "game/shell/content/file_loaders.h"
#include "game/shell/local_player_info.h"
#include "game/social/accounts/accounts.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/consent.h"
#include "game/social/notifications/notification_manager.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/social_systems.h"
#include "game/transactions/remote/service_client_endpoint_caller.h"
#include "game/transactions/saving/flushed_copy.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/screen_systems.h"
#include "game/ui/screens/server_rollback.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/animation/engine_time.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/material_mapper.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/core/json.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/payments/purchaser/package.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using SessionLog = sdk::Log<Session>;
static constexpr float kLookAtTownSeconds = 0.8f;

static ServiceClientEndpointCaller gameServer(const ClientPackages& packages, const WardlingOverrideHelper& overrides) {
  if (overrides.IsServerOverrideActive()) {
    if (const auto other = ServerOverride::Parse(overrides.GetServerOverrideValue())) {
      SessionLog::Info("Wardling Server Override active! Service URL = {0} Endpoint Base = {1}",
                       WithoutCredentials(other->ServiceUrl), other->EndpointBase);
      auto settings = std::make_shared<sdk::ServicesSettings>(*packages.Client()->Settings());
      settings->QorvaneServiceUrl = other->ServiceUrl;
      return {std::make_shared<sdk::ServiceClientDecorator>(packages.Client(), settings), other->EndpointBase};
    }
    SessionLog::Error("The override of the server's address cannot be read; using the default server.");
  }
  return {packages.Client(), ClientPackages::BaseEndpointURL};
}

static engine::Routine showOfflineEarnings(const ModelRoot& root, std::string cityId, std::function<bool()> catchesUp) {
  co_yield UntilOfflineEarningsMayShow(root, catchesUp);
  CloseProjectBooks();  // they would hide the counters that the coins fly to
  ShowOfflineEarnings(cityId);
}

// In order of construction: each may use those above it.
struct Session::Parts {
  Parts(ModelRoot& root, ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host,
        const std::string& folder, ProtoDBLoader* loader, const BuildInfo* build);
  void applyVariants();
  base::Task<> showCity();
  base::Task<> showAgain(std::function<base::Task<>()> work);

  ProtoDatabase& protoDB;
  ClientPackages& packages;
  FrameRateSystem frames;
  PerformanceSystem performance;
  StopwatchScheduler realtimeScheduler{true};
  Timeline realtimeTimeline, bogTimeline;
  // Shared by all formats of the save.
  const std::shared_ptr<const IPatcher> patcher = std::make_shared<CompositePatcher>();
  LocalPlayerInfo player;
  ProtoExpressionBaseEvalContext transactionExpressions;  // bound to no player: the server has its own copy of the save
  std::optional<ProtoExpressionClientOnlyEvalContext> expressions;
  TransactionContext context;
  const std::shared_ptr<FlushedCopy> flushed;
  PlayerSave save;
  ServiceClientEndpointCaller server;
  ClientTransactionProcessor processor;
  PlayerSummaryCache summaries;
  CitySystems city;
  MinigameSystem minigames;
  Purse purse{player.Blob, *city.GameboardModel};
  GameboardCameraSystem camera;
  GameboardInputSystem input{protoDB, *city.GameboardModel, *city.BuildModeModel, InputSystem::Instance().Limits};
  ScreenRequests screenRequests;
  ScreenSystems screens;
  SoundSystem sounds;
  GameSounds gameSounds;
  const base::Subscriptions citySounds = PlayCitySounds(city);
  KilnSimulationTimeScheduler simulationScheduler;
  Synchronisation synchronisation;
  SaveUpkeep upkeep{processor, protoDB};
  StatManager stats{protoDB, player.Blob};
  SessionStartStats startStats{protoDB, player, processor, [this] { return packages.IsOnline(); },
                               [this] { return friends && friends->HasLoggedIn(); }};
  base::Subscriptions variants;
  base::Subscription lookAt, offlineEarnings, upgrade, rollback, sessionRenewed;
  engine::RoutineRef offlineEarningsRoutine;
  base::Subscriptions saveNotices;
  const Consent consent;
  ComplianceHelper compliance;
  base::Subscription tutorialCompleted;
  std::optional<PurchasedGoods> purchasedGoods;  // only if the game sells something
  ExperimentViews experimentViews{packages.Sdk()};
  std::optional<SocialSystems> social;
  const SocialManager* friends = nullptr;  // owned by `social`
  std::optional<Accounts> accounts;
  std::optional<NotificationManager> notifications;
  std::optional<PushMessages> messages;
  std::optional<QuestStory> story;
  std::optional<FTUESystem> tutorials;
  base::Subscription cityInitialized;
  base::Life life;
};

Session::Parts::Parts(ModelRoot& root, ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host,
                      const std::string& folder, ProtoDBLoader* loader, const BuildInfo* build)
    : protoDB(protoDB),
      packages(packages),
      frames(protoDB),
      performance(protoDB, frames),
      player(protoDB, patcher, packages.Pid, packages.AuthCredentialsDeviceId, packages.LoggedIn),
      context({.ClientServer = ClientServerType::Client,
               .AppId = ClientPackages::AppId,
               .PrimaryPid = &packages.Pid,
               .DeviceId = &packages.AuthCredentialsDeviceId,
               .ProtoDB = &protoDB,
               .Patcher = patcher,
               .ExpressionContext = &transactionExpressions,
               .ServiceLocator = &packages}),
      flushed(FlushedCopy::Open(folder, PlayerSave::FileNames())),
      save(player.Blob, folder, std::make_shared<SaveFiles>(), flushed),
      server(gameServer(packages, WardlingOverrideHelper(folder, build))),
      processor(context, server, player.Blob, save, loader ? loader->ServerVersion : std::nullopt),
      summaries(packages.Storage(), protoDB),
      city({.ProtoDB = protoDB,
            .LocalBlob = player.Blob,
            .Host = host,
            .Processor = &processor,
            .Storage = &packages.Storage(),
            .LocalPlayer = [this] { return player.Pid.Value(); }}),
      minigames(protoDB, player.Blob, *city.GameboardModel),
      screens(root, host, protoDB),
      sounds(host, protoDB),
      gameSounds(sounds, screens.BackButton, screens.LoadingScreen),
      synchronisation(save, packages, processor, realtimeScheduler, root.LoadReport),
      consent(player.Blob, protoDB, [&packages](bool agreed) { packages.SetAgreedToTracking(agreed); }),
      compliance({.Client = packages.Client(),
                  .IsOnline = [&packages] { return packages.IsOnline(); },
                  .LocalPlayer = player,
                  .ProtoDB = protoDB,
                  .Processor = processor,
                  .AppId = ClientPackages::AppId,
                  .Folder = folder,
                  .StopTracking = [&packages] { packages.StopTracking(); }}) {
  TransactionExpressionFunctionRegistry::RegisterFunctions(*transactionExpressions.FunctionTable);
  performance.Follow(screens.LoadingScreen, screens.Scenes);
  performance.Follow(*root.InnerToDoList);
  lookAt = city.GameboardModel->LookAtRequested.on(engine::safely([this](float x, float z) {
    camera.LookAtMe({x, z}, kLookAtTownSeconds);
  }));
  offlineEarnings =
      city.GameboardModel->OfflineEarningsFound.on(engine::safely([this, &root](const std::string& cityId) {
        offlineEarningsRoutine = city.Session.StartRoutine(
            showOfflineEarnings(root, cityId, [this] { return synchronisation.IsCatchingUp(); }));
      }));
  upgrade = synchronisation.NeedsUpgrade.on(engine::safely(ForceUpgrade::Show));
  rollback = synchronisation.ProgressLost.on(engine::safely([this] { ShowServerRollback(this->protoDB); }));
  saveNotices += synchronisation.SaveCreated.on([&root] { root.IsFirstLoad = true; });
  saveNotices += synchronisation.SaveMended.on(engine::safely(ShowSaveMended));
  saveNotices += processor.SaveFailed.on(engine::safely([this](const std::exception_ptr&) {
    if (processor.Unsaved.Value()) return;  // the city's notices cover a lasting problem
    ShowLocalSaveFailure(processor.WhyUnsaved() == SaveTrouble::Disk);
  }));
  saveNotices += processor.CityReturned.on(engine::safely(ShowCityReturned));
  saveNotices += synchronisation.SaveLost.on(engine::safely(ShowSaveLost));
  saveNotices += synchronisation.AccountLost.on(
      engine::safely([this] { ShowAccountLost([this] { this->packages.LogInWithNewAccount(); }); }));
  if (const auto& analytics = packages.Sdk().Analytics()) {
    sessionRenewed = analytics->Hooks.RenewSession.on(engine::safely([this](bool) {
      // Skip another player's city: it is about to be replaced.
      if (this->packages.IsOwnCity()) startStats.LogSessionStartStatsSafe();
    }));
  }
  if (const auto& payments = packages.Sdk().Payments()) purchasedGoods.emplace(*payments->InAppPurchaser(), processor);
  variants += processor.Variants.Changed.on(engine::safely([this] { applyVariants(); }));
  // New definitions come without the experiments.
  if (loader) variants += loader->ProtoDBLoadCount.Changed.on(engine::safely([this] { applyVariants(); }));
  const LoadingStep step(root.LoadReport, "ApplyVariants");
  applyVariants();
}

Session::Session(ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host, const std::string& folder,
                 ProtoDBLoader* loader, const BuildInfo* build, LoadingReport* report) {
  Root.LoadReport = report;
  parts_ = std::make_unique<Parts>(Root, protoDB, packages, host, folder, loader, build);
  packages.ServerVersion = [this] { return parts_->processor.BatchLabel(); };
  Root.ProtoDB = &protoDB;
  Root.ClientPackages = &packages;
  Root.LocalPlayerInfo = &parts_->player;
  Root.TransactionProcessor = &parts_->processor;
  Root.TransactionContext = &parts_->context;
  Root.ExpressionEvalContext = &parts_->expressions.emplace(Root);
  Root.RealtimeScheduler = &parts_->realtimeScheduler;
  Root.RealtimeTimeline = &parts_->realtimeTimeline;
  Root.BogTimeline = &parts_->bogTimeline;
  Root.Stats = &parts_->stats;
  Root.SessionStartStats = &parts_->startStats;
  Root.ComplianceHelper = &parts_->compliance;
  Root.SimulationScheduler = &parts_->simulationScheduler;
  Root.SoundSystem = &parts_->sounds;
  Root.GameSounds = &parts_->gameSounds;
  Root.ScreenRequests = &parts_->screenRequests;
  Root.PlayerSummaries = &parts_->summaries;
  Root.GameboardCameraSystem = &parts_->camera;
  Root.GameboardInputSystem = &parts_->input;
  Root.MinigameSystem = &parts_->minigames;
  Root.FrameRateSystem = &parts_->frames;
  Root.PerformanceSystem = &parts_->performance;
  Root.InputSystem = &InputSystem::Instance();
  Root.InputDisablerSystem = &InputDisablerSystem::Instance();
  Root.CameraLockSystem = &CameraLockSystem::Instance();
  Root.MaterialMapper = &MaterialMapper::Instance();
  const CitySystems& city = *(Root.City = &parts_->city);
  Root.GameboardModel = city.GameboardModel.get();
  Root.InventoryHelper = &city.GameboardModel->InventoryHelper;
  Root.Purse = &parts_->purse;
  Root.BuildModeModel = city.BuildModeModel.get();
  Root.ToolBox = city.ToolBox.get();
  Root.CitySim = city.CitySim.get();
  Root.CitySimFast = city.CitySimFast.get();
  Root.RoutingSystem = city.RoutingSystem.get();
  Root.HappinessSystem = city.HappinessSystem.get();
  Root.LandSubdivisionSystem = city.LandSubdivisionSystem.get();
  Root.ProjectMonitoringSystem = city.ProjectMonitoringSystem.get();
  parts_->social.emplace(Root, packages, host);
  parts_->friends = Root.SocialManager;
  Root.Accounts =
      &parts_->accounts.emplace(packages, parts_->processor, *Root.SocialManager, parts_->screens.LoadingScreen);
  Root.NotificationManager = &parts_->notifications.emplace(
      [parts = parts_.get()](NotificationManager& manager) {
        PlanReminders(manager, *parts->city.GameboardModel, parts->player.Blob, parts->minigames);
      },
      [this] { return parts_->player.Pid.Value().Value(); });
  SessionLog::Info("***** Getting Launch reason after game load");
  Root.PushMessages = &parts_->messages.emplace(packages, parts_->player, *Root.SocialManager);
  Root.PushMessages->CheckLaunchReason();
  parts_->compliance.ClearNotifications = NotificationManager::ClearPhone;
  NotificationManager::ClearPhone();  // the player is here, so reminders are obsolete
  parts_->tutorialCompleted = parts_->story.emplace(Root).FirstTimeFlowCompleted.on(engine::safely([&packages] {
    if (const auto& analytics = packages.Sdk().Analytics()) analytics->OnFtueCompleted();
  }));
  Root.FTUESystem = &parts_->tutorials.emplace(Root);
  parts_->cityInitialized = Root.GameboardModel->OnGameboardInitialized.on(engine::safely([parts = parts_.get()] {
    const auto once = std::move(parts->cityInitialized);
    parts->upkeep.Begin();
    if (parts->purchasedGoods) sdk::LogExceptions(parts->purchasedGoods->OpenChests());
    parts->tutorials->Begin();
  }));
}

Session::~Session() {
  Root.ClientPackages->ServerVersion = nullptr;
  Root.Accounts = nullptr;  // screens that close with the session ask for them
  Root.PushMessages = nullptr;
}

base::Task<> Session::PerformStartupBlobCheckAsync(std::function<base::Task<bool>()> askToTryAgain) {
  return parts_->synchronisation.PerformStartupBlobCheckAsync([this] { return parts_->showCity(); },
                                                              std::move(askToTryAgain));
}

// Sends the start statistics after the city has started, as a new player has no city before that.
base::Task<> Session::Parts::showCity() {
  const auto startTask = city.GameboardModel->Start();
  co_await base::within(life, startTask);
  startStats.LogSessionStartStatsSafe();
}

void Session::ReloadCityView(std::function<base::Task<>()> work) {
  parts_->screens.LoadingScreen.ShowLoadingScreen(
      [this, work = std::move(work)] { sdk::LogExceptions(parts_->showAgain(work)); }, {}, {.keepMusic = true});
}

base::Task<> Session::Parts::showAgain(std::function<base::Task<>()> work) {
  std::exception_ptr failure;
  try {
    const auto working = work();
    co_await base::within(life, working);
  } catch (...) {
    failure = std::current_exception();
  }
  GameboardModel& board = *city.GameboardModel;
  if (!board.IsVisiting()) {  // the end of a visit shows the city again anyway
    const auto showing = board.Init(board.Blob(), board.CityId.Value(), true, false);
    co_await base::within(life, showing);
  }
  screens.LoadingScreen.HideLoadingScreen();
  if (failure) std::rethrow_exception(failure);
}

void Session::Update(float seconds) {
  parts_->sounds.Update(seconds);
  parts_->simulationScheduler.Update();
  parts_->realtimeScheduler.Update();
  parts_->performance.Update(seconds);
  parts_->city.Update(seconds);
  parts_->minigames.Update();
  parts_->screens.Update();
}

void Session::LateUpdate(float seconds, float realSeconds) {
  parts_->realtimeTimeline.Update(realSeconds);
  parts_->bogTimeline.Update(seconds);
  parts_->performance.LateTick();
  parts_->camera.LateTick(seconds);
}

// May be called while the city is still being built.
void Session::OnPaused(bool paused) {
  const bool hasCity = parts_->city.GameboardModel->City() != nullptr;
  parts_->performance.OnApplicationPause(paused);
  if (!paused) parts_->gameSounds.Apply();  // the phone's sound settings may have changed
  if (parts_->compliance.HasGdprFlag())
    NotificationManager::ClearPhone();  // no reminders of a game that the player may not play
  else
    parts_->notifications->OnApplicationPause(paused);
  if (paused) {
    parts_->city.OnPaused();
    parts_->processor.RetryFailedWrites();
    parts_->synchronisation.SendNow();
    JXAssetManager::UnloadAllSoundAssets();
    return parts_->flushed->Flush();
  }
  if (!parts_->performance.UseReducedAudio()) parts_->sounds.PreCacheGameSounds();
  SessionLog::Info("*****PN: Getting Launch reason on unpause: {0}", [] { return base::currentStack(); });
  parts_->messages->CheckLaunchReason();
  if (!hasCity) return;
  parts_->synchronisation.CatchUp();
  parts_->city.OnResumed();
  parts_->startStats.LogSessionStartStatsSafe();
}

// Applies the experiments that the server has chosen for the player. They change the definitions.
void Session::Parts::applyVariants() {
  const base::OptText& chosen = processor.Variants.Value();
  SessionLog::Info("Applying experiments: {0}", chosen.value_or(""));
  if (!chosen || chosen->empty()) return protoDB.RestoreOriginalOverrideValues();
  try {
    const base::Value experiments = sdk::Json::Deserialize(*chosen);
    if (!experiments.isMap()) throw base::BadFormat("The variants are not a JSON object.");
    protoDB.ApplyOverrides(experiments);
    experimentViews.Report(experiments);
  } catch (const base::Error& error) {
    SessionLog::Error("Failed to apply experiment variants: {0}", error.message());
  }
}

}  // namespace game
