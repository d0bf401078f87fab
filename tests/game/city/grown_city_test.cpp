// Much of what the running city knows is updated with each change, and computed from the save at the next start. Both
// must agree. If you add something that is derived from the tiles, add a line to `describeBoard`.
#include <gtest/gtest.h>

#include <set>

#include "base/data/random.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/project.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

// Turns what the board knows into lines of text, so that two descriptions can be compared as
// strings and a difference shows its name and value. The lines come from several systems and are
// sorted at the end.
std::vector<std::string> describeBoard(kit::LivingTown& town) {
  std::vector<std::string> lines;
  // Passing the tiles through a set sorts them and drops duplicates: 5, 3, 5 becomes "name: 3 5".
  const auto tiles = [&](const std::string& name, const auto& tileSet) {
    std::string line = name + ":";
    for (const int32_t tile : std::set<int32_t>(tileSet.begin(), tileSet.end())) line += " " + std::to_string(tile);
    lines.push_back(std::move(line));
  };
  const auto number = [&](const std::string& name, int32_t value) {
    lines.push_back(name + ": " + std::to_string(value));
  };
  GameboardModel& board = town.board;
  tiles("roads", board.roads.items());
  tiles("plots", board.empty.items());
  tiles("parks", board.happinessSources.items());
  tiles("targets", board.OutingTargets());
  tiles("sources", board.OutingSources());
  tiles("factories", board.GetTilesByType(ZoneType::FACTORY).items());
  const std::vector<int32_t> homes = board.GetTilesByType(ZoneType::HOME).items();
  tiles("homes", homes);
  for (const int32_t home : homes)
    number("happiness of " + std::to_string(home), town.systems.HappinessSystem->GetHappiness(home));
  number("happiness", board.HappinessTotal.Value());
  number("buildings", board.GetBuildingCount());
  number("score", board.CityScore.Value());
  number("people", board.Population.Value());
  for (const ProtoProjectSchedule& book : town.db.GetDataByType<ProtoProjectSchedule>()) {
    // Looks for the key itself, since a rate missing from both descriptions would otherwise
    // compare as equal.
    EXPECT_TRUE(board.City()->AverageCurrencyPerHour.ContainsKey(book.ItemId)) << book.ItemId;
    number(book.ItemId + " an hour", board.GetAverageCurrencyPerHourObservable(book.ItemId).Value());
  }
  for (const ProtoSubdivision* area : town.systems.LandSubdivisionSystem->GetActiveSignSubdivisions())
    lines.push_back("a sign for " + area->SubdivisionId);
  std::ranges::sort(lines);  // the order of events doesn't matter
  return lines;
}

TEST(GrownCity, IsWhatTheNextStartReads) {
  // One generator serves all sixty rounds, so a failure in a later round can only be repeated with
  // the same seed and from the first round on.
  const char* seed = std::getenv("CITY_SEED");
  base::Random random(seed ? std::strtoull(seed, nullptr, 10) : 7);
  for (int round = 0; round < 60; ++round) {
    SCOPED_TRACE(round);
    kit::LivingTown town(60);
    for (int32_t left = random.between(1, 13); left > 0; --left) {
      const auto signs = town.systems.LandSubdivisionSystem->GetActiveSignSubdivisions();
      // The draw stands before the check for signs, so it takes a number from the generator even
      // when there is no sign.
      if (random.between(0, 6) == 0 && !signs.empty()) {
        town.device.run<UnlockLandSubdivision>("0", signs.front()->SubdivisionId);
      } else {
        static constexpr const char* kKinds[] = {"BuildingRoad_0",      "BuildingHomeBasic_0", "BuildingShop_0",
                                                 "BuildingOffice_0",    "BuildingFactory_0",   "BuildingPark_0",
                                                 TileData::kEmptyPlotId};
        const auto tiles = town.board.City()->TileDict.Keys();
        const TileCoordinates tile(tiles[random.next() % tiles.size()]);
        town.device.place(tile, kKinds[random.next() % std::size(kKinds)]);
      }
      // The pause may be zero, so a change can also meet the unfinished work of the one before it.
      town.live(random.between(0, 4));
    }
    // Must come before the first description, which expects a rate for the item of each project
    // book.
    town.runUntilRatesAreKnown();
    const auto grown = describeBoard(town);
    // Starts the same board again, so the second description shows what is derived from the save.
    town.board.Start().value();
    const auto read = describeBoard(town);
    // The loop indexes both lists by the length of one, so the lengths have to match first.
    ASSERT_EQ(read.size(), grown.size());
    for (size_t i = 0; i < read.size(); ++i) ASSERT_EQ(read[i], grown[i]);
  }
}

}  // namespace
}  // namespace game
