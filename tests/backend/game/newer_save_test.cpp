// A newer game has written the save. This one must leave it as it is, on the device and at the services.
#include <gtest/gtest.h>

#include "base/text/text.h"
#include "game/data/save/newer_save.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// The save must hold a text. Only the key is replaced, so the old digits stay behind the new ones:
// "Ver":3 becomes "Ver":993, which is higher than before. Balloons is a field this game doesn't
// know. The check fails if the key wasn't found, as the tests would then run on an ordinary save.
std::string withNewerVersion(const base::OptText& save) {
  const std::string written = base::replaceAll(*save, "\"Ver\":", "\"Balloons\":7,\"Ver\":99");
  EXPECT_NE(written, *save);
  return written;
}

// Maps each file name to its contents, so comparing two of these shows files that were added,
// removed or changed.
std::map<std::string, std::string> filesOf(const base::TempFolder& folder) {
  std::map<std::string, std::string> files;
  for (const std::string& name : base::listFiles(folder.path())) files[name] = base::readFile(folder.file(name));
  return files;
}

// Each test starts with two markers on the device: the first is synchronized, the second still
// waits to be sent.
struct FromANewerGame : testing::Test {
  FromANewerGame() {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
    world.createPlayer(world.phone);
    world.addMarker(world.phone);
    world.phone.processor().SynchronizeAsync().value();
    world.addMarker(world.phone);
  }
  kit::World world{{.seedCitizens = false}};
};

// Neither a push nor a pull may touch the newer save, and the device keeps both its markers and
// its one unsent batch.
TEST_F(FromANewerGame, TheSaveAtTheServicesStays) {
  StoredSave save = world.players.readSave(world.player);
  save.BlobText = withNewerVersion(save.BlobText);
  world.players.writeSave(world.player, save);
  game::ClientTransactionProcessor& processor = world.phone.processor();
  EXPECT_EQ(processor.PushAsync().value().ResultType, game::PushResultType::RemoteBlobRequiresClientUpgrade);
  EXPECT_EQ(processor.PullAsync().value().ResultType, game::PullResultType::RemoteBlobRequiresClientUpgrade);
  EXPECT_EQ(world.players.readSave(world.player).BlobText, save.BlobText);
  EXPECT_EQ(world.markersOf(world.phone), 2);
  EXPECT_EQ(processor.Batcher.BatchList.Batches.size(), 1u) << "the work waits for the newer game";
}

TEST_F(FromANewerGame, TheSaveOnTheDeviceStays) {
  kit::Device& phone = world.phone;
  // Stopped first, so that the running game can't write its files while they are being changed.
  phone.kill();
  base::writeFile(phone.folder.file("PlayerBlob.json"),
                  withNewerVersion(base::readFile(phone.folder.file("PlayerBlob.json"))));
  base::removeFile(phone.folder.file("Seal.bin"));  // it has the sums of the files
  // Taken after the edits, so that it shows exactly what the failed start finds.
  const auto before = filesOf(phone.folder);
  EXPECT_THROW(phone.start(), game::NewerSave);
  // Neither a retry nor closing the game may write anything after the refused start.
  phone.processor().RetryFailedWrites();
  phone.kill();
  EXPECT_EQ(filesOf(phone.folder), before);
}

// The newer game has added an action, but its saves look the same.
TEST_F(FromANewerGame, ItsActionsWait) {
  kit::Device& phone = world.phone;
  phone.kill();
  const std::string file = phone.folder.file("TransactionBatchList.bin");
  const auto batch = std::make_shared<game::TransactionBatch>();
  batch->Transactions.emplace_back();  // an unknown kind reads as null
  // Appends to the file, so batches that were already waiting stay in front of the new one. The
  // seal goes each time because the file has changed.
  const auto addBatch = [&](int kinds) {
    batch->Kinds = kinds;
    base::writeFile(file,
                    base::readFile(file) + game::GeneratedSerializer::Serialize(game::TransactionBatchList{{batch}}));
    base::removeFile(phone.folder.file("Seal.bin"));
  };
  addBatch(game::TransactionBatch::KnownKinds);  // a kind that was given up since
  phone.start();
  // The unknown action is passed over, and the two markers from before are still there.
  EXPECT_EQ(world.markersOf(phone), 2);
  for (int i = 0; i < 2; ++i) world.addMarker(phone);
  phone.kill();
  const auto waiting = game::GeneratedSerializer::Deserialize<game::TransactionBatchList>(base::readFile(file));
  // An empty list would let the loop below pass without checking anything.
  EXPECT_FALSE(waiting.Batches.empty());
  for (const auto& piece : waiting.Batches)
    EXPECT_EQ(piece->Kinds, game::TransactionBatch::KnownKinds) << "an older game would drop what it does not know";
  // One kind more than this game knows is enough to refuse the start, although the save itself is
  // readable.
  addBatch(game::TransactionBatch::KnownKinds + 1);
  const auto before = filesOf(phone.folder);
  EXPECT_THROW(phone.start(), game::NewerSave);
  phone.processor().RetryFailedWrites();
  phone.kill();
  EXPECT_EQ(filesOf(phone.folder), before);
}

}  // namespace
}  // namespace backend
