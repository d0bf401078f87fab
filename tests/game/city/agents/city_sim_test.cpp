/*
 * Runs small cities drawn as text maps through simulated time and checks how cars, trucks and
 * walkers set out, meet and earn. A test prepares content and save, loads the board, then steps
 * the simulation in fractions of a second and looks at its agents, at the coins waiting on
 * buildings or at the player's inventory. Values written into the save for the start of a test are
 * usually followed by a reload of the board. Trips are either left to the buildings or sent
 * directly with a route.
 */
#include "game/city/agents/city_sim.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "game/city/agents/car_tap.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "game/data/records/setting.h"
#include "game/data/save/reward_surplus.h"
#include "game/shell/city_covered.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"
#include "tests/kit/editable.h"

namespace game {
namespace {

using kit::District;

// In a map each character is one tile, the first coordinate counting from the left and the second
// from the top: in "H###S" the home is at 0,0 and the shop at 4,0, with street between them.
struct Town : District {
  explicit Town(const Map& map)
      : District(map, [](ContentMaker& content) {
          auto& home = content.add<ProtoBuilding>("BuildingHome");
          home.ZoneData.emplace().Type = ZoneType::HOME;
          // At 600 an hour a car could leave every 6 seconds, so in tests of a minute or more it
          // is the number of cars that limits the traffic, not the rate.
          home.NumCars = 2, home.CarsPerHour = 600, home.ConstructionData.X = home.ConstructionData.Z = 1;
          auto& shop = content.add<ProtoBuilding>("BuildingShop");
          shop.ZoneData.emplace().Type = ZoneType::SHOP;
          shop.OutingData.OutingTarget = true, shop.OutingData.MaxCrowd = 5;
          shop.OutingData.LocKeyOut = "shopping";
          // Each visit leaves 3 coins that wait for a tap and one cone that goes straight to the
          // player, so the tests can tell the two ways of earning apart.
          shop.OutingData.LootDrops.push_back({{}, "Coin", 3});
          shop.OutingData.LootDrops.push_back({{}, "Cone", 1});  // collected without a tap
          auto& museum = content.add<ProtoBuilding>("BuildingBlock");
          museum.OutingData.OutingTarget = true, museum.OutingData.MaxCrowd = 1;
          museum.ConstructionData.X = museum.ConstructionData.Z = 2;
          auto& car = content.add<ProtoCar>("CarSedan");
          car.Acceleration = 2, car.MaxSpeed = 2;
          for (const char* id : {"Coin", "Cone"}) content.add<ProtoCityItem>(id);
          content.addSetting("maxOutingDistance", "20");
        }) {
    device.blob().Flags.Set("cars", 1);
    kit::acceptSave(device.processor());
    reloadBoard();
    rates.Recalculate();
  }
  // Ten steps of 0.1 seconds make one second: the rates are brought up to date before the
  // simulation runs, and the agents are counted after each step, so that short trips are seen too.
  void runSeconds(int seconds) {
    for (int i = 0; i < seconds * 10; ++i) {
      rates.Update();
      sim.Update(0.1f);
      stage.frame(0.1);
      mostAgents = std::max(mostAgents, sim.Agents().size());
      if (!tapsAll) continue;
      for (const auto& agent : sim.Agents())
        if (auto* car = dynamic_cast<Car*>(agent.get())) tappedCoins += car->TakeCoins();
    }
  }
  // The highest number at any one step; it only grows, so a test that is interested in a later
  // phase sets it back to 0 first.
  size_t mostAgents = 0;
  bool tapsAll = false;
  int32_t tappedCoins = 0;
};

TEST(CitySim, CarsBringMoneyToTheShopAndComeHome) {
  Town town({"H###S"});
  town.runSeconds(240);
  EXPECT_GT(town.mostAgents, 0u);
  EXPECT_LE(town.mostAgents, 2u);  // the home has no more cars
  const auto* waiting = town.board.TapToCollectData.TryGetValue(District::at(4, 0));
  ASSERT_TRUE(waiting);
  const int32_t coins = (*waiting)->Items().valueOr("Coin", 0);
  EXPECT_GT(coins, 0);
  EXPECT_EQ(coins % 3, 0);
  EXPECT_EQ(town.device.blob().GetInventoryAmount("Coin"), 1000);  // the player has not tapped yet
  EXPECT_GT(town.device.blob().GetInventoryAmount("Cone"), 0);
}

// Without cars, each start would cost the player the first half minute's income; if it paid for them, starting the game
// again and again would earn more than playing.
TEST(CitySim, CarsAreOnTheirWayWhenTheCityAppearsButHaveEarnedNothing) {
  Town town({"H###S"});
  town.runSeconds(60);
  // Banks what is still accumulating, so that the two counts compared below hold all that was
  // earned.
  town.sim.Earnings.CollectAccumulatedGold();
  const int32_t before = town.device.blob().GetInventoryAmount("Cone");
  EXPECT_GT(before, 0);
  town.reloadBoard();
  town.sim.Update(0.01f);
  town.sim.Earnings.CollectAccumulatedGold();
  EXPECT_GT(town.sim.Agents().size(), 0u);
  EXPECT_EQ(town.device.blob().GetInventoryAmount("Cone"), before);
}

TEST(CitySim, OnlyOneTripWaitsWhileAllCarsAreOut) {
  Town town({"H###S"});
  // Takes both cars of the home, so the trip it plans cannot start. After two minutes there must
  // still be one trip in the list and not a growing queue.
  for (int car = 0; car < 2; ++car) town.sim.UseCar(District::at(0, 0));
  town.runSeconds(120);
  EXPECT_EQ(town.sim.Traffic.Waiting().size(), 1u);
}

TEST(CitySim, InACityFullOfCarsTheNextOnesEarnWithoutDriving) {
  // All of them are charged to one home that has two, so none is free to drive. With 45 in the
  // city the trips earn nothing; with 46 they are paid without a car.
  for (const int32_t cars : {45, 46}) {
    Town town({"H###S"});
    while (town.sim.TotalCars() < cars) town.sim.UseCar(District::at(0, 0));
    town.runSeconds(60);
    EXPECT_EQ(town.mostAgents, 0u);
    EXPECT_EQ(town.board.TapToCollectData.ContainsKey(District::at(4, 0)), cars > 45) << cars;
  }
}

TEST(CitySim, ACarsTimelineNamesItsErrand) {
  Town town({"H###S"});
  std::string plans;
  const auto coming = town.sim.OnAgentCreated.on([&](Agent& car) { plans = car.Timeline.DebugString(); });
  for (int i = 0; i < 240 && plans.empty(); ++i) town.runSeconds(1);
  for (const char* step :
       {" FadeTraffic\n", " CarSetJobKeys shopping 0,0 --> 4,0\n", " GrantPayload\n", " CarSetState\n"})
    EXPECT_THAT(plans, testing::HasSubstr(step));
}

// Its card would have nothing to say about an empty plot.
TEST(CitySim, ACarStaysAtHomeIfItsShopIsMovedBeforeItSetsOut) {
  Town town({"H###S"});
  int sentCars = 0;
  const auto coming = town.sim.OnAgentCreated.on([&](Agent&) { ++sentCars; });
  for (const bool isMoved : {false, true}) {
    // The pair in the second list is an index into the route and the tile to visit there: index 4
    // is the fifth tile, the shop at 4,0.
    Car::Send(town.sim, Car::Purpose::GO_ON_OUTING,
              {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}, {{4, District::at(4, 0)}}, {}}, false);
    // The guest is counted as soon as the trip is sent. One update later the count is back at 0,
    // whether the car has set out or stayed.
    EXPECT_EQ(town.sim.Guests(District::at(4, 0)), 1);
    if (isMoved) town.build(4, 0, '.');
    town.sim.Update(0.05f);
    EXPECT_EQ(std::exchange(sentCars, 0), isMoved ? 0 : 1);
    EXPECT_EQ(town.sim.Guests(District::at(4, 0)), 0);
    town.sim.UseCar(0);
    town.sim.Reset();
    EXPECT_EQ(town.sim.TotalCars(), 0) << "in the end, no city would show any car";
  }
}

TEST(CitySim, AHomeThatIsRemovedTakesOnlyItsOwnCarsWithIt) {
  Town town({"H###S", ".H..."});
  // Both homes send a car to the same shop, so the removal has to give back one guest of the two
  // and keep the other.
  for (const TileCoordinates home : {TileCoordinates(0, 0), {1, 1}})
    Car::Send(town.sim, Car::Purpose::GO_ON_OUTING,
              {{home, {1, 0}, {2, 0}, {3, 0}, {4, 0}}, {{4, District::at(4, 0)}}, {}}, false);
  town.build(0, 0, '.');
  EXPECT_FALSE(town.sim.AnyWaiting(District::at(0, 0)));
  EXPECT_TRUE(town.sim.AnyWaiting(District::at(1, 1)));
  EXPECT_EQ(town.sim.Guests(District::at(4, 0)), 1) << "the shop would seem full";
  int sentCars = 0;
  const auto coming = town.sim.OnAgentCreated.on([&](Agent&) { ++sentCars; });
  town.runSeconds(120);
  EXPECT_GT(sentCars, 1) << "the other home must send more";
}

// The quest "begun" brings the player a gift.
void addRewardedQuest(ContentMaker& content, BuffType type) {
  auto& gift = content.add<ProtoBuff>("gift").GeneralData.emplace_back();
  gift.Type = type, gift.Amount = 1;
  auto& quest = content.add<ProtoQuest>("begun");
  quest.first = true;
  quest.Rewards.emplace_back().buffId = "gift";
}

void addTrucks(ContentMaker& content) {
  for (const char* id : {"CarMovingTruck", "CarMovingTruckCompact", "CarMovingTruckOversized"}) {
    auto& truck = content.add<ProtoCar>(id);
    truck.Length = 0.5f, truck.Acceleration = 0.9f, truck.MaxSpeed = 1.2f;
  }
}

// How deep a corner of one truck is inside the other, in tiles; negative if none is.
float depthOfCorner(const Trip::Pose& one, const Trip::Pose& other) {
  const glm::vec2 half(0.09f, 0.207f);  // as they are drawn
  // Splits the distance to the corner into a part across the other truck and a part along it; the
  // smaller margin left is the depth. A corner 0.05 aside and 0.1 ahead gives min(0.04, 0.107), so
  // it is 0.04 inside; at 0.2 aside the margin is -0.11 and it is outside.
  const glm::vec2 ahead = glm::normalize(one.heading), along = glm::normalize(other.heading);
  float deepest = -1;
  for (const glm::vec2 corner : {half, -half, glm::vec2(half.x, -half.y), glm::vec2(-half.x, half.y)}) {
    const glm::vec2 offset = one.position + ahead * corner.y + glm::vec2(ahead.y, -ahead.x) * corner.x - other.position;
    const float aside = std::abs(offset.x * along.y - offset.y * along.x), before = std::abs(glm::dot(offset, along));
    deepest = std::max(deepest, std::min(half.x - aside, half.y - before));
  }
  return deepest;
}

TEST(CitySim, TrucksPassEachOtherWhereTheStreetIsStraight) {
  std::vector<TileCoordinates> route;
  for (int32_t x = 0; x <= 4; ++x) route.emplace_back(x, 0);
  route.insert(route.end(), {{4, 1}, {5, 1}});
  for (int32_t x = 5; x <= 11; ++x) route.emplace_back(x, 2);
  District town({"H####       ", "    ##      ", "     ######S"}, addTrucks);
  town.device.blob().Flags.Set("cars", 1);
  town.reloadBoard();
  town.sim.Update(0.05f);
  const auto& onTheWay = town.sim.Agents();
  int met = 0;
  // Forty rounds, in which the second truck starts between 1 and 118 steps after the first one,
  // from the other end, so that the meeting place moves along the route.
  for (int later = 1; later < 120; later += 3) {
    float deepest = -1;
    Car::Send(town.sim, Car::Purpose::TAXI, {{route.rbegin(), route.rend()}, {}, {}});
    // Goes on until the second truck has been sent and both are gone, including a trip that still
    // waits, so that no round leaves traffic for the next.
    for (int i = 0; i <= later || !onTheWay.empty() || !town.sim.Traffic.Waiting().empty(); ++i) {
      if (i == later) Car::Send(town.sim, Car::Purpose::TAXI, {route, {}, {}});
      town.sim.Update(0.05f);
      if (onTheWay.size() < 2 || onTheWay[0]->IsHidden() || onTheWay[1]->IsHidden()) continue;
      const Trip::Pose one = onTheWay[0]->Sample(), other = onTheWay[1]->Sample();
      met += glm::distance(one.position, other.position) < 0.3f;
      // Checked both ways, since a corner of one can be inside the other while none of the other's
      // is inside it.
      deepest = std::max({deepest, depthOfCorner(one, other), depthOfCorner(other, one)});
    }
    EXPECT_LT(deepest, 0) << "the second one starts after " << later;
  }
  // Without this the test would pass even if the trucks never came near each other.
  EXPECT_GT(met, 0);
}

TEST(CitySim, ATruckThatFindsNoRouteMakesRoomForTheNext) {
  District town({"H#S"}, [](ContentMaker& content) { addRewardedQuest(content, BuffType::CAR_POPULATION); });
  town.device.blob().CompletedQuest.SetValue("begun");
  kit::acceptSave(town.device.processor());
  town.reloadBoard();
  while (TaxiFleet::WantedFor(town.sim.TotalCars()) < 1) town.sim.UseCar(District::at(0, 0));
  // Gives the fleet up to 60 steps, 6 seconds, to reach the count. It is asked to check in every
  // step, so the test does not wait for its own schedule.
  const auto runUntilCount = [&](int32_t count) {
    for (int i = 0; i < 60 && town.sim.Taxis.Count() != count; ++i) {
      town.sim.Taxis.CheckSoon();
      town.sim.Update(0.1f);
      town.stage.frame(0.1);
    }
    return town.sim.Taxis.Count() == count;
  };
  ASSERT_TRUE(runUntilCount(1));
  town.build(1, 0, '.');  // while its route is still being searched
  EXPECT_TRUE(runUntilCount(0));
  town.build(1, 0, '#');
  ASSERT_TRUE(runUntilCount(1));
  town.sim.Reset();
  EXPECT_EQ(town.sim.Taxis.Count(), 0) << "the next city would get fewer trucks";
}

TEST(CitySim, PeopleLeaveATruckOnceThereIsAHomeForThem) {
  for (const bool hasHome : {false, true}) {
    District town({"#######", hasHome ? "......H" : "......."}, [](ContentMaker& content) {
      addTrucks(content);
      addRewardedQuest(content, BuffType::CAR_TAPS);
      auto& walker = content.add<ProtoCitizen>("CitizenMeeple");
      walker.Acceleration = 2, walker.MaxSpeed = 0.6f, walker.TargetTag = static_cast<int32_t>(RoutingTag::HOME);
    });
    town.device.blob().Flags.Set("cars", 1);
    town.device.blob().CompletedQuest.SetValue("begun");
    kit::acceptSave(town.device.processor());
    town.reloadBoard();
    town.sim.Update(0.1f);
    std::vector<TileCoordinates> route;
    for (int32_t x = 0; x < 7; ++x) route.emplace_back(x, 0);
    Car::Send(town.sim, Car::Purpose::TAXI, {route, {}, {}});
    for (int i = 0; i < 40 && town.sim.Agents().empty(); ++i) town.sim.Update(0.1f);
    const auto truck = std::static_pointer_cast<Car>(town.sim.Agents().at(0));
    // Only the first tap lets people out, and only if there is a home; the second must not do it
    // again.
    for (const bool isFirst : {true, false})
      EXPECT_EQ(TapCar(town.sim, *truck).outcome == CarTapOutcome::PeopleOut, hasHome && isFirst);
    EXPECT_EQ(town.board.Population.Value() > 0, hasHome) << "they count before they reach their homes";
    size_t walkers = 0;
    for (int i = 0; i < 600; ++i) {
      town.sim.Update(0.1f);
      const auto isWalker = [](const CitySim::AgentPtr& agent) { return agent->Kind() == AgentKind::Walker; };
      walkers = std::max<size_t>(walkers, std::ranges::count_if(town.sim.Agents(), isWalker));
      for (const CitySim::AgentPtr& agent : town.sim.Agents())
        EXPECT_TRUE(!isWalker(agent) || agent->IsInside() || !agent->IsHidden()) << "walks through another one";
    }
    EXPECT_EQ(walkers > 0, hasHome);
  }
}

TEST(CitySim, TrucksBringUpToSixPeopleUnlessTheyAreLarge) {
  District town({"H####S"}, addTrucks);
  town.device.blob().Flags.Set("cars", 1);
  town.reloadBoard();
  town.sim.Update(0.05f);
  std::set<int32_t> loads;
  // So many that each load from 1 to 6 turns up. Each truck has to be gone before the next is
  // sent, so the front agent is sure to be the new one.
  for (int truck = 0; truck < 300; ++truck) {
    Car::Send(town.sim, Car::Purpose::TAXI, {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}, {}, {}});
    while (town.sim.Agents().empty()) town.sim.Update(0.05f);
    const int32_t people = std::static_pointer_cast<Car>(town.sim.Agents().front())->LetPeopleOut();
    // Loads of 8 or more come from the large trucks and are left out. A 7 would get into the set
    // and fail the comparison.
    if (people < 8) loads.insert(people);
    while (!town.sim.Agents().empty()) town.sim.Update(0.05f);
  }
  EXPECT_EQ(loads, (std::set<int32_t>{1, 2, 3, 4, 5, 6}));
}

TEST(CitySim, AFinishedHomeSendsItsFirstCarAtOnce) {
  Town town({".###S"});
  // At 10 an hour a car is due every 6 minutes, so one that appears within 10 seconds does not
  // come from the rate.
  kit::editable<ProtoBuilding>(town.db, "BuildingHome")->CarsPerHour = 10;
  town.device.place({0, 0}, "BuildingHome", 3600);
  town.runSeconds(10);
  EXPECT_EQ(town.mostAgents, 0u);
  town.build(0, 0, 'H');
  town.runSeconds(10);
  EXPECT_EQ(town.mostAgents, 1u) << "the player wants to see who moved in";
}

TEST(CitySim, ADeliveryPaysAtTheCustomersDoorAndAtHome) {
  constexpr int32_t kAtTheDoor = 3, kAtHome = 5;
  for (const bool isTapped : {false, true}) {
    Town town({"F###S", "..."});
    auto& factory = *kit::editable<ProtoBuilding>(town.db, "BuildingFactory");
    // One car and one start in 6 minutes, so no second delivery can mix its coins into the sums.
    factory.NumCars = 1, factory.CarsPerHour = 10;
    ProtoBuildingRouting& tour = factory.RoutingData.emplace();
    tour.TargetTag = static_cast<int32_t>(RoutingTag::SHOP), tour.MinTargets = tour.MaxTargets = 1;
    tour.LootArrive.push_back({{}, "Coin", kAtTheDoor});
    tour.LootReturn.push_back({{}, "Coin", kAtHome});
    kit::editable<ProtoBuilding>(town.db, "BuildingShop")->MyTags = tour.TargetTag;
    town.reloadBoard();
    town.rates.Recalculate();
    town.runSeconds(10);
    town.build(1, 1, '#');
    town.runSeconds(1);
    town.sim.Start({0, 0}, true);
    town.runSeconds(2);
    ASSERT_EQ(town.sim.Agents().size(), 1u) << "its new way must be known by now";
    const auto lorry = std::static_pointer_cast<Car>(town.sim.Agents().front());
    for (int i = 0; i < 60 && !town.sim.Agents().empty(); ++i) {
      town.runSeconds(1);
      if (!isTapped || lorry->VisualState() != Car::State::MONEY) continue;
      EXPECT_EQ(lorry->TakeCoins(), kAtHome);
    }
    town.runSeconds(6);
    const auto* waiting = town.board.TapToCollectData.TryGetValue(District::at(0, 0));
    ASSERT_TRUE(waiting);
    // Both payments wait at the factory, not at the shop: 3 + 5 = 8 without a tap, and only 3 if
    // the 5 were taken from the lorry.
    EXPECT_EQ((*waiting)->Items().valueOr("Coin", 0), isTapped ? kAtTheDoor : kAtTheDoor + kAtHome);
  }
}

TEST(CitySim, TripsFromALargePlaceBeginInside) {
  Town town({"H###B"});
  const std::set<int32_t> tiles{District::at(4, 0), District::at(5, 0), District::at(4, 1), District::at(5, 1)};
  for (const int32_t part : tiles) {
    std::set<int32_t> tried;
    // Refuses every tile it is offered, so the search has to go through all of them; whichever
    // part it starts from, it must offer the same four.
    town.sim.Trips.TryFromEachTile(part, [&](int32_t tile) { return tried.insert(tile), false; });
    EXPECT_EQ(tried, tiles);
  }
}

TEST(CitySim, CarsDoNotDriveToALargePlaceThatIsFull) {
  for (const int guests : {3, 4}) {  // one for each of its tiles
    Town town({"H###B"});
    // All guests are counted at one corner. With a crowd of 1 for each of the four tiles, 3 guests
    // leave room for one car and 4 leave none.
    for (int i = 0; i < guests; ++i) town.sim.UseWaypoint(District::at(4, 0));
    int crowded = 0;
    const auto subscription = town.sim.OnCrowded.on([&](int32_t) { ++crowded; });
    town.runSeconds(120);
    EXPECT_EQ(town.mostAgents > 0, guests < 4);
    EXPECT_TRUE(guests < 4 || crowded > 0);
  }
}

// Collectors bring coins without a tap.
void addCollectors(ContentMaker& content) {
  for (const char* id : {"Coin", "EPGreen"}) content.add<ProtoCityItem>(id);
  addRewardedQuest(content, BuffType::AUTO_COLLECT_COINS);
}

// Also coins that waited before, at houses without a bubble.
TEST(CitySim, CoinsAreCollectedWithoutTapsOnceAGiftAllowsIt) {
  District town({"H#S"}, addCollectors);
  PlayerBlob& player = town.device.blob();
  const int32_t before = player.GetInventoryAmount("Coin");
  player.CompletedQuest.SetValue("begun");
  // Coins wait on the home and points at the shop, put into the save before the board is loaded,
  // as if left there in an earlier game.
  for (const auto& [x, id] : {std::pair(0, "Coin"), {2, "EPGreen"}}) {
    const auto waiting = std::make_shared<TapToCollectData>();
    waiting->Payload.set(id, 7);
    player.Cities["0"]->TapToCollect.set(District::at(x, 0), waiting);
  }
  kit::acceptSave(town.device.processor());
  town.reloadBoard();
  base::Hold dialog = CityCoverHolds().take();
  for (int i = 0; i < 20; ++i) town.sim.Update(0.1f);
  EXPECT_EQ(player.GetInventoryAmount("Coin"), before) << "the player would not see the coins arrive";
  dialog.release();
  for (int i = 0; i < 20; ++i) town.sim.Update(0.1f);
  EXPECT_EQ(player.GetInventoryAmount("Coin"), before + 7);
  EXPECT_EQ(player.GetInventoryAmount("EPGreen"), 0) << "these points are only collected by a tap";
}

TEST(CitySim, CoinsStayOnTheRoofUntilThePurseHasRoom) {
  District town({"H#S.H"}, addCollectors);
  PlayerBlob& player = town.device.blob();
  player.CompletedQuest.SetValue("begun");
  const int32_t maxGold = BuffHelper::GetMaxGold(town.db, player);
  // Leaves room for 3 coins, less than any of the surpluses below, so they have to go to the roof.
  player.Inventory.Set("Coin", maxGold - 3);
  kit::acceptSave(town.device.processor());
  town.reloadBoard();
  const auto runSeconds = [&](int seconds) {
    for (int i = 0; i < seconds * 10; ++i) town.sim.Update(0.1f);
  };
  const TileCoordinates home(District::at(0, 0));
  const auto waiting = [&] {
    const auto* roof = player.Cities["0"]->TapToCollect.find(home.index);
    return roof ? (*roof)->Payload.valueOr("Coin", 0) : 0;
  };
  const auto addSurplus = [&](int32_t coins) {  // as an action does that has granted a reward
    RewardSurplus::Add(player, coins, 0);
    kit::acceptSave(town.device.processor());
  };
  addSurplus(30);
  town.sim.Earnings.Reset();  // as when the game ends, or the city is loaded again
  runSeconds(2);
  EXPECT_EQ(waiting(), 30);
  addSurplus(7);
  runSeconds(10);
  EXPECT_EQ(waiting(), 37) << "left there once";
  // The first tap takes the 3 that fit, 37 - 3 = 34, and fills the purse, so the second takes
  // nothing.
  for (int tap = 0; tap < 2; ++tap) town.sim.Earnings.Collect(home);  // takes what fits, once
  EXPECT_EQ(waiting(), 34);
  EXPECT_FALSE(town.sim.Earnings.HasRoomFor(home));
  // Points do not need room in the purse, so one of them is enough to make the roof worth a tap
  // again.
  town.sim.Earnings.LeaveAtBuilding(home, "EPGreen", 1);
  runSeconds(10);
  EXPECT_TRUE(town.sim.Earnings.HasRoomFor(home)) << "for the points";
  town.sim.Earnings.Grant(CityEarnings::CollectReason::BALLOON_TAP, "Coin", 6);
  runSeconds(10);
  EXPECT_EQ(waiting(), 40) << "with the coins from a balloon";
  player.Inventory.Set("Coin", 0);
  kit::acceptSave(town.device.processor());
  runSeconds(10);
  EXPECT_EQ(waiting(), 0);
  EXPECT_EQ(player.GetInventoryAmount("Coin"), 40);
  // More than half a purse needs only half of it free.
  for (const int32_t room : {maxGold / 2 - 1, maxGold / 2}) {
    // With a purse of 100, for example, 49 free leave all 100 on the roof, while 50 free take 50
    // of them and leave 50.
    player.Inventory.Set("Coin", maxGold - room);
    kit::acceptSave(town.device.processor());
    if (waiting() == 0) addSurplus(maxGold);
    runSeconds(10);
    EXPECT_EQ(waiting(), room < maxGold / 2 ? maxGold : maxGold - room);
  }
}

TEST(CitySim, CoinsFromARoofDoNotTakeTheRoomOfTheCitysEarnings) {
  District town({"H#S"}, addCollectors);
  PlayerBlob& player = town.device.blob();
  player.CompletedQuest.SetValue("begun");
  const int32_t maxGold = BuffHelper::GetMaxGold(town.db, player);
  player.Inventory.Set("Coin", maxGold - 10);
  kit::acceptSave(town.device.processor());
  town.reloadBoard();
  const TileCoordinates home(District::at(0, 0));
  town.sim.Earnings.LeaveAtBuilding(home, "Coin", 4);
  // Banks first, so that the 10 earned in the next line are the only earnings not yet banked.
  town.sim.Earnings.CollectAccumulatedGold();
  town.sim.Earnings.Earn({home.index}, "Coin", 10);  // not banked yet
  // The 10 free places are already spoken for by the 10 earned, so the roof has to keep its 4.
  town.sim.Earnings.Collect(home);
  EXPECT_EQ(player.GetInventoryAmount("Coin"), maxGold);
  EXPECT_EQ(player.Cities["0"]->TapToCollect.at(home.index)->Payload.valueOr("Coin", 0), 4);
}

TEST(CitySim, MoneyTappedFromACarIsNotPaidAgainWhenItArrives) {
  Town town({"H###S"});
  town.tapsAll = true;
  town.runSeconds(60);
  EXPECT_GT(town.tappedCoins, 0);
  const auto* waiting = town.board.TapToCollectData.TryGetValue(District::at(4, 0));
  EXPECT_EQ(waiting ? (*waiting)->Items().valueOr("Coin", 0) : 0, 0);
}

// Otherwise nothing would happen for seconds whenever somebody crosses the street.
TEST(CitySim, CarsDoNotWaitForAnEmptyStreet) {
  Town town({"HHHH", "####", "HHHS"});
  const auto sendAllOut = [&] {
    for (const int32_t home : TileSet(town.board.outingSources)) town.sim.Start(TileCoordinates(home), true);
    town.runSeconds(1);
  };
  // With cars locked, the first round only lets the routes be found; the count starts again at 0
  // before the second round, which has to fill the shop within a second.
  town.device.blob().Flags.Set("cars", 0);
  town.runSeconds(3);
  sendAllOut();  // now their routes are known
  town.runSeconds(30);
  town.mostAgents = 0;
  town.device.blob().Flags.Set("cars", 1);
  sendAllOut();
  // Seven homes with two cars each could send 14, so it is the shop's limit of 5 that counts.
  EXPECT_EQ(town.mostAgents, 5u) << "the shop has five parking places";
}

TEST(CitySim, CarsDriveOnlyOnceTheyAreUnlocked) {
  Town town({"H###S"});
  // Town unlocks the cars when it is built, so the flag is taken back and the board loaded again.
  town.device.blob().Flags.Set("cars", 0);
  town.reloadBoard();
  town.runSeconds(120);
  EXPECT_EQ(town.mostAgents, 0u);
}

}  // namespace
}  // namespace game
