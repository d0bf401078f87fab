/*
 * Checks that the board keeps its counts, scores, stocks and citizens in step with the save it
 * follows. Every test draws a small district as rows of characters, where the column is x and the
 * row is y, then changes the save directly, through actions or through the board, and reads the
 * board's observables. Some changes must show at once, others after reloadBoard, which starts from
 * the save again. Holds delay what is shown while the save moves on, and a visit swaps the
 * player's save for the host's until EndVisit. Many tests take a reading or clear a log first,
 * since building the district already raises events.
 */
#include "game/city/board/gameboard_model.h"

#include <gtest/gtest.h>

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/wander_citizen.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Gameboard, KnowsWhatStandsWhere) {
  // B has its origin at (2, 1) and reaches to (3, 2), so it also covers the blank in the last row.
  // The blank is therefore not among the two empty tiles.
  District city({"H#S", ".#B", ".# "});
  const GameboardModel& board = city.board;
  EXPECT_EQ(board.GetZoneCount(ZoneType::HOME), 1);
  EXPECT_EQ(board.roads.size(), 3);
  EXPECT_EQ(board.empty.size(), 2);
  EXPECT_EQ(board.GetBuildingCount(), 3);
  EXPECT_TRUE(board.AnyBuildings());
  EXPECT_EQ(board.CityScore.Value(), 25) << "a large building counts once";
  EXPECT_EQ(board.GetWithOffsets({3, 2})->Offset, TileReference::O);
  EXPECT_EQ(board.GetOriginTile({3, 2}), TileCoordinates(2, 1));
  EXPECT_EQ(
      board.GetDeliveryTargets(static_cast<int32_t>(RoutingTag::HOME) | static_cast<int32_t>(RoutingTag::SHOP)).size(),
      2);
  // 9 is 8 + 1, two tags in one number, and the name joins both.
  EXPECT_EQ(GameboardModel::GetDeliveryTargetName(9), "RoutingTag_HOMESHOP");
  EXPECT_EQ(board.OutingTargets(), (std::vector<int32_t>{District::at(2, 0)}));
}

TEST(Gameboard, AllOfALargeBuildingIsOpenOnceItIsFinished) {
  District city({"B"}, [](ContentMaker& content) {
    auto& block = content.add<ProtoBuilding>("BuildingBlock");
    block.OutingData.OutingTarget = true, block.ConstructionData.X = block.ConstructionData.Z = 2;
  });
  auto& tiles = city.device.blob().Cities["0"]->TileDict;
  const TilePtr finished = tiles[District::at(0, 0)];
  // Works on a copy, so the finished tile stays unchanged and can be put back below.
  const auto site = std::make_shared<TileData>(*finished);
  site->ConstructionTime = base::OffsetDate::utc(base::Date::of(2030, 1, 1));
  tiles.Set(District::at(0, 0), site);
  city.reloadBoard();
  // Only the origin tile is under construction, yet all four tiles are closed: the state of the
  // origin decides for the whole building.
  EXPECT_EQ(city.board.OutingTargets().size(), 0u);
  tiles.Set(District::at(0, 0), finished);  // the other tiles do not change
  EXPECT_EQ(city.board.OutingTargets().size(), 4u);
}

TEST(Gameboard, AGoalIsReachedWhenPeopleMoveInButNotAtEachStart) {
  District city({"H."}, [](ContentMaker& content) {
    // The goal is the second entry, 4 people; the first is left empty.
    content.add<ProtoPopulationMilestones>("city1_population").Milestones = {{}, {.Population = 4}};
  });
  int milestones = 0;
  const base::Subscription counting = city.board.MilestoneReached.on([&] { ++milestones; });
  auto& tiles = city.device.blob().Cities["0"]->TileDict;
  const auto moveIn = [&](int32_t x, int32_t people) {
    const auto home = std::make_shared<TileData>("BuildingHome", 1);
    home->Population = people;
    tiles.Set(District::at(x, 0), home);
  };
  moveIn(0, 3);
  city.reloadBoard();
  // 3 + 1 = 4 reaches the goal while the board is following the save, so the event is raised.
  moveIn(1, 1);
  EXPECT_EQ(milestones, 1);
  // The reload takes the population from 0 to 4 again, past the same goal. This is only a start,
  // so the count of events must stay at 1.
  city.board.Population.SetValue(0);  // as before the first start
  city.reloadBoard();
  EXPECT_EQ(city.board.Population.Value(), 4);
  EXPECT_EQ(milestones, 1);
}

TEST(Gameboard, LandAndStreetsAreNoBuildings) {
  District city({"#.", ".#"});
  EXPECT_FALSE(city.board.AnyBuildings());
  EXPECT_FALSE(city.board.AreJobsEnabled());
  // The flag is enough by itself; there is still no building.
  city.device.blob().Flags.Set("work", 1);
  EXPECT_TRUE(city.board.AreJobsEnabled());
}

TEST(Gameboard, FollowsEachChangeAndRaisesOnlyTheEventsItNeeds) {
  District city({"H#.", ".#."});
  std::vector<std::string> redrawn;
  int changes = 0;
  const auto drawing = city.board.OnChanged.on([&](TileCoordinates tile) { redrawn.push_back(tile.ToString()); });
  const auto subscription = city.board.TilesChanged.on([&] { ++changes; });
  // Building the district has already run both counters, so only the difference from here on
  // matters.
  const int rates = city.rateRuns, routes = city.routeClears;
  city.counts.clear();

  const auto shop = std::make_shared<TileData>("BuildingHome", 1);
  // A date that lies ahead makes this a building site and not a finished house.
  shop->ConstructionTime = base::OffsetDate::utc(base::Date::of(2030, 1, 1));
  city.device.blob().Cities["0"]->TileDict.Set(District::at(2, 0), shop);
  // One tile has changed, but 25 are redrawn, so the effect reaches well beyond the tile itself.
  EXPECT_EQ(redrawn.size(), 25);
  EXPECT_EQ(city.filledPlots, 1);
  EXPECT_EQ(city.rateRuns, rates) << "a building under construction earns nothing";
  // Only the finished house counts, at 5 points; the site adds nothing yet.
  EXPECT_EQ(city.board.CityScore.Value(), 5);
  EXPECT_TRUE(city.board.AnyConstructing());
  kit::acceptSave(city.device.processor());

  // Replaces the site with a finished house. The score goes from 5 to 10, and the one record that
  // is written holds the gain of 5.
  city.build(2, 0, 'H');
  EXPECT_EQ(city.board.CityScore.Value(), 10);
  ASSERT_EQ(city.counts.size(), 1);
  EXPECT_EQ(city.counts[0].genus, "10");
  EXPECT_EQ(city.counts[0].value, 5);
  EXPECT_EQ(city.rateRuns, rates + 1);
  // A house leaves the known routes as they are. Only the road built next may clear them, as it
  // opens new ways.
  EXPECT_EQ(city.routeClears, routes);
  city.build(0, 1, '#');
  EXPECT_GT(city.routeClears, routes);
  // One for the site, one for the house and one for the road.
  EXPECT_EQ(changes, 3);
}

TEST(Gameboard, ActionsThatRunAgainAreNotCountedAgain) {
  District city({"#"}, [](ContentMaker& content) {
    auto& cityRecord = content.add<ProtoCity>("city_0");
    cityRecord.Width = cityRecord.Height = 6;
  });
  // The commit is not finished when this returns. A frame must run before its result is read.
  const auto begins = city.device.processor().CommitAsync(std::make_shared<NewPlayer>());
  city.stage.frames(1);  // the board then creates a city
  ASSERT_TRUE(begins.value()->IsSuccess());
  city.build(1, 0, 'H');
  ASSERT_EQ(city.board.CityScore.Value(), 5);
  // Drops the record of the real gain, so anything found after the reload would be a second count
  // of the same house.
  city.counts.clear();
  ASSERT_TRUE(city.device.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(city.board.CityScore.Value(), 5);
  EXPECT_EQ(city.counts.size(), 0);
}

TEST(Gameboard, ShowsWhatIsEarnedWithinTheCap) {
  District city({"#"}, [](ContentMaker& content) { content.add<ProtoCityItem>("Coin"); });
  city.device.blob().Inventory.Set("Coin", 2490);
  city.reloadBoard();
  auto& coins = city.board.GetInventoryObservable("Coin");
  // The cap is 2500: 2490 + 50 would be 2540, so only 10 are added. The quest counter gets those
  // 10 too, not the 50.
  city.board.AddCurrency("Coin", 50);
  EXPECT_EQ(coins.Value(), 2500);
  EXPECT_EQ(city.board.GetDynamicQuestInventoryObservable("Coin").Value(), 10);
  // An item without a record in the content is ignored, not stored.
  city.board.AddCurrency("Unknown", 5);
  EXPECT_EQ(city.board.GetInventoryObservable("Unknown").Value(), 0);

  city.device.blob().Inventory.Set("Coin", 100);
  {
    // Pauses can overlap. The 10 and 20 coins wait until the last hold has ended, so releasing the
    // inner one still shows 100, and the end of the outer one shows 130.
    const base::Hold outer = city.board.PauseGoldAccumulation();
    base::Hold inner = city.board.PauseGoldAccumulation();
    for (const int32_t coin : {10, 20}) city.board.AddCurrency("Coin", coin);
    inner.release();
    EXPECT_EQ(coins.Value(), 100);
  }
  EXPECT_EQ(coins.Value(), 130);
  {
    const base::Hold frozen = city.board.FreezeInventory({"Coin"});
    city.device.blob().Inventory.Set("EPGreen", 3);
    EXPECT_EQ(city.board.GetInventoryObservable("EPGreen").Value(), 3)
        << "only items that fly to a counter are held back";
    // A gain is held back: the save has 150 but 130 is shown. Spending is not: going from 150 to
    // 90 takes 60 off the shown 130 and leaves 70. When the hold ends, the 90 of the save appear.
    city.device.blob().Inventory.Set("Coin", 150);
    EXPECT_EQ(coins.Value(), 130);
    const int32_t delivered = city.board.GetDynamicQuestInventoryObservable("Coin").Value();
    city.device.blob().Inventory.Set("Coin", 90);  // but coins that are spent meanwhile are gone
    EXPECT_EQ(coins.Value(), 70);
    // Freezing an item holds back its quest counter as well.
    city.device.blob().DynamicQuestInventory.Set("Coin", delivered + 20);
    EXPECT_EQ(city.board.GetDynamicQuestInventoryObservable("Coin").Value(), delivered);
  }
  EXPECT_EQ(coins.Value(), 90);
  EXPECT_EQ(city.board.GetDynamicQuestInventoryObservable("Coin").Value(),
            city.device.blob().DynamicQuestInventory["Coin"]);
}

TEST(Gameboard, CoinsThatAreLeftOnARoofWhileOthersFlyAppearAfterwards) {
  District city({"H#"}, [](ContentMaker& content) { content.add<ProtoCityItem>("Coin"); });
  const auto leave = [&](const char* item) {
    city.sim.Earnings.LeaveAtBuilding({0, 0}, item, 4);
    city.sim.Earnings.CollectAccumulatedGold();
  };
  // The green item goes first, with nothing frozen, so that something already lies on the roof
  // when the coins come.
  leave("EPGreen");
  base::Hold flies = city.board.FreezeInventory({"Coin"});
  leave("Coin");
  // The coins reach the roof only when the hold ends, so it must be released before the roof is
  // read. They must join what lies there and not replace it.
  flies.release();
  const auto* roof = city.board.TapToCollectData.TryGetValue(District::at(0, 0));
  ASSERT_TRUE(roof);
  EXPECT_EQ((*roof)->Items().valueOr("Coin", 0), 4);
  EXPECT_EQ((*roof)->Items().valueOr("EPGreen", 0), 4) << "what waited there before must stay";
}

TEST(InventoryHelper, ShowsACountOfItsOwnWhileSomethingFlies) {
  District city({"#"}, [](ContentMaker& content) { content.add<ProtoInventoryItem>("Gem").MaxInventoryCount = 9; });
  auto& save = city.device.blob().Inventory;
  save.Set("Coin", 250);
  ModelRootInventoryHelper helper(city.db);
  helper.Follow(city.board.Blob());
  std::string log;
  const auto subscription = helper.CollectionModified.on(
      [&](const auto& change) { log += change.Key + " " + std::to_string(change.SingleValue) + ", "; });
  // Shows 250 - 100 = 150. The second call changes nothing, since the item already has a count of
  // its own; otherwise 143 would appear.
  helper.StartTemporaryInventory("Coin", -100);
  helper.StartTemporaryInventory("Coin", -7);
  // The new value in the save stays hidden until EndTemporaryInventory, which then reports 260.
  save.Set("Coin", 260);
  EXPECT_EQ(helper.GetCount("Coin"), 150);
  // Only the last number, 3, is added to the count: 150 becomes 153.
  helper.Add(TempInventory{"Coin", 10, 3});
  helper.Add("EPGreen", 5);  // its counter is not held
  save.Set("EPGreen", 1);
  helper.EndTemporaryInventory("Coin");
  EXPECT_EQ(log, "Coin 150, Coin 153, EPGreen 1, Coin 260, ");
  helper.StartTemporaryInventory("Gem");
  // The item's own limit also applies to the temporary count, so 12 ends at 9.
  helper.Add("Gem", 12);
  EXPECT_EQ(helper.GetCount("Gem"), 9);
}

TEST(Gameboard, ForgetsTheOwnSaveDuringAVisit) {
  District city({"H#P"}, [](ContentMaker& content) { content.add<ProtoCityItem>("Coin"); });
  auto& coins = city.board.GetInventoryObservable("Coin");
  city.device.blob().Inventory.Set("EPGreen", 3);
  city.device.blob().Cities["0"]->AverageCurrencyPerHour.Set("Coin", 9);
  // These references are kept through the whole visit. The board must update the same observables
  // and not replace them, as whatever shows them holds on to them too.
  const auto &green = city.board.GetInventoryObservable("EPGreen"),
             &earned = city.board.GetAverageCurrencyPerHourObservable("Coin");
  EXPECT_EQ(green.Value(), 3);
  EXPECT_EQ(earned.Value(), 9);
  EXPECT_EQ(city.board.HappinessTotal.Value(), 1);
  city.device.blob().Citizens.Add(std::make_shared<CitizenData>());
  city.board.GetTapToCollectObservable(District::at(0, 0)).Set("Coin", 4);
  const auto host = std::make_shared<PlayerBlob>(0, &city.db);
  host->Inventory.Set("Coin", 7);
  const auto hostCity = std::make_shared<CityData>();
  hostCity->TileDict.Set(District::at(0, 0), std::make_shared<TileData>("BuildingRoad", 1));
  // These 30 coins are still waiting when the visit begins. Released during it, they must not be
  // added to the host's 7.
  base::Hold flying = city.board.PauseGoldAccumulation();
  city.board.AddCurrency("Coin", 30);
  city.board.Visit(sdk::Pid(int64_t{42}), host, "0", hostCity);
  flying.release();
  EXPECT_EQ(coins.Value(), 7);
  EXPECT_EQ(green.Value(), 0) << "the host has none";
  EXPECT_EQ(city.board.TapToCollectData.Count(), 0) << "the player's coins would wait on the host's houses";
  EXPECT_EQ(earned.Value(), 0) << "the host's city earns nothing";
  EXPECT_EQ(city.board.CityScore.Value(), 0);
  EXPECT_EQ(city.board.HappinessTotal.Value(), 0);
  EXPECT_FALSE(city.board.IsRoad({1, 0})) << "cars would leave the host's city";
  // The player's own save can change during the visit. Nothing of this may show until the visit
  // ends, and then all of it must: 500 coins and two citizens.
  city.device.blob().Inventory.Set("Coin", 500);
  city.device.blob().Citizens.Add(std::make_shared<CitizenData>());
  EXPECT_EQ(coins.Value(), 7);
  EXPECT_EQ(city.board.Citizens.Count(), 0);
  city.board.EndVisit();
  EXPECT_EQ(coins.Value(), 500);
  EXPECT_EQ(city.board.Citizens.Count(), 2);
  EXPECT_EQ(city.board.CityScore.Value(), 5);
}

TEST(Gameboard, AStartShowsTheTownOrLeadsBackToAnUnfinishedGame) {
  District city({"H#"}, [](ContentMaker& content) {
    content.add<ProtoNamedCoordinate>(kTownCentre).TileCoordinate = ProtoTileCoordinate{3, 4};
  });
  std::string log;
  const auto looks = city.board.LookAtRequested.on([&](float, float) { log += "look "; });
  const auto visits = city.board.UnfinishedVisitFound.on(
      [&](sdk::Pid host, const std::string&, const std::string& game) { log += host.ToString() + game + " "; });
  PlayerBlob& blob = city.device.blob();
  blob.Cities["0"]->MinigameHosts.set("PachinkoVisit", 42);
  city.reloadBoard();
  // The unfinished game is reported before the camera is asked to move. The exchange also empties
  // the log for the next check.
  EXPECT_EQ(std::exchange(log, ""), "42PachinkoVisit look ");
  blob.Cities["0"]->MinigameHosts.clear();
  // Copying the save out and back replaces its whole content, yet this is no start, so neither
  // event may be raised.
  PlayerBlob servers(0, &city.db);
  servers.CopyFrom(blob);
  blob.CopyFrom(servers);
  EXPECT_EQ(log, "") << "the camera must stay where the player is looking";
}

TEST(Gameboard, ACityThatCannotBeCreatedIsNoFault) {
  District city({"H#"});
  const auto founding = city.board.Init(city.board.Blob(), "1", {});  // refused, as after a deletion
  // Gives the refused founding time to end. Reading its value would throw if the refusal were
  // passed on as an error.
  city.stage.frames(5);
  EXPECT_NO_THROW(founding.value());
}

TEST(Gameboard, ARewardThatFliesIsNotCountedTwiceAfterAVisit) {
  District city({"H#"});
  auto& coins = city.board.GetInventoryObservable("Coin");
  city.device.blob().Inventory.Set("Coin", 100);
  {
    const base::Hold flies = city.board.FreezeInventory({"Coin"});
    // 250 coins are still flying, so 100 must be shown before and after the visit, although the
    // save already has 350.
    city.device.blob().Inventory.Set("Coin", 350);
    city.board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, &city.db), "0",
                     std::make_shared<CityData>());
    city.board.EndVisit();
    EXPECT_EQ(coins.Value(), 100);
    // A second hold on the same item begins and ends here. It must not end the first one, whose
    // reward has yet to land.
    city.board.FreezeInventory({"Coin"}).release();
    EXPECT_EQ(coins.Value(), 100) << "another reward has arrived, this one still flies";
  }
  EXPECT_EQ(coins.Value(), 350);
}

TEST(Gameboard, ScoresCitizensByLevelAndRarity) {
  District city({"#"}, [](ContentMaker& content) {
    content.add<ProtoCitizen>("Baker").RarityId = "rare";
    content.add<ProtoCitizenRarity>("rare").CityScore = {5, 8, 12};
  });
  const auto baker = [](int32_t level) {
    const auto citizen = std::make_shared<CitizenData>();
    citizen->Id = "Baker", citizen->Level = level;
    return citizen;
  };
  auto& citizens = city.device.blob().Citizens;
  // The level is the index into the scores, so level 1 gives 8 and level 2 gives 12. Level 99 lies
  // past the end and gives 0, which is why inserting it leaves 12 and removing the other citizen
  // leaves 0.
  const std::pair<std::function<void()>, int32_t> steps[] = {{[&] { citizens.Add(baker(1)); }, 8},
                                                             {[&] { citizens.Set(0, baker(2)); }, 12},
                                                             {[&] { citizens.Insert(0, baker(99)); }, 12},
                                                             {[&] { citizens.RemoveAt(1); }, 0}};
  for (const auto& [step, score] : steps) {
    step();
    EXPECT_EQ(city.board.CityScore.Value(), score);
  }
}

TEST(Gameboard, AWalkingCitizenChangesNoScore) {
  District city({"#"}, [](ContentMaker& content) {
    content.add<ProtoCitizen>("Baker").RarityId = "rare";
    content.add<ProtoCitizenRarity>("rare").CityScore = {5};
  });
  auto& citizens = city.device.blob().Citizens;
  for (int32_t number = 1; number <= 3; ++number) {
    const auto baker = std::make_shared<CitizenData>();
    baker->Id = "Baker", baker->Number = number;
    citizens.Add(baker);
  }
  kit::acceptSave(city.device.processor());
  city.counts.clear();
  int32_t changes = 0;
  const auto score = city.board.CityScore.Changed.on([&] { ++changes; });
  // Each walk moves the citizen to the end of the list: 1 2 3 becomes 1 3 2, then 3 2 1. The last
  // walk moves one who is already at the end.
  for (const int32_t number : {2, 1, 1}) EXPECT_TRUE(city.device.run<WanderCitizen>(number, 0)->IsSuccess());
  std::vector<int32_t> order;
  for (const auto& citizen : city.board.Citizens) order.push_back(citizen->Number);
  EXPECT_EQ(order, (std::vector<int32_t>{3, 2, 1}));
  EXPECT_EQ(changes, 0);
  EXPECT_TRUE(city.counts.empty()) << "the statistics would be full of losses and gains that never happened";
  EXPECT_EQ(city.board.CityScore.Value(), 15);
}

TEST(Gameboard, FindsAPlaceBesideARoad) {
  District city({"..#..", "..#..", "HH#.."});
  ProtoBuilding small, large;
  small.ConstructionData.X = small.ConstructionData.Z = 1;
  large.ConstructionData.X = large.ConstructionData.Z = 2;
  // West of the road at (2, 2) stands a house, so the free tile to the east is chosen.
  EXPECT_EQ(city.board.FindOpenPlacementForBuilding(small, 2, 2), TileCoordinates(3, 2));
  // Two by two tiles fit from (0, 0) to (1, 1), with the road along their east side.
  EXPECT_EQ(city.board.FindOpenPlacementForBuilding(large, 2, 0), TileCoordinates(0, 0));
  // Now four tiles wide, but the free land on either side of the road is only two wide, so there
  // is no answer.
  large.ConstructionData.X = 4;
  EXPECT_EQ(city.board.FindOpenPlacementForBuilding(large, 2, 0), std::nullopt);
}

TEST(Gameboard, OffersAPlaceWhereNoHouseIsLost) {
  ProtoBuilding prize;
  prize.ConstructionData.X = 1, prize.ConstructionData.Z = 2;
  constexpr int32_t kAlongY = 1, kAlongX = 2;
  // The prize is one tile by two and the search begins at (1, 3). Free land comes first, even if
  // the prize must be turned or has no road. In the fourth town (0, 4) is free as well, but (2, 1)
  // wins because it touches the road at a corner. If something must go, as in the last town, it is
  // one house and never the road.
  const std::tuple<std::vector<std::string>, TileCoordinates, int32_t, const char*> towns[] = {
      {{"HH", "##", ".H", ".H"}, {0, 2}, kAlongY, "the only room beside the road"},
      {{"HH", "##", "..", "HH"}, {0, 2}, kAlongX, "room if it is turned"},
      {{"..", "HH", "##", "HH"}, {0, 0}, kAlongX, "room without a road"},
      {{"##HH", "HH.H", "HH.H", "HHHH", ".HHH", ".HHH"}, {2, 1}, kAlongY, "room at the corner of a road"},
      {{".H", "##", "HH"}, {0, 0}, kAlongX, "one house, not two, and no road"}};
  for (const auto& [town, place, rotation, description] : towns) {
    District city(town);
    const auto offered = city.board.PlaceToOffer(prize, 1, 3, kAlongY);
    EXPECT_EQ(offered.tile, place) << description;
    EXPECT_EQ(offered.rotation, rotation) << description;
  }
}

TEST(Gameboard, OffersNoPlaceOnLandThatIsNotThePlayers) {
  ProtoBuilding prize;
  prize.ConstructionData.X = prize.ConstructionData.Z = 1;
  const std::tuple<std::string, TileCoordinates, const char*> towns[] = {
      {".H#..", {0, 0}, "free land, though no road leads there"}, {"HH#..", {1, 0}, "a house, but no road"}};
  for (const auto& [town, expected, description] : towns) {
    District city({town});
    // Only columns 0 to 2 belong to the player. The search begins at (4, 0), which is free but
    // locked, so the free tiles there must be passed over.
    city.board.IsUnlocked = [](int32_t tile) { return TileCoordinates(tile).x < 3; };
    EXPECT_EQ(city.board.PlaceToOffer(prize, 4, 0, 0).tile, expected) << description;
  }
}

}  // namespace
}  // namespace game
