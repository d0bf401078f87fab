// A player does something on the phone, which cannot send it, and continues on the tablet. When the phone's actions
// arrive at last, they change nothing that was done on the tablet, and repeat nothing.
#include <gtest/gtest.h>

#include <set>

#include "base/error/demangled.h"
#include "game/data/records/building.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/save/paid_tasks.h"
#include "game/data/save/reward_surplus.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/change_player_locale.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_last_seen_rank.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/upgrade_building.h"
#include "game/transactions/actions/upgrade_caps.h"
#include "game/transactions/actions/view_project.h"
#include "tests/kit/game_server/random_player.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using namespace game;

// Two of `kHome` merge into one `kBetterHome`, which the merge cases rely on.
constexpr const char *kHome = "BuildingHomeBasic_0", *kBetterHome = "BuildingHomeBasic_1", *kShop = "BuildingShop_0",
                     *kLandmark = "BuildingLibrary", *kPark = "BuildingPark_0", *kTaskReward = "reward_coins_250";
// In seconds, as `clock->advance` takes them. `moveClock` takes a time span instead, so those
// calls use `base::TimeSpan::kDay`.
constexpr int64_t kDay = base::TimeSpan::kDay / base::TimeSpan::kSecond;

// A world with one player on two devices, and short names for what the player does on either. Most
// results are read from the phone, so a test has to synchronize before it looks at what the tablet
// has done.
struct Town : kit::World {
  Town() : World({.seedCitizens = false}) {
    createPlayer(phone);
    // Collected once, from the untouched city. A plot number therefore keeps its place on the map,
    // whatever is built or cleared there later.
    for (const auto& [index, tile] : phone.blob().Cities["0"]->TileDict) {
      if (tile->IsEmptyPlot()) plots.push_back(index);
    }
  }

  // ---- what the player does; plots count from 0 ----
  using Tiles = std::vector<std::pair<int, std::shared_ptr<TileData>>>;
  // All changes go into one `ModifyCity`, so a move clears the old plot and fills the new one in
  // the same action, and cannot be split on the way to the server.
  void placeTiles(kit::Device& device, const Tiles& tiles) {
    std::vector<ModifyCityAction> changes;
    for (const auto& [plot, tile] : tiles) {
      const TileCoordinates coordinates(plots[plot]);
      changes.push_back({coordinates.x, coordinates.y, tile});
    }
    EXPECT_TRUE(device.run<ModifyCity>("0", std::move(changes))->IsSuccess());
  }
  // Each new tile gets the next seed, empty plots included, so two houses of the same kind still
  // differ.
  std::shared_ptr<TileData> newBuilding(const char* id) { return std::make_shared<TileData>(id, ++seed); }
  std::shared_ptr<TileData> newEmptyPlot() { return newBuilding(TileData::kEmptyPlotId); }
  void build(kit::Device& device, int plot, const char* id) { placeTiles(device, {{plot, newBuilding(id)}}); }
  void move(kit::Device& device, int from, int to) {
    // A copy, since the save must change only through the action. It also freezes the house as
    // this device knows it, which may be out of date when the action arrives.
    const auto tile = at(device, from).Clone();
    if (!tile->ConstructionTime.isNone()) tile->PaletteId = "random";  // as the game paints building sites
    placeTiles(device, {{from, newEmptyPlot()}, {to, tile}});
  }
  // Sends the whole tile again with only the population changed.
  void setPopulation(kit::Device& device, int plot, int32_t people) {
    const auto home = at(device, plot).Clone();
    home->Population = people;
    placeTiles(device, {{plot, home}});
  }
  void merge(kit::Device& device, const char* id, const std::vector<int>& targets) {
    std::vector<int32_t> tiles;
    // The action wants tile indices, not plot numbers. The first target is the one that keeps a
    // building.
    for (const int plot : targets) tiles.push_back(plots[plot]);
    EXPECT_TRUE(device.run<MergeTiles>("0", id, tiles)->IsSuccess());
  }
  // A negative amount spends. The result is not checked, and coins beyond `CollectBank::kMaxGold`
  // do not fit into the purse.
  void earn(kit::Device& device, const char* item, int32_t amount) {
    device.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL,
                                    std::vector<CurrencyPair>{{item, amount}}, now());
  }
  void openTheTablet() {  // ten minutes later; it counts what the city has earned meanwhile
    clock->advance(600.0);
    tablet.run<CollectBank>("0", now());
  }
  void hireBaker() {
    // The server's save is edited directly, so it must first have everything the devices did. The
    // second call brings the baker to both, or the tablet could not send him.
    syncBoth();
    server.edit(player, [](PlayerBlob& blob) {
      const auto baker = std::make_shared<CitizenData>();
      baker->Id = "CitizenBaker", baker->Number = 1;
      blob.Citizens.Add(baker);
    });
    syncBoth();
  }
  void sendOnErrand(kit::Device& device) {
    EXPECT_TRUE(device.run<ExecuteCitizenAction>("BakerTastes", 1, plots[0], now())->IsSuccess());
  }
  // Sends the baker, waits 20 seconds and collects. It works on the phone only, since the number
  // and the coins are read from its save.
  void finishErrand() {
    sendOnErrand(phone);
    clock->advance(20.0);
    // Taken before the tap, so that `paidCoins` is the payment alone and not the whole purse.
    const int32_t number = phone.blob().CitizenActions[0]->ActionNumber, before = amountOf("Coin");
    EXPECT_TRUE(phone.run<CollectCitizenAction>(number, now())->IsSuccess());
    paidCoins = amountOf("Coin") - before;
    EXPECT_GT(paidCoins, 0);
  }
  // Replaces the list of plot 0 with equal visits. It changes the server only, so the devices
  // learn of it at the next synchronization, which `LateAction` does after `before`.
  void addGreetings(size_t times) {  // the same visitor, on plot 0
    syncBoth();
    server.edit(player, [&](PlayerBlob& blob) {
      blob.Cities["0"]->VisitData.Set(plots[0], std::make_shared<std::vector<TileVisit>>(times, TileVisit(7, "like")));
    });
  }
  void seeGreeting(kit::Device& device) { device.run<AcknowledgeVisit>("0", TileCoordinates(plots[0]), int64_t{7}); }
  size_t greetingCount() { return phone.blob().Cities["0"]->VisitData[plots[0]]->size(); }
  // On the roof of a plot. `isReward`: they did not fit into the purse, as older versions of the game reported it.
  void putCoinsOnRoof(kit::Device& device, int plot, int32_t coins, bool isReward) {
    const TileCoordinates roof(plots[plot]);
    const auto action = std::make_shared<BankTapToCollectCurrency>(
        "0", std::vector{ModifyTapToCollectBankAction{roof.x, roof.y, {{"Coin", coins}}}},
        BankTapToCollectCurrency::CollectReason::NORMAL, now());
    action->IsReward = isReward;
    device.processor().CommitAsync(action).value();
  }
  void leaveSurplus(kit::Device& device, int plot) {  // the same in this version: the save knows how many there are
    const TileCoordinates roof(plots[plot]);
    // The list of coins is empty here, unlike in `putCoinsOnRoof`. After 1000 coins met a purse
    // with room for 250, the save itself has to come up with the 750.
    const auto action =
        std::make_shared<BankTapToCollectCurrency>("0", std::vector{ModifyTapToCollectBankAction{roof.x, roof.y, {}}},
                                                   BankTapToCollectCurrency::CollectReason::NORMAL, now());
    action->IsReward = true;
    EXPECT_TRUE(device.processor().CommitAsync(action).value()->IsSuccess());
  }
  void collectRoof(kit::Device& device, int plot) {
    device.run<CollectTapToCollectCurrency>("0", TileCoordinates(plots[plot]), now());
  }
  void fillRoofAndPurse() {  // 1000 coins there, and room for 250
    build(phone, 0, kHome);
    putCoinsOnRoof(phone, 0, 1000, false);
    // Comes after the building, as the price of the house has changed the purse. Whatever was in
    // it, it now ends 250 below the limit.
    earn(phone, "Coin", CollectBank::kMaxGold - 250 - amountOf("Coin"));
  }
  void collectWhatFits() {
    collectRoof(phone, 0);
    // Of the 1000 coins 250 fit, and the phone reports the other 750 back to the same roof as a
    // reward.
    putCoinsOnRoof(phone, 0, 750, true);
    EXPECT_EQ(amountOf("Coin"), CollectBank::kMaxGold);
  }
  void finishTasks(kit::Device& device) {  // merges, cars, painted houses: whatever today's tasks ask for
    // Taps without any currency, so they can advance a task but bring no coins.
    for (int i = 0; i < 200; ++i) {
      device.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::CAR_TAP, std::vector<CurrencyPair>(),
                                      now());
    }
    for (int i = 0; i < 20; ++i) {
      // The same two plots serve all 20 merges: building on plot 20 replaces the merged house of
      // the round before.
      build(device, 20, kHome), build(device, 21, kHome);
      merge(device, kHome, {20, 21});
    }
    // Needs a city with at least 110 empty plots at the start.
    for (int i = 30; i < 110; ++i) build(device, i, kHome);
  }
  // The park is put into the storage on the server, as in `hireBaker`, and only the phone places
  // it.
  void plantPark() {  // on plot 0
    syncBoth();
    server.edit(player, [](PlayerBlob& blob) { blob.Storage.Set(kPark, 1); });
    syncBoth();
    build(phone, 0, kPark);
  }
  void collectDucks(kit::Device& device, int count) {  // for that park
    // The place is fixed to plot 0, even if the park has been moved on the other device. This is
    // what the park cases are about.
    const TileCoordinates park(plots[0]);
    for (int i = 0; i < count; ++i) device.run<CollectCritter>("0", park.x, park.y, "critter_duck", true);
  }
  // One action for each setting where the latest choice should win. Both devices call it with
  // different values, so the result shows whose choice was kept.
  void makeChoices(kit::Device& device, int32_t number, const char* name, const char* language, const char* colours) {
    const TileCoordinates home(plots[0]);
    device.run<SetBlobFlag>("card", number);
    device.run<SetLastSeenRank>(5, number);
    device.run<ChangePlayerName>(name, "en");
    device.run<ChangePlayerLocale>(language);
    device.run<PaintBuilding>("0", home.x, home.y, colours);
    device.run<IncrementSessionCount>(now());
  }
  int32_t collectDailyTasks(kit::Device& device) {
    int32_t completedTasks = 0;
    const int32_t before = device.blob().Inventory["Coin"];
    // Tries the three tasks of the day and counts those that paid. The chest for all tasks, number
    // -1, is not among them, so `paidCoins` does not contain it.
    for (int32_t i = 0; i < 3; ++i) completedTasks += device.run<CompleteDailyTask>(i, now())->IsSuccess();
    paidCoins = device.blob().Inventory["Coin"] - before;
    return completedTasks;
  }

  // ---- the result ----
  const TileData& at(kit::Device& device, int plot) { return *device.blob().Cities["0"]->TileDict[plots[plot]]; }
  std::string buildingIds(int from, int to) {
    std::string text;
    // `to` is not included, and each name is followed by a space, which is why the expected texts
    // end with one.
    for (int plot = from; plot < to; ++plot) text += at(phone, plot).Id.value_or("") + " ";
    return text;
  }
  int32_t amountOf(const char* item) { return phone.blob().Inventory[item]; }
  // Adds up purse and roof, so a case can check that no coin was lost or doubled without caring
  // where it lies. A roof without coins counts as 0.
  int32_t coinsWithRoof(int plot) {
    const auto* roof = phone.blob().Cities["0"]->TapToCollect.find(plots[plot]);
    return amountOf("Coin") + (roof ? (*roof)->Payload.valueOr("Coin", 0) : 0);
  }

  // ---- the shipped content ----
  template <class Record>
  const Record& record(const char* id) {
    return *definitions.get({}, {})->GetDataByTypeAndId<Record>(id);
  }
  // Asked with the phone's save as it is at the call, not as it was when the building was bought.
  int32_t priceOf(const char* id) { return record<ProtoBuilding>(id).GetCost(*definitions.get({}, {}), phone.blob()); }
  int32_t coinsOfAllTasks() {  // if one is left, and pays kTaskReward
    return record<ProtoDailyTaskReward>(kTaskReward).grant.at(0).amount + CompleteDailyTask::kBonusCoins;
  }

  // The tile indices of the plots that were empty at the start. The position in this list is the
  // plot number used by all helpers.
  std::vector<int32_t> plots;
  // The last seed given to a tile.
  int32_t seed = 0;
  int32_t paidCoins = 0;  // by the last errand, or by the tasks of a day
};

// An empty plot as `buildingIds` writes it, with the space at the end.
const std::string kNothing = std::string(TileData::kEmptyPlotId) + " ";

// The steps run in the order of the fields. Only `before` may be empty, as the others are called
// without a check. The name becomes part of the test's name, so it must be unique and made of
// letters, digits or underscores.
struct Case {
  const char* caseName;
  std::function<void(Town&)> before, phone, tablet, after;
};
// Without this, gtest would print the bytes of the struct when a case fails.
void PrintTo(const Case& test, std::ostream* out) { *out << test.caseName; }

class LateAction : public testing::TestWithParam<Case> {};

// Both devices start from the same save. The phone acts first but unheard, the tablet acts and
// reaches the server before it, and then the phone's older actions arrive. Only after both know
// everything does the case look at the result.
TEST_P(LateAction, DoesNotUndoWhatAnotherDeviceHasDone) {
  const Case& test = GetParam();
  Town town;
  if (test.before) test.before(town);
  town.syncBoth();
  // Each step gets a time of its own. Cases that count income have to include these two minutes:
  // 60 seconds before the phone acts, and 60 before the tablet does.
  town.clock->advance(60.0);
  test.phone(town);
  town.clock->advance(60.0);
  test.tablet(town);
  // The tablet must be first at the server, or the phone's actions would not be late.
  town.tablet.processor().SynchronizeAsync().value();
  town.phone.kill(), town.phone.start();  // the actions come from its files
  const SyncResult result = town.phone.processor().SynchronizeAsync().value();
  // An action that no longer applies may be refused, but the loss must stay below the severity
  // that the player is told about.
  EXPECT_LT(LossOf(result.GetTransactionResults(SyncOperationMask::All)).Severity, ProgressLossSeverity::Major)
      << "the player would read that progress is lost: " << result.ToString();
  // Brings the result of the late actions to the tablet as well.
  town.syncBoth();
  test.after(town);
  // Whatever the case was about, both devices must end with the save that the server stores, and
  // with nothing left to send.
  for (kit::Device* device : {&town.phone, &town.tablet}) {
    EXPECT_EQ(device->blob().ComputeChecksum(), town.storedChecksum());
    EXPECT_TRUE(device->processor().Batcher.BatchList.Batches.empty());
  }
}

// What the player does on both devices counts once.
Case onBoth(const char* name, std::function<void(Town&)> before, std::function<void(Town&, kit::Device&)> act,
            std::function<void(Town&)> after) {
  // `act` is copied into both steps, and gets the device as an argument so that the two cannot
  // differ.
  return {name, std::move(before), [act](Town& t) { act(t, t.phone); }, [act](Town& t) { act(t, t.tablet); },
          std::move(after)};
}

const Case kCases[] = {
    {"HouseOnATakenPlot", [](Town& t) { t.earn(t.phone, "Coin", 1000); },
     [](Town& t) { t.build(t.phone, 0, kHome), t.build(t.phone, 1, kHome); },
     [](Town& t) { t.build(t.tablet, 0, kShop); },
     [](Town& t) {
       // The phone's first house finds the shop on its plot and is dropped, while the second, sent
       // with it, is still built.
       EXPECT_EQ(t.buildingIds(0, 2), std::string(kShop) + " " + kHome + " ");
       // 300 coins from the start and 1000 earned make 1300. One shop and one house are paid from
       // them, not two houses.
       EXPECT_EQ(t.amountOf("Coin"), 1300 - t.priceOf(kShop) - t.priceOf(kHome))
           << "buildings that were not built cost nothing";
     }},
    {"MovedHouse",
     [](Town& t) {
       const auto site = t.newBuilding(kBetterHome);
       // 90 seconds lie between the two steps: after 60 the phone still moves a building site, and
       // after 120 the tablet finds it finished.
       site->ConstructionTime = t.now().plusSeconds(90);
       t.placeTiles(t.phone, {{0, t.newBuilding(kBetterHome)}, {1, site}});
       t.setPopulation(t.phone, 1, 4);
     },
     [](Town& t) { t.move(t.phone, 0, 2), t.move(t.phone, 1, 3); },
     [](Town& t) {
       // Takes the plot to which the phone has moved its first house, so that house has to stay on
       // plot 0.
       t.build(t.tablet, 2, kShop);
       // The tablet finishes, turns, fills and paints the house on plot 1, which the phone has
       // already moved to plot 3 in its own save.
       const auto finished = t.at(t.tablet, 1).Clone();
       finished->ConstructionTime = {}, finished->Rotation = 3, finished->Population = 11;
       t.placeTiles(t.tablet, {{1, finished}});
       t.tablet.run<PaintBuilding>("0", TileCoordinates(t.plots[1]).x, TileCoordinates(t.plots[1]).y, "red");
     },
     [](Town& t) {
       // Plot 0 keeps its house, plot 1 is empty, the shop stands on plot 2, and the second house
       // has arrived on plot 3.
       EXPECT_EQ(t.buildingIds(0, 4), std::string(kBetterHome) + " " + kNothing + kShop + " " + kBetterHome + " ");
       // The late move may bring only the new place. The phone's copy of the tile still has the
       // "random" palette, 4 people and a construction time, and would overwrite all that the
       // tablet did.
       EXPECT_EQ(t.at(t.phone, 3).PaletteId, "red");
       EXPECT_EQ(t.at(t.phone, 3).Population, 11) << "people have moved in meanwhile";
       EXPECT_EQ(t.at(t.phone, 3).Rotation, 3);
       EXPECT_TRUE(t.at(t.phone, 3).ConstructionTime.isNone()) << "it would be built again";
     }},
    {"MoveOfAMergedHouse", [](Town& t) { t.build(t.phone, 0, kHome), t.build(t.phone, 1, kHome); },
     [](Town& t) { t.move(t.phone, 1, 2); },
     [](Town& t) {
       // Uses up the house that the phone has moved to plot 2. The late move must not bring it
       // back there, so both plots stay empty beside the better house.
       t.merge(t.tablet, kHome, {0, 1});
     },
     [](Town& t) { EXPECT_EQ(t.buildingIds(0, 3), kBetterHome + (" " + kNothing) + kNothing); }},
    onBoth(
        "SameMerge",
        [](Town& t) {
          // The third house takes no part. It would show if the repeated merge looked for another
          // partner.
          for (int i = 0; i < 3; ++i) t.build(t.phone, i, kHome);
        },
        [](Town& t, kit::Device& device) {
          t.merge(device, kHome, {0, 1});
        },
        [](Town& t) { EXPECT_EQ(t.buildingIds(0, 3), kBetterHome + (" " + kNothing) + kHome + " "); }),
    {"LandmarkPlacedTwice",
     [](Town& t) {
       // There is a single landmark in the storage, and both devices place it. The tablet's on
       // plot 4 is first at the server, so the phone's on plot 0 must give way.
       t.syncBoth();
       t.server.edit(t.player, [](PlayerBlob& blob) { blob.Storage.Set(kLandmark, 1); });
     },
     [](Town& t) { t.build(t.phone, 0, kLandmark); }, [](Town& t) { t.build(t.tablet, 4, kLandmark); },
     [](Town& t) { EXPECT_EQ(t.buildingIds(0, 1) + t.buildingIds(4, 5), kNothing + kLandmark + " "); }},
    {"UncountedLandmark",
     {},
     [](Town& t) { t.build(t.phone, 0, kLandmark); },
     [](Town& t) { t.addMarker(t.tablet); },
     [](Town& t) { EXPECT_EQ(t.buildingIds(0, 1), kLandmark + std::string(" ")) << "the phone had accepted it"; }},
    {"AnimalsOfAMovedPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.collectDucks(t.phone, 5); },
     [](Town& t) { t.move(t.tablet, 0, 4); },
     [](Town& t) {
       // Five ducks were collected at plot 0, but the park stands on plot 4 by now. They must
       // follow it, and must not count for the empty plot.
       EXPECT_EQ(t.at(t.phone, 4).Xp, 5);
       EXPECT_EQ(t.at(t.phone, 0).Xp, 0);
     }},
    {"MovedPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.move(t.phone, 0, 4); },
     [](Town& t) { t.collectDucks(t.tablet, 5); },
     [](Town& t) {
       // The other way round: the tablet's five ducks are already stored when the phone's move
       // arrives. The phone moved a park without ducks, and its copy must not wipe them out.
       EXPECT_EQ(t.at(t.phone, 4).Xp, 5);
       EXPECT_EQ(t.at(t.phone, 4).CritterId, "critter_duck");
     }},
    onBoth(
        "GrownPark", [](Town& t) { t.plantPark(), t.collectDucks(t.phone, 8); },
        [](Town& t, kit::Device& device) {
          // Eight ducks are enough for one step, and both devices take it. The park must end one
          // step higher, with the second request changing nothing.
          const TileCoordinates park(t.plots[0]);
          EXPECT_TRUE(device.run<UpgradeBuilding>("0", park.x, park.y)->IsSuccess());
        },
        [](Town& t) { EXPECT_EQ(t.buildingIds(0, 1), "BuildingPark_1 "); }),
    {"AnimalsOfAGrownPark", [](Town& t) { t.plantPark(); }, [](Town& t) { t.collectDucks(t.phone, 5); },
     [](Town& t) {
       // The tablet's eight ducks are used for growing. The phone's five arrive afterwards and
       // count for the grown park, which therefore ends with 5.
       t.collectDucks(t.tablet, 8);
       const TileCoordinates park(t.plots[0]);
       EXPECT_TRUE(t.tablet.run<UpgradeBuilding>("0", park.x, park.y)->IsSuccess());
     },
     [](Town& t) { EXPECT_EQ(t.at(t.phone, 0).Xp, 5); }},
    {"Page",
     [](Town& t) {
       for (const char* item : {"Coin", "EPGreen"}) t.earn(t.phone, item, 2000);
     },
     [](Town& t) {
       // Both devices complete the same page, and the phone's request comes second.
       EXPECT_TRUE(t.phone.run<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.now())->IsSuccess());
     },
     [](Town& t) {
       t.tablet.run<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.now());
       // Earned after the page, so it belongs to the next one. The late request must not take it.
       t.earn(t.tablet, "EPGreen", 70);
     },
     [](Town& t) {
       EXPECT_EQ(t.phone.blob().ProjectScheduleProgress["ScheduleGreen"], 1);
       EXPECT_EQ(t.amountOf("EPGreen"), 70);
       // 300 coins from the start and 2000 earned, less the price of the page once.
       EXPECT_EQ(t.amountOf("Coin"), 2300 - t.record<ProtoProject>("ProjectWindowBoxes").GoldCost);
     }},
    {"PageOfPaidHours",
     [](Town& t) {
       // Six an hour is one in ten minutes, so the 25 that the phone reports are far more than the
       // city's own income in that time.
       t.phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPGreen", 6}}, t.now());
       t.earn(t.phone, "Coin", 2000);
     },
     [](Town& t) {
       t.clock->advance(600.0);
       // The page needs these. The tablet is later paid for the same minutes and reaches the
       // server first, yet the page that the phone has shown as complete must stay so.
       t.earn(t.phone, "EPGreen", 25);
       EXPECT_TRUE(t.phone.run<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.now())->IsSuccess());
     },
     &Town::openTheTablet, [](Town& t) { EXPECT_EQ(t.phone.blob().ProjectScheduleProgress["ScheduleGreen"], 1); }},
    {"Errand", &Town::hireBaker, &Town::finishErrand, [](Town& t) { t.sendOnErrand(t.tablet); },
     [](Town& t) {
       // The phone's errand is paid once, and its late end must not remove the one that the tablet
       // has started since.
       EXPECT_EQ(t.amountOf("Coin"), 300 + t.paidCoins);
       EXPECT_EQ(t.phone.blob().CitizenActions.Count(), 1) << "the tablet's errand still waits for a tap";
     }},
    {"RoofOfAFullPurse", &Town::fillRoofAndPurse, &Town::collectWhatFits,
     [](Town& t) {
       // Spending leaves 250 in the purse. The 1000 coins of the roof were collected on both
       // devices and may count only once, so purse and roof hold 1250 together.
       t.earn(t.tablet, "Coin", -2000);
       t.collectRoof(t.tablet, 0);
     },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 250 + 1000); }},
    {"RoofOfAPurseWithRoomByNow", &Town::fillRoofAndPurse, &Town::collectWhatFits,
     [](Town& t) { t.earn(t.tablet, "Coin", -2000); }, [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 250 + 1000); }},
    {"RoofAfterALostRest",
     [](Town& t) {
       t.fillRoofAndPurse();
       // The 750 coins that do not fit are not reported this time. They must not turn up later,
       // when another rest is reported.
       t.collectRoof(t.phone, 0);
       t.putCoinsOnRoof(t.phone, 0, 1000, false);
     },
     [](Town& t) {
       // The purse is full, so none of the 1000 new coins fit and all are reported back. The sum
       // is the full purse and 1000, without the 750 from before.
       t.collectRoof(t.phone, 0);
       t.putCoinsOnRoof(t.phone, 0, 1000, true);
     },
     [](Town& t) { t.putCoinsOnRoof(t.tablet, 1, 10, true); },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), CollectBank::kMaxGold + 1000); }},
    {"SurplusOfAFullPurse", &Town::fillRoofAndPurse,
     [](Town& t) {
       t.collectRoof(t.phone, 0);
       t.leaveSurplus(t.phone, 0);
       // Already on the phone, before anything is sent, the 250 are in the purse and the other 750
       // on the roof.
       EXPECT_EQ(t.coinsWithRoof(0), CollectBank::kMaxGold + 750);
     },
     [](Town& t) {
       // The purse stood 250 below the limit. Less 2000 and with the 1000 from the roof it is 1250
       // below, which is the expected limit - 2000 + 750.
       t.earn(t.tablet, "Coin", -2000);
       t.collectRoof(t.tablet, 0);
     },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), CollectBank::kMaxGold - 2000 + 750); }},
    {"SurplusOfAPurseThatWasFilledMeanwhile",
     [](Town& t) {
       t.build(t.phone, 0, kHome);
       // A prize of 100 coins waits at the fair on both devices.
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"Coin", 100}});
     },
     [](Town& t) {
       // The phone has room for the prize, so its report of a surplus has nothing to put on the
       // roof. At the server the tablet has filled the purse by then, and the 100 coins must go to
       // the roof instead.
       t.phone.run<AcknowledgeMinigameResult>("0", "Pachinko", t.now());
       t.leaveSurplus(t.phone, 0);
     },
     [](Town& t) { t.earn(t.tablet, "Coin", CollectBank::kMaxGold); },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), CollectBank::kMaxGold + 100); }},
    {"SurplusAtAClearedBuilding", &Town::fillRoofAndPurse,
     [](Town& t) {
       t.collectRoof(t.phone, 0);
       t.leaveSurplus(t.phone, 0);
     },
     [](Town& t) {
       // Takes away the building on whose roof the rest should lie. Its refund goes into the same
       // purse and uses up part of the 250 places, so just as many more coins are left over.
       t.placeTiles(t.tablet, {{0, t.newEmptyPlot()}});
     },
     [](Town& t) {
       // With no building at hand the rest stays in the save, counted but not collectable on a
       // roof.
       EXPECT_EQ(RewardSurplus::Of(t.phone.blob()), 750 + t.priceOf(kHome))
           << "with the refund; they wait for another building";
     }},
    {"RoofOfPrizes",
     [](Town& t) {
       t.phone.run<RefreshDailyTasks>(t.now());
       t.fillRoofAndPurse();
       // Leaves a full purse and 750 coins on the roof, which the result below starts from.
       t.collectWhatFits();
       t.earn(t.phone, "Coin", 50);  // lost, as the purse is full
       t.syncBoth();
       t.server.edit(t.player, [](PlayerBlob& blob) {
         // All tasks count as collected except the first, which is finished and pays a known
         // reward. Collecting it also opens the chest for all tasks.
         for (const auto& task : blob.DailyTasks) task->Collected.SetValue(true);
         DailyTaskData& last = *blob.DailyTasks[0];
         last.Collected.SetValue(false);
         last.Progress.SetValue(last.Requirement);
         last.RewardId = kTaskReward;
       });
     },
     [](Town& t) {
       // The task first, then -1 for the chest, which depends on it.
       for (const int32_t task : {0, -1}) t.phone.run<CompleteDailyTask>(task, t.now());
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"Coin", 100}});
       t.phone.run<AcknowledgeMinigameResult>("0", "Pachinko", t.now());
       t.phone.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::BALLOON_TAP,
                                        std::vector<CurrencyPair>{{"Coin", 30}}, t.now());
       // Ordinary coins for the roof. They must stay apart from the reward reported next, and
       // count in addition to it.
       t.putCoinsOnRoof(t.phone, 0, 7, false);
       // The purse is full, so none of the prizes fit: task and chest, 100 from the fair and 30
       // from the balloon all come back in one report.
       t.putCoinsOnRoof(t.phone, 0, t.coinsOfAllTasks() + 100 + 30, true);
     },
     [](Town& t) {
       // Empties the purse and takes the same task and chest. These two must count once over both
       // devices, while the fair and the balloon were only on the phone.
       t.earn(t.tablet, "Coin", -CollectBank::kMaxGold);
       for (const int32_t task : {0, -1}) t.tablet.run<CompleteDailyTask>(task, t.now());
     },
     [](Town& t) { EXPECT_EQ(t.coinsWithRoof(0), 750 + 7 + t.coinsOfAllTasks() + 100 + 30); }},
    {"TasksOfADayBegunTwice", [](Town& t) { t.phone.run<RefreshDailyTasks>(t.now()); },
     [](Town& t) {
       // Moves the shared clock, so the tablet begins the same new day after the phone.
       t.clock->advance(kDay);
       t.phone.run<RefreshDailyTasks>(t.now());
     },
     [](Town& t) {
       t.tablet.run<RefreshDailyTasks>(t.now());
       t.finishTasks(t.tablet);
       // The phone's late start of that day must not replace these tasks, or the prizes could be
       // collected again.
       EXPECT_GT(t.collectDailyTasks(t.tablet), 0);
     },
     [](Town& t) {
       // The tablet's collected task is still marked when the phone's refresh has arrived.
       const auto& tasks = t.phone.blob().DailyTasks;
       EXPECT_TRUE(std::ranges::any_of(tasks, [](const auto& task) { return task->Collected.Value(); }));
     }},
    {"PrizeOfYesterday", [](Town& t) { t.phone.run<RefreshDailyTasks>(t.now()); },
     [](Town& t) {
       t.finishTasks(t.phone);
       // With an empty purse the prize surely has room, and the result can be compared with
       // `paidCoins` directly.
       t.earn(t.phone, "Coin", -t.amountOf("Coin"));
       EXPECT_GT(t.collectDailyTasks(t.phone), 0);
       EXPECT_GT(t.paidCoins, 0);
     },
     [](Town& t) {
       // The day of the prize is over at the server when the phone reports it, and its tasks have
       // been replaced.
       t.clock->advance(kDay);
       t.tablet.run<RefreshDailyTasks>(t.now());
     },
     [](Town& t) { EXPECT_GE(t.amountOf("Coin"), t.paidCoins) << "the phone has already shown these coins"; }},
    {"ChestOfYesterday",
     [](Town& t) {
       t.phone.run<RefreshDailyTasks>(t.now());
       t.syncBoth();
       t.server.edit(t.player, [](PlayerBlob& blob) {
         // Leaves only the chest to take.
         for (const auto& task : blob.DailyTasks) task->Collected.SetValue(true);
       });
     },
     [](Town& t) { EXPECT_TRUE(t.phone.run<CompleteDailyTask>(-1, t.now())->IsSuccess()); },
     [](Town& t) {
       // Both devices take the chest of the same day. The tablet then begins the next day, so the
       // server can no longer tell from the current tasks that the phone's chest was paid.
       EXPECT_TRUE(t.tablet.run<CompleteDailyTask>(-1, t.now())->IsSuccess());
       t.clock->advance(kDay);
       t.tablet.run<RefreshDailyTasks>(t.now());
     },
     [](Town& t) { EXPECT_EQ(t.amountOf("Coin"), 300 + CompleteDailyTask::kBonusCoins); }},
    {"PrizeOfAnotherSeason", [](Town& t) { t.phone.run<RefreshDailyTasks>(t.now()); },
     [](Town& t) {
       t.finishTasks(t.phone);
       t.earn(t.phone, "Coin", -t.amountOf("Coin"));
       EXPECT_GT(t.collectDailyTasks(t.phone), 0);
       EXPECT_GT(t.paidCoins, 0);
     },
     [](Town& t) {
       // Long enough that the phone's day lies outside the 89 days marked below.
       t.clock->advance(100 * kDay);
       t.server.edit(t.player, [&](PlayerBlob& blob) {
         // Marks the first task as paid on each of the last 89 days. The phone's day, about 100
         // days back, is not among them, so its prize must still be paid.
         for (int32_t day = 1; day < 90; ++day) PaidTasks::MarkPaid(blob, PaidTasks::DayOf(t.now()) - day, 0);
       });
       t.tablet.processor().PullAsync().value();
       t.tablet.run<RefreshDailyTasks>(t.now());
     },
     [](Town& t) { EXPECT_GE(t.amountOf("Coin"), t.paidCoins); }},
    {"Hours",
     [](Town& t) {
       // 3600 an hour is one a second, so the amount can be read as paid seconds.
       t.phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}}, t.now());
       t.earn(t.phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.clock->advance(4 * 3600.0);
       t.phone.run<CollectBank>("0", t.now());
     },
     [](Town& t) {
       // The tablet collects what the phone has collected too, and once more after an hour. The
       // seconds from the start are 60 + 14400 + 60 + 3600 = 18120, which is 5 * 3600 + 120, each
       // paid once.
       t.tablet.run<CollectBank>("0", t.now());
       t.clock->advance(3600.0);
       t.syncBoth();
       t.tablet.run<CollectBank>("0", t.now());
     },
     [](Town& t) { EXPECT_EQ(t.amountOf("EPWhite"), 5 * 3600 + 120); }},
    {"MinutesOfAnAbsence",
     [](Town& t) {
       // One `EPWhite` a second and one coin a minute.
       t.phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}, {"Coin", 60}}, t.now());
       t.earn(t.phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.clock->advance(600.0);
       t.earn(t.phone, "EPWhite", 600);
       // The city has no income of this kind, so it must be added in full and not be taken for
       // part of an absence that the tablet was paid for.
       t.earn(t.phone, "Marker", 1);
       t.putCoinsOnRoof(t.phone, 0, 10, false);
     },
     &Town::openTheTablet,
     [](Town& t) {
       // 60 + 600 + 60 + 600 seconds make 1320. The tablet was paid for all of them, so the
       // phone's 600 are already contained.
       EXPECT_EQ(t.amountOf("EPWhite"), 2 * 600 + 120);
       // The same 1320 seconds are 22 minutes, hence 22 coins besides the 300 from the start. The
       // 10 that the phone put on the roof are among them.
       EXPECT_EQ(t.coinsWithRoof(0), 300 + 2 * 10 + 2);
       EXPECT_EQ(t.amountOf("Marker"), 1) << "no city earns that while the player is away";
     }},
    {"MinutesOfAnOldAbsence",
     [](Town& t) {
       t.phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", 3600}}, t.now());
       t.earn(t.phone, "EPWhite", 0);
     },
     [](Town& t) {
       t.clock->advance(600.0);
       t.earn(t.phone, "EPWhite", 600);
     },
     [](Town& t) {
       // Many payments lie between the phone's ten minutes and their arrival. The server must
       // still know that they were paid: 60 + 600 + 60 + 50 * 600 = 30720 seconds in all.
       for (int i = 0; i < 50; ++i) {
         t.openTheTablet();
       }
     },
     [](Town& t) { EXPECT_EQ(t.amountOf("EPWhite"), 51 * 600 + 120); }},
    {"Income", nullptr,
     [](Town& t) {
       t.phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"Coin", 100}}, t.now());
     },
     [](Town& t) {
       // The later of two settings. The phone's 100 arrives last but is older, so it must not
       // replace it.
       t.tablet.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"Coin", 200}}, t.now());
     },
     [](Town& t) { EXPECT_EQ(t.phone.blob().Cities["0"]->AverageCurrencyPerHour["Coin"], 200); }},
    {"Winnings",
     [](Town& t) {
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 50}});
     },
     [](Town& t) {
       // A result names all that lies on the board, so 50 has become 70 and not 120. The tablet
       // takes the 50 it knows, and the phone's late report may add only the missing 20.
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 70}});
       t.phone.run<AcknowledgeMinigameResult>("0", "Pachinko", t.now());
     },
     [](Town& t) { t.tablet.run<AcknowledgeMinigameResult>("0", "Pachinko", t.now()); },
     [](Town& t) { EXPECT_EQ(t.amountOf("EPPink"), 70); }},
    {"Greeting", [](Town& t) { t.addGreetings(2); }, [](Town& t) { t.seeGreeting(t.phone); },
     [](Town& t) { t.seeGreeting(t.tablet); }, [](Town& t) { EXPECT_EQ(t.greetingCount(), 1u); }},
    {"GreetingBeforeTheNext", [](Town& t) { t.addGreetings(1); }, [](Town& t) { t.seeGreeting(t.phone); },
     [](Town& t) {
       // The list now holds the greeting that the phone has seen and an equal new one. The late
       // acknowledgement may remove just one of them.
       t.server.edit(t.player, [&](PlayerBlob& blob) {
         blob.Cities["0"]->VisitData.Set(t.plots[0], std::make_shared<std::vector<TileVisit>>(2, TileVisit(7, "like")));
       });
     },
     [](Town& t) { EXPECT_EQ(t.greetingCount(), 1u); }},
    {"Fair", nullptr,
     [](Town& t) {
       // Both devices play at the same fair from an empty board. Prizes of the same kind add up,
       // 20 + 50 = 70, but the start day is no prize and must stay 2300.
       t.phone.run<SetMinigameResult>(
           0, "0", "Pachinko",
           std::vector<MinigameResult>{{SetMinigameResult::kStartDayId, 2300}, {"EPPink", 20}, {"Coin", 3}});
     },
     [](Town& t) {
       t.tablet.run<SetMinigameResult>(
           0, "0", "Pachinko",
           std::vector<MinigameResult>{{SetMinigameResult::kStartDayId, 2300}, {"EPPink", 50}, {"EPWhite", 4}});
     },
     [](Town& t) {
       const auto& fair = *t.phone.blob().Minigames["Pachinko"];
       EXPECT_EQ(fair.at(SetMinigameResult::kStartDayId).Value(), 2300) << "the day decides which prizes the board has";
       EXPECT_EQ(fair.at("EPPink").Value(), 70);
       EXPECT_TRUE(fair.contains("Coin") && fair.contains("EPWhite")) << "what only one of the phones has won";
     }},
    {"Trophy", nullptr, [](Town& t) { t.phone.run<AcknowledgeContest>(5, 1, t.now()); },
     [](Town& t) {
       // The phone's contest 5 is acknowledged on the tablet too, followed by 6.
       for (const int contest : {5, 6}) t.tablet.run<AcknowledgeContest>(contest, 1, t.now());
     },
     [](Town& t) {
       // One trophy for each contest, not three. The last acknowledged contest must not fall back
       // to 5 when the phone's action arrives.
       EXPECT_EQ(t.phone.blob().GetStorageAmount(AcknowledgeContest::Trophy), 2);
       EXPECT_EQ(t.phone.blob().ContestAck, 6);
     }},
    onBoth(
        "Land", nullptr, [](Town&, kit::Device& device) { device.run<UnlockLandSubdivision>("0", "meadow"); },
        [](Town& t) { EXPECT_EQ(t.phone.blob().Cities["0"]->UnlockedSubdivisions.Count(), 1); }),
    onBoth(
        "Milestone", nullptr, [](Town&, kit::Device& device) { device.run<AddMilestoneStatFlag>("first merge"); },
        [](Town& t) { EXPECT_EQ(t.phone.blob().Flags["first merge"], 1); }),
    onBoth(
        "Caps", nullptr, [](Town&, kit::Device& device) { device.run<UpgradeCaps>("0"); },
        [](Town& t) { EXPECT_EQ(t.phone.blob().Flags["MaxCaps"], 1); }),
    onBoth(
        "Chest",
        [](Town& t) {
          t.syncBoth();
          // The chest is granted once, and both devices open it.
          t.server.edit(t.player, [](PlayerBlob& blob) { blob.GrantedChests.Add("PouchOfGoldChest"); });
        },
        [](Town& t, kit::Device& device) { device.run<ChestClaim>("PouchOfGoldChest", t.now()); },
        [](Town& t) {
          const auto& chest = t.record<ProtoChestLootTable>("PouchOfGoldChest").FixedDrops.at(0);
          const int32_t gold = t.definitions.get({}, {})->SettingAsInt(NewPlayer::Setting_Initial_Grant_Master);
          // The gold of a new player and one chest on top.
          EXPECT_EQ(t.amountOf("gold"), gold + chest.Amount);
        }),
    onBoth(
        "Delivery", nullptr,
        [](Town& t, kit::Device& device) {
          // Each device starts the quest from its own save, and earns enough of three goods to
          // deliver it.
          device.run<StartDynamicQuest>(*t.definitions.get({}, {}), device.blob());
          for (const char* item : {"Coin", "EPGreen", "EPYellow"}) t.earn(device, item, 100);
          EXPECT_TRUE(device.run<CompleteDynamicQuest>(device.blob(), t.now())->IsSuccess());
        },
        [](Town& t) { EXPECT_EQ(t.phone.blob().CompletedDynamicQuests.size(), 1u); }),
    onBoth(
        "PlayedGame",
        [](Town& t) {
          t.phone.run<RefreshDailyTasks>(t.now());
          t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 50}});
          t.syncBoth();
          t.server.edit(t.player, [](PlayerBlob& blob) {
            blob.DailyTasks[0]->GoalId = "task_fair_hard";
            // High enough that one game does not finish the task, so a game counted twice would
            // show as 2.
            blob.DailyTasks[0]->Requirement = 9;
          });
        },
        [](Town& t, kit::Device& device) { device.run<AcknowledgeMinigameResult>("0", "Pachinko", t.now()); },
        [](Town& t) { EXPECT_EQ(t.phone.blob().DailyTasks[0]->Progress.Value(), 1); }),
    {"Choices", [](Town& t) { t.build(t.phone, 0, kHome); },
     [](Town& t) { t.makeChoices(t.phone, 1, "Ann", "en", "red"); },
     [](Town& t) {
       // A full day lies between the choices, and the older ones arrive last. All of the tablet's
       // must remain.
       t.clock->advance(kDay);
       t.makeChoices(t.tablet, 2, "Bea", "fr", "blue");
     },
     [](Town& t) {
       const PlayerBlob& blob = t.phone.blob();
       EXPECT_EQ(blob.Flags["card"], 2);
       EXPECT_EQ(blob.LastSeenRank[5], 2);
       EXPECT_EQ(blob.PlayerName.Value(), "Bea");
       EXPECT_EQ(blob.Locale.Value(), "fr");
       EXPECT_EQ(t.at(t.phone, 0).PaletteId, "blue");
       // Half a day back lies between the two sessions, so only the tablet's time passes.
       EXPECT_GT(blob.SessionInfo.SessionTimestamp.Value(), t.now().plusSeconds(-kDay / 2))
           << "the sessions of a later day count";
     }},
    {"NewPage",
     [](Town& t) {
       for (const char* item : {"Coin", "EPGreen"}) t.earn(t.phone, item, 2000);
     },
     [](Town& t) { t.phone.run<ViewProject>("ScheduleGreen"); },
     [](Town& t) {
       // Opens a new page, while the phone's late `ViewProject` was about the page before. It must
       // not mark the new one as seen.
       EXPECT_TRUE(t.tablet.run<CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", t.now())->IsSuccess());
     },
     [](Town& t) {
       EXPECT_TRUE(t.phone.blob().NewProjects.contains("ScheduleGreen")) << "the player has not seen it";
     }},
    {"FairWithOtherPrizes",
     [](Town& t) {
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPGreen", 9}});
     },
     [](Town& t) {
       // The new result no longer has the green prize. When it arrives late it must replace the
       // board that both knew, not be merged with it.
       t.phone.run<SetMinigameResult>(0, "0", "Pachinko", std::vector<MinigameResult>{{"EPPink", 1}});
     },
     [](Town& t) { t.addMarker(t.tablet); },
     [](Town& t) { EXPECT_EQ(t.phone.blob().Minigames["Pachinko"]->keys(), std::vector<std::string>{"EPPink"}); }},
};

INSTANTIATE_TEST_SUITE_P(Actions, LateAction, testing::ValuesIn(kCases),
                         [](const auto& info) { return info.param.caseName; });

// Starts from all names in `kit::actionsToChoose()` and strikes out the exempted ones and those
// that a case covers. A new action without a case is left over and fails the test.
TEST(LateActions, AreTestedForEachActionThatCouldUndoSomething) {
  std::set<std::string, std::less<>> untested;
  for (const std::string_view name : kit::actionsToChoose()) untested.emplace(name);
  // These only add something, begin something that exists only once, or are tested by `TwoPhones`. A late rating at
  // worst asks the player once more, and no screen trains citizens.
  for (const char* name : {"AcceptTermsOfService", "AdvancePopulation", "AppRating", "BuyInventoryItem", "CompleteFTUE",
                           "ConsumeCityVisits", "EmitPopulation", "EnsureFTUEFlagsSet", "GrantPurchasedGoods",
                           "NewCity", "NewPlayer", "TrainCitizen", "VisitCity", "WanderCitizen"})
    EXPECT_EQ(untested.erase(name), 1u) << name;
  for (const Case& test : kCases) {
    // Runs only the first half of each case. What `before` did has been sent by then, so just the
    // actions of the `phone` step count as tested late, and those used only on the tablet do not.
    Town town;
    if (test.before) test.before(town);
    town.syncBoth();
    town.clock->advance(60.0);
    test.phone(town);
    for (const TransactionPtr& action : town.phone.processor().Batcher.AllTransactions())
      untested.erase(base::shortName(typeid(*action)));
  }
  std::string missing;
  for (const std::string& name : untested) missing.append(name).append(" ");
  EXPECT_EQ(missing, "") << "Add a case to `kCases`, or name the action above if it can undo and repeat nothing.";
}

// The player has collected the prizes of a day, and turns the clock back. Later the same day begins again.
TEST(ChangedClock, PaysThePrizesOfADayOnce) {
  Town town;
  kit::Device& phone = town.phone;
  phone.run<RefreshDailyTasks>(town.now());
  town.finishTasks(phone);
  // The number of paid tasks, not of coins.
  const int32_t paid = town.collectDailyTasks(phone);
  EXPECT_GT(paid, 0);
  town.syncBoth();
  town.moveClock({-3 * base::TimeSpan::kDay});
  town.syncBoth();
  // The clock moves on by 0 and then by 3 days, so the second round is back on the day of the
  // prizes.
  for (const int64_t days : {0, 3}) {
    town.clock->advance(static_cast<double>(days * kDay));
    phone.run<RefreshDailyTasks>(town.now());
    // Three days earlier nothing has been collected. Back on the paid day, as many tasks as were
    // paid must show as collected, with full progress, so they cannot pay again.
    const auto collected = std::ranges::count_if(phone.blob().DailyTasks, [](const auto& task) {
      return task->Collected.Value() && task->Progress.Value() == task->Requirement;
    });
    EXPECT_EQ(collected, days == 0 ? 0 : paid) << days << " days later";
  }
}

// A town that earns one `EPWhite` a second, so amounts are paid seconds. The bank is collected
// before both devices synchronize, which gives them the same starting point.
struct EarningTown : Town {
  static constexpr int32_t kHour = 3600;
  EarningTown() {
    phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"EPWhite", kHour}}, now());
    collectBank();
    syncBoth();
  }
  void collectBank() { phone.run<CollectBank>("0", now()); }
};

// For weeks the phone is used every hour, and each time also the tablet, which has no connection.
TEST(LateEarnings, CountIfBothDevicesWereUsed) {
  EarningTown town;
  town.earn(town.tablet, "EPWhite", 10);
  town.syncBoth();
  const int32_t before = town.amountOf("EPWhite");
  constexpr int kTimes = 150;
  for (int i = 0; i < kTimes; ++i) {
    // Each round lasts an hour and two minutes. The hour is paid as an absence, and the two
    // minutes of play bring only 10 on each device: 3620 a round, and 543000 in 150.
    town.clock->advance(EarningTown::kHour);
    town.collectBank();
    town.clock->advance(60.0);
    town.earn(town.tablet, "EPWhite", 10);
    town.clock->advance(60.0);
    town.earn(town.phone, "EPWhite", 10);
  }
  town.syncBoth();
  EXPECT_NEAR(town.amountOf("EPWhite") - before, kTimes * (EarningTown::kHour + 20), 5);
}

// The clock is a year ahead when the phone pays for an absence. The tablet reports older actions once it is right.
TEST(ChangedClock, PaysNoYearTwice) {
  EarningTown town;
  kit::Device &phone = town.phone, &tablet = town.tablet;
  constexpr int32_t kHour = EarningTown::kHour;
  // Stays unsent on the tablet until the clock is right again.
  town.earn(tablet, "EPWhite", 1);
  town.clock->advance(8 * kHour);
  town.moveClock({365 * base::TimeSpan::kDay});
  town.collectBank();
  phone.processor().SynchronizeAsync().value();
  int32_t paid = town.amountOf("EPWhite");
  // 8760 hours of the year and 8 real ones, paid at 3600 each.
  EXPECT_NEAR(paid, (365 * 24 + 8) * kHour, 5);
  town.moveClock({-365 * base::TimeSpan::kDay});
  town.syncBoth();
  // The right time lies a year before the end of what was paid, so there is nothing to collect.
  town.collectBank();
  EXPECT_NEAR(town.amountOf("EPWhite"), paid, 5);
  town.clock->advance(kHour);
  town.earn(tablet, "EPWhite", 100);
  town.syncBoth();
  // Raises `paid` as well, because the check after this one expects the tablet's 100 to be
  // included.
  EXPECT_NEAR(town.amountOf("EPWhite"), paid += 100, 5) << "the tablet has earned this after the clock was right";
  // Even 36 hours later the city earns nothing, as these hours belong to the year already paid.
  town.clock->advance(36 * kHour);
  town.collectBank();
  EXPECT_NEAR(town.amountOf("EPWhite"), paid, 5);
}

// The clock falls back by a month, as with an empty battery. The tablet sends an older payment once it is right.
TEST(ChangedClock, PaysNoMonthTwice) {
  EarningTown town;
  kit::Device &phone = town.phone, &tablet = town.tablet;
  constexpr int32_t kHour = EarningTown::kHour;
  town.clock->advance(60.0 * kDay);
  // The older payment, which stays on the tablet while the phone collects and sends a later one.
  tablet.run<CollectBank>("0", town.now());
  town.clock->advance(kHour);
  town.collectBank();
  const int32_t paid = town.amountOf("EPWhite");
  phone.processor().SynchronizeAsync().value();
  town.moveClock({-30 * base::TimeSpan::kDay});
  // The phone hears from the server again after the clock fell back, before it collects.
  phone.processor().PullAsync().value();
  town.clock->advance(kHour);
  town.collectBank();
  EXPECT_NEAR(town.amountOf("EPWhite"), paid, 5) << "a month ago this hour was paid";
  phone.processor().SynchronizeAsync().value();
  town.moveClock({30 * base::TimeSpan::kDay});
  town.syncBoth();
  town.clock->advance(kHour);
  town.collectBank();
  // Away from the wrong month, one hour passed while the clock was behind and one after it was
  // right. Together they are the two hours since the last payment, and the tablet's old one adds
  // nothing.
  EXPECT_NEAR(town.amountOf("EPWhite"), paid + 2 * kHour, 5) << "the month was paid, but for its last two hours";
}

// An hour ahead, a hero has been sent on an errand and has come back, when the phone learns the time.
TEST(ChangedClock, PaysAnErrandOnce) {
  Town town;
  town.hireBaker();
  constexpr base::TimeSpan kAhead{base::TimeSpan::kHour};
  // Only the device's clock is ahead. The phone is restarted so that it begins with that time.
  town.clock->changeDeviceClock(kAhead);
  base::syncUtc();
  town.phone.kill(), town.phone.start();
  town.finishErrand();
  // The server's answer carries the true time, an hour earlier, so the errand now seems to lie in
  // the future. It must neither be paid again nor come back as unfinished.
  town.link.serverTime = base::utcNow().plus(-kAhead);
  town.phone.processor().PullAsync().value();
  town.syncBoth();
  EXPECT_EQ(town.amountOf("Coin"), 300 + town.paidCoins);
  EXPECT_EQ(town.phone.blob().CitizenActions.Count(), 0);
}

// A phone whose clock was days ahead pays the prizes of the day it had shown. Meanwhile the tablet has begun the
// present day.
TEST(ChangedClock, LosesNoPrize) {
  // Either the prizes are collected while the clock is wrong, or the finished tasks are sent first
  // and collected once it is right. Both are tried with a small and a large error.
  for (const bool wasSent : {false, true}) {
    for (const int64_t days : {3, 40}) {
      SCOPED_TRACE(days);
      SCOPED_TRACE(wasSent);
      Town town;
      kit::Device &phone = town.phone, &tablet = town.tablet;
      const auto collects = [&] {
        EXPECT_GT(town.collectDailyTasks(phone), 0);
        EXPECT_GT(town.paidCoins, 0);
      };
      town.syncBoth();
      town.moveClock({days * base::TimeSpan::kDay});
      phone.run<RefreshDailyTasks>(town.now());
      town.finishTasks(phone);
      // Leaves nothing but the prizes in the purse, for the comparison at the end.
      town.earn(phone, "Coin", -town.amountOf("Coin"));
      // Sending here also gives the tablet and the server the tasks of the day that has not come
      // yet.
      wasSent ? town.syncBoth() : collects();
      town.moveClock({-days * base::TimeSpan::kDay});
      if (wasSent) phone.processor().PullAsync().value();
      // The present day is begun and stored before the phone reports its prizes, so they belong to
      // a day that the server no longer shows.
      tablet.run<RefreshDailyTasks>(town.now());
      tablet.processor().SynchronizeAsync().value();
      if (wasSent) collects();
      town.syncBoth();
      // At least the coins that the phone has shown must be there.
      EXPECT_GE(town.amountOf("Coin"), town.paidCoins);
    }
  }
}

}  // namespace
}  // namespace backend
