/*
 * Checks that replaced game content stays available for as long as it is needed: an action is
 * judged by the content its device played with, which is looked up by a label. The helper writes
 * variants of the shipped content that differ in the price of one home, and each archive
 * constructed on a folder adds its file to those kept there. Prices and leftover coins then show
 * which content was used, while file counts and a weak pointer show what was dropped from disk and
 * memory.
 */
#include "backend/game/definitions_archive.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "base/data/json.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/building.h"
#include "game/data/records/register_records.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using game::GeneratedSerializer;

constexpr const char* kHome = "BuildingHomeBasic_0";

// The shipped content with another price for homes, and a third price for some players.
std::string writeDefinitions(const base::TempFolder& folder, const char* name, int32_t cost) {
  game::RegisterRecords();
  auto file = GeneratedSerializer::Deserialize<game::ProtoDatabaseFile>(base::readFile(kit::shippedDefinitions()));
  // A cast to a reference throws if the record is no building, so the test stops here instead of
  // going on with an unchanged price.
  dynamic_cast<game::ProtoBuilding&>(*file.Data[kHome]).ConstructionData.Cost = cost;
  const auto sale = std::make_shared<game::ProtoDataOverride>();
  sale->experimentName = "sale";
  sale->protoObjectId = kHome;
  sale->overrideFieldIndex = "400~2~3";
  // Integer division: a cost of 60 gives 30, and 70 gives 35.
  sale->overrideKeyValuePairs = {{"half", std::to_string(cost / 2)}};
  file.Data.set("sale_home", sale);
  const std::string path = folder.file(std::string(name) + ".protodb");
  base::writeFile(path, GeneratedSerializer::Serialize(file));
  return path;
}

// The label comes from the bytes and not from the name, so it must be taken before a file of the
// same name is written again.
std::string labelOf(const std::string& file) { return game::DefinitionsLabel(base::readFile(file)); }

// Actions that waited on the device are judged by the content of that time, whatever was published since.
TEST(DefinitionsArchive, JudgesOldActionsByTheContentOfTheirTime) {
  kit::World world({.seedCitizens = false});
  const sdk::Pid player = world.player;
  // This archive is a temporary. It only leaves v0 in the folder, so that v1 is not the first
  // content there.
  DefinitionsArchive(world.folder.path(), writeDefinitions(world.folder, "v0", 70));
  DefinitionsArchive definitions(world.folder.path(), writeDefinitions(world.folder, "v1", 60));
  GameServer server(world.players, definitions, {.seedCitizens = false});
  kit::Link link(server, player);
  game::ProtoDatabase onDevice;
  ASSERT_TRUE(onDevice.LoadFile(world.folder.file("v1.protodb")));
  kit::Device device(link, onDevice, player, 1001);
  device.expressions = &world.expressions;
  device.start();
  world.createPlayer(device);
  device.processor().SwitchServerLabelAsync(labelOf(world.folder.file("v1.protodb"))).value();
  device.processor().SynchronizeAsync().value();
  device.place({2, 4}, kHome);

  server.setVariants(player, R"({"sale":"half"})");
  EXPECT_EQ(device.processor().PushAsync().value().ResultType, game::PushResultType::PushedAllChanges)
      << "this home was built before the sale";
  device.processor().PullAsync().value();
  onDevice.ApplyOverrides(base::parseJson(*device.processor().Variants.Value()));
  for (const int32_t x : {0, 1}) device.place({x, 4}, kHome);
  // One home at 60 and two at 30 cost 120, which leaves 180 of 300 coins.
  EXPECT_EQ(device.blob().GetInventoryAmount("Coin"), 180);

  server.setVariants(player, std::nullopt);  // the sale is over, and there is new content
  DefinitionsArchive newer(world.folder.path(), writeDefinitions(world.folder, "v2", 500));
  GameServer restarted(world.players, newer, {.seedCitizens = false});
  const auto& batch = device.processor().Batcher.BatchList.Batches.at(0);
  // The batch goes straight to the new server, which has v2 as its newest content and no sale. At
  // 500 coins a home the money would not do, so success means that v1 and its sale were used.
  const game::BatchResult result = restarted.batch(player, {batch, {}, device.processor().LastSyncedCas(), 1001});
  EXPECT_EQ(result.ResultType, game::BatchResultType::Success);
  EXPECT_EQ(world.storedChecksum(), device.blob().ComputeChecksum());
}

TEST(DefinitionsArchive, DeletesThoseThatWereReplacedHalfAYearAgo) {
  const base::TempFolder folder;
  const auto start = [&](int32_t cost) { DefinitionsArchive(folder.path(), writeDefinitions(folder, "new", cost)); };
  const auto waitDays = [&](int days) {
    // Days pass by moving the write times of the stored files back.
    for (const auto& file : std::filesystem::directory_iterator(folder.file("definitions")))
      std::filesystem::last_write_time(file, file.last_write_time() - std::chrono::days(days));
  };
  const auto count = [&] { return base::listFiles(folder.file("definitions")).size(); };
  start(60);
  const size_t one = count();
  waitDays(200);
  start(70);
  EXPECT_EQ(count(), 2 * one) << "devices used the first until now";
  waitDays(100);
  start(80);
  // The third content was added, so as many files must have gone.
  EXPECT_EQ(count(), 2 * one);
}

TEST(DefinitionsArchive, KeepsFewOldOnesInMemory) {
  const base::TempFolder folder;
  std::vector<std::string> labels;
  for (const int32_t cost : {60, 70}) {
    const std::string file = writeDefinitions(folder, "old", cost);
    DefinitionsArchive(folder.path(), file);
    labels.push_back(labelOf(file));
  }
  DefinitionsArchive definitions(folder.path(), writeDefinitions(folder, "new", 80));
  // A weak pointer keeps nothing alive, so it tells whether the archive itself still holds the
  // content. Asking for the second old one pushes the first out.
  const std::weak_ptr<const game::ProtoDatabase> first = definitions.get(labels[0], {});
  EXPECT_FALSE(first.expired());
  definitions.get(labels[1], {});
  EXPECT_TRUE(first.expired());
}

TEST(DefinitionsArchive, ForgetsAnExperimentWithItsEnd) {
  const base::TempFolder folder;
  const std::string file = writeDefinitions(folder, "v1", 60);
  // A folder that can't be written only costs the memory of old content.
  for (const std::string& path : {folder.path(), file}) {
    // In the second round the path is that of a file, so no folder can be made in it.
    DefinitionsArchive definitions(path, file);
    const auto cost = [&](const base::OptText& variants) {
      return definitions.get(labelOf(file), variants)
          ->GetDataByTypeAndId<game::ProtoBuilding>(kHome)
          ->ConstructionData.Cost;
    };
    // The sale is asked for first: its price must not stick to the content that players without it
    // get.
    EXPECT_EQ(cost(R"({"sale":"half"})"), 30);
    EXPECT_EQ(cost(std::nullopt), 60);
  }
}

}  // namespace
}  // namespace backend
