/*
 * Checks the older analytics interface from three sides: a sampler that asks its subscribers
 * whether a fact may be tracked, hooks that wrap raised values in event arguments, and hooks
 * raised through one method per kind of fact. Handlers append to a local string, so one comparison
 * shows both what arrived and in which order. The last two tests cover the memory threshold and
 * custom ad content parsed from text.
 */
#include "sdk/forms/analytics.h"

#include <gtest/gtest.h>

#include "sdk/forms/ads.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::forms {
namespace {

TEST(OlderAnalytics, AsksAboutEachKindOfFact) {
  AnalyticsSampler sampler(false);
  std::string asked;
  // The question is passed by reference and the handler answers by setting Tracked on it. Only
  // "gems" gets a yes, so the other five requests must come back false.
  const auto rule = sampler.Deciding.on([&](analytics::TrackingDecision& question) {
    asked += question.Name + ";";
    question.Tracked = question.Name == "gems";
  });
  EXPECT_TRUE(sampler.ShouldTrackCount("gems", {}));
  const std::function<bool()> others[] = {
      [&] { return sampler.ShouldTrackGameLanguage(); }, [&] { return sampler.ShouldTrackTutorialCompleted("roads"); },
      [&] { return sampler.ShouldTrackGameEconomyAction("Coin", "shop"); },
      [&] { return sampler.ShouldTrackFrameTime(analytics::GamePhase::InGame, "menu"); },
      [&] { return sampler.ShouldTrackRecordedEvent(analytics::GamePhase::InGame, "menu", "trip"); }};
  for (const auto& other : others) EXPECT_FALSE(other());
  // Shows which argument becomes the name: the language request has none, the economy request
  // gives "Coin" rather than "shop", and the recorded event gives "trip" rather than "menu".
  EXPECT_EQ(asked, "gems;;roads;Coin;menu;trip;");
  Config::SetCurrent(std::make_shared<Config>());  // late requests log errors
  sampler.Dispose();
  // The rule is still subscribed here and would say yes to "gems", so the false comes from the
  // disposed sampler.
  EXPECT_FALSE(sampler.ShouldTrackCount("gems", {})) << "the rules must stop as well";
}

TEST(OlderAnalytics, TellsEachFactAsItsRecord) {
  analytics::Hooks hooks;
  std::string told;
  const auto up = hooks.LevelUp.on([&](const LevelUpEventArgs& args) { told += args.Level; });
  const auto crash = hooks.Crash.on([&](const CrashEventArgs& args) { told += args.CrashInfo; });
  const auto renewed =
      hooks.RenewSession.on([&](const RenewSessionEventArgs& args) { told += args.IsOffline ? "!" : "?"; });
  // The bare values are turned into the argument types on raising: "7" arrives as Level, and true
  // arrives as IsOffline, which adds "!".
  hooks.LevelUp.raise("7");
  hooks.Crash.raise("signal");
  hooks.RenewSession.raise(true);
  EXPECT_EQ(told, "7signal!");
}

TEST(OlderAnalytics, TellsByHandUntilItsEnd) {
  AnalyticsHooks hooks;
  std::string told;
  base::Subscriptions seen;
  seen += hooks.HeartBeat.on([&] { told += "beat "; });
  seen += hooks.LevelUp.on([&](const std::string& level) { told += level + " "; });
  seen += hooks.Count.on(
      [&](const analytics::CountedEvent& what) { told += what.Name + std::to_string(what.Value) + " "; });
  seen += hooks.RecordedEvent.on([&](const analytics::RecordedEvent& event) {
    told += event.EventName + (event.Discarded ? " lost " : " done ");
  });
  seen += hooks.CodeFlow.on([&](const analytics::CodeFlow& flow) { told += base::nameOf(flow.State) + " "; });
  seen += hooks.LocalNotification.on(
      [&](const analytics::LocalNotification& one) { told += one.NotificationId + std::to_string(one.What) + " "; });
  constexpr auto phase = analytics::GamePhase::InGame;
  const auto tellAll = [&] {
    hooks.RaiseHeartBeat();
    hooks.RaiseLevelUp("7");
    hooks.RaiseCountPerformed("tap", 3, {});
    hooks.RaiseRecordedEvent(phase, "", "load", "", {});
    hooks.RaiseDiscardedRecordedEvent(phase, "", "trip", "");
    hooks.RaiseMissingCodeFlow(phase, "", "send", "");
    hooks.RaiseLocalNotificationClicked("template", "n");
  };
  tellAll();
  // The exchange empties the string for the second round. A discarded event arrives through the
  // same RecordedEvent hook with Discarded set, and a clicked notification arrives as "n" with
  // What equal to 2.
  EXPECT_EQ(std::exchange(told, ""), "beat 7 tap3 load done trip lost Missing n2 ");
  hooks.Dispose();
  LogRecorder log;
  tellAll();
  EXPECT_EQ(told, "");
  // Each of the seven calls logs one line after the disposal. The assertion stops the test if
  // lines are lacking, so that index 1, the level-up call, exists.
  ASSERT_EQ(log.lines().size(), 7u);
  EXPECT_TRUE(log.lines()[1].Message.ends_with("AnalyticsHooks was already disposed when calling RaiseLevelUp()"));
}

TEST(OlderAds, KeepWishesUntilTheLibraryIsThere) {
  // The number is above 4,294,967,295, so it survives only if the threshold is kept in more than
  // 32 bits.
  AdsRunner::SetMemoryThreshold(5'000'000'000);
  EXPECT_EQ(AdsRunner::memoryThreshold, 5'000'000'000);
}

TEST(OlderAds, HandOverWhatTheGameDraws) {
  const auto drawn = CustomContentLoader::CreateCustomContent("7|shop|1:shop:e30=");
  ASSERT_EQ(drawn.size(), 1u);
  // The third part, "1:shop:e30=", splits at its colons into the line item "1", a name and Base64
  // text that decodes to "{}". An item without those further fields gives an empty list.
  EXPECT_EQ(drawn[0].LineItemId + drawn[0].Json, "1{}");
  EXPECT_TRUE(CustomContentLoader::CreateCustomContent("7|shop|1").empty());
}

}  // namespace
}  // namespace sdk::forms
