// A player does something on the phone, which cannot send it, and continues on the tablet. When the phone's actions
// arrive at last, they change nothing that was done on the tablet, and repeat nothing.
#include <gtest/gtest.h>

#include "game/data/records/project.h"
#include "game/data/save/paid_tasks.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/upgrade_building.h"
#include "tests/kit/line/world.h"

namespace backend {
namespace {

using namespace game;

constexpr const char *kHome = "BuildingHomeBasic_0", *kBetterHome = "BuildingHomeBasic_1", *kShop = "BuildingShop_0",
                     *kLandmark = "BuildingLibrary", *kPark = "BuildingPark_0";
constexpr int64_t kDay = base::TimeSpan::kDay / base::TimeSpan::kSecond;

struct Town : kit::World {
  Town() : World({.seedCitizens = false}) {
    Begin(Phone);
    for (const auto& [index, tile] : Phone.Blob().Cities["0"]->TileDict) {
      if (tile->IsEmptyPlot()) plots.push_back(index);
    }
  }
  void agree() {
    for (int i = 0; i < 3; ++i) {
      for (kit::Device* device : {&Phone, &Tablet}) device->Processor().SynchronizeAsync().value();
    }
    for (kit::Device* device : {&Phone, &Tablet}) device->Processor().PullAsync().value();
  }

  // Sets the phone's clock, and starts its game again.
  void turn(int64_t days) {
    Clock->turn({days * base::TimeSpan::kDay});
    base::syncUtc();
    Phone.Kill(), Phone.Start();
  }

  // ---- what the player does; plots count from 0 ----
  using Tiles = std::vector<std::pair<int, std::shared_ptr<TileData>>>;
  void put(kit::Device& device, const Tiles& tiles) {
    std::vector<ModifyCityAction> changes;
    for (const auto& [plot, tile] : tiles) {
      const TileCoordinates at(plots[plot]);
      changes.push_back({at.x, at.y, tile});
    }
    EXPECT_TRUE(device.Do<ModifyCity>("0", std::move(changes))->IsSuccess());
  }
  std::shared_ptr<TileData> building(const char* id) { return std::make_shared<TileData>(id, ++seed); }
  std::shared_ptr<TileData> lawn() { return building(TileData::kEmpty); }
  void build(kit::Device& device, int plot, const char* id) { put(device, {{plot, building(id)}}); }
  void move(kit::Device& device, int from, int to) { put(device, {{from, lawn()}, {to, at(device, from).Clone()}}); }
  void house(kit::Device& device, int plot, int32_t people) {
    const auto home = at(device, plot).Clone();
    home->Population = people;
    put(device, {{plot, home}});
  }
  void merge(kit::Device& device, const char* id, const std::vector<int>& targets) {
    std::vector<int32_t> tiles;
    for (const int plot : targets) tiles.push_back(plots[plot]);
    EXPECT_TRUE(device.Do<MergeTiles>("0", id, tiles)->IsSuccess());
  }
  void earn(kit::Device& device, const char* item, int32_t amount) {
    device.Do<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL,
                                   std::vector<CurrencyPair>{{item, amount}}, Now());
  }
  void openTheTablet() {  // ten minutes later; it counts what the city has earned meanwhile
    Clock->advance(600.0);
    Tablet.Do<CollectBank>("0", Now());
  }
  void hireBaker() {
    agree();
    Server.Edit(Player, [](PlayerBlob& blob) {
      const auto baker = std::make_shared<CitizenData>();
      baker->Id = "CitizenBaker", baker->Number = 1;
      blob.Citizens.Add(baker);
    });
    agree();
  }
  void errand(kit::Device& device) {
    EXPECT_TRUE(device.Do<ExecuteCitizenAction>("BakerTastes", 1, plots[0], Now())->IsSuccess());
  }
  void finishErrand() {
    errand(Phone);
    Clock->advance(20.0);
    const int32_t number = Phone.Blob().CitizenActions[0]->ActionNumber;
    EXPECT_TRUE(Phone.Do<CollectCitizenAction>(number, Now())->IsSuccess());
  }
  void greet(size_t times) {  // the same visitor, on plot 0
    agree();
    Server.Edit(Player, [&](PlayerBlob& blob) {
      blob.Cities["0"]->VisitData.Set(plots[0], std::make_shared<std::vector<TileVisit>>(times, TileVisit(7, "like")));
    });
  }
  void seeGreeting(kit::Device& device) { device.Do<AcknowledgeVisit>("0", TileCoordinates(plots[0]), int64_t{7}); }
  size_t greetings() { return Phone.Blob().Cities["0"]->VisitData[plots[0]]->size(); }
  // On the roof of a plot. `isReward`: they did not fit into the purse.
  void leave(kit::Device& device, int plot, int32_t coins, bool isReward) {
    const TileCoordinates roof(plots[plot]);
    const auto action = std::make_shared<BankTapToCollectCurrency>(
        "0", std::vector{ModifyTapToCollectBankAction{roof.x, roof.y, {{"Coin", coins}}}},
        BankTapToCollectCurrency::CollectReason::NORMAL, Now());
    action->IsReward = isReward;
    device.Processor().CommitAsync(action).value();
  }
  void collectRoof(kit::Device& device, int plot) {
    device.Do<CollectTapToCollectCurrency>("0", TileCoordinates(plots[plot]), Now());
  }
  void fillRoofAndPurse() {  // 1000 coins there, and room for 250
    build(Phone, 0, kHome);
    leave(Phone, 0, 1000, false);
    earn(Phone, "Coin", 2000);
  }
  void collectWhatFits() {
    collectRoof(Phone, 0);
    leave(Phone, 0, 750, true);
    EXPECT_EQ(has("Coin"), 2500);
  }
  void finishTasks(kit::Device& device) {  // merges, cars, painted houses: whatever today's tasks ask for
    for (int i = 0; i < 200; ++i) {
      device.Do<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::CAR_TAP, std::vector<CurrencyPair>(),
                                     Now());
    }
    for (int i = 0; i < 20; ++i) {
      build(device, 20, kHome), build(device, 21, kHome);
      merge(device, kHome, {20, 21});
    }
    for (int i = 30; i < 110; ++i) build(device, i, kHome);
  }
  void plantPark() {  // on plot 0
    agree();
    Server.Edit(Player, [](PlayerBlob& blob) { blob.Storage.Set(kPark, 1); });
    agree();
    build(Phone, 0, kPark);
  }
  void collectDucks(kit::Device& device, int count) {  // for that park
    const TileCoordinates park(plots[0]);
    for (int i = 0; i < count; ++i) device.Do<CollectCritter>("0", park.x, park.y, "critter_duck", true);
  }
  int32_t collect(kit::Device& device) {
    int32_t done = 0;
    for (int32_t i = 0; i < 3; ++i) done += device.Do<CompleteDailyTask>(i, Now())->IsSuccess();
    return done;
  }

  // ---- the result ----
  const TileData& at(kit::Device& device, int plot) { return *device.Blob().Cities["0"]->TileDict[plots[plot]]; }
  std::string ids(int from, int to) {
    std::string all;
    for (int plot = from; plot < to; ++plot) all += at(Phone, plot).Id.value_or("") + " ";
    return all;
  }
  int32_t has(const char* item) { return Phone.Blob().Inventory[item]; }
  int32_t coinsWithRoof(int plot) {
    const auto* roof = Phone.Blob().Cities["0"]->TapToCollect.find(plots[plot]);
    return has("Coin") + (roof ? (*roof)->Payload.valueOr("Coin", 0) : 0);
  }

  std::vector<int32_t> plots;
  int32_t seed = 0;
};

const std::string kNothing = std::string(TileData::kEmpty) + " ";

struct Case {
  const char* what;
  std::function<void(Town&)> before, phone, tablet, after;
};

class LateAction : public testing::TestWithParam<Case> {};

TEST_P(LateAction, DoesNotUndoWhatAnotherDeviceHasDone) {
  const Case& test = GetParam();
  Town town;
  if (test.before) test.before(town);
  town.agree();
  town.Clock->advance(60.0);
  test.phone(town);
  town.Clock->advance(60.0);
  test.tablet(town);
  town.Tablet.Processor().SynchronizeAsync().value();
  town.Phone.Kill(), town.Phone.Start();  // the actions come from its files
  town.agree();
  test.after(town);
  for (kit::Device* device : {&town.Phone, &town.Tablet}) {
    EXPECT_EQ(device->Blob().ComputeChecksum(), town.StoredChecksum());
    EXPECT_TRUE(device->Processor().Batcher.BatchList.Batches.empty());
  }
}

const Case kCases[] = {
    {"HouseOnATakenPlot", [](Town& t) { t.earn(t.Phone, "Coin", 1000); },
     [](Town& t) { t.build(t.Phone, 0, kHome), t.build(t.Phone, 1, kHome); },
     [](Town& t) { t.build(t.Tablet, 0, kShop); },
     [](Town& t) {
       EXPECT_EQ(t.ids(0, 2), std::string(kShop) + " " + kHome + " ");
       EXPECT_EQ(t.has("Coin"), 1300 - 80 - 50) << "buildings that were not built cost nothing";
     }},
    {"MovedHouse",
     [](Town& t) {
       const auto site = t.building(kBetterHome);
       site->ConstructionTime = t.Now().plusSeconds(90);
       t.put(t.Phone, {{0, t.building(kBetterHome)}, {1, site}});
       t.house(t.Phone, 1, 4);
     },
     [](Town& t) { t.move(t.Phone, 0, 2), t.move(t.Phone, 1, 3); },
     [](Town& t) {
       t.build(t.Tablet, 2, kShop);
       const auto finished = t.at(t.Tablet, 1).Clone();
       finished->ConstructionTime = {}, finished->Rotation = 3, finished->Population = 11;
       t.put(t.Tablet, {{1, finished}});
       t.Tablet.Do<PaintBuilding>("0", TileCoordinates(t.plots[1]).x, TileCoordinates(t.plots[1]).y, "red");
     },
     [](Town& t) {
       EXPECT_EQ(t.ids(0, 4), std::string(kBetterHome) + " " + kNothing + kShop + " " + kBetterHome + " ");
       EXPECT_EQ(t.at(t.Phone, 3).PaletteId, "red");
       EXPECT_EQ(t.at(t.Phone, 3).Population, 11) << "people have moved in meanwhile";
       EXPECT_EQ(t.at(t.Phone, 3).Rotation, 3);
       EXPECT_TRUE(t.at(t.Phone, 3).ConstructionTime.isNone()) << "it would be built again";
     }},
    {"MoveOfAMergedHouse", [](Town& t) { t.build(t.Phone, 0, kHome), t.build(t.Phone, 1, kHome); },
     [](Town& t) { t.move(t.Phone, 1, 2); },
     [](Town& t) {
       t.merge(t.Tablet, kHome, {0, 1});
     },
     [](Town& t) { EXPECT_EQ(t.ids(0, 3), kBetterHome + (" " + kNothing) + kNothing); }},
    {"SameMerge",
     [](Town& t) {
       for (int i = 0; i < 3; ++i) t.build(t.Phone, i, kHome);
     },
     [](Town& t) {
       t.merge(t.Phone, kHome, {0, 1});
     },
     [](Town& t) {
       t.merge(t.Tablet, kHome, {0, 1});
     },
     [](Town& t) { EXPECT_EQ(t.ids(0, 3), kBetterHome + (" " + kNothing) + kHome + " "); }},
    {"LandmarkPlacedTwice",
     [](Town& t) {
       t.agree();
       t.Server.Edit(t.Player, [](PlayerBlob& blob) { blob.Storage.Set(kLandmark, 1); });
     },
     [](Town& t) { t.build(t.Phone, 0, kLandmark); }, [](Town& t) { t.build(t.Tablet, 4, kLandmark); },
     [](Town& t) { EXPECT_EQ(t.ids(0, 1) + t.ids(4, 5), kNothing + kLandmark + " "); }},
    {"AnimalsOfAMovedPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.collectDucks(t.Phone, 5); },
     [](Town& t) { t.move(t.Tablet, 0, 4); },
     [](Town& t) {
       EXPECT_EQ(t.at(t.Phone, 4).Xp, 5);
       EXPECT_EQ(t.at(t.Phone, 0).Xp, 0);
     }},
    {"MovedPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.move(t.Phone, 0, 4); },
     [](Town& t) { t.collectDucks(t.Tablet, 5); },
     [](Town& t) {
       EXPECT_EQ(t.at(t.Phone, 4).Xp, 5);
       EXPECT_EQ(t.at(t.Phone, 4).CritterId, "critter_duck");
     }},
    {"AnimalsOfAGrownPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.collectDucks(t.Phone, 5); },
     [](Town& t) {
       t.collectDucks(t.Tablet, 8);
       const TileCoordinates park(t.plots[0]);
       EXPECT_TRUE(t.Tablet.Do<UpgradeBuilding>("0", park.x, park.y)->IsSuccess());
     },
     [](Town& t) { EXPECT_EQ(t.at(t.Phone, 0).Xp, 5); }},
    {"Page",
     [](Town& t) {
       for (const char* item : {"Coin", "EPGreen"}) t.earn(t.Phone, item, 2000);
     },
     [](Town& t) {
       EXPECT_TRUE(t.Phone.Do<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.Now())->IsSuccess());
     },
     [](Town& t) {
       t.Tablet.Do<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.Now());
       t.earn(t.Tablet, "EPGreen", 70);
     },
     [](Town& t) {
       EXPECT_EQ(t.Phone.Blob().ProjectScheduleProgress["ScheduleGreen"], 1);
       EXPECT_EQ(t.has("EPGreen"), 70);
       EXPECT_EQ(t.has("Coin"), 2300 - 120);
     }},
    {"PageOfPaidHours",
     [](Town& t) {
       t.Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPGreen", 6}}, t.Now());
       t.earn(t.Phone, "Coin", 2000);
     },
     [](Town& t) {
       t.Clock->advance(600.0);
       t.earn(t.Phone, "EPGreen", 25);
       EXPECT_TRUE(t.Phone.Do<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.Now())->IsSuccess());
     },
     &Town::openTheTablet, [](Town& t) { EXPECT_EQ(t.Phone.Blob().ProjectScheduleProgress["ScheduleGreen"], 1); }},
    {"Errand", &Town::hireBaker, &Town::finishErrand, [](Town& t) { t.errand(t.Tablet); },
     [](Town& t) {
       EXPECT_EQ(t.has("Coin"), 300 + 5);
       EXPECT_EQ(t.Phone.Blob().CitizenActions.Count(), 1) << "the tablet's errand still waits for a tap";
     }},
    {"RoofOfAFullPurse", &Town::fillRoofAndPurse, &Town::collectWhatFits,
     [](Town& t) {
       t.earn(t.Tablet, "Coin", -2000);
       t.collectRoof(t.Tablet, 0);
     },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 250 + 1000); }},
    {"RoofOfAPurseWithRoomByNow", &Town::fillRoofAndPurse, &Town::collectWhatFits,
     [](Town& t) { t.earn(t.Tablet, "Coin", -2000); }, [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 250 + 1000); }},
    {"RoofAfterALostRest",
     [](Town& t) {
       t.fillRoofAndPurse();
       t.collectRoof(t.Phone, 0);
       t.leave(t.Phone, 0, 1000, false);
     },
     [](Town& t) {
       t.collectRoof(t.Phone, 0);
       t.leave(t.Phone, 0, 1000, true);
     },
     [](Town& t) { t.leave(t.Tablet, 1, 10, true); }, [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 2500 + 1000); }},
    {"RoofOfPrizes",
     [](Town& t) {
       t.Phone.Do<RefreshDailyTasks>(t.Now());
       t.fillRoofAndPurse();
       t.collectWhatFits();
       t.earn(t.Phone, "Coin", 50);  // lost, as the purse is full
       t.agree();
       t.Server.Edit(t.Player, [](PlayerBlob& blob) {
         for (const auto& task : blob.DailyTasks) task->Collected.SetValue(true);
         DailyTaskData& last = *blob.DailyTasks[0];
         last.Collected.SetValue(false);
         last.Progress.SetValue(last.Requirement);
         last.RewardId = "reward_coins_250";  // 1000 coins
       });
     },
     [](Town& t) {
       for (const int32_t task : {0, -1}) t.Phone.Do<CompleteDailyTask>(task, t.Now());
       t.Phone.Do<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"Coin", 100}});
       t.Phone.Do<AcknowledgeMinigameResult>("0", "Pachinko", t.Now());
       t.Phone.Do<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::BALLOON_TAP,
                                       std::vector<CurrencyPair>{{"Coin", 30}}, t.Now());
       t.leave(t.Phone, 0, 7, false);
       t.leave(t.Phone, 0, 1000 + CompleteDailyTask::kBonus + 100 + 30, true);
     },
     [](Town& t) {
       t.earn(t.Tablet, "Coin", -2500);
       for (const int32_t task : {0, -1}) t.Tablet.Do<CompleteDailyTask>(task, t.Now());
     },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 750 + 7 + 1000 + CompleteDailyTask::kBonus + 100 + 30); }},
    {"TasksOfADayBegunTwice", [](Town& t) { t.Phone.Do<RefreshDailyTasks>(t.Now()); },
     [](Town& t) {
       t.Clock->advance(kDay);
       t.Phone.Do<RefreshDailyTasks>(t.Now());
     },
     [](Town& t) {
       t.Tablet.Do<RefreshDailyTasks>(t.Now());
       t.finishTasks(t.Tablet);
       EXPECT_GT(t.collect(t.Tablet), 0);
     },
     [](Town& t) {
       const auto& tasks = t.Phone.Blob().DailyTasks;
       EXPECT_TRUE(std::ranges::any_of(tasks, [](const auto& task) { return task->Collected.Value(); }));
     }},
    {"PrizeOfYesterday", [](Town& t) { t.Phone.Do<RefreshDailyTasks>(t.Now()); },
     [](Town& t) {
       t.finishTasks(t.Phone);
       t.earn(t.Phone, "Coin", -t.has("Coin"));
       EXPECT_GT(t.collect(t.Phone), 0);
       EXPECT_GE(t.has("Coin"), 1000);
     },
     [](Town& t) {
       t.Clock->advance(kDay);
       t.Tablet.Do<RefreshDailyTasks>(t.Now());
     },
     [](Town& t) { EXPECT_GE(t.has("Coin"), 1000) << "the phone has already shown these coins"; }},
    {"ChestOfYesterday",
     [](Town& t) {
       t.Phone.Do<RefreshDailyTasks>(t.Now());
       t.agree();
       t.Server.Edit(t.Player, [](PlayerBlob& blob) {
         for (const auto& task : blob.DailyTasks) task->Collected.SetValue(true);
       });
     },
     [](Town& t) { EXPECT_TRUE(t.Phone.Do<CompleteDailyTask>(-1, t.Now())->IsSuccess()); },
     [](Town& t) {
       EXPECT_TRUE(t.Tablet.Do<CompleteDailyTask>(-1, t.Now())->IsSuccess());
       t.Clock->advance(kDay);
       t.Tablet.Do<RefreshDailyTasks>(t.Now());
     },
     [](Town& t) { EXPECT_EQ(t.has("Coin"), 300 + CompleteDailyTask::kBonus); }},
    {"PrizeOfAnotherSeason", [](Town& t) { t.Phone.Do<RefreshDailyTasks>(t.Now()); },
     [](Town& t) {
       t.finishTasks(t.Phone);
       t.earn(t.Phone, "Coin", -t.has("Coin"));
       EXPECT_GT(t.collect(t.Phone), 0);
     },
     [](Town& t) {
       t.Clock->advance(100 * kDay);
       t.Server.Edit(t.Player, [&](PlayerBlob& blob) {
         for (int32_t day = 1; day < 90; ++day) PaidTasks::Take(blob, PaidTasks::DayOf(t.Now()) - day, 0);
       });
       t.Tablet.Processor().PullAsync().value();
       t.Tablet.Do<RefreshDailyTasks>(t.Now());
     },
     [](Town& t) { EXPECT_GE(t.has("Coin"), 1000); }},
    {"Hours",
     [](Town& t) {
       t.Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}}, t.Now());
       t.earn(t.Phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.Clock->advance(4 * 3600.0);
       t.Phone.Do<CollectBank>("0", t.Now());
     },
     [](Town& t) {
       t.Tablet.Do<CollectBank>("0", t.Now());
       t.Clock->advance(3600.0);
       t.agree();
       t.Tablet.Do<CollectBank>("0", t.Now());
     },
     [](Town& t) { EXPECT_EQ(t.has("EPWhite"), 5 * 3600 + 120); }},
    {"MinutesOfAnAbsence",
     [](Town& t) {
       t.Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}, {"Coin", 60}}, t.Now());
       t.earn(t.Phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.Clock->advance(600.0);
       t.earn(t.Phone, "EPWhite", 600);
       t.earn(t.Phone, "Marker", 1);
       t.leave(t.Phone, 0, 10, false);
     },
     &Town::openTheTablet,
     [](Town& t) {
       EXPECT_EQ(t.has("EPWhite"), 2 * 600 + 120);
       EXPECT_EQ(t.coinsWithRoof(0), 300 + 2 * 10 + 2);
       EXPECT_EQ(t.has("Marker"), 1) << "no city earns that while the player is away";
     }},
    {"MinutesOfAnOldAbsence",
     [](Town& t) {
       t.Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}}, t.Now());
       t.earn(t.Phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.Clock->advance(600.0);
       t.earn(t.Phone, "EPWhite", 600);
     },
     [](Town& t) {
       for (int i = 0; i < 50; ++i) {
         t.openTheTablet();
       }
     },
     [](Town& t) { EXPECT_EQ(t.has("EPWhite"), 51 * 600 + 120); }},
    {"Income", nullptr,
     [](Town& t) {
       t.Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"Coin", 100}}, t.Now());
     },
     [](Town& t) {
       t.Tablet.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"Coin", 200}}, t.Now());
     },
     [](Town& t) { EXPECT_EQ(t.Phone.Blob().Cities["0"]->AverageCurrencyPerHour["Coin"], 200); }},
    {"Winnings",
     [](Town& t) {
       t.Phone.Do<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 50}});
     },
     [](Town& t) {
       t.Phone.Do<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 70}});
       t.Phone.Do<AcknowledgeMinigameResult>("0", "Pachinko", t.Now());
     },
     [](Town& t) { t.Tablet.Do<AcknowledgeMinigameResult>("0", "Pachinko", t.Now()); },
     [](Town& t) { EXPECT_EQ(t.has("EPPink"), 70); }},
    {"Greeting", [](Town& t) { t.greet(2); }, [](Town& t) { t.seeGreeting(t.Phone); },
     [](Town& t) { t.seeGreeting(t.Tablet); }, [](Town& t) { EXPECT_EQ(t.greetings(), 1u); }},
    {"GreetingBeforeTheNext", [](Town& t) { t.greet(1); }, [](Town& t) { t.seeGreeting(t.Phone); },
     [](Town& t) {
       t.Server.Edit(t.Player, [&](PlayerBlob& blob) {
         blob.Cities["0"]->VisitData.Set(t.plots[0], std::make_shared<std::vector<TileVisit>>(2, TileVisit(7, "like")));
       });
     },
     [](Town& t) { EXPECT_EQ(t.greetings(), 1u); }},
    {"Fair", nullptr,
     [](Town& t) {
       t.Phone.Do<SetMinigameResult>(
           0, "0", "Pachinko",
           std::vector<MinigameResult>{{SetMinigameResult::kDay, 2300}, {"EPPink", 20}, {"Coin", 3}});
     },
     [](Town& t) {
       t.Tablet.Do<SetMinigameResult>(
           0, "0", "Pachinko",
           std::vector<MinigameResult>{{SetMinigameResult::kDay, 2300}, {"EPPink", 50}, {"EPWhite", 4}});
     },
     [](Town& t) {
       const auto& fair = *t.Phone.Blob().Minigames["Pachinko"];
       EXPECT_EQ(fair.at(SetMinigameResult::kDay).Value(), 2300) << "the day decides which prizes the board has";
       EXPECT_EQ(fair.at("EPPink").Value(), 70);
       EXPECT_TRUE(fair.contains("Coin") && fair.contains("EPWhite")) << "what only one of the phones has won";
     }},
    {"Trophy", nullptr, [](Town& t) { t.Phone.Do<AcknowledgeContest>(5, 1, t.Now()); },
     [](Town& t) {
       for (const int contest : {5, 6}) t.Tablet.Do<AcknowledgeContest>(contest, 1, t.Now());
     },
     [](Town& t) {
       EXPECT_EQ(t.Phone.Blob().GetStorageAmount(AcknowledgeContest::Trophy), 2);
       EXPECT_EQ(t.Phone.Blob().ContestAck, 6);
     }},
};

INSTANTIATE_TEST_SUITE_P(Actions, LateAction, testing::ValuesIn(kCases),
                         [](const auto& info) { return info.param.what; });

// The player has collected the prizes of a day, and turns the clock back. Later the same day begins again.
TEST(TurnedClock, PaysThePrizesOfADayOnce) {
  Town town;
  kit::Device& phone = town.Phone;
  phone.Do<RefreshDailyTasks>(town.Now());
  town.finishTasks(phone);
  const int32_t paid = town.collect(phone);
  EXPECT_GT(paid, 0);
  town.agree();
  town.turn(-3);
  town.agree();
  for (const int64_t days : {0, 3}) {
    town.Clock->advance(static_cast<double>(days * kDay));
    phone.Do<RefreshDailyTasks>(town.Now());
    const auto collected =
        std::ranges::count_if(phone.Blob().DailyTasks, [](const auto& task) { return task->Collected.Value(); });
    EXPECT_EQ(collected, days == 0 ? 0 : paid) << days << " days later";
  }
}

struct EarningTown : Town {
  static constexpr int32_t kHour = 3600;
  EarningTown() {
    Phone.Do<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", kHour}}, Now());
    returns();
    agree();
  }
  void returns() { Phone.Do<CollectBank>("0", Now()); }
};

// For weeks the phone is used every hour, and each time also the tablet, which has no connection.
TEST(LateEarnings, CountIfBothDevicesWereUsed) {
  EarningTown town;
  town.earn(town.Tablet, "EPWhite", 10);
  town.agree();
  const int32_t before = town.has("EPWhite");
  constexpr int kTimes = 150;
  for (int i = 0; i < kTimes; ++i) {
    town.Clock->advance(EarningTown::kHour);
    town.returns();
    town.Clock->advance(60.0);
    town.earn(town.Tablet, "EPWhite", 10);
    town.Clock->advance(60.0);
    town.earn(town.Phone, "EPWhite", 10);
  }
  town.agree();
  EXPECT_NEAR(town.has("EPWhite") - before, kTimes * (EarningTown::kHour + 20), 5);
}

// The clock is a year ahead when the phone pays for an absence. The tablet reports older actions once it is right.
TEST(TurnedClock, PaysNoYearTwice) {
  EarningTown town;
  kit::Device &phone = town.Phone, &tablet = town.Tablet;
  constexpr int32_t kHour = EarningTown::kHour;
  town.earn(tablet, "EPWhite", 1);
  town.Clock->advance(8 * kHour);
  town.turn(365);
  town.returns();
  phone.Processor().SynchronizeAsync().value();
  int32_t paid = town.has("EPWhite");
  EXPECT_NEAR(paid, (365 * 24 + 8) * kHour, 5);
  town.turn(-365);
  town.agree();
  town.returns();
  EXPECT_NEAR(town.has("EPWhite"), paid, 5);
  town.Clock->advance(kHour);
  town.earn(tablet, "EPWhite", 100);
  town.agree();
  EXPECT_NEAR(town.has("EPWhite"), paid += 100, 5) << "the tablet has earned this after the clock was right";
  town.Clock->advance(36 * kHour);
  town.returns();
  EXPECT_NEAR(town.has("EPWhite"), paid, 5);
}

// The clock falls back by a month, as with an empty battery. The tablet sends an older payment once it is right.
TEST(TurnedClock, PaysNoMonthTwice) {
  EarningTown town;
  kit::Device &phone = town.Phone, &tablet = town.Tablet;
  constexpr int32_t kHour = EarningTown::kHour;
  town.Clock->advance(60.0 * kDay);
  tablet.Do<CollectBank>("0", town.Now());
  town.Clock->advance(kHour);
  town.returns();
  const int32_t paid = town.has("EPWhite");
  phone.Processor().SynchronizeAsync().value();
  town.turn(-30);
  phone.Processor().PullAsync().value();
  town.Clock->advance(kHour);
  town.returns();
  EXPECT_NEAR(town.has("EPWhite"), paid, 5) << "a month ago this hour was paid";
  phone.Processor().SynchronizeAsync().value();
  town.turn(30);
  town.agree();
  town.Clock->advance(kHour);
  town.returns();
  EXPECT_NEAR(town.has("EPWhite"), paid + 2 * kHour, 5) << "the month was paid, but for its last two hours";
}

// An hour ahead, a hero has been sent on an errand and has come back, when the phone learns the time.
TEST(TurnedClock, PaysAnErrandOnce) {
  Town town;
  town.hireBaker();
  constexpr base::TimeSpan kAhead{base::TimeSpan::kHour};
  town.Clock->turn(kAhead);
  base::syncUtc();
  town.Phone.Kill(), town.Phone.Start();
  town.finishErrand();
  town.Line.ServerTime = base::utcNow().plus(-kAhead);
  town.Phone.Processor().PullAsync().value();
  town.agree();
  EXPECT_EQ(town.has("Coin"), 300 + 5);
  EXPECT_EQ(town.Phone.Blob().CitizenActions.Count(), 0);
}

// A phone whose clock was days ahead pays the prizes of the day it had shown. Meanwhile the tablet has begun the
// present day.
TEST(TurnedClock, LosesNoPrize) {
  for (const bool wasSent : {false, true}) {
    for (const int64_t days : {3, 40}) {
      SCOPED_TRACE(days);
      SCOPED_TRACE(wasSent);
      Town town;
      kit::Device &phone = town.Phone, &tablet = town.Tablet;
      const auto collects = [&] {
        EXPECT_GT(town.collect(phone), 0);
        EXPECT_GE(town.has("Coin"), 1000);
      };
      town.agree();
      town.turn(days);
      phone.Do<RefreshDailyTasks>(town.Now());
      town.finishTasks(phone);
      town.earn(phone, "Coin", -town.has("Coin"));
      wasSent ? town.agree() : collects();
      town.turn(-days);
      if (wasSent) phone.Processor().PullAsync().value();
      tablet.Do<RefreshDailyTasks>(town.Now());
      tablet.Processor().SynchronizeAsync().value();
      if (wasSent) collects();
      town.agree();
      EXPECT_GE(town.has("Coin"), 1000);
    }
  }
}

}  // namespace
}  // namespace backend
