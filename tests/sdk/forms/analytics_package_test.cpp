/*
 * Drives the analytics classes of sdk::forms with a tracker that only notes names and with
 * preferences kept in memory. Calls that report something are refused until OnAppStarted(), so
 * most tests of the service call it first, and others check the refusal. Refused calls return
 * false or null and may log a line; they don't throw.
 */
#include "sdk/forms/analytics_package.h"

#include <gtest/gtest.h>

#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::forms {
namespace {

// Answers at once, with app load id 1, and accepts whatever event isn't null.
struct Names : track::Tracker {
  std::string told;
  bool Add(track::EventPtr event, bool) override {
    if (event) told += event->Name + " ";
    return event != nullptr;
  }
  std::optional<int64_t> InitializeAppLoadId(const std::string&, bool) override { return 1; }
  std::optional<int64_t> RefreshAppLoadId(const std::string&, bool) override { return 1; }
  // Never runs the function it is given, so code that waits for a login goes on without a player
  // id.
  void WhenLoggedIn(std::function<void(std::optional<Pid>)>) override {}
};

class OlderPackage : public testing::Test {
 protected:
  // Each call makes a new service, but all of them share the tracker and the preferences of the
  // fixture.
  std::shared_ptr<AnalyticsService> made() const {
    return std::make_shared<AnalyticsService>(analytics::Service::Needs{.Tracker = names, .Preferences = preferences},
                                              AnalyticsSettings::Builder("7", "1.0").Build());
  }
  const std::shared_ptr<Names> names = std::make_shared<Names>();
  const std::shared_ptr<PreferencesBase> preferences = std::make_shared<InMemoryPreferences>();
};

TEST_F(OlderPackage, EachEventIsReportedFromSeparateArguments) {
  const auto service = made();
  service->OnAppStarted();
  // Shared by all four hooks, so the final comparison also checks their order and that they have
  // run by the time each call is done.
  std::string heard;
  base::Subscriptions seen;
  seen += service->Hooks.Count.on([&](const auto& one) { heard += one.Name + std::to_string(one.Value) + " "; });
  seen += service->Hooks.GameAction.on([&](const auto& one) { heard += one.Name + std::to_string(one.Value) + " "; });
  seen += service->Hooks.GameEconomyAction.on([&](const auto& one) { heard += one.Currency + " "; });
  seen += service->Hooks.SuccessfulPurchase.on([&](const auto& one) { heard += one.ReceiptSignature + " "; });
  EXPECT_TRUE(service->Count("taps", 3, {}));
  // No value is passed, and the hook reports 1.
  EXPECT_TRUE(service->OnGameAction("merge"));
  EXPECT_TRUE(service->OnGameEconomyAction("Coin", "shop", analytics::GameEconomy::Free, -5, 10));
  // The third part of the receipt is its signature, which the hook hands on as "seal".
  EXPECT_TRUE(service->OnSuccessfulPurchase({"order", "receipt", "seal"}, "USD", 4.99, "gold", 500, 4.99));
  EXPECT_FALSE(service->OnLocalNotificationScheduled("template", "n", base::Date())) << "the date has already passed";
  EXPECT_EQ(heard, "taps3 merge1 Coin seal ");
}

TEST_F(OlderPackage, PartsAreNullOnceThePackageIsDisposedOf) {
  LogRecorder log(LogLevel::Error);
  AnalyticsPackage package(made());
  EXPECT_TRUE(package.AnalyticsService() && package.AnalyticsHooks() && package.AnalyticsSampler());
  EXPECT_EQ(log.take().size(), 0u);
  package.Dispose();
  // The getter gives null and an error line that names the part, so callers have to check what
  // they get.
  EXPECT_FALSE(package.AnalyticsTelemetry());
  EXPECT_TRUE(log.take().at(0).ends_with("AnalyticsPackage was already disposed when getting AnalyticsTelemetry"));
  // Two of the four arguments are null, which explains the two lines expected below.
  const AnalyticsPackage incomplete(analytics::Settings().Build(), nullptr, preferences, nullptr);
  EXPECT_FALSE(incomplete.AnalyticsService());
  EXPECT_EQ(log.take().size(), 2u) << "one line for each missing part";
}

TEST_F(OlderPackage, ACodeFlowIsMeasuredOnceByItsId) {
  const auto service = made();
  AnalyticsTelemetry telemetry(service->Telemetry());
  // Starts at 7 to show that a refused begin overwrites the id with InvalidId instead of leaving
  // an old one in place.
  CodeFlowId flow{7};
  EXPECT_FALSE(telemetry.BeginCodeFlow("load", "", flow)) << "the app has not started";
  EXPECT_EQ(flow.Id, CodeFlowId::InvalidId);
  service->OnAppStarted();
  EXPECT_TRUE(telemetry.BeginCodeFlow("load", "", flow));
  // The refused attempt before the start has used up no id.
  EXPECT_EQ(flow.Id, CodeFlowId::FirstValidId);
  EXPECT_TRUE(telemetry.EndCodeFlowWithSuccess(flow, ""));
  EXPECT_FALSE(telemetry.EndCodeFlowWithSuccess(flow, "")) << "the flow has already ended";
  // A finished task that carries no value is turned into a successful result, so callers can treat
  // both kinds alike.
  const Task<Result<>> walked =
      AnalyticsTelemetryWrapper(service->Telemetry(), "park").WrapWithTelemetry("walk", base::finished());
  EXPECT_TRUE(walked.succeeded() && walked.value().IsSuccessful()) << "a task without a result";
  telemetry.Dispose();
  EXPECT_FALSE(telemetry.OnRecordedEvent("trip", base::TimeSpan()));
  EXPECT_FALSE(telemetry.IsActive());
  // Ids are compared by their distance in 32 bits: from 4294967295 it takes two steps to reach 1,
  // so 1 counts as the later one.
  EXPECT_LT(CodeFlowId{4294967295}.CompareTo({1}), 0) << "the counter has wrapped around";
}

TEST_F(OlderPackage, ACallBeforeTheStartIsRefusedAndLogged) {
  LogRecorder log(LogLevel::Error);
  SharedState state(AnalyticsSettings::Builder("7", "1.0").Build(), names, preferences);
  EXPECT_FALSE(state.CheckStarted("OnLevelUp"));
  EXPECT_EQ(log.take(), std::vector<std::string>{"ERROR OnLevelUp() has been called before OnAppStarted()."});
  // Only silences the log; the call is refused as before.
  state.EnableLoggerError = false;
  EXPECT_FALSE(state.CheckStarted("OnLevelUp"));
  EXPECT_TRUE(log.take().empty());
  state.CurrentUserData = "shop";
  analytics::LogCrashBuilder record;
  record.Category = "crash";
  // Fills in the phase, which has the user data appended, and the version from the settings. The
  // category set by the caller stays.
  state.FillBuilder(record);
  EXPECT_EQ(record.Category + " " + record.GamePhase + " " + record.AppVersion, "crash InGame-shop 1.0");
}

TEST(OlderAnalyticsSettings, AreBuiltOnlyIfTheyAreValid) {
  // With the version missing, the app id "7" isn't taken over either.
  AnalyticsSettings::Builder builder("7", std::nullopt);
  EXPECT_EQ(builder.AppId, "") << "both arguments are needed";
  builder.BetweenVisitLogTimeSpan = base::TimeSpan::exactSeconds(5);
  const auto settings = builder.Build();
  // Settings can be turned back into a builder, and the time span must survive the round trip.
  EXPECT_EQ(AnalyticsSettings::Builder(settings).Build()->BetweenVisitLog, base::TimeSpan::exactSeconds(5));
  // The same builder has just built valid settings, so this negative count alone makes Build()
  // give null.
  builder.MaxFrameTimeStored = -1;
  EXPECT_FALSE(builder.Build());
}

}  // namespace
}  // namespace sdk::forms
