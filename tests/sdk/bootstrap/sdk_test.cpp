/*
 * Checks the SDK as a whole, from its settings to its shutdown: which packages get built, what a
 * login sets off, and how the game's pauses, purchases and consent reach the packages. A test
 * changes the fixture's settings, builds them and constructs ZarediVireve from the result. Where
 * services are needed, a backend runs in the same process and the settings point to its URL.
 * Callbacks and answers arrive while run() empties the main thread's queue and the dispatcher, so
 * a test has to wait through it. The feature switches are global and the fixture resets them at
 * the end.
 */
#include "sdk/bootstrap/packages.h"

#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/tasks/thread_queue.h"
#include "sdk/tasks/logging/type_registry.h"
#include "tests/kit/error_message.h"
#include "tests/kit/wait.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

// Records what the advertising network is told.
struct Network final : attribution::AttributionSdk {
  // Belongs to the fixture, so a test can read and clear it while the SDK still holds the network.
  std::vector<std::string>& heard;
  Config config;
  explicit Network(std::vector<std::string>& heard) : heard(heard) {}
  void Start(Config newConfig) override { config = std::move(newConfig); }
  void SetEnabled(bool) override {}
  void AddSessionParameter(const std::string&, const std::string&) override {}
  void Track(Event event) override { heard.push_back("attribution " + event.Token); }
};

struct TheSdk : testing::Test {
  TheSdk() {
    // The test's thread becomes the main one, whose queue run() empties.
    base::MainThread::adopt();
    settings.AppId = "1";
    settings.AppVersion = "2.0";
    settings.CommonSettings.ConsoleLoggingMatchPattern.reset();
    // Kept in memory, so that no login is left over for the next test.
    settings.CommonSettings.OverridePreferences = std::make_shared<InMemoryPreferences>();
    settings.CommonSettings.OverrideThreadDispatcher = dispatcher;
    settings.AuthenticationFlow.HandleFrictionlessRecovery = nullptr;
  }
  // The switches and the queue outlive the fixture. A task left in the queue would run in the next
  // test, when what it refers to may be gone.
  ~TheSdk() override {
    FeaturesEnabledSwitch::Current() = {};
    base::MainThread::queue()->clear();
  }

  // Must be called before settings.Build(). Each event gets a one-letter token, so opening the
  // app, for example, shows up in events as "attribution o".
  std::shared_ptr<Network> joinNetwork() {
    const auto network = std::make_shared<Network>(events);
    settings.AttributionSdk = network;
    settings.AdjustSettings.AppToken = "app";
    settings.AdjustSettings.EventTokens = {{"AdjustDeviceTracking", "d"}, {"AppOpen", "o"},  {"FTUEComplete", "f"},
                                           {"GameUpdated", "g"},          {"Purchase", "p"}, {"Registration", "r"}};
    return network;
  }
  template <class Until>
  void run(Until until, kit::Place place = kit::Place::current()) {
    // Both are needed: a callback may wait in the main thread's queue or in the dispatcher, and
    // neither is emptied by anyone else while a test waits.
    const auto step = [&] {
      base::MainThread::queue()->run();
      dispatcher->Update();
    };
    kit::waitUntil(until, step, place);
  }

  std::shared_ptr<FrameThreadDispatcher> dispatcher = std::make_shared<FrameThreadDispatcher>();
  ZarediVireveSettings settings;
  std::vector<std::string> events;
};

TEST_F(TheSdk, BuildsEnabledPackagesAndLogsTheDisabledOnes) {
  // The lines about disabled packages have the level Info; a recorder for errors would miss them.
  LogRecorder log(LogLevel::Info);
  {
    ZarediVireve sdk(settings.Build());
    EXPECT_TRUE(sdk.Net() && sdk.Log() && sdk.Identity() && sdk.Authentication() && sdk.Storage());
    // The settings do not ask for this package, so it is missing and is logged once as disabled.
    EXPECT_FALSE(sdk.Profile());
    const auto lines = log.take();
    EXPECT_EQ(std::count(lines.begin(), lines.end(), "INFO ZarediVireveProfile disabled"), 1);
  }
  FeaturesEnabledSwitch::Current().TesselEnabled = false;
  for (const bool wanted : {true, false}) {
    // With settings for the channel, switching it off is worth two log lines that name its
    // package. Without settings nobody wanted it, and there must be none.
    if (!wanted) settings.TesselSettings = nullptr;
    log.take();
    const ZarediVireve sdk(settings.Build());
    const auto lines = log.take();
    EXPECT_EQ(std::ranges::count_if(lines, [](const auto& line) { return line.find("tesselPackage") != line.npos; }),
              wanted ? 2 : 0);
  }
  settings.TesselSettings = TesselSettings().Build();
  FeaturesEnabledSwitch::Current() = {};
  // The other switches are on again, yet none of these packages can be built without the common
  // one.
  FeaturesEnabledSwitch::Current().CommonEnabled = false;
  {
    ZarediVireve sdk(settings.Build());
    EXPECT_FALSE(sdk.Net() || sdk.Log() || sdk.Identity() || sdk.Authentication() || sdk.Storage());
  }
  // Drops the lines logged so far, so that the check below sees those of the next SDK.
  log.take();
  FeaturesEnabledSwitch::DisableAll();
  ZarediVireve sdk(settings.Build());
  EXPECT_TRUE(std::ranges::all_of(log.take(), [](const auto& line) { return line.ends_with(" disabled"); }));
  EXPECT_FALSE(sdk.Net() || sdk.Identity() || sdk.CsReport());
  sdk.Dispose();
  // Disposing a second time must do no harm.
  sdk.Dispose();
  settings.AppId.clear();
  // Settings without an app id cannot be built and give null, which the SDK accepts: it then has
  // no packages.
  EXPECT_EQ(settings.Build(), nullptr);
  EXPECT_FALSE(ZarediVireve(nullptr).Net());
}

TEST_F(TheSdk, NamesWhatAProgramWithoutTheGameMustProvide) {
  settings.CommonSettings.OverrideThreadDispatcher = nullptr;
  // Building the SDK must throw, and the text must say what to provide. On the test's own thread
  // that is the dispatcher; on a thread that was not adopted, the call that adopts it.
  const auto fault = [&] { return kit::errorMessageOf([&] { ZarediVireve sdk(settings.Build()); }); };
  EXPECT_NE(fault().find("CommonSettings.OverrideThreadDispatcher"), std::string::npos);
  std::string message;
  // Joined at once, so the message is complete before it is read.
  std::thread([&] { message = fault(); }).join();
  EXPECT_NE(message.find("base::MainThread::adopt()"), std::string::npos);
}

TEST_F(TheSdk, UsesTheSocialNetworkThatTheProgramRegisters) {
  constexpr const char* kNetwork = "Qorvane.Authentication.Facebook.FacebookWrapper";
  LogRecorder log(LogLevel::Error);
  ZarediVireve without(settings.Build());
  // A missing wrapper costs one line in the log and nothing more: the SDK is still built.
  EXPECT_EQ(log.take(), std::vector<std::string>{std::string("ERROR Could not reflect ") + kNetwork});
  // The registry is static and keeps the type, so the case without it has to come first.
  TypeRegistry::Add<FacebookWrapperBase, FacebookWrapperNoOp>(kNetwork);
  ZarediVireve with(settings.Build());
  EXPECT_EQ(log.take(), std::vector<std::string>());
}

TEST_F(TheSdk, LogsInAndSendsItsErrorsToTheServices) {
  backend::Backend backend({}, backend::allServices());
  settings.CommonSettings.QorvaneServiceUrl = backend.url();
  settings.AnalyticsSettings.EngineVersion = "1.0";
  settings.LogSettings.LogBatcherSettings = std::make_shared<BatcherSettings>(10, 1, 10, 0.01f);
  TesselSettings channel;
  channel.Port = backend.address().port;
  settings.TesselSettings = channel.Build();
  std::vector<std::string> order;
  settings.AcquiredSessionDelegate = [&](Snid network) { order.push_back("session " + base::nameOf(network)); };
  ZarediVireve sdk(settings.Build());
  sdk.WhenLoggedIn([&](const ServiceSession& session) { order.push_back(session.PlayerId().ToString()); });
  // Logged before there is a player to send it for. It must be kept and reach the services after
  // the login.
  Log<TheSdk>::Error("nobody is logged in yet");
  const auto logging = sdk.Authentication()->Flow()->Login(true);
  run([&] { return logging.ended() && !backend.received("loggingDevices").empty(); });
  // The session delegate hears of the login before the callbacks given to WhenLoggedIn().
  EXPECT_EQ(order, (std::vector<std::string>{"session QisGameAccount",
                                             logging.value().SuccessValue().GameAccount->PlayerId.ToString()}));
  const auto logs = backend.received("logs");
  EXPECT_TRUE(std::ranges::any_of(
      logs, [](const base::Value& line) { return line["message"].asText() == "nobody is logged in yet"; }));
  EXPECT_EQ(backend.received("loggingDevices").front()["KilnVersion"].asText(), "1.0");
  // The channel is never told to log in here; it follows the login of the player.
  run([&] { return sdk.Tessel()->Client()->IsAuthenticated(); });
}

TEST_F(TheSdk, HearsTheChatAfterAnHourWithoutAnyCall) {
  const auto clock = std::make_shared<base::ManualClock>();
  // Set before the backend and the SDK exist and released after both, so client and server share
  // one time, which moves when the test says so.
  const base::Hold usesClock = base::useClock(clock);
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  settings.CommonSettings.QorvaneServiceUrl = backend.url();
  TesselSettings channel;
  channel.Port = backend.address().port;
  settings.TesselSettings = channel.Build();
  ZarediVireve sdk(settings.Build());
  const auto logging = sdk.Authentication()->Flow()->Login(true);
  run([&] { return logging.ended() && sdk.Tessel()->Client()->IsAuthenticated(); });
  const auto joining = sdk.Conversation()->Service()->Join({.ConversationId = "lobby"});
  run([&] { return joining.ended(); });
  std::string heard;
  const auto listening = sdk.Conversation()->Notifier()->ChatMessageReceived.on(
      [&](const ConversationMessageEventArgs& event) { heard = *event.Message.Text; });
  // Waits until the message has come back to its sender. Two messages in a row need different
  // texts, as the wait would otherwise end at once on the old one.
  const auto say = [&](const char* text) {
    LogExceptions(sdk.Conversation()->Service()->Message({.ConversationId = "lobby", .Text = text}));
    run([&] { return heard == text; });
  };
  say("Hello!");
  int pongs = 0;
  const auto ponging = sdk.Tessel()->Client()->PongReceived.on([&] { ++pongs; });
  // 360 steps of 10 s make the hour. Waiting for one pong in each step lets the real connection
  // keep up with the clock.
  for (int pings = 1; pings <= 360; ++pings) {
    clock->advance(10);
    run([&] { return pongs == pings; });  // after 30 s without an answer, the client would connect again
  }
  say("Still there?");
}

// The player may have paid while the store's own screen was in front.
TEST_F(TheSdk, LooksForPurchasesWhenTheGameComesBack) {
  backend::Backend backend({.allowCheats = true}, backend::allServices());
  const base::TempFolder folder;
  payments::InAppPurchaseSettings store;
  store.StoreOverride = payments::Store::Simulator;
  store.AssetHost = "127.0.0.1:1";  // no server there
  store.Folder = folder.path();
  settings.InAppPurchaseSettings = store.Build();
  settings.CommonSettings.QorvaneServiceUrl = backend.url();
  joinNetwork();
  ZarediVireve sdk(settings.Build());
  const auto logging = sdk.Authentication()->Flow()->Login(true);
  run([&] { return logging.ended(); });
  payments::InAppPurchaser& purchaser = *sdk.Payments()->InAppPurchaser();
  int completions = 0;
  std::string id;
  const auto subscription = purchaser.PurchaseCompleted.on([&](const payments::PurchaseEventArgs& bought) {
    ++completions;
    id = bought.Transaction.TransactionId();
  });
  payments::CatalogProduct gems;
  gems.ProductId = "com.example.gems.pack1";
  gems.UsdAmount = base::Decimal::fromDouble(1.99);
  sdk.SetAgreedToTracking(true);
  LogExceptions(purchaser.Purchase(
      payments::PurchaseRequest(std::make_shared<const payments::PurchasableItem>(gems, std::nullopt))));
  run([&] { return completions == 1; });
  // Leaving and coming back makes the purchaser look at the store again. The purchase is not
  // finished yet, so it is reported a second time.
  sdk.Pause(true);
  sdk.Pause(false);
  run([&] { return completions == 2; });
  const auto payments = [&] { return std::ranges::count(events, "attribution p"); };
  EXPECT_EQ(payments(), 0) << "a purchase may be reported again until it is finished";
  // Finishing is what counts as a payment for the network: two completions, but one event.
  purchaser.FinishTransaction(id);
  run([&] { return payments() == 1; });
  sdk.Dispose();
  sdk.Pause(false);  // the system may still report it
}

TEST_F(TheSdk, ReportsUnreadFaults) {
  std::string message;
  settings.CommonSettings.TaskExceptionDelegate = [&](std::exception_ptr error) { message = base::messageOf(error); };
  ZarediVireve sdk(settings.Build());
  // The task is dropped without anyone reading its result, so its error can only come out through
  // the delegate.
  base::faulted(base::Error("lost"));
  run([&] { return !message.empty(); });
  EXPECT_EQ(message, "lost");
}

TEST_F(TheSdk, RunsWithAnyFeatureSwitchedOff) {
  payments::InAppPurchaseSettings store;
  settings.InAppPurchaseSettings = store.Build();
  // Switches one feature off, leads an SDK through its whole life and tells whether it had
  // payments. Resetting the switches first keeps the features of earlier calls from adding up.
  const auto off = [&](bool FeaturesEnabledSwitch::*feature) {
    FeaturesEnabledSwitch::Current() = {};
    FeaturesEnabledSwitch::Current().*feature = false;
    ZarediVireve sdk(settings.Build());
    sdk.OnAppStarted(), sdk.Update(0.1f), sdk.Pause(true), sdk.Pause(false), sdk.OnAppShutdown();
    return sdk.Payments() != nullptr;
  };
  EXPECT_FALSE(off(&FeaturesEnabledSwitch::CommonEnabled));
  EXPECT_FALSE(off(&FeaturesEnabledSwitch::TrackEnabled));
  // Without a store there are no payments in any case, so from here on the checks are about
  // getting through the calls without the log package.
  settings.InAppPurchaseSettings.reset();  // the store's answers need a running game
  EXPECT_FALSE(off(&FeaturesEnabledSwitch::LogEnabled));
  settings.AnalyticsSettings.ColdStartLoadTime = -1;  // such settings measure nothing
  EXPECT_FALSE(off(&FeaturesEnabledSwitch::LogEnabled));
}

// What each package is told about the game's run, in order.
TEST_F(TheSdk, PassesEventsOfTheGameToItsPackages) {
  const auto network = joinNetwork();
  backend::Backend backend({}, backend::allServices());
  settings.CommonSettings.QorvaneServiceUrl = backend.url();
  settings.LogSettings.PerformanceBatcherSettings = std::make_shared<BatcherSettings>(10, 1, 1, 0.01f);
  ZarediVireve sdk(settings.Build());
  EXPECT_FALSE(sdk.Log()->Appender().SendsDeviceIds) << "the player has not been asked yet";
  for (const bool agreed : {true, false}) sdk.SetAgreedToTracking(agreed);  // the player withdraws the consent in time
  EXPECT_FALSE(sdk.Log()->Appender().SendsDeviceIds || sdk.Authentication()->Flow()->SendsDeviceIds);
  // Recognises the performance entry by its levelId; the other entries that arrive before the
  // consent do not have one.
  const auto isMeasured = [&] {
    return std::ranges::any_of(backend.received("logs"),
                               [](const base::Value& line) { return line.asMap().contains("levelId"); });
  };
  const auto logging = sdk.Authentication()->Flow()->Login(true);
  run([&] { return logging.ended(); });
  LogExceptions(sdk.Log()->Service()->LogPerformance(std::make_shared<PerformanceMetric>("level_up")));
  sdk.Pause(false);
  // Waiting for some entry first gives the next two checks their meaning: the log is being sent,
  // and the metric is held back all the same.
  run([&] { return !backend.received("logs").empty(); });  // entries go out
  EXPECT_TRUE(events.empty());
  EXPECT_FALSE(isMeasured());
  sdk.SetAgreedToTracking(true);
  // The consent releases what was held: the events for the network and the metric logged before.
  run([&] { return !events.empty() && isMeasured(); });
  EXPECT_TRUE(network->config.Sandbox);
  EXPECT_EQ(network->config.LogLevel, attribution::LogLevel::Verbose);
  events.clear();
  sdk.Pause(true);
  sdk.Pause(false);
  EXPECT_EQ(events, std::vector<std::string>{"attribution o"});
  sdk.SetAgreedToTracking(false);
  sdk.Pause(false);
  EXPECT_EQ(events.size(), 1u) << "the player no longer agrees to tracking";
  sdk.SetAgreedToTracking(true);
  FeaturesEnabledSwitch::Current().UserAcquisitionEnabled = false;
  // The switch is read when the event happens and not just when the SDK is built.
  sdk.Pause(false);
  EXPECT_EQ(events.size(), 1u) << "the feature was turned off";
}

TEST_F(TheSdk, SaysWhyTheProgramEnds) {
  struct ToErrors final : AppenderBase {
    // A death test runs in a child process and compares what that writes to stderr, so the log has
    // to go there.
    void WriteMessage(const LogMessage& line) override { std::fprintf(stderr, "%s\n", line.Message.c_str()); }
  };
  const auto escape = [&] {
    const LogRecorder log;
    Config::RegisterAppender("recorder", std::make_shared<ToErrors>());
    const ZarediVireve sdk(settings.Build());
    try {
      // Thrown and caught so that there is a current exception when std::terminate() is called,
      // which the handler can then report.
      throw base::Error("nobody caught this");
    } catch (...) {
      std::terminate();
    }
  };
  EXPECT_DEATH(escape(), "Unhandled exception");
}

}  // namespace
}  // namespace sdk
