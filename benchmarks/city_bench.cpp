// The cost of the living city, and how it grows with the city's size.
#include <chrono>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "game/entry/entry_types.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/town/living_town.h"

namespace {

using bench::Figure;
using game::TileCoordinates;

// Times three kinds of work on a simulated city, each at two sizes, to show how the cost grows: a
// long step of the simulation, the replacement of a house, and a search for routes. The first two
// run in a town that has been warmed up, the third on a square filled with roads. This helper
// repeats the work as often as asked and returns the shortest time, the one least disturbed by
// other processes.
double milliseconds(int runs, const std::function<void()>& work) {
  double best = 1e9;
  for (int run = 0; run < runs; ++run) {
    const auto from = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
  }
  return best;
}

std::unique_ptr<kit::LivingTown> town(int buildings) {
  auto livingTown = std::make_unique<kit::LivingTown>(buildings, 2);
  game::RegisterGameTypes();
  const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
  livingTown->stage.app->assets().addFolder(base::joinPath(content, "built-in"));  // the curves on which cars turn
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  // The town first runs until its rates are known and then lives on for a while, so that the
  // figures describe a city in motion and not its start.
  livingTown->runUntilRatesAreKnown();
  livingTown->live(60);
  return livingTown;
}

// Half a minute that was not shown, computed in one frame.
double computeHalfMinute(int buildings) {
  const auto city = town(buildings);
  // The five runs go on from one another: each moves the same city forward by another 30.
  return milliseconds(5, [&] { city->sim.Update(30); });
}

// A house is replaced; the consequences are spread over the next frames.
double replaceHouse(int buildings) {
  const auto city = town(buildings);
  // The town must contain at least one home, as the first is taken without a check.
  const int32_t home = *city->board.GetTilesByType(game::ZoneType::HOME).begin();
  // A run covers the replacement, one frame and one step of the systems. What a replacement leaves
  // for later frames falls into the runs that follow.
  return milliseconds(60, [&] {
    const auto other = city->board.Get(home)->Clone();
    ++other->Seed;
    city->board.City()->TileDict.Set(home, other);
    city->stage.frame();
    city->systems.Update(1.0f / 60);
  });
}

// Searches from a corner through a board full of roads.
double searchRoute(int side) {
  kit::LivingTown city(0);
  const auto plan = std::make_shared<game::CityData>();
  // Fills the whole square: a side of 45 gives 2,025 roads, a side of 90 gives 8,100.
  for (int32_t x = 0; x < side; ++x) {
    for (int32_t y = 0; y < side; ++y) {
      const int32_t index = TileCoordinates::Index(x, y);
      plan->TileDict.Set(index, std::make_shared<game::TileData>("BuildingRoad_0", index));
    }
  }
  city.device.blob().Cities.Set("0", plan);
  return milliseconds(30, [&] {
    // Routes found by the run before are dropped, so that each run has to search anew.
    city.systems.RoutingSystem->ClearRoutes();
    city.systems.RoutingSystem->Route(TileCoordinates::Index(0, 0));
  });
}

const Figure seen(
    "city: half a minute of 300 buildings in one frame", [] { return computeHalfMinute(300); }, 50, "ms");
const Figure seenLarge(
    "city: half a minute of 1,200 buildings in one frame", [] { return computeHalfMinute(1200); }, 100, "ms");
const Figure changed(
    "city: one of 300 buildings replaced, and all that follows", [] { return replaceHouse(300); }, 1, "ms");
// The aim is the same as for 300 buildings: the cost of one change should not grow with the city.
const Figure changedLarge(
    "city: one of 1,200 buildings replaced, and all that follows", [] { return replaceHouse(1200); }, 1, "ms");
const Figure searched(
    "city: the ways over 2,025 road tiles", [] { return searchRoute(45); }, 1, "ms");
// Four times the roads and four times the aim, so the search may grow in proportion to the roads
// but not faster.
const Figure searchedLarge(
    "city: the ways over 8,100 road tiles", [] { return searchRoute(90); }, 4, "ms");

}  // namespace
