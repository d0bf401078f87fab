/*
 * Starts a player and a city from nothing and pins the checksums of the resulting save.
 */
#include "game/data/records/project.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

// Other programs compute the same checksums: if one of them changes, players lose their saves.
TEST(FirstStart, GivesTheAgreedChecksums) {
  ActionTown town;
  loadMade(town.db, [](ContentMaker& content) { ActionTown::building(content, "BuildingEmpty", ZoneType::EMPTY, 0); });
  EXPECT_EQ(town.code(NewPlayer(true)), Success);
  EXPECT_EQ(town.blob.ComputeChecksum(), -653080622);
  EXPECT_EQ(town.code(NewPlayer(true)), BlobAlreadyInitialized);

  // The fixed time, down to the millisecond, keeps the input and so the checksum the same on each
  // run.
  EXPECT_EQ(town.code(NewCity("0", base::OffsetDate::utc(base::Date::of(2024, 1, 2, 3, 4, 5, 600)))), Success);
  EXPECT_EQ(town.blob.ComputeChecksum(), -2144876464);
  // Writing a save out and reading it back must not alter its checksum, or merely loading it would
  // look like a change.
  PlayerBlob restarted(0, &town.db);
  restarted.Deserialize(town.blob.Serialize());
  EXPECT_EQ(restarted.ComputeChecksum(), -2144876464);
}

TEST(FirstStart, MarksTheFirstProjectOfEachBookAsNew) {
  ActionTown town;
  // The mark goes by book: this schedule lists no choices and is still marked.
  loadMade(town.db, [](ContentMaker& content) { content.add<ProtoProjectSchedule>("parks"); });
  EXPECT_EQ(town.code(NewPlayer(true)), Success);
  EXPECT_TRUE(town.blob.NewProjects.contains("parks"));
}

}  // namespace
}  // namespace game
