// Whole starts of the game, from its first scene to the city, and what the player sees when they go wrong.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/statistics.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

TEST(Start, LeadsOfflineIntoTheCityAndTellsItsSteps) {
  std::vector<std::string> steps;
  const base::Subscription told = CountTracked().on([&](const CountStat& stat) {
    if (stat.kingdom == "load_funnel") steps.push_back(stat.phylum.value_or("") + stat.milestone.value_or(""));
  });
  kit::Start start;
  const ModelRoot& root = start.play();
  EXPECT_TRUE(root.IsFirstLoad);
  EXPECT_TRUE(root.GameboardModel->City());
  EXPECT_EQ(steps, (std::vector<std::string>{"start0", "ClientPackagesInit1", "LogoScreen2", "LoadingScreen3",
                                             "Tier0DLCStartup4", "Gameboard5", "GameComponentInitialize6",
                                             "Tier1DLCStartup7"}));
  EXPECT_TRUE(base::fileExists(start.player.file("DLC/manifest.zip")));
  EXPECT_FALSE(base::fileExists(start.player.file("DLC/crashCount.bin")));
  EXPECT_FALSE(start.play().IsFirstLoad);
}

TEST(Start, SaysWhatIsWrongAndBeginsAgain) {
  kit::Start start;
  const std::string packaged = std::exchange(start.places.packaged, start.player.file("nothing"));
  start.begin();
  const auto screen = [&] { return start.stage.app->world().first<LoadingScreenController>(); };
  start.run([&] { return screen() && screen()->ErrorContent->active(); });
  EXPECT_TRUE(screen()->TechnicalDifficulties->object().active());
  const engine::Ref<GameComponent> first(GameComponent::Instance());
  Places::Current().packaged = packaged;  // it has come meanwhile
  screen()->TryAgainButton->clicked.raise();
  start.run([&] { return GameComponent::Instance() && GameComponent::Instance()->DLCStartupComplete.Value(); });
  EXPECT_FALSE(first);
  EXPECT_TRUE(ModelRoot::Instance().GameboardModel->City());
}

}  // namespace
}  // namespace game
