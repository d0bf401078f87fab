/*
 * Runs updateNeighbours again and again on one world and checks what it leaves in the stored
 * saves. The first call fills the world, the second must change nothing, and later calls must mend
 * a town that was emptied and a save that can't be read. At the end a player's device likes a
 * neighbour's city and finds the likes returned. The steps share their state, so their order
 * matters.
 */
#include "backend/game/neighbours.h"

#include <gtest/gtest.h>

#include <set>

#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/visit_city.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

TEST(Neighbours, LiveInCitiesAndLikeThoseOfOthers) {
  kit::World world;
  updateNeighbours(world.players, world.server);
  int32_t stadiums = 0;
  std::set<std::string> towns;
  for (const sdk::Pid player : world.players.all()) {
    game::PlayerBlob blob;
    blob.Deserialize(world.players.readSave(player).BlobText);
    EXPECT_EQ(blob.Rep.Count(), 6) << player.ToString();
    EXPECT_GE(blob.Cities["0"]->Placed.Items().valueOr("BuildingRoad_0", 0), 10);
    // The ids of the tiles, joined in the order of TileDict, stand for the whole town, so two
    // towns with the same tiles in the same order would fail the insert.
    std::string town;
    for (const auto& [index, tile] : blob.Cities["0"]->TileDict) town += tile->Id.value_or("") + " ";
    EXPECT_TRUE(towns.insert(town).second) << "no two neighbours have the same town";
    stadiums += blob.Cities["0"]->Placed.Items().valueOr("BuildingStadiumSoccer", 0);
  }
  EXPECT_EQ(world.players.all().size(), neighbours().size());
  EXPECT_EQ(stadiums, 3);
  // Only the first player's Cas is compared, before and after the second call.
  const int64_t cas = world.players.readSave(world.players.all()[0]).Cas;
  updateNeighbours(world.players, world.server);
  EXPECT_EQ(world.players.readSave(world.players.all()[0]).Cas, cas) << "existing neighbours are not created again";

  const sdk::Pid tariq(30000000004);
  // Reads the save afresh on each call, so it sees what the last update stored. A town without the
  // square counts as 0.
  const auto squares = [&](const sdk::Pid player) {
    game::PlayerBlob blob;
    blob.Deserialize(world.players.readSave(player).BlobText);
    return blob.Cities["0"]->Placed.Items().valueOr("BuildingTownSquare", 0);
  };
  // Three contests back, so its result is no longer open.
  const int32_t endedContest = game::AcknowledgeContest::GetContestNum(world.now()) - 3;
  world.server.edit(tariq, [&](game::PlayerBlob& blob) {
    blob.Flags.Clear();
    blob.Cities["0"]->Placed.Clear();
    blob.Rep.Set(endedContest, 1);  // as it was when the game was last closed
  });
  // Without this, the 1 expected after the update could come from a square that was never removed.
  ASSERT_EQ(squares(tariq), 0);
  updateNeighbours(world.players, world.server);
  EXPECT_EQ(squares(tariq), 1) << "a town from before the plans changed is built again";
  game::PlayerBlob tariqsBlob;
  tariqsBlob.Deserialize(world.players.readSave(tariq).BlobText);
  EXPECT_GT(tariqsBlob.Rep[endedContest], 20) << "a player who comes once a week would win";

  // The twin goes too, so that the two bytes are what is left of this save.
  const std::string damaged = world.folder.file("players/30000000002/save.bin");
  base::removeFile(damaged + ".twin");
  base::writeFile(damaged, "\xFF\xFF");
  updateNeighbours(world.players, world.server);
  EXPECT_EQ(squares(sdk::Pid(30000000002)), 1) << "a neighbour with a damaged save gets a new city";

  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  // This reference is used until the end of the test, so the synchronizations below must keep the
  // same city object.
  const game::CityData& cityData = *world.phone.blob().Cities["0"];
  EXPECT_TRUE(world.phone.run<game::ConsumeCityVisits>("0", cityData.Salt, 1000, world.now())->IsSuccess());
  // One tile has visits before the player has liked anything. The loop below counts only those by
  // the liked neighbour.
  ASSERT_EQ(cityData.VisitData.Count(), 1);

  for (const int32_t likes : {1, 2}) {  // both of the same neighbour
    // The like has to reach the services before the visits are consumed, hence the synchronization
    // between the two.
    world.phone.run<game::VisitCity>(tariq.Value(), "0", 0, std::vector{game::VisitCityAction{1, 1, "like"}},
                                     world.phone.blob().VisitNum, world.now());
    world.phone.processor().SynchronizeAsync().value();
    world.phone.run<game::ConsumeCityVisits>("0", cityData.Salt, 1000, world.now());
    // Summed over all tiles, as the returned like may be on any of them. Earlier ones stay, so the
    // second round expects 2.
    size_t returned = 0;
    for (const auto& [tile, visits] : cityData.VisitData)
      returned += static_cast<size_t>(std::ranges::count(*visits, tariq.Value(), &game::TileVisit::Visitor));
    EXPECT_EQ(returned, likes) << "a neighbour whose city is liked returns it";
  }
}

}  // namespace
}  // namespace backend
