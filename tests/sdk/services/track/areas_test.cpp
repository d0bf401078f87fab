// Typed events for callers that want to know whether they were accepted.
#include "sdk/services/track/areas.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/forms/batched_track_service.h"
#include "sdk/forms/track_names.h"
#include "tests/kit/connection/connection.h"

namespace sdk::track {
namespace {

// Records what would be queued.
struct Listener final : Tracker {
  // Refuses only a null event. When an area returns false for a real event, the area itself has
  // turned it down before it got here.
  bool Add(EventPtr event, bool) override {
    if (event) reportedNames.push_back(event->Name);
    return event != nullptr;
  }
  // The comma records the action first and then returns 1 as the id.
  std::optional<int64_t> InitializeAppLoadId(const std::string& action, bool) override {
    return reportedNames.push_back(action), 1;
  }
  // Records the action but has no id to give, so a caller must cope with an empty one.
  std::optional<int64_t> RefreshAppLoadId(const std::string& action, bool) override {
    return reportedNames.push_back(action), std::nullopt;
  }
  void WhenLoggedIn(std::function<void(std::optional<Pid>)>) override {}
  // Hands over the names and leaves the list empty, so each check sees only what was reported
  // since the last one.
  std::vector<std::string> takeNames() { return std::exchange(reportedNames, {}); }
  std::vector<std::string> reportedNames;
};

using Names = std::vector<std::string>;

TEST(TrackAreas, TakeEventsBetweenStartAndEnd) {
  // No server is started for this address. The events end in the Listener, and the connection is
  // needed only for its client and the login.
  kit::Connection connection("http://127.0.0.1:1/");
  InMemoryPreferences preferences;
  const auto service = std::make_shared<Listener>();
  Areas areas(
      {.Settings = {.AppId = "7"}, .TrackService = service, .Preferences = &preferences, .Client = connection.client});
  // The same event is tried before the start, while running, after the shutdown and after Dispose.
  // Only the state of the areas can make the answer differ.
  const auto accept = [&] { return areas.TermsOfService.LogEvent(TermsOfServiceAction{.Action = "accept"}); };
  EXPECT_FALSE(accept());
  // Refused before the start, and without asking the tracker: "early" is not among the names taken
  // below.
  EXPECT_FALSE(areas.RefreshAppLoadId("early", true));
  areas.OnAppStarted();
  areas.OnUserAuthenticated();
  EXPECT_EQ(service->takeNames(), (Names{"QTrackCore.OnAppStarted"})) << "no player is logged in";

  connection.login("mine", Pid(20000000001));
  areas.OnAppResumed();
  areas.OnUserAuthenticated();
  // The second call must add nothing, so each name appears only once in the list below.
  areas.OnUserAuthenticated();
  EXPECT_EQ(service->takeNames(), (Names{"QTrackCore.OnAppResumed", "visit.player_active", "install.player_auth"}));
  EXPECT_TRUE(accept());
  EXPECT_FALSE(areas.TermsOfService.LogEvent(std::nullopt));
  // An event object alone is not enough; without a payment in it the area refuses it.
  EXPECT_FALSE(areas.InAppPurchase.LogEvent(InAppPurchaseEvent{})) << "the event has no payment";
  EXPECT_TRUE(areas.OnAppLocaleUpdate(GameLocaleEvent::GameUiLang, "en_US"));
  EXPECT_FALSE(areas.Demographics.LogEvent(PlayerDemographicsData{.SurfaceLocation = "x", .SourceLocation = "y"}));
  EXPECT_TRUE(areas.Guilds.LogEvent(GuildEvent{.Activity = GuildActivityOf("kick_out"), .Action = "kick_out"}));
  // Six events were tried since the last check and three were accepted. The refused ones must
  // leave no name here.
  EXPECT_EQ(service->takeNames(),
            (Names{"count.terms_of_service", "count.game_locale", "count.guilds_member_add_kick"}));
  areas.OnAppShutdown();
  EXPECT_FALSE(accept());
  // Started again so that the next refusal is due to Dispose and not to the earlier shutdown.
  areas.OnAppStarted();
  areas.Dispose();
  EXPECT_FALSE(accept());
  // The key ends with the app's id, here 7, so two apps that share preferences do not read each
  // other's values.
  EXPECT_EQ(areas.State().GetPrefsKey("adjust_id"), "Qorvane_Metrics_QTrack_adjust_id_7");
}

TEST(TrackedCalls, AreAnsweredForOlderCallers) {
  backend::Backend backend{backend::Options{}, backend::allServices()};
  kit::Connection connection(backend.url());
  InMemoryPreferences preferences;
  Package package(
      {connection.client, [] { return true; }, connection.dispatcher->GenerateHeartBeat(), connection.dispatcher},
      preferences, {});
  forms::BatchedTrackService service(package);
  // Gives an empty string for an accepted call, otherwise the name of the cause. It reads the
  // error as a DropCause without checking, so it suits only calls that fail with one.
  const auto dropCause = [&](const auto& call) {
    const Result<> answer = connection.wait(service.Log(call));
    return answer.IsSuccessful() ? "" : base::nameOf(*answer.ErrorValue().template as<DropCause>());
  };
  EXPECT_EQ(dropCause(Count{.Counter = "tap"}), "");
  EXPECT_EQ(dropCause(Count{}), "PreconditionFailed");
  // Nobody is logged in and a message needs a sender, so it is held back instead of refused. It
  // may be waited for only after the login that releases it.
  const auto message = service.Log(Message{.Channel = "feed"});
  EXPECT_FALSE(message.ended());
  connection.login("mine", Pid(20000000001));
  EXPECT_TRUE(connection.wait(message).IsSuccessful());
  const std::vector<EventPtr> taps{MakeEvent(Count{.Counter = "a"}), MakeEvent(Count{.Counter = "b"})};
  // There is one verdict for each event, in the order they were given.
  EXPECT_EQ(connection.wait(service.LogMulti(taps)).SuccessValue(), (std::vector{true, true}));
  EXPECT_EQ(connection.wait(service.LogBatch(taps)).SuccessValue().size(), 2u);
  const EventPtr first = MakeEvent(Count{.Counter = "a"}), again = MakeEvent(Count{.Counter = "a"});
  // This event already has a place in a batch. It must keep its index and gain no appLoadId,
  // whereas the fresh event gets one.
  again->BatchUuid = "earlier", again->BatchIndex = 3;
  service.AddTrackCall(first, true, false);
  service.AddTrackEvent(again, false, false);
  // The events are shared with the service, so what it adds to them is visible here as soon as the
  // calls return.
  EXPECT_THAT(first->Data, testing::HasSubstr("appLoadId"));
  EXPECT_THAT(again->Data, testing::Not(testing::HasSubstr("appLoadId")));
  EXPECT_EQ(again->BatchIndex, 3);
  EXPECT_TRUE(service.GetTrackCallFactory());
  EXPECT_EQ(service.AppLoadId(), service.CurrentAppLoadId());
  EXPECT_NE(service.RefreshAppLoadId(), service.AppLoadId());
  // Requests that only the server can answer, and what they return after the end of the service.
  const std::pair<const char*, std::function<bool()>> asked[] = {
      {"an event", [&] { return connection.wait(service.LogEvent(taps[0])).IsSuccessful(); }},
      {"a key", [&] { return connection.wait(service.BuildSendKey({.Channel = "feed"})).IsSuccessful(); }},
      {"a changed key", [&] { return connection.wait(service.RebuildSendKey({.SendKeyOld = "old"})).IsSuccessful(); }},
      {"the flow", [&] { return connection.wait(service.GetAnalyticsFlow("7")).IsSuccessful(); }},
      {"both", [&] { return connection.wait(service.GetSandboxAndAnalyticsFlow("7")).IsSuccessful(); }}};
  // The functions capture by reference and can run again: all must succeed now, and all must fail
  // after Dispose.
  for (const auto& [name, ask] : asked) EXPECT_TRUE(ask()) << name;
  // A null event must end as a failed result.
  EXPECT_FALSE(connection.wait(service.LogEvent(nullptr)).IsSuccessful());
  // For an account without a player, the message itself must name the sender.
  const auto account = std::make_shared<ServiceSession>(std::nullopt, Qid(3), Snid::Email, Snuid("3"));
  connection.client->SetSession(account);
  // This time lies in the year 2096, so the token cannot expire during the test.
  account->SetToken("mine", base::Date::fromUnixSeconds(4e9));
  // Unlike the message before the login, this one is refused at once: there is a session, but it
  // has no player to wait for.
  EXPECT_EQ(dropCause(Message{.Channel = "feed"}), "PreconditionFailed");
  EXPECT_EQ(dropCause(Message{.Channel = "feed", .FromPlayerId = Pid(int64_t{5})}), "");
  package.Dispose();
  for (const auto& [name, ask] : asked) EXPECT_FALSE(ask()) << name;
  // The same count was accepted at the start of the test, so only the end of the service can be
  // the cause.
  EXPECT_EQ(dropCause(Count{.Counter = "tap"}), "ServiceDisposed");
  EXPECT_FALSE(service.AppLoadId() || service.GetTrackCallFactory());
  EXPECT_FALSE(connection.wait(service.LogEvents(taps)).IsSuccessful());
  // Capital letters are recognised, but an abbreviation is not, and it becomes Unknown without an
  // error.
  EXPECT_EQ(StringToGender("FEMALE"), Gender::Female);
  EXPECT_EQ(StringToGender("f"), Gender::Unknown);
}

TEST(TrackNames, AreThoseOfTheServer) {
  using C = forms::TrackServiceConstants;
  // The three names are joined, so that a single comparison checks them all.
  EXPECT_EQ(std::string(C::QtrackEvent) + C::IPCountry + C::ImageUrl, "qtrackEventipCountryimage_url");
  EXPECT_EQ(forms::TrackApi::TrackApiByType("count").Id, 4);
  // Upper and lower case matter. A type that is not found gives an entry called "unknown" instead
  // of failing.
  EXPECT_EQ(forms::TrackApi::TrackApiByType("Count").TrackType, "unknown");
}

}  // namespace
}  // namespace sdk::track
