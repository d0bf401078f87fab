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

TEST(OlderAds, KeepWishesUntilTheLibraryIsThere) {
  AdsRunner::SetMemoryThreshold(5'000'000'000);
  EXPECT_EQ(AdsRunner::memoryThreshold, 5'000'000'000);
}

}  // namespace
}  // namespace sdk::forms
