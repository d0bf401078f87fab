/*
 * Checks which marketing events reach a partner library, in which order, and what the log tells
 * about them. A tracker passes the game's calls to its strategies; the one used here turns them
 * into tokens for the fake library and sends an association event when the library answers. The
 * library answers only when a test calls the Responded callback from the configuration it received
 * at its start. Calls made before a session wait in a queue, so the order of OnFTUECompleted and
 * StartTrackingSession matters in these tests.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "sdk/core/json.h"
#include "sdk/services/attribution/tracker.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::attribution {
namespace {

struct Associations : track::Tracker {
  std::vector<track::EventPtr> events;
  // The comma stores the event first and then makes true the result.
  bool Add(track::EventPtr event, bool) override { return events.push_back(event), true; }
  std::optional<int64_t> InitializeAppLoadId(const std::string&, bool) override { return 1; }
  std::optional<int64_t> RefreshAppLoadId(const std::string&, bool) override { return 1; }
  void WhenLoggedIn(std::function<void(std::optional<Pid>)> tell) override { tell(Pid(int64_t{20000000001})); }
};

// Answers when the test says so.
struct Library : AttributionSdk {
  // Empty until the strategy starts the library, which is how a test sees that a session was
  // refused.
  std::optional<Config> config;
  bool enabled = false;
  std::vector<std::string> trackedTokens;
  void Start(Config newConfig) override { config = std::move(newConfig); }
  void SetEnabled(bool on) override { enabled = on; }
  void AddSessionParameter(const std::string&, const std::string&) override {}
  void Track(Event event) override { trackedTokens.push_back(event.Token); }
};

Settings settings() {
  Settings settings;
  settings.AppToken = "app";
  // Each token equals the name of its event, so the tracked tokens read as a list of events.
  // Levelling up gets no token on purpose.
  for (const char* name :
       {"AppOpen", "Registration", "FTUEComplete", "GameUpdated", "Purchase", "AdjustDeviceTracking"})
    settings.EventTokens.set(name, name);
  return settings;
}

TEST(Attribution, TellsTheFirstRunInOrder) {
  const auto library = std::make_shared<Library>();
  const auto associations = std::make_shared<Associations>();
  const auto preferences = std::make_shared<InMemoryPreferences>();
  const auto strategy = std::make_shared<AdjustStrategy>(library, associations, settings());
  UATracker tracker(preferences, {strategy});
  EXPECT_TRUE(tracker.OnFTUECompleted()) << "the event must wait for the session";
  EXPECT_TRUE(library->trackedTokens.empty());

  Session session{.Qid = "10000000001", .GameId = "7", .GameBundleVersion = "1.0"};
  // An id beginning with 1 is refused before the library is started, and the waiting event stays
  // in the queue for the next attempt.
  tracker.StartTrackingSession(session);
  EXPECT_FALSE(library->config) << "this is not a player";
  session.Qid = "20000000001";
  tracker.StartTrackingSession(session);
  // The waiting event goes first, then the device is introduced, then the opening is reported.
  EXPECT_EQ(library->trackedTokens, (std::vector<std::string>{"FTUEComplete", "AdjustDeviceTracking", "AppOpen"}));

  int successes = 0;
  const auto subscription =
      tracker.UATrackEventEnded.on([&](const TrackedEvent& event) { successes += event.Success; });
  // Three answers raise three successes, but the device is associated with the player by the first
  // alone.
  for (const std::string& token : library->trackedTokens) library->config->Responded({token, true, "", "device"});
  EXPECT_EQ(successes, 3);
  ASSERT_EQ(associations->events.size(), 1u) << "only once, with the first answer";
  EXPECT_THAT(associations->events[0]->Data, testing::HasSubstr("adjust_device_tracking"));

  EXPECT_FALSE(tracker.OnLeveledUp("3")) << "the event has no token";
  EXPECT_FALSE(tracker.HasEventDefinition("boss"));
  // With a new version, the same tracker reports the opening and the update, but does not
  // introduce the device again.
  session.GameBundleVersion = "1.1";
  library->trackedTokens.clear();
  tracker.StartTrackingSession(session);
  EXPECT_EQ(library->trackedTokens, (std::vector<std::string>{"AppOpen", "GameUpdated"}));
}

TEST(Attribution, TellsTheLogNoSecrets) {
  const auto library = std::make_shared<Library>();
  Settings secretSettings = settings();
  secretSettings.AppToken = "app-token";
  // The numbers share their first three digits, so the single search for "471" below finds each of
  // them.
  secretSettings.Secret = {4711, 4712, 4713, 4714, 4715};
  LogRecorder log;
  {
    // The block destroys the tracker and its strategy before the log is read, since the last
    // expected line is written at their tear down.
    UATracker tracker(nullptr, {std::make_shared<AdjustStrategy>(library, std::make_shared<Associations>(),
                                                                 std::move(secretSettings))});
    tracker.OnFTUECompleted();
    tracker.StartTrackingSession({.Qid = "20000000001", .GameId = "7", .GameBundleVersion = "1.0"});
    library->config->Responded({"AppOpen", true, "", "device-id"});
    // A refusal because the event must be unique is logged as INFO.
    library->config->Responded({"AppOpen", false, "must be unique", "device-id"});
  }
  std::string text;
  for (const std::string& line : log.take()) text += line + "\n";
  for (const std::string& secret :
       std::vector<std::string>{"app-token", "471", "device-id", DeviceInfo::DeviceUniqueIdentifier()})
    EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
  const char* lines[] = {"TRACE Attempting to track FTUE completion.",
                         "TRACE OnFTUECompleted call successful.",
                         "DEBUG Tracking events in untracked event queue.",
                         "TRACE [adjust_device_tracking qTrack call] key: adjust_device_tracking, value1: ***",
                         "INFO Tracking for event \"AppOpen\" failed because it is unique",
                         "DEBUG Adjust tear down successful."};
  size_t index = 0;
  for (const char* line : lines) {
    // Each search begins where the last line was found, so the lines must occur in this order;
    // others may stand between them.
    index = text.find(line, index);
    ASSERT_NE(index, std::string::npos) << line << " is logged too early, or not at all:\n" << text;
  }
}

TEST(Attribution, StopsWhenThePlayerWithdrawsConsent) {
  const auto library = std::make_shared<Library>();
  const auto strategy = std::make_shared<AdjustStrategy>(library, std::make_shared<Associations>(), settings());
  UATracker tracker(nullptr, {nullptr, strategy});  // beside a missing partner
  tracker.StartTrackingSession({.Qid = "20000000001", .GameId = "7", .GameBundleVersion = "1.0"});
  for (const bool agreed : {true, false, true}) {
    tracker.SetEnabled(agreed);
    EXPECT_EQ(library->enabled, agreed);
    // An event during the withdrawal is refused and not kept for later: three calls lead to two
    // tokens.
    EXPECT_EQ(tracker.OnFTUECompleted(), agreed);
  }
  EXPECT_EQ(std::ranges::count(library->trackedTokens, "FTUEComplete"), 2);
  // A new tracker, also without preferences of its own, still recognises 1.0 as the version
  // before.
  UATracker(nullptr, {strategy})
      .StartTrackingSession({.Qid = "20000000001", .GameId = "7", .GameBundleVersion = "1.1"});
  EXPECT_EQ(library->trackedTokens.back(), "GameUpdated") << "the last version is stored in the engine's preferences";
}

TEST(Attribution, KnowsPlayersByTheirNumbers) {
  // Eleven digits are needed, but they are not enough: a number beginning with 1 or 5 is refused,
  // one beginning with 2 or 9 is accepted. Text that is no number is refused without an exception.
  const std::pair<const char*, bool> ids[] = {{"20000000000", true},
                                              {"99999999999", true},
                                              {"10000000001", false},
                                              {"50000000000", false},
                                              {"2000000000", false},
                                              {"-20000000000", false},
                                              {"", false},
                                              {"x", false}};
  for (const auto& [id, valid] : ids) EXPECT_EQ(IsValidQid(id), valid) << id;
}

}  // namespace
}  // namespace sdk::attribution
