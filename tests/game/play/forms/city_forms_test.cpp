// Promised API names for the running city.
#include "game/play/forms/city_forms.h"

#include <gtest/gtest.h>

#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "game/play/forms/board_parts.h"
#include "game/shell/model_root.h"
#include "tests/kit/district/district.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

using kit::District;

// The strings are the rows of the map: a character's column is its x and its row is y. So `H`
// stands on (0, 0), `S` on (4, 0) with three road tiles between them, and the dot is the plot at
// (4, 2).
struct Town : District {
  Town()
      : District({"H###S", " ", "    ."}, [](ContentMaker& content) {
          auto& home = content.add<ProtoBuilding>("BuildingHome");
          home.ZoneData.emplace().Type = ZoneType::HOME;
          home.NumCars = 1, home.ConstructionData.X = home.ConstructionData.Z = 1;
          auto& car = content.add<ProtoCar>("CarSedan");
          car.Acceleration = 2, car.MaxSpeed = 2;
          content.add<ProtoCityItem>("Cone");
        }) {
    reloadBoard();
  }
  const int32_t home = at(0, 0), shop = at(4, 0);
};

// Pauses are counted. Two are taken, so after one is undone the 30 cones still wait, and they
// arrive when the second one ends.
TEST(CityForms, EarningsWaitUntilEveryPauseHasEnded) {
  Town city;
  forms::GameboardModel board(city.board);
  const auto cones = [&] { return city.board.GetInventoryObservable("Cone").Value(); };
  const int32_t before = cones();
  for (int i = 0; i < 2; ++i) board.PauseGoldAccumulation();
  city.board.AddCurrency("Cone", 30);
  board.UnpauseGoldAccumulation();
  EXPECT_EQ(cones(), before) << "another pause is still active";
  // One pause is left here, so the second call has nothing to undo. It must not drive the count
  // below zero, or the next pause would merely bring it back to zero and the following 30 cones
  // would get through.
  for (int i = 0; i < 2; ++i) board.UnpauseGoldAccumulation();  // once more than paused
  EXPECT_EQ(cones(), before + 30);
  board.PauseGoldAccumulation();
  city.board.AddCurrency("Cone", 30);
  EXPECT_EQ(cones(), before + 30);

  EXPECT_TRUE(board.IsValidEmptyTile({4, 2}, city.land));
  EXPECT_FALSE(board.IsValidEmptyTile({0, 0}, city.land));
  // Two tiles along x, away from a road in front of them.
  EXPECT_EQ(board.IsValidEmptyArea({4, 2}, city.land, {1, 0}, 2, 1), std::nullopt) << "the land ends there";
  // One tile fits where it is, and the answer is (0, 0). That is a result like any other, so
  // callers have to test for `nullopt` and not for zero.
  EXPECT_EQ(board.IsValidEmptyArea({4, 2}, city.land, {0, 1}, 1, 1), TileCoordinates(0, 0));
  board.focusPoint = {4, 0};
  // From the focus at (4, 0) the first tile is 4 away and the second 1, so 1 means that the first
  // one is farther and sorts behind.
  EXPECT_EQ(board.CompareToFocusPoint({0, 0}, {3, 0}), 1);
  EXPECT_FALSE(board.HasGhostCupcakes());
  // The board calls this function when it is asked for a ghost tile. Before it is set, there are
  // no ghosts at all.
  city.board.GhostTileList = [&] {
    base::OrderedMap<int32_t, std::string> offered;
    offered.set(District::at(4, 2), "BuildingHome");
    return offered;
  };
  EXPECT_EQ(board.GetGhostTile(District::at(4, 2)), "BuildingHome");
  EXPECT_EQ(board.GetGhostTile(city.home), std::nullopt);
}

TEST(CityForms, HappinessAndParksAreReadUnderTheirOldNames) {
  District city({"H#P"});
  const int32_t home = District::at(0, 0);
  const forms::HappinessSystem moods{city.happiness};
  // A wrong total is planted, so that the 1 below can come only from a recount of the one home. A
  // sum that was added to the old value would be 10 or more.
  city.board.HappinessTotal.SetValue(9);
  TileSet homes;
  homes.add(home);
  moods.RecalculateTotalHappiness(homes);
  EXPECT_EQ(city.board.HappinessTotal.Value(), 1);
  const forms::ComplaintSystemHappiness complaints{*city.systems.ComplaintSystemHappiness, city.db};
  EXPECT_TRUE(complaints.IsHappinessTarget(city.board.Get(home).get()));
  EXPECT_FALSE(complaints.IsHappinessTarget(nullptr));

  game::CritterSystem critters(city.db, city.board);
  const forms::CritterSystem parks{critters, {0, 0}};
  critters.UpdateFilledParks({1, 0}, true, true);
  // The last argument differs from the call above: this park is still empty. It sorts before the
  // full one although it lies farther from (0, 0).
  critters.UpdateFilledParks({5, 0}, true, false);
  EXPECT_EQ(parks.ZoopSort({5, 0}, {1, 0}), -1) << "the park is still empty";
  // Neither of these was reported empty, so the distance from (0, 0) decides: 3 against 1, and the
  // nearer goes first.
  EXPECT_EQ(parks.ZoopSort({3, 0}, {1, 0}), 1);
  parks.ClearAllParks();
  EXPECT_FALSE(critters.HasEmptyPark());
}

TEST(CityForms, TwoParallelStreetsAreRecognised) {
  District city({"##", "##", "##"});  // two streets side by side
  const forms::ParkSpell way{city.board};
  // This tile has road on three sides, at (0, 0), (0, 2) and (1, 1), and the edge of the map on
  // the fourth.
  EXPECT_EQ(way.GetRoadIndex({0, 1}), 7);
  EXPECT_TRUE(way.CheckRoadRoad({0, 1}, {0, 2}));
  // Both tiles are roads and they touch, but the step leads across to the other street and not
  // along the same one.
  EXPECT_FALSE(way.CheckRoadRoad({0, 1}, {1, 1}));
}

TEST(CityForms, ACarDrivesToItsStopsUnlessTheTripIsKilled) {
  Town city;
  const forms::RoutingSystem ways{city.routing, city.board};
  city.routing.ClearRoutes();
  // The first call starts the search and returns null. The same call gives the route once it is
  // known, so null need not mean that there is no way.
  EXPECT_EQ(ways.FindRoute(city.home, city.shop), nullptr) << "the search is still running";
  ASSERT_TRUE(ways.FindRoute(city.home, city.shop));
  EXPECT_EQ(ways.FindRoute(city.home, city.shop)->distance, 4);
  EXPECT_EQ(ways.FindRoute(city.home, District::at(4, 2)), nullptr) << "no road leads there";

  int cars = 0;
  const auto coming = city.sim.OnAgentCreated.on([&](Agent&) { ++cars; });
  forms::RouteBuilder trips;
  // The killed trip goes first and the builder is used again, so anything it left behind would
  // show in the second round. The counter isn't reset either: a late car of the killed trip would
  // make it 2 instead of 1.
  for (const bool killed : {true, false}) {
    trips.Initialize(city.sim, city.home);
    // The waypoint that the first round added must be gone after `Initialize`.
    EXPECT_FALSE(trips.HasWaypoints());
    trips.AddWaypoint(city.shop);
    city.routing.ClearRoutes();  // so that the trip has to wait for its route
    trips.FinalizeCar(Car::Purpose::GO_ON_OUTING, RoutingType::ENTER, 0);
    if (killed) trips.Kill();
    // Simulation and stage advance together for one second, in ten steps.
    for (int i = 0; i < 10; ++i) city.sim.Update(0.1f), city.stage.frame(0.1);
    EXPECT_EQ(cars, killed ? 0 : 1);
  }
}

// The city on show does it, whatever draws that city.
TEST(CityForms, OldCallsChangeTheCityOnTheScreen) {
  kit::PlayedCity city;
  ModelRoot& root = *city.root;
  forms::GameboardModel board(*root.GameboardModel);
  const TileCoordinates shop(-8, -2), road(root.GameboardModel->roads.items().front());
  // The list is kept in a variable because the iterator found below points into it. At least one
  // empty plot must lie on unlocked land, as the iterator is dereferenced unchecked.
  const std::vector<int32_t> plots = root.GameboardModel->empty.items();
  const TileCoordinates free(
      *std::ranges::find_if(plots, [&](int32_t tile) { return root.LandSubdivisionSystem->IsUnlocked(tile); }));
  engine::SceneObject* bakery = board.GetBuilding(shop);
  ASSERT_TRUE(bakery);
  const UIContext& places = *root.UIContext;
  EXPECT_TRUE(places.BuildingRoot && places.CritterRoot && places.TrafficRoot && places.CityPlanning);
  // Buildings and empty plots have separate lookups, and each returns null for a tile of the other
  // kind.
  EXPECT_EQ(board.GetBuilding(free), nullptr);
  EXPECT_TRUE(board.GetEmptyBuilding(free));
  EXPECT_EQ(board.GetEmptyBuilding(shop), nullptr);
  auto& meadow = board.GetEmptyBuilding(free)->add<WildernessViewModel>();
  root.BuildModeModel->OnChanged.raise(free, 1);  // a change is planned beside it
  EXPECT_GT(meadow.CityProximityNumber(), 0);

  board.HeartBlipPlus(shop);
  EXPECT_TRUE(bakery->find("HeartBlip"));
  EXPECT_EQ(board.SpawnCityFlyoff(*bakery, "CityScoreFlyoff", 12).GetAmount(), 12);
  board.SetRoadGlow(road.index, 3);
  EXPECT_EQ(root.ShownBoard->glow.LevelOf(road), 3);
  board.RestoreAllRoads();
  EXPECT_EQ(root.ShownBoard->glow.LevelOf(road), 0);
  const ProtoBuilding& home = *ProtoBuilding::GetCake2(*root.ProtoDB, ZoneType::HOME, 0);
  int offers = 0;
  // Raised when the offer appears and again when it is accepted, which makes two.
  const base::Subscription offered = board.GhostCupcakesChanged([&] { ++offers; });
  board.SpawnGhostCupcake(free.index, home, 0, {}, true);
  EXPECT_EQ(offers, 1);
  EXPECT_EQ(board.GetGhostTile(free.index), home.id);
  ASSERT_TRUE(root.Systems->OfferedHouses->Accept(free));
  EXPECT_EQ(offers, 2) << "it is no longer on offer";
  for (int i = 0; i < 2; ++i) board.SpawnCityDiscoveryFlyoff(shop, *root.GameboardModel->Get(shop));
  EXPECT_EQ(engine::World::current().all<FlyoffTextLocToken>().size(), 2u) << "at each call";
  // The old building is switched off at once, but its object is still there: its transform is
  // compared with the ghost's further down.
  EXPECT_TRUE(board.ForceSpawnEmpty(shop));
  EXPECT_FALSE(bakery->active()) << "it has been replaced by lawn";

  const ProtoSubdivision& next = *root.LandSubdivisionSystem->GetActiveSignSubdivisions()[0];
  engine::SceneObject* locked = board.GetEmptyBuilding(next.Tiles[0].ToTileCoordinates());
  ASSERT_TRUE(locked);
  engine::MeshRenderer& paper = *locked->get<Ground>()->GroundRenderer;
  // The materials before any change. The land may look different only while it is being unlocked,
  // and must get exactly these back afterwards.
  const auto plain = paper.materials();
  using Land = forms::LandSubdivisionSystem;
  Land::SetupVisual(*locked, glm::mat4(0), {}, false, next.SubdivisionId);
  EXPECT_EQ(paper.materials(), plain) << "the land is not being unlocked";
  Land::SetupVisual(*locked, glm::mat4(0), {}, true, next.SubdivisionId);
  EXPECT_NE(paper.materials(), plain);
  Land::ToggleInspectVisual(locked, false);
  EXPECT_EQ(paper.materials(), plain);

  forms::CitySim sim(*root.CitySim);
  CityEarnings::Payload loot;
  // Amounts of the same currency add up in the payload: 3 and 3 make 6.
  for (int i = 0; i < 2; ++i) sim.ExpandLoot(loot, kCoin, 3);
  EXPECT_EQ(loot.valueOr(kCoin, 0), 6);
  const auto coins = [&root] { return root.GameboardModel->GetInventoryObservable(kCoin).Value(); };
  const int32_t before = coins();
  sim.GrantCurrencyInternal(CityEarnings::CollectReason::NORMAL, kCoin, 4);
  EXPECT_EQ(coins(), before + 4);
  bool isBanked = false;
  const auto banking = forms::CitySim::CollectCityCurrencyTask(
      std::make_shared<CollectCityCurrency>(root.GameboardModel->CityId.Value(), CityEarnings::CollectReason::NORMAL,
                                            std::vector<CurrencyPair>{{kCoin, 5}}, base::offsetNow()),
      [&isBanked] { isBanked = true; });
  // The task is given ten frames to finish. Both ways of hearing about it are checked, the
  // callback and the task's own result.
  city.stage.frames(10);
  EXPECT_TRUE(isBanked && banking.succeeded());

  const forms::BuildModeModel plan(*root.BuildModeModel);
  // `plan` is constant and yet this changes the game's own model, because the form passes the call
  // on.
  plan.TargetBuilding.Set(shop, nullptr);
  EXPECT_EQ(root.BuildModeModel->TargetBuilding->Coord, shop);
  plan.TargetBuilding.Reset();
  EXPECT_FALSE(plan.TargetBuilding.HasData());
  const auto ghosts = [&root] { return root.ShownBoard->merge.object().children(); };
  plan.SpawnMoveGhost(shop, nullptr);
  EXPECT_TRUE(ghosts().empty());
  // A copy is turned, since a change to the board's own tile would turn the building too. The
  // ghost must ignore this rotation and face as the building does.
  const auto turned = root.GameboardModel->Get(shop)->Clone();
  turned->Rotation += 1;
  plan.SpawnMoveGhost(shop, &*turned);
  ASSERT_EQ(ghosts().size(), 1u);
  EXPECT_EQ(ghosts()[0]->transform().localEuler(), bakery->transform().localEuler())
      << "it faces the same way as the building on the board";
  plan.SpawnMergeHighlight(shop);
  EXPECT_EQ(ghosts().size(), 2u);
  plan.ClearMergeHighlight(shop);
  plan.ClearMoveGhost();
  // The ghost and the highlight are given some frames to disappear.
  city.stage.frames(10);
  EXPECT_TRUE(ghosts().empty());
}

}  // namespace
}  // namespace game
