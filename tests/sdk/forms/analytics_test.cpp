#include "sdk/forms/analytics.h"

#include <gtest/gtest.h>

#include "sdk/forms/ads.h"

namespace sdk::forms {
namespace {

TEST(OlderAnalytics, AsksAboutEachKindOfFact) {
  AnalyticsSampler sampler(false);
  std::string asked;
  const auto rule = sampler.Asked.on([&](analytics::Question& question) {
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
  EXPECT_EQ(asked, "gems;;roads;Coin;menu;trip;");
}

TEST(OlderAnalytics, TellsEachFactAsItsRecord) {
  analytics::Hooks hooks;
  std::string told;
  const auto up = hooks.LevelUp.on([&](const LevelUpEventArgs& args) { told += args.Level; });
  const auto crash = hooks.Crash.on([&](const CrashEventArgs& args) { told += args.CrashInfo; });
  const auto renewed =
      hooks.RenewSession.on([&](const RenewSessionEventArgs& args) { told += args.IsOffline ? "!" : "?"; });
  hooks.LevelUp.raise("7");
  hooks.Crash.raise("signal");
  hooks.RenewSession.raise(true);
  EXPECT_EQ(told, "7signal!");
}

TEST(OlderAds, KeepWishesUntilTheLibraryIsThere) {
  AdsRunner::SetMemoryThreshold(5'000'000'000);
  EXPECT_EQ(AdsRunner::memoryThreshold, 5'000'000'000);
}

TEST(OlderAds, HandOverWhatTheGameDraws) {
  const auto drawn = CustomContentLoader::CreateCustomContent("7|shop|1:shop:e30=");
  ASSERT_EQ(drawn.size(), 1u);
  EXPECT_EQ(drawn[0].LineItemId + drawn[0].Json, "1{}");
  EXPECT_TRUE(CustomContentLoader::CreateCustomContent("7|shop|1").empty());
}

}  // namespace
}  // namespace sdk::forms
