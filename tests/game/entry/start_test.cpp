// Whole starts of the game, from its first scene to the city, and what the player sees if they fail.
#include <gtest/gtest.h>

#include <filesystem>

#include "backend/services/table.h"
#include "base/data/json.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/building.h"
#include "game/entry/game_component.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/bootstrap/feature_switches.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/start/served.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {
namespace {

TEST(Start, ReachesTheCityOfflineAndReportsItsSteps) {
  std::vector<std::string> steps;
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    if (stat.kingdom == "load_funnel") steps.push_back(stat.phylum.value_or("") + stat.milestone.value_or(""));
  });
  kit::Start start;
  const ModelRoot& root = start.play();
  EXPECT_TRUE(root.IsFirstLoad);
  EXPECT_TRUE(root.GameboardModel->City());
  EXPECT_EQ(steps,
            (std::vector<std::string>{"start0", "ClientPackagesInit1", "LogoScreen2", "LoadingScreen3",
                                      "ZarediVireveLogin4", "Tier0DLCStartup5", "ApplyVariants6", "UI7", "Sound8",
                                      "Gameboard9", "GameComponentInitialize10", "Tier1DLCStartup11"}));
  EXPECT_TRUE(base::fileExists(start.player.file("DLC/manifest.zip")));
  EXPECT_FALSE(base::fileExists(start.player.file("DLC/crashCount.bin")));
  EXPECT_FALSE(start.play().IsFirstLoad);
}

TEST(Start, KeepsWhatTheCityEarnedBeforeTheWindowWasClosed) {
  kit::Start start;
  const ModelRoot& root = start.play();
  const int32_t coins = root.LocalPlayerInfo->Blob.GetInventoryAmount("Coin");
  root.CitySim->Earnings.Grant(CityEarnings::CollectReason::NORMAL, "Coin", 700);
  start.stage.app->quit();
  EXPECT_GE(start.play().LocalPlayerInfo->Blob.GetInventoryAmount("Coin"), coins + 700);
}

// Closing the window early is not an error.
TEST(Start, MayEndAtAnyMomentWithoutAnError) {
  kit::Start start;
  for (const int frames : {0, 1, 2, 5, 10, 20, 40, 80, 160}) {
    SCOPED_TRACE(frames);
    start.begin();
    sdk::LogRecorder log(sdk::LogLevel::Error);
    start.stage.frames(frames);
    start.end();
    EXPECT_EQ(log.take(), std::vector<std::string>());
  }
}

// Whatever is missing or wrong in the services' answers: the player has the city, and the next start works as usual.
struct ServedStart : kit::ServedGame {};
TEST_F(ServedStart, SurvivesDamagedAnswers) {
  const auto damage = [&](int times) {
    for (const char* service :
         {"compliance", "conversation", "experiments", "game", "guilds", "identity", "leaderboards", "messaging",
          "payments", "playerIds", "profanity", "profiles", "reports", "storage", "support", "town", "tracking"})
      backend.fault(service, "damaged", times);
  };
  damage(-1);
  for (int i = 0; i < 12; ++i) {
    EXPECT_TRUE(game.play().GameboardModel->City());
    int frames = 300;
    game.run([&] { return --frames == 0; });
  }
  damage(0);
  EXPECT_TRUE(logIn().GameboardModel->City());
}

TEST(Start, ReachesTheCityWithAllServicesSwitchedOff) {
  const base::Hold cleanup([] { sdk::FeaturesEnabledSwitch::Current() = {}; });
  sdk::FeaturesEnabledSwitch::DisableAll();
  const backend::Backend backend{{.seedCitizens = false}, backend::allServices()};
  kit::Start start(backend.address());
  EXPECT_TRUE(start.play().GameboardModel->City());
}

TEST(Start, ShowsTheCityBeforeTheFirstAdvisorSpeaks) {
  kit::Start start;
  const GameboardCameraSystem& camera = *start.play().GameboardCameraSystem;
  bool hasSunk = false;
  const auto speaks = [&] {
    const GameController* top = ToDoList::Instance().Controller();
    const bool moves = camera.ExtraZoom.Value() != camera.ExtraZoomTarget();
    hasSunk |= moves;
    const bool hasSpoken = top && top->Name() == "AdvisorScene";
    EXPECT_FALSE(hasSpoken && moves);
    return hasSpoken;
  };
  start.run(speaks);
  EXPECT_TRUE(hasSunk);
  EXPECT_TRUE(speaks());
}

// What is reported to the services, from the first frame to a pause; and that the experiments they choose reach the
// game.
TEST(Start, IsReportedToTheServices) {
  const base::TempFolder folder;
  base::writeFile(folder.file("experiments.json"), R"({"road_price":{"variants":["cheap"]}})");
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .experiments = folder.file("experiments.json")},
                           backend::allServices());
  kit::Start start(backend.address());
  const ModelRoot& root = start.play();
  QuestStory::Instance()->FirstTimeFlowCompleted.raise();

  std::set<std::string> reports;
  const auto hear = [&] {
    for (const base::Value& event : backend.received("tracking")) {
      const std::string text = base::writeJson(event);
      for (const char* name : {"cold_start", "\"install\"", "\"visit\"", "adjust_device_tracking", "FTUEComplete",
                               "backgrounded", "finish_boot_sequence", "qis_auth", "qis_connected"})
        if (text.find(name) != std::string::npos) reports.insert(name);
    }
    for (const base::Value& metric : backend.received("logs")) {
      if (metric["category"] == base::Value("cold_boot")) reports.insert("load time");
    }
    return reports.size() == 10;
  };
  start.stage.app->setPaused(true);
  start.stage.app->setPaused(false);
  start.run(hear);
  const auto cost = [&] {
    return root.ProtoDB->GetDataByTypeAndId<ProtoBuilding>("BuildingRoad_0")->ConstructionData.Cost;
  };
  start.run([&] { return cost() == 3; });
}

TEST(Start, ShowsTheErrorAndStartsAgain) {
  kit::Start start;
  const std::string inTheWay = start.player.file("DLC");  // takes the place of the content folder
  base::writeFile(inTheWay, "");
  start.begin();
  const auto screen = [&] { return start.stage.app->world().first<LoadingScreenController>(); };
  engine::Ref<GameComponent> last;
  for (const bool isSecond : {false, true}) {
    start.run([&] { return !last && screen() && screen()->ErrorContent->active(); });
    EXPECT_TRUE(screen()->TechnicalDifficulties->object().active());
    const std::string words = T("Startup", isSecond ? "TechnicalDifficulties2" : "TechnicalDifficulties");
    const std::string text = screen()->TechnicalDifficulties->text();
    EXPECT_TRUE(text.starts_with(words)) << text;
    EXPECT_NE(text.find("DLC", words.size()), std::string::npos) << "the message must name the error: " << text;
    last = engine::Ref<GameComponent>(GameComponent::Instance());
    if (isSecond) base::removeFile(inTheWay);
    screen()->TryAgainButton->clicked.raise();
  }
  start.run([&] { return GameComponent::Instance() && GameComponent::Instance()->DLCStartupComplete.Value(); });
  EXPECT_FALSE(last);
  EXPECT_TRUE(ModelRoot::Instance().GameboardModel->City());
}

TEST(Start, AsksForTheNewerGameThatHasWrittenTheSave) {
  kit::Start start;
  start.play();
  start.end();
  const std::string save = start.player.file("PlayerBlob.json");
  const std::string newer = base::replaceAll(base::readFile(save), "\"Ver\":", "\"Ver\":99");
  base::writeFile(save, newer);
  for (const char* name : {"Seal.bin", "Flushed.bin"}) base::removeFile(start.player.file(name));  // they have its sum
  start.begin();
  const auto screen = [&] { return start.stage.app->world().first<LoadingScreenController>(); };
  start.run([&] { return screen() && screen()->ErrorContent->active(); });
  EXPECT_EQ(screen()->TechnicalDifficulties->text(), T("Startup", "NewerSave"));
  start.end();
  EXPECT_EQ(base::readFile(save), newer);
}

TEST_F(ServedStart, SaysThatItLooksForACorrectedRelease) {
  backend.fault("content", "delay", -1);  // otherwise the answer may come before the next frame
  base::makeFolder(game.player.file("DLC"));
  base::writeFile(game.player.file("DLC/crashCount.bin"), std::string("\3\0\0\0", 4));
  game.begin();
  game.run([&] {
    const auto* screen = game.stage.app->world().first<LoadingScreenController>();
    return screen && screen->ProgressLabel->text() == T("Startup", "CheckingForCriticalUpdates");
  });
}

// The device's battery was empty, so the date is lost, and no server tells it.
TEST(Start, FoundsACityInTheYear1970) {
  kit::Start start;
  start.stage.clock->changeDeviceClock(base::Date::of(1970, 1, 1) - base::utcNow());
  base::syncUtc();
  EXPECT_TRUE(start.play().GameboardModel->City());
}

// With one flipped bit, roads could have another price than on the server, or all texts could be gone.
TEST(Start, FetchesDamagedFilesAgainByItself) {
  kit::Start start;
  start.play();
  start.end();
  for (const char* extension : {".protodb", ".bytes"}) {
    SCOPED_TRACE(extension);
    std::string path;
    for (const auto& file : std::filesystem::recursive_directory_iterator(start.player.path()))
      if (file.path().extension() == extension) path = file.path();
    const std::string original = base::readFile(path);
    std::string damaged = original;
    damaged[damaged.size() / 2] ^= 1;
    base::writeFile(path, damaged);
    EXPECT_TRUE(start.play().GameboardModel->City());
    EXPECT_TRUE(base::readFile(path) == original);  // too long to print
    start.end();
  }
}

}  // namespace
}  // namespace game
