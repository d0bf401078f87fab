/*
 * Runs an analytics service through starts, pauses, logins and measurements, and compares what
 * comes out at its two ends: events at a tracker and performance figures at a remote log. Two
 * recorders stand at these ends and hand over what they gathered when asked, emptying their lists
 * as they do. The fixture owns a manual clock and a queue, so an hour passes in one call and due
 * work runs on the test's own thread. Calling start() again replaces the service but keeps the
 * preferences, which is how a killed and restarted app is played. Settings such as the client or
 * the remote log must be changed before start(), which passes them to the service.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <set>

#include "sdk/core/json.h"
#include "sdk/services/analytics/service.h"
#include "tests/kit/connection/connection.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::analytics {
namespace {

using base::Value;

// Keeps events as the server would read them.
struct EventRecorder : track::Tracker {
  std::vector<std::pair<std::string, Value>> events;
  // An event's data is the inside of a JSON object without its braces, so they are added before
  // parsing. A null event is not stored and is answered with false.
  bool Add(track::EventPtr event, bool) override {
    if (event) events.emplace_back(event->Name, Json::Deserialize("{" + event->Data + "}"));
    return event != nullptr;
  }
  std::optional<int64_t> InitializeAppLoadId(const std::string&, bool) override { return 1; }
  std::optional<int64_t> RefreshAppLoadId(const std::string&, bool) override { return 1; }
  // Tells the player at once, inside the call, so whatever waits for a login goes on without one.
  void WhenLoggedIn(std::function<void(std::optional<Pid>)> tell) override { tell(Pid(int64_t{20000000001})); }

  // The counts of one counter since the last call, as "kingdom/phylum=value".
  std::vector<std::string> takeCounts(const std::string& counter) {
    // The exchange below empties the whole list, including events that do not match. Asking for a
    // second counter right after the first therefore finds nothing.
    std::vector<std::string> found;
    for (const auto& [name, data] : std::exchange(events, {})) {
      if (name != "count" || data["counter"] != Value(counter)) continue;
      std::string levels;
      // A level that is missing or not text is left out without a gap, so a result such as
      // "started/cold_start" does not show which levels its two parts had.
      for (const char* level : {"kingdom", "phylum", "class", "family", "genus"})
        levels += data[level].isText() ? "/" + std::string(data[level].asText()) : "";
      // Each level brought a slash in front, and the first one is cut off here: "/shop" with the
      // value 5 becomes "shop=5". Without levels the result is "=5", and the check for empty keeps
      // substr inside the string.
      found.push_back(levels.substr(levels.empty() ? 0 : 1) + "=" + std::to_string(data["value"].asInt()));
    }
    return found;
  }
};

// Answers each call with a finished task, so the service never waits for the log. Plain log
// entries are dropped; performance metrics are kept as their JSON.
struct FigureRecorder : ILogService {
  std::vector<Value> figures;
  bool IsDisposed() const override { return false; }
  Task<Result<>> Log(std::string, LogEntry::Fields) override { return base::finished(Result<>::Success()); }
  Task<LogBatchResult> Log(LogEntries, LogEntry::Fields) override {
    return base::finished(LogBatchResult(std::vector<Result<>>()));
  }
  Task<Result<>> LogPerformance(PerformanceMetricPtr metric) override {
    figures.push_back(metric->ToJson());
    return base::finished(Result<>::Success());
  }
  Task<LogBatchResult> LogPerformance(std::vector<PerformanceMetricPtr> metrics) override {
    for (const auto& metric : metrics) figures.push_back(metric->ToJson());
    const auto result = base::finished(LogBatchResult(std::vector<Result<>>()));
    // Listeners to this event receive the task of the batch, which has already finished here, and
    // it is raised before the caller gets the same task back.
    BeginLogBatch.raise({result, "LogPerformance(metrics)"});
    return result;
  }
  void Dispose() override {}
  // Hands over one field of the gathered figures by category and empties the list. If a category
  // occurs twice, the later figure wins. The default kind is the empty prefix, which fits each
  // category.
  std::map<std::string, double> figuresOf(const char* field, std::string_view kind = "") {
    std::map<std::string, double> result;
    for (const Value& figure : std::exchange(figures, {})) {
      // A figure that lacks the field or holds no number in it is lost as well, since the list has
      // already been exchanged.
      if (figure[field].isNumber() && figure["category"].asText().starts_with(kind))
        result[std::string(figure["category"].asText())] = figure[field].asDouble();
    }
    return result;
  }
};

class Analytics : public testing::Test {
 protected:
  // The first call is a fresh install, later ones are restarts on the same device. The former
  // service is destroyed by emplace without OnAppPaused or OnAppShutdown being called, just as if
  // the app had been killed.
  void start() {
    Settings settings;
    settings.AppId = "7";
    settings.AppVersion = "1.0";
    settings.ColdStartLoadTime = 2;
    settings.Demographic.Gender = "FEMALE";
    service.emplace(
        Service::Needs{.Tracker = eventRecorder, .Log = remoteLog, .Preferences = preferences, .Client = client},
        settings.Build());
    EXPECT_TRUE(service->OnAppStarted());
  }
  // The clock moves first and the queue runs afterwards, so that work which has become due by the
  // new time is done before the test goes on.
  void passTime(double seconds) {
    clock->advance(seconds);
    queue->run();
  }

  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  // Declared after the clock and before the service. Members are destroyed in reverse order, so
  // the service is gone before the hold ends.
  const base::Hold clockHold = base::useClock(clock);
  const std::shared_ptr<base::LoopQueue> queue = base::LoopQueue::make();
  const std::shared_ptr<EventRecorder> eventRecorder = std::make_shared<EventRecorder>();
  const std::shared_ptr<FigureRecorder> log = std::make_shared<FigureRecorder>();
  // Separate from log, so that a test can set it to null before start() while the recorder itself
  // stays in place.
  std::shared_ptr<ILogService> remoteLog = log;
  // Null unless a test assigns a connection's client before start().
  ServiceClientPtr client;
  // Outlives the single service. What one run stores here is found by the next start().
  const std::shared_ptr<PreferencesBase> preferences = std::make_shared<InMemoryPreferences>();
  std::optional<Service> service;
};

// The limit is a quarter of an hour: a restart 600 seconds after the pause continues the session,
// one 900 seconds after the last heartbeat begins a new one.
TEST_F(Analytics, SessionsOutliveShortPausesAndCrashes) {
  using Counts = std::vector<std::string>;
  start();
  const std::string first = service->SessionId();
  EXPECT_EQ(eventRecorder->takeCounts("session"), Counts{"started/cold_start=1"});
  passTime(120);
  // The count carries the 120 seconds since the start. A second pause without a resume in between
  // is refused and returns false.
  service->OnAppPaused();
  EXPECT_EQ(eventRecorder->takeCounts("session"), Counts{"backgrounded/background=120"});
  EXPECT_FALSE(service->OnAppPaused()) << "twice";

  passTime(600);  // killed, and started again after ten minutes
  start();
  EXPECT_EQ(service->SessionId(), first);
  // A continued session reports neither an end nor a start; the same id is the only sign of it.
  EXPECT_EQ(eventRecorder->takeCounts("session"), Counts());

  // Counted from the first start, the beats fall at 750, 780, 810, 840 and 870 seconds. The end
  // below is reported with 840, the time of the fourth beat: 120 + 600 + 4 × 30.
  for (int i = 0; i < 5; ++i) passTime(30), service->OnHeartBeat();
  passTime(900);  // killed after two and a half minutes, and started again after exactly a quarter of an hour
  start();
  EXPECT_NE(service->SessionId(), first);
  EXPECT_EQ(eventRecorder->takeCounts("session"), (Counts{"ended/background=840", "started/cold_start=1"}));

  // The new session is paused in the moment it began, so it ends below with 0 seconds, while the
  // 1200 seconds away are reported as the value of the foregrounding.
  service->OnAppPaused();
  passTime(1200);
  // Drops the count of the pause itself, so that the comparison sees what the resume sends.
  eventRecorder->events.clear();
  service->OnAppResumed();
  EXPECT_EQ(eventRecorder->takeCounts("session"),
            (Counts{"foregrounded/warm_start=1200", "ended/background=0", "started/warm_start=1"}));

  // The beats at 30 and 60 seconds are the last signs of play. The pause after the sleep therefore
  // reports 60 and not 30060, and the resume counts the 30000 seconds as time away.
  for (int i = 0; i < 2; ++i) passTime(30), service->OnHeartBeat();
  passTime(30000);  // the laptop slept with the game open, and reports it when it wakes
  eventRecorder->events.clear();
  service->OnAppPaused();
  service->OnAppResumed();
  EXPECT_EQ(eventRecorder->takeCounts("session"), (Counts{"backgrounded/background=60", "foregrounded/warm_start=30000",
                                                          "ended/background=60", "started/warm_start=1"}));
  // The session that began with the resume is five seconds old, and the shutdown ends it with that
  // value.
  passTime(5);
  service->OnAppShutdown();
  EXPECT_EQ(eventRecorder->takeCounts("session"), Counts{"ended/cold_close=5"});
  EXPECT_FALSE(service->OnLevelUp("3")) << "the app has not started";
  // An hour is longer than the limit, yet this start reports no end, because the shutdown has
  // already done so.
  passTime(3600);
  start();
  EXPECT_EQ(eventRecorder->takeCounts("session"), Counts{"started/cold_start=1"}) << "the last one ended only once";
}

// By then the services only know the new player.
TEST_F(Analytics, ASessionEndsUnderThePlayerWhoPlayedIt) {
  kit::Connection connection("http://127.0.0.1:1");
  connection.login("first", Pid(int64_t{20000000001}));
  // Must come before start(), where the service receives its client.
  client = connection.client;
  start();
  service->OnUserAuthenticated(Snid::QisGameAccount);
  // The session of the first round began under player 1, that of the second round under player 2,
  // who was logged in when the first renewal opened it.
  for (const char* player : {"20000000001", "20000000002"}) {
    // The login comes before the renewal, so in the first round the client already knows the next
    // player when the old session ends.
    connection.login("next", Pid(int64_t{20000000002}));
    eventRecorder->events.clear();
    EXPECT_TRUE(service->OnRenewSession(false));
    // The first two events close the old session and name its player themselves. The third has no
    // playerId.
    ASSERT_EQ(eventRecorder->events.size(), 3u);
    for (const size_t end : {0, 1}) EXPECT_EQ(eventRecorder->events[end].second["playerId"], Value(player));
    EXPECT_TRUE(eventRecorder->events[2].second["playerId"].isNull()) << "the tracking client adds the current player";
  }
}

TEST_F(Analytics, TheDeviceIsIntroducedOnce) {
  start();
  EXPECT_TRUE(service->OnUserAuthenticated(Snid::QisGameAccount));
  std::map<std::string, int> names;
  for (const auto& [name, data] : std::exchange(eventRecorder->events, {})) {
    ++names[name];
    if (name == "demographic") {
      // The settings say "FEMALE"; the event carries it in lower case.
      EXPECT_EQ(data["gender"].asText(), "female");
    }
  }
  for (const char* name : {"install", "visit", "language", "demographic"}) EXPECT_EQ(names[name], 1) << name;
  EXPECT_EQ(names["associate"], 3);
  // Within one run, a second authentication at the same network is refused.
  EXPECT_FALSE(service->OnUserAuthenticated(Snid::QisGameAccount));
  // The preferences remember what was sent, so after a restart the visit is reported again, but
  // not the install, the language or the demographic data.
  start();
  service->OnUserAuthenticated(Snid::QisGameAccount);
  names.clear();
  // The list holds everything since the exchange above, so events of the refused call would be
  // counted here, too.
  for (const auto& [name, data] : eventRecorder->events) ++names[name];
  EXPECT_EQ(names["install"] + names["language"] + names["demographic"], 0);
  EXPECT_EQ(names["visit"], 1);
}

TEST_F(Analytics, FramesAndLoadsAreReportedAsNumbers) {
  start();
  // The settings add two seconds of loading from before the service existed: 2 + 3.5 gives the 5.5
  // expected below.
  passTime(3.5);
  service->OnStartInteractive();
  EXPECT_EQ(log->figuresOf("loadTime"), (std::map<std::string, double>{{"cold_boot", 5.5}}));
  service->DoTrackFrameTime(GamePhase::InAppStartLoading, "", 16.5);
  passTime(60);
  service->DoTrackFrameTime(GamePhase::InAppStartLoading, "", 33.2);
  // Two frames were measured, in the buckets 16 and 33. With so few, the ranks up to p99 fall on
  // the shorter one and p100 on the longer. The average drops its fraction: (16.5 + 33.2) / 2 =
  // 24.85 is reported as 24.
  const std::map<std::string, double> figures = {{"fps_average", 24}, {"fps_p50", 16}, {"fps_p90", 16},
                                                 {"fps_p95", 16},     {"fps_p99", 16}, {"fps_p100", 33}};
  EXPECT_EQ(log->figuresOf("frameTime", "fps"), figures);
  // The first report came after 60 seconds. After 61 more there is none yet, so the second
  // interval must be longer than the first.
  passTime(61);
  service->DoTrackFrameTime(GamePhase::InAppStartLoading, "", 10);
  EXPECT_TRUE(log->figuresOf("frameTime", "fps").empty()) << "the interval between reports must grow";

  // Buckets are whole milliseconds: 16.5 still counts as 16, while 16.7 is rounded up to 17.
  // Whatever lies beyond the last bucket goes into it, so 400 lands in 249 of 250.
  const std::pair<double, size_t> buckets[] = {{0, 0}, {16.5, 16}, {16.7, 17}, {17, 17}, {33.2, 33}, {400, 249}};
  for (const auto& [milliseconds, bucket] : buckets)
    EXPECT_EQ(FrameBucketOf(milliseconds, 250), bucket) << milliseconds;
}

TEST_F(Analytics, CodeFlowsSucceedFailOrAreLost) {
  start();
  Telemetry& telemetry = service->Telemetry();
  // The listener writes into this list by reference, so it is declared before the subscription and
  // outlives it.
  std::vector<RecordedEvent> events;
  const auto subscription =
      service->Hooks.RecordedEvent.on([&](const RecordedEvent& event) { events.push_back(event); });
  // Two flows may run under one name; the numbers returned tell them apart. One is ended here, the
  // other left open until the resume.
  const uint32_t flow = telemetry.BeginCodeFlow("load"), lost = telemetry.BeginCodeFlow("load");
  EXPECT_TRUE(telemetry.EndCodeFlowWithSuccess(flow, ""));
  // A flow has one outcome. After the success, a failure for the same number is refused.
  EXPECT_FALSE(telemetry.EndCodeFlowWithFailure(flow, "late"));

  // One event begins just before the pause and one just after it. No time passes in the foreground
  // before the resume, so both must measure the two seconds that follow it and none of the 600.
  const uint32_t event = telemetry.BeginRecordedEvent("trip");
  service->OnAppPaused();
  const uint32_t inBackground = telemetry.BeginRecordedEvent("late");
  passTime(600);
  service->OnAppResumed();  // the lost flow now counts as missing, and everything gathered is sent
  EXPECT_FALSE(telemetry.EndCodeFlowWithSuccess(lost, ""));
  // A category that is missing makes at() throw, which fails the test.
  const auto figures = log->figuresOf("frameTime");
  EXPECT_EQ(figures.at("codeFlow_load_Success_"), 1);
  EXPECT_EQ(figures.at("codeFlow_load_Missing_"), 1);
  passTime(2);
  telemetry.EndRecordedEvent(event);
  telemetry.EndRecordedEvent(inBackground);
  ASSERT_GE(events.size(), 2u);
  // Other events may have been recorded earlier, so the two that were just ended are looked up
  // from the end. The assertion above keeps size() - 2 from wrapping around.
  for (size_t i = events.size() - 2; i < events.size(); ++i)
    EXPECT_EQ(events[i].Duration, base::TimeSpan::exactSeconds(2)) << "time in the background must not count";
}

// What is measured belongs to the phase in which it began, and a label lasts as long as its frames.
TEST_F(Analytics, MeasurementsCountForThePhaseInWhichTheyBegan) {
  // Without a remote log, the measurements reach the tracker as counts of the counter "event",
  // where this test reads them.
  remoteLog = nullptr;
  start();
  Telemetry& telemetry = service->Telemetry();
  service->OnStartInteractive("shop");
  telemetry.OnRecordedEvent("trip", "", base::TimeSpan::exactSeconds(1));
  // Begins under the label "shop" and ends after the label and the phase have changed. It must
  // still be added to InGame-shop, which makes two trips there.
  const uint32_t inShop = telemetry.BeginRecordedEvent("trip");
  // A frame with an empty label ends "shop", so the next trip belongs to plain InGame.
  service->DoTrackFrameTime(GamePhase::InGame, "", 10);
  telemetry.OnRecordedEvent("trip", "", base::TimeSpan::exactSeconds(1));
  telemetry.Phase = GamePhase::InMainMenu;
  telemetry.OnRecordedEvent("trip", "", base::TimeSpan::exactSeconds(1));
  eventRecorder->events.clear();
  passTime(61);
  telemetry.EndRecordedEvent(inShop);
  std::set<std::string> sums;
  for (const std::string& count : eventRecorder->takeCounts("event")) {
    // The value after '=' is cut off; the phase and the last level, the number of trips, are what
    // matters: 2 for the shop and 1 for each of the others.
    if (count.find("/average/") != std::string::npos) sums.insert(count.substr(0, count.find('=')));
  }
  EXPECT_EQ(sums, (std::set<std::string>{"trip/InGame-shop/average/2", "trip/InGame/average/1",
                                         "trip/InMainMenu/average/1"}));
  const uint32_t flow = telemetry.BeginCodeFlow("load");
  // A refused failure leaves the flow open, so the next call can still end it with a reason.
  EXPECT_FALSE(telemetry.EndCodeFlowWithFailure(flow, "")) << "the reason is missing";
  EXPECT_TRUE(telemetry.EndCodeFlowWithFailure(flow, "late"));
}

TEST_F(Analytics, AFailingListenerDoesNotStopTheGame) {
  start();
  // The exception stays inside the service: the count is answered with false instead of being
  // thrown at the game.
  const auto rule = service->Sampler.Deciding.on([](TrackingDecision&) { throw base::Error("broken"); });
  EXPECT_FALSE(service->Count({"gems"}));
  const auto hook = service->Hooks.RecordedEvent.on([](const RecordedEvent&) { throw base::Error("broken"); });
  service->Telemetry().BeginRecordedEvent("trip");
  // The event is left open while its broken listener is registered. The heartbeat 400 seconds
  // later must still succeed.
  passTime(400);
  EXPECT_TRUE(service->OnHeartBeat());
}

TEST_F(Analytics, TheRemoteLogGetsTheLatestRecordsAndOnlyKnownFields) {
  QdkLogServiceAdapter adapter(log, 500);
  LogPerformanceBuilder record;
  record.Category = "fps";
  record.GamePhase = record.AppVersion = "1";
  record.NumberOfSamples = 1;
  adapter.StartBatch();
  // Gives the adapter 501 records, numbered 0 to 500 by their frame time, for a limit of 500. The
  // oldest is dropped, so the first one to arrive is number 1.
  for (record.FrameTime = 0; record.FrameTime <= 500; ++record.FrameTime) adapter.LogPerformance(record);
  adapter.EndBatch();
  ASSERT_EQ(log->figures.size(), 500u);
  EXPECT_EQ(log->figures[0]["frameTime"].asDouble(), 1);
  log->figures.clear();
  LogLoadTimeBuilder load;
  load.LoadTime = 2;
  // Outside a batch, a record is passed on at once. Fields that the builder leaves unset are not
  // written, which leaves loadTime alone in the entry.
  adapter.LogLoadTime(load);
  EXPECT_EQ(log->figures.at(0)["loadTime"].asDouble(), 2);
  EXPECT_EQ(log->figures.at(0).size(), 1u) << "the entry has no category";
}

TEST(AnalyticsLocales, HaveALanguageAndAPlace) {
  // A language may have two or three letters, and a script may follow the place. The refused ones
  // lack the place, give it three letters, or cut the script down to one.
  for (const char* locale : {"en-US", "zh-CN-Hans", "fil-PH"}) EXPECT_TRUE(Service::CheckLocale(locale)) << locale;
  for (const char* bad : {"", "en", "english", "en-USA", "zh-CN-H"}) EXPECT_FALSE(Service::CheckLocale(bad)) << bad;
}

TEST_F(Analytics, TheEconomyIsReportedWithItsBalances) {
  start();
  struct Case {
    EconomyAction action;
    int64_t paidStart, freeStart;
  };
  // The expected numbers are the balances before the action. Paid: 100 + 50 = 150. Free: 30 - 20 =
  // 10. Mixed: 20 + 100 = 120 in total, of which the 30 spent from the paid part were paid and the
  // other 90 free.
  const Case cases[] = {{{"Coin", "building/upgrade@speedup", GameEconomy::Paid, -50, 100}, 150, 0},
                        {{"Coin", "quest", GameEconomy::Free, 20, 30}, 0, 10},
                        {{"Coin", "shop", GameEconomy::MixedSpend, -100, 20, -30}, 30, 90}};
  for (const auto& [action, paidStart, freeStart] : cases) {
    eventRecorder->events.clear();
    EXPECT_TRUE(service->OnGameEconomyAction(action));
    // The balances are in the second event of an action; at() throws if there was none.
    const Value& data = eventRecorder->events.at(1).second;
    std::string text = Json::Serialize(data);
    EXPECT_THAT(text, testing::HasSubstr(std::to_string(paidStart)));
    EXPECT_THAT(text, testing::HasSubstr(std::to_string(freeStart)));
  }
  std::string category;
  const auto hook = service->Hooks.GameEconomyAction.on(
      [&](const EconomyAction& action) { category = action.CategoryAndFeaturePath; });
  // Spaces around the path are removed before listeners see it.
  EXPECT_TRUE(service->OnGameEconomyAction({"Coin", " shop ", GameEconomy::Free, 1, 1}));
  EXPECT_EQ(category, "shop");
  // Hides the fixture's member of the same name for the rest of this test.
  LogRecorder log;
  const std::pair<const char*, const char*> refused[] = {
      {"", "Category can't be null or empty."},
      {" ", "Non empty category should be provided."},
      {"@speedup", "Category should be set, even if there is an @feature name."},
      {"a@b@c", "Category can contain only at most one '@featureName'."},
      {"a\\b", "Category should be using '/' and not '\\'."},
      {"/b", "Non empty top category should be provided."}};
  for (const auto& [path, reason] : refused) {
    EXPECT_FALSE(service->OnGameEconomyAction({"Coin", path, GameEconomy::Free, 1, 1})) << path;
    const auto lines = log.take();
    // The reason stands at the end of a log line, after other text. It is captured as a named copy
    // because not every compiler lets a lambda capture a structured binding.
    EXPECT_TRUE(std::ranges::any_of(lines, [reason = reason](const std::string& line) {
      return line.ends_with(reason);
    })) << reason;
  }
  // A mixed spend with a positive amount and no paid part is refused.
  EXPECT_FALSE(service->OnGameEconomyAction({"Coin", "a", GameEconomy::MixedSpend, 1, 1}));
}

TEST_F(Analytics, ListenersChooseWhatIsReported) {
  start();
  const auto rule =
      service->Sampler.Deciding.on([](TrackingDecision& decision) { decision.Tracked = decision.Name != "steps"; });
  int countedEvents = 0;
  // Hooks hear of each count, including the one that the rule kept from the tracker, hence two at
  // the end.
  const auto hook = service->Hooks.Count.on([&](const CountedEvent&) { ++countedEvents; });
  eventRecorder->events.clear();
  service->Count({"steps"});
  EXPECT_TRUE(eventRecorder->events.empty());
  // The name of a level is trimmed, and an empty or missing level is left out, so "shop" is the
  // only one that arrives.
  service->Count({"gems", 5, {" shop ", "", std::nullopt}});
  EXPECT_EQ(eventRecorder->takeCounts("gems"), std::vector<std::string>{"shop=5"});
  EXPECT_EQ(countedEvents, 2);
}

}  // namespace
}  // namespace sdk::analytics
