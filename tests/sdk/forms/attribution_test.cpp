/*
 * Checks how attribution events travel from the static Tracker to its strategies, and how event
 * tokens are stored. Partner stands at the end of that path and writes down what reaches it, so a
 * call refused earlier leaves no entry. A further test drives AdjustTracker with a mock library up
 * to the install report. The last one compares three token holders, which differ in whether a
 * later token replaces an earlier one. Tracker holds static state, so its test has to initialize
 * it first and tear it down last.
 */
#include "sdk/forms/attribution.h"

#include <gtest/gtest.h>

namespace sdk::attribution {
namespace {

// Refuses levels, and records the rest.
struct Partner final : Strategy {
  std::vector<std::string> heard;
  bool StartTrackingSession(const Session& session) override {
    heard.push_back("session " + session.Qid);
    return hasStarted_ = true;
  }
  bool TrackEvent(const std::string& name, const Parameters& parameters, double revenue, const std::string& currency,
                  const TransactionInfo* transaction) override {
    // An entry is the name, the first parameter's value, the currency if there is revenue, and the
    // transaction id. A custom event with level 3 and a revenue of 1 in USD becomes "boss 3 USD".
    heard.push_back(name + (parameters.empty() ? "" : " " + parameters[0].second) +
                    (revenue != 0 ? " " + currency : "") + (transaction ? " " + transaction->TransactionId : ""));
    return name != "LeveledUp";
  }
  bool HasCustomEventDefinition(const std::string& name) const override { return name == "boss"; }
};

TEST(TheOnlyTracker, WorksOnlyBetweenItsStartAndItsEnd) {
  const auto partner = std::make_shared<Partner>();
  const InitializationOptions options("20000000001", "7", false, "1.0", std::make_shared<InMemoryPreferences>());
  // Before Initialize there is no session, so the event is refused and does not appear in the list
  // below.
  EXPECT_FALSE(Tracker::OnFTUECompleted());
  EXPECT_TRUE(Tracker::Initialize(options, {partner}));
  // A second start is refused while the first is running, so the partner hears of just one
  // session.
  EXPECT_FALSE(Tracker::Initialize(options));
  EXPECT_TRUE(Tracker::OnRegistration("Facebook"));
  EXPECT_FALSE(Tracker::OnRegistration("nobody"));
  // The false is the partner's own answer: the event did reach it and is listed below. The unknown
  // registration method and the purchase of 0, by contrast, are turned down before they get there.
  EXPECT_FALSE(Tracker::OnLeveledUp(3));
  EXPECT_TRUE(Tracker::TrackPurchase("EUR", 2.5));
  EXPECT_FALSE(Tracker::TrackPurchase("EUR", 0));
  EXPECT_TRUE(Tracker::TrackPurchase("order-1"));
  EXPECT_TRUE(Tracker::TrackPurchase("EUR", base::Decimal::fromDouble(2.5), {.TransactionId = "order-2"}));
  EXPECT_TRUE(Tracker::TrackCustomEvent("boss", "USD", 1, nullptr, {{"level", "3"}}));
  EXPECT_EQ(partner->heard,
            (std::vector<std::string>{"session 20000000001", "AppOpen 2.9.2", "Registration Facebook", "LeveledUp 3",
                                      "Purchase EUR", "Purchase order-1", "Purchase EUR order-2", "boss 3 USD"}));
  EXPECT_TRUE(Tracker::TearDown());
  EXPECT_FALSE(Tracker::TearDown());

  StubUATracker stub;
  EXPECT_TRUE(stub.OnLeveledUp("3") && stub.TrackPurchase("", 0, {}) && stub.TrackCustomEvent(""));
}

TEST(OlderStrategy, TellsATrackServiceOfItsOwn) {
  // Keeps three of the eight values of the install record, enough to see that the bundle version
  // and the device id land in the right places.
  struct Books final : TrackServiceBase {
    std::vector<std::string> written;
    using TrackServiceBase::LogAssociate;
    void LogAssociate(const std::string& key, const std::string&, const std::string&, const std::string&,
                      const std::string&, const std::string&, const std::string& genus,
                      const std::string& value4) override {
      written = {key, genus, value4};
    }
    int64_t CurrentAppLoadId() override { return 7; }
  };
  struct Silent final : TrackServiceBase {
    int64_t CurrentAppLoadId() override { return 7; }
  };
  const auto books = std::make_shared<Books>();
  const auto library = std::make_shared<MockAdjustWrapper>();
  AdjustOptions options("app", books);
  // Gives the same token to all predefined events, so the success callback below matches whichever
  // event the tracker takes for the install.
  for (const auto& [event, value] : base::Names<TrackerEvent>::list) options.AddEvent(std::string(event), "token");
  AdjustTracker tracker(options, library);
  EXPECT_TRUE(tracker.StartTrackingSession({.Qid = "20000000001", .GameId = "7", .GameBundleVersion = "1.0"}));
  // Plays the library's answer. The install record is written from this callback, which brings the
  // device id.
  library->FireEventSuccessDelegate({.Token = "token", .DeviceId = "device"});
  EXPECT_EQ(books->written, (std::vector<std::string>{"adjust_device_tracking", "1.0", "device"}));
  // Silent does not override the eight-text overload, and the inherited one throws instead of
  // dropping the record.
  EXPECT_THROW(Silent().LogAssociate("", "", "", "", "", "", "", ""), base::Error)
      << "the install would not be reported";
}

TEST(OlderSettings, KeepTheirFirstTokens) {
  AdjustOptions options("app");
  // The first token of a name wins in AdjustOptions, also against a custom event of the same name,
  // so the two later calls change nothing.
  options.AddEvent(TrackerEvent::AppOpen, "first").AddEvent("AppOpen", "second").AddCustomEvent("AppOpen", "third");
  options.AddCustomEvent("boss", "b");
  EXPECT_EQ(options.GetEventToken("AppOpen"), "first");
  EXPECT_TRUE(options.HasEventDefinition("boss"));
  EXPECT_EQ(options.AppOpenToken(), "first");
  EXPECT_EQ(options.LeveledUpToken(), std::nullopt);
  Settings settings = options.ToSettings();
  EXPECT_EQ(settings.EventTokens.size(), 1u) << "only the predefined events";
  // "Purchase" has no token here, yet it is refused because predefined names cannot be used for
  // custom events. "boss" can be added since ToSettings did not carry it over.
  EXPECT_FALSE(settings.AddCustomEvent("Purchase", "p"));
  EXPECT_TRUE(settings.AddCustomEvent("boss", "b"));

  AdjustSettings::Builder builder("app", {1, 2, 3, 4, 5});
  builder.AppOpenToken("first").AppOpenToken("second");
  // A custom event may not take a predefined name here either, though the builder's own setter may
  // replace the token.
  EXPECT_FALSE(builder.AddCustomEvent("AppOpen", "third"));
  const AdjustSettings built = builder.Build();
  EXPECT_EQ(built.GetEventToken("AppOpen"), "second") << "predefined tokens can be replaced";
  EXPECT_EQ(built.GetEventToken("LeveledUp"), std::nullopt);
  EXPECT_EQ(built.Secret[4], 5);
  // Added after Build, yet visible in the built settings: the builder and its result share their
  // events.
  builder.AddEvent("boss", "b");
  EXPECT_TRUE(built.HasEventDefinition("boss"));
}

}  // namespace
}  // namespace sdk::attribution
