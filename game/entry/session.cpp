/*
 * Builds the systems of a running game in the order of their dependencies and passes frames,
 * pauses and resumes on to them. Each group enters its systems into `Root`, so a constructor can
 * use only what was entered before it, while event handlers look entries up when they run.
 * Destruction goes the other way, so subscriptions and tasks declared last end before the systems
 * they use. The startup check shows the city, and the first report of a finished board begins
 * upkeep, chests and lessons.
 */
#include "game/entry/session.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/account/experiments.h"
#include "game/account/purchased_goods.h"
#include "game/account/save_upkeep.h"
#include "game/account/synchronisation.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/projects/project_monitoring_system.h"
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
#include "game/play/hud/hud_screens.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/play/tasks/task_day.h"
#include "game/reports/loading_report.h"
#include "game/reports/session_start_stats.h"
#include "game/reports/stat_manager.h"
#include "game/shell/content/file_loaders.h"
#include "game/shell/local_player_info.h"
#include "game/shell/root_entries.h"
#include "game/social/accounts/accounts.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/consent.h"
#include "game/social/notifications/notification_manager.h"
#include "game/social/notifications/push_messages.h"
#include "game/social/social_systems.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/remote/service_client_endpoint_caller.h"
#include "game/transactions/saving/flushed_copy.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/screen_systems.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/animation/kiln_schedulers.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/colors/material_mapper.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/payments/purchaser/package.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using SessionLog = sdk::Log<Session>;
static constexpr float kLookAtTownSeconds = 0.8f;

// Picks the server for the player's actions: the override if it is active and readable, otherwise
// the default. An unreadable override is logged and does not stop the start.
static ServiceClientEndpointCaller gameServer(const ClientPackages& packages, const WardlingOverrideHelper& overrides) {
  if (overrides.IsServerOverrideActive()) {
    if (const auto other = ServerOverride::Parse(overrides.GetServerOverrideValue())) {
      SessionLog::Info("Wardling Server Override active! Service URL = {0} Endpoint Base = {1}",
                       WithoutCredentials(other->ServiceUrl), other->EndpointBase);
      // A copy, because other systems share the client and must keep its own address. Only calls
      // through the decorator use the changed settings.
      auto settings = std::make_shared<sdk::ServicesSettings>(*packages.Client()->Settings());
      settings->QorvaneServiceUrl = other->ServiceUrl;
      return {std::make_shared<sdk::ServiceClientDecorator>(packages.Client(), settings), other->EndpointBase};
    }
    SessionLog::Error("The override of the server's address cannot be read; using the default server.");
  }
  return {packages.Client(), ClientPackages::BaseEndpointURL};
}

// This routine runs on after its caller has returned, so it takes the id and the callback by
// value. `root` is only a reference and must outlive it.
static engine::Routine showOfflineEarnings(const CityRoot& root, std::string cityId, std::function<bool()> catchesUp) {
  co_yield UntilOfflineEarningsMayShow(root, catchesUp);
  CloseProjectBooks();  // they would hide the counters that the coins fly to
  ShowOfflineEarnings(cityId);
}

namespace {

// The systems of a session, in groups. A group takes the earlier groups or systems that it uses, so the compiler checks
// their order. It enters its own systems into `root`, where all other code finds them.

struct FramesAndClocks {
  // `performance` takes `frames`, so `frames` has to be declared first: C++ builds members in the
  // order of their declaration, not of this list.
  FramesAndClocks(ModelRoot& root, const IProtoDatabase& db) : frames(db), performance(db, frames) {
    entries.Add(root.FrameRateSystem, &frames);
    entries.Add(root.PerformanceSystem, &performance);
    entries.Add(root.SimulationScheduler, &simulationScheduler);
    entries.Add(root.RealtimeScheduler, &realtimeScheduler);
    entries.Add(root.RealtimeTimeline, &realtimeTimeline);
    entries.Add(root.BogTimeline, &bogTimeline);
  }

  FrameRateSystem frames;
  PerformanceSystem performance;
  KilnSimulationTimeScheduler simulationScheduler;
  StopwatchScheduler realtimeScheduler{true};
  Timeline realtimeTimeline, bogTimeline;
  // Declared last in each group, so it is destroyed before the systems that it refers to.
  RootEntries entries;
};

// The player's save, and the actions that change it here and on the server.
struct SavedGame {
  // `save`, `processor` and later the city all work on the same `player.Blob`. The context keeps
  // the addresses of `expressions`, the definitions and the packages, so this object must stay
  // where it was built. Without a loader the processor gets no server version.
  SavedGame(ModelRoot& root, ProtoDatabase& db, ClientPackages& packages, const std::string& folder,
            const ProtoDBLoader* loader, const BuildInfo* build)
      : player(db, patcher, packages.Pid, packages.AuthCredentialsDeviceId, packages.LoggedIn),
        context({.ClientServer = ClientServerType::Client,
                 .AppId = ClientPackages::AppId,
                 .PrimaryPid = &packages.Pid,
                 .DeviceId = &packages.AuthCredentialsDeviceId,
                 .ProtoDB = &db,
                 .Patcher = patcher,
                 .ExpressionContext = &expressions,
                 .ServiceLocator = &packages}),
        flushed(FlushedCopy::Open(folder, PlayerSave::FileNames())),
        save(player.Blob, folder, std::make_shared<SaveFiles>(), flushed),
        server(gameServer(packages, WardlingOverrideHelper(folder, build))),
        processor(context, server, player.Blob, save, loader ? loader->ServerVersion : std::nullopt),
        summaries(packages.Storage(), db) {
    TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions.FunctionTable);
    entries.Add(root.LocalPlayerInfo, &player);
    entries.Add(root.TransactionContext, &context);
    entries.Add(root.TransactionProcessor, &processor);
    entries.Add(root.PlayerSummaries, &summaries);
  }

  // Shared by all formats of the save.
  const std::shared_ptr<const IPatcher> patcher = std::make_shared<CompositePatcher>();
  LocalPlayerInfo player;
  ProtoExpressionBaseEvalContext expressions;  // bound to no player: the server has its own copy of the save
  TransactionContext context;
  // Given to `save` and also used directly by `Session::OnPaused`, which flushes it as its last
  // step.
  const std::shared_ptr<FlushedCopy> flushed;
  PlayerSave save;
  ServiceClientEndpointCaller server;
  ClientTransactionProcessor processor;
  PlayerSummaryCache summaries;
  RootEntries entries;
};

// The city on show, and how the player looks at it.
struct PlayedCity {
  PlayedCity(ModelRoot& root, const IProtoDatabase& db, ClientPackages& packages, SavedGame& saved,
             engine::SceneObject& host)
      : systems({.ProtoDB = db,
                 .LocalBlob = saved.player.Blob,
                 .Host = host,
                 .Processor = &saved.processor,
                 .Storage = &packages.Storage(),
                 .LocalPlayer = [&player = saved.player] { return player.Pid.Value(); }}),
        minigames(db, saved.player.Blob, board),
        purse(saved.player.Blob, board) {
    entries.Add(root.Systems, &systems);
    entries.Add(root.GameboardModel, &board);
    entries.Add(root.InventoryHelper, &board.InventoryHelper);
    entries.Add(root.BuildModeModel, systems.BuildModeModel.get());
    entries.Add(root.ToolBox, systems.ToolBox.get());
    entries.Add(root.CitySim, systems.CitySim.get());
    entries.Add(root.CitySimFast, systems.CitySimFast.get());
    entries.Add(root.RoutingSystem, systems.RoutingSystem.get());
    entries.Add(root.HappinessSystem, systems.HappinessSystem.get());
    entries.Add(root.LandSubdivisionSystem, systems.LandSubdivisionSystem.get());
    entries.Add(root.ProjectMonitoringSystem, systems.ProjectMonitoringSystem.get());
    entries.Add(root.MinigameSystem, &minigames);
    entries.Add(root.Purse, &purse);
    entries.Add(root.GameboardCameraSystem, &camera);
    // The handler keeps `this`. As `subscriptions` is declared after `camera`, it ends first, and
    // no request reaches a destroyed camera.
    subscriptions += board.LookAtRequested.on(engine::safely([this](float x, float z) {
      camera.LookAtMe({x, z}, kLookAtTownSeconds);
    }));
  }

  CitySystems systems;
  // Refers to a model that `systems` owns, so it must be declared after it. `minigames` and
  // `purse` take this reference in turn and have to follow.
  GameboardModel& board = *systems.GameboardModel;
  MinigameSystem minigames;
  Purse purse;
  GameboardCameraSystem camera;
  base::Subscriptions subscriptions;
  RootEntries entries;
};

// Screens, touches on the city, and sounds.
struct Interface {
  // Reads `root.InputSystem`, which the constructor of `Session` sets before it builds any group.
  Interface(ModelRoot& root, const IProtoDatabase& db, PerformanceSystem& performance, CitySystems& systems,
            engine::SceneObject& host)
      : screens(root, host, db),
        touches(db, *systems.GameboardModel, *systems.BuildModeModel, root.InputSystem->Limits, screens.Inner),
        sounds(host, db),
        gameSounds(sounds, screens.BackButton, screens.LoadingScreen),
        citySoundSubscriptions(PlayCitySounds(systems)) {
    entries.Add(root.ScreenRequests, &requests);
    entries.Add(root.GameboardInputSystem, &touches);
    entries.Add(root.SoundSystem, &sounds);
    entries.Add(root.GameSounds, &gameSounds);
    // The performance system belongs to an earlier group, so it can be told about the screens only
    // now that they exist.
    performance.Follow(screens.LoadingScreen, screens.Scenes);
    performance.Follow(screens.Inner);
  }

  ScreenRequests requests;
  ScreenSystems screens;
  GameboardInputSystem touches;
  SoundSystem sounds;
  GameSounds gameSounds;
  const base::Subscriptions citySoundSubscriptions;
  RootEntries entries;
};

// What the game and the services tell each other about the player: the save's changes, consent, purchases, experiments
// and statistics.
struct PlayerServices {
  // The callbacks ask for the online state and the login at each call instead of keeping an answer
  // from the start, so a change during the session is noticed. They refer to `packages` and
  // `root`, which must outlive this group.
  PlayerServices(ModelRoot& root, ProtoDatabase& db, ClientPackages& packages, SavedGame& saved, Scheduler& scheduler,
                 const std::string& folder, ProtoDBLoader* loader)
      : synchronisation(saved.save, packages, saved.processor, scheduler, root.LoadReport),
        upkeep(saved.processor, db),
        stats(db, saved.player.Blob),
        startStats(
            db, saved.player, saved.processor, [&packages] { return packages.IsOnline(); },
            [&root] { return root.SocialManager && root.SocialManager->HasLoggedIn(); }),  // created later
        consent(saved.player.Blob, db, [&packages](bool agreed) { packages.SetAgreedToTracking(agreed); }),
        compliance({.Client = packages.Client(),
                    .IsOnline = [&packages] { return packages.IsOnline(); },
                    .LocalPlayer = saved.player,
                    .ProtoDB = db,
                    .Processor = saved.processor,
                    .AppId = ClientPackages::AppId,
                    .Folder = folder,
                    .StopTracking = [&packages] { packages.StopTracking(); }}),
        experiments(db, saved.processor, packages.Sdk()) {
    entries.Add(root.Stats, &stats);
    entries.Add(root.SessionStartStats, &startStats);
    entries.Add(root.ComplianceHelper, &compliance);
    compliance.ClearNotifications = NotificationManager::ClearPhone;
    showNotices(root, db, packages, saved.processor);
    if (const auto& analytics = packages.Sdk().Analytics()) {
      subscriptions += analytics->Hooks.RenewSession.on(engine::safely([this, &packages](bool) {
        // Skip another player's city: it is about to be replaced.
        if (packages.Login().IsOwnCity()) startStats.LogSessionStartStatsSafe();
      }));
    }
    // Without a payments service `purchasedGoods` stays empty, so it has to be tested before use.
    if (const auto& payments = packages.Sdk().Payments())
      purchasedGoods.emplace(*payments->InAppPurchaser(), saved.processor);
    // Experiments are applied once below for the definitions at hand, and again after each later
    // load. Without a loader only the first time happens.
    if (loader) subscriptions += loader->ProtoDBLoadCount.Changed.on(engine::safely([this] { experiments.Apply(); }));
    const LoadingStep step(root.LoadReport, "ApplyVariants");
    experiments.Apply();
  }

  // Tells the player what has happened to the save and the account.
  void showNotices(ModelRoot& root, const IProtoDatabase& db, ClientPackages& packages,
                   ClientTransactionProcessor& processor) {
    subscriptions += synchronisation.NeedsUpgrade.on(engine::safely(ForceUpgrade::Show));
    subscriptions += synchronisation.ProgressLost.on(engine::safely([&db] { ShowServerRollback(db); }));
    subscriptions += synchronisation.SaveCreated.on([&root] { root.IsFirstLoad = true; });
    subscriptions += synchronisation.SaveMended.on(engine::safely(ShowSaveMended));
    subscriptions += processor.SaveFailed.on(engine::safely([&processor](const std::exception_ptr&) {
      if (processor.Unsaved.Value()) return;  // the city's notices cover a lasting problem
      ShowLocalSaveFailure(processor.WhyUnsaved() == SaveTrouble::Disk);
    }));
    // `Accounts` belongs to the next group and does not exist yet, so the handler looks it up when
    // the event comes.
    subscriptions += processor.CityReturned.on(engine::safely([&root] { ShowCityReturned(root.Accounts->Owner()); }));
    subscriptions += synchronisation.SaveLost.on(engine::safely(ShowSaveLost));
    // The inner callback may run after this handler has returned, so it refers to the login itself
    // and not to anything local. The packages live longer than the session.
    subscriptions += synchronisation.AccountLost.on(
        engine::safely([&login = packages.Login()] { ShowAccountLost([&login] { login.LogInWithNewAccount(); }); }));
  }

  Synchronisation synchronisation;
  SaveUpkeep upkeep;
  StatManager stats;
  SessionStartStats startStats;
  const ConsentObserver consent;
  ComplianceHelper compliance;
  std::optional<PurchasedGoods> purchasedGoods;  // only if the game sells something
  Experiments experiments;
  base::Subscriptions subscriptions;
  RootEntries entries;
};

// Friends, the player's accounts, and messages to the player's phone.
struct Communication {
  // Reminders are planned through a callback, so they reflect the city and the save at that moment
  // and not at the start. Both groups it refers to are built earlier and destroyed later.
  Communication(ModelRoot& root, ClientPackages& packages, SavedGame& saved, PlayedCity& city,
                LoadingScreenSystem& cover, engine::SceneObject& host)
      : social(root, packages, host),  // keeps `root`: its questions wait for the quests, created later
        accounts(packages, saved.processor, social.Friends(), cover),
        reminders(
            [&saved, &city](NotificationManager& manager) {
              PlanReminders(manager, city.board, saved.player.Blob, city.minigames);
            },
            [&saved] { return saved.player.Pid.Value().Value(); }),
        messages(packages, saved.player, social.Friends()) {
    entries.Add(root.Accounts, &accounts);
    entries.Add(root.NotificationManager, &reminders);
    entries.Add(root.PushMessages, &messages);
    SessionLog::Info("***** Getting Launch reason after game load");
    messages.CheckLaunchReason();
    NotificationManager::ClearPhone();  // the player is here, so reminders are obsolete
  }

  SocialSystems social;
  Accounts accounts;
  NotificationManager reminders;
  PushMessages messages;
  RootEntries entries;
};

// These keep `root`: they also use the shown city, which is loaded later.
struct QuestsAndLessons {
  QuestsAndLessons(ModelRoot& root, ClientPackages& packages, PlayedCity& city)
      : expressions(root), taskDay(city.systems.Session, city.board, city.purse), story(root), lessons(root) {
    entries.Add(root.ExpressionEvalContext, &expressions);
    entries.Add(root.TaskDay, &taskDay);
    entries.Add(root.FTUESystem, &lessons);
    subscriptions += story.FirstTimeFlowCompleted.on(engine::safely([&packages] {
      if (const auto& analytics = packages.Sdk().Analytics()) analytics->OnFtueCompleted();
    }));
    // The tasks are replaced only if the save allows another draw at this moment; otherwise the
    // current ones stay.
    subscriptions += story.NoQuestLeft.on(engine::safely([this, &root] {
      if (RefreshDailyTasks::MayDrawAgain(root.LocalPlayerInfo->Blob)) taskDay.ReplaceTasks();
    }));
    subscriptions += root.ScreenRequests->ReadyBookRequested.on(
        engine::safely([&root] { ShowProjectBooks(root.ProjectMonitoringSystem->SuggestedSchedule()); }));
  }

  ProtoExpressionClientOnlyEvalContext expressions;
  TaskDay taskDay;
  QuestStory story;
  FTUESystem lessons;
  base::Subscriptions subscriptions;
  RootEntries entries;
};

}  // namespace

// In order of construction.
struct Session::Parts {
  // Each group is handed only groups built before it. The members below must keep this order, as
  // moving one up would give it a group whose constructor has not yet run.
  Parts(ModelRoot& root, ProtoDatabase& db, ClientPackages& packages, engine::SceneObject& host,
        const std::string& folder, ProtoDBLoader* loader, const BuildInfo* build)
      : time(root, db),
        saved(root, db, packages, folder, loader, build),
        city(root, db, packages, saved, host),
        interface(root, db, time.performance, city.systems, host),
        services(root, db, packages, saved, time.realtimeScheduler, folder, loader),
        communication(root, packages, saved, city, interface.screens.LoadingScreen, host),
        quests(root, packages, city) {
    // Earnings can be found while the save is still catching up with the server. A routine
    // therefore waits for the right moment, and the board does not wait for it.
    earningsSubscription = city.board.OfflineEarningsFound.on(engine::safely([this, &root](const std::string& cityId) {
      city.systems.Session.StartRoutine(
          showOfflineEarnings(root, cityId, [this] { return services.synchronisation.IsCatchingUp(); }));
    }));
    boardSubscription = city.board.OnGameboardInitialized.on(engine::safely([this] {
      // Moved into a local, the subscription ends with this call. The board is set up again later,
      // for example by `showAgain`, and upkeep and lessons must not begin a second time.
      const auto once = std::move(boardSubscription);
      services.upkeep.Begin();
      // Not awaited: the lessons begin without waiting for the chests, and a failure to open them
      // is only logged.
      if (services.purchasedGoods) sdk::LogExceptions(services.purchasedGoods->OpenChests());
      quests.lessons.Begin();
    }));
  }
  base::Task<> showCity();
  base::Task<> showAgain(std::function<base::Task<>()> work);

  FramesAndClocks time;
  SavedGame saved;
  PlayedCity city;
  Interface interface;
  PlayerServices services;
  Communication communication;
  QuestsAndLessons quests;
  base::Subscription earningsSubscription, boardSubscription;
  // Declared last, so it ends first and stops waiting tasks while the groups they use still exist.
  base::Life life;
};

// The entries that do not depend on a group are set first, because groups read them while they are
// built: `Interface` uses `InputSystem`, and `PlayerServices` passes on `LoadReport`.
Session::Session(ProtoDatabase& db, ClientPackages& packages, engine::SceneObject& host, const std::string& folder,
                 ProtoDBLoader* loader, const BuildInfo* build, LoadingReport* report) {
  Root.ProtoDB = &db;
  Root.ClientPackages = &packages;
  Root.LoadReport = report;
  Root.InputSystem = &InputSystem::Instance();
  Root.InputDisablerSystem = &InputDisablerSystem::Instance();
  Root.CameraLockSystem = &CameraLockSystem::Instance();
  Root.MaterialMapper = &MaterialMapper::Instance();
  parts_ = std::make_unique<Parts>(Root, db, packages, host, folder, loader, build);
  // Asks the processor at each call, so the label is the current one. The callback keeps `this`
  // and must not outlive the session.
  packages.ServerVersion = [this] { return parts_->saved.processor.BatchLabel(); };
}

// The parts are destroyed after this body, so the callback is gone before the processor that it
// asks. The packages must still exist here.
Session::~Session() { Root.ClientPackages->ServerVersion = nullptr; }

// Hands the synchronisation two steps to call when it needs them: showing the city, and asking the
// player whether to try again.
base::Task<> Session::PerformStartupBlobCheckAsync(std::function<base::Task<bool>()> askToTryAgain) {
  return parts_->services.synchronisation.PerformStartupBlobCheckAsync([this] { return parts_->showCity(); },
                                                                       std::move(askToTryAgain));
}

// Sends the start statistics after the city has started, as a new player has no city before that.
base::Task<> Session::Parts::showCity() {
  const auto startTask = city.board.Start();
  // If the session ends during the start, `within` ends the wait too, so the next line does not
  // run on destroyed parts.
  co_await base::within(life, startTask);
  services.startStats.LogSessionStartStatsSafe();
}

// Returns without waiting for the work, which starts from the loading screen's callback. Errors
// from it are only logged, so a caller that wants to react to them must do so inside `work`.
void Session::ReloadCityView(std::function<base::Task<>()> work) {
  parts_->interface.screens.LoadingScreen.ShowLoadingScreen(
      [this, work = std::move(work)] { sdk::LogExceptions(parts_->showAgain(work)); }, {}, {.keepMusic = true});
}

base::Task<> Session::Parts::showAgain(std::function<base::Task<>()> work) {
  std::exception_ptr failure;
  try {
    const auto working = work();
    co_await base::within(life, working);
  } catch (...) {
    // Kept until the end, because C++ allows no `co_await` in a `catch` block and a failed work
    // must not leave the player behind the loading screen. The last line passes the error on.
    failure = std::current_exception();
  }
  GameboardModel& board = city.board;
  if (!board.IsVisiting()) {  // the end of a visit shows the city again anyway
    const auto showing = board.Init(board.Blob(), board.CityId.Value(), {.wasVisiting = true});
    co_await base::within(life, showing);
  }
  interface.screens.LoadingScreen.HideLoadingScreen();
  if (failure) std::rethrow_exception(failure);
}

// The schedulers advance before the city and the minigames, so these already meet the new time in
// the same frame.
void Session::Update(float seconds) {
  parts_->interface.sounds.Update(seconds);
  parts_->time.simulationScheduler.Update();
  parts_->time.realtimeScheduler.Update();
  parts_->time.performance.Update(seconds);
  parts_->city.systems.Update(seconds);
  parts_->city.minigames.Update();
  parts_->interface.screens.Update();
}

// `realSeconds` also covers time in the background, `seconds` only the frame. After two minutes
// away `realtimeTimeline` moves on by about 120 seconds, `bogTimeline` by one frame. The camera
// comes last and so sees the positions that this frame's `Update` has set.
void Session::LateUpdate(float seconds, float realSeconds) {
  parts_->time.realtimeTimeline.Update(realSeconds);
  parts_->time.bogTimeline.Update(seconds);
  parts_->time.performance.LateTick();
  parts_->city.camera.LateTick(seconds);
}

// May be called while the city is still being built.
void Session::OnPaused(bool paused) {
  const bool hasCity = parts_->city.board.City() != nullptr;
  parts_->time.performance.OnApplicationPause(paused);
  if (!paused) parts_->interface.gameSounds.ApplySwitches();  // the phone's sound settings may have changed
  const PlayerBlob& blob = parts_->saved.player.Blob;
  if (parts_->services.compliance.HasGdprFlag() || !HasAcceptedTerms(blob, *blob.ProtoDB()))
    NotificationManager::ClearPhone();  // no reminders of a game that the player may not play, or has not agreed to
  else
    parts_->communication.reminders.OnApplicationPause(paused);
  if (paused) {
    parts_->city.systems.OnPaused();
    // Failed writes are repeated and changes sent before the flush at the end, so that it covers
    // what these calls write. The system may end a game in the background without any further
    // call, so nothing can be left for later.
    parts_->saved.processor.RetryFailedWrites();
    parts_->services.synchronisation.SendNow();
    JXAssetManager::UnloadAllSoundAssets();
    return parts_->saved.flushed->Flush();
  }
  // Loads again what the pause has unloaded. With reduced audio, nothing is loaded ahead.
  if (!parts_->time.performance.UseReducedAudio()) parts_->interface.sounds.PreCacheGameSounds();
  SessionLog::Info("*****PN: Getting Launch reason on unpause: {0}", [] { return base::currentStack(); });
  parts_->communication.messages.CheckLaunchReason();
  // Without a city the start is still under way, and it does its own synchronisation and sends the
  // start statistics itself.
  if (!hasCity) return;
  parts_->services.synchronisation.CatchUp();
  parts_->city.systems.OnResumed();
  parts_->services.startStats.LogSessionStartStatsSafe();
}

}  // namespace game
