// One of the player's files is truncated, emptied, changed, missing or another player's. The next start still has the
// city, also without a server, and unsent actions still wait to be sent.
#include <gtest/gtest.h>

#include "game/transactions/saving/flushed_copy.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using Files = std::map<std::string, std::string>;

struct Damage {
  const char* name;
  base::OptText (*apply)(std::string file, const std::string& other);
};
constexpr Damage kDamages[] = {
    {"cut", [](std::string file, const std::string&) { return base::OptText(file.substr(0, file.size() / 2)); }},
    {"emptied", [](std::string, const std::string&) { return base::OptText(""); }},
    {"changed", [](std::string file, const std::string&) { return file[file.size() / 2] ^= 4, base::OptText(file); }},
    {"gone", [](std::string, const std::string&) { return base::OptText(); }},
    {"another's", [](std::string, const std::string& other) { return base::OptText(other); }}};

Files filesOf(const kit::Device& device) {
  Files files;
  for (const std::string& name : base::listFiles(device.folder.path()))
    files[name] = base::readFile(device.folder.file(name));
  return files;
}

// Three actions that the server has, and three that it doesn't.
Files playUntilKilled(kit::World& world) {
  kit::Device& phone = world.phone;
  phone.kill();
  phone.copiesToDisk = true;
  phone.start();
  world.createPlayer(phone);
  for (int i = 0; i < 3; ++i) world.addMarker(phone);
  phone.processor().SynchronizeAsync().value();
  phone.processor().PullAsync().value();
  world.addMarker(phone);
  world.clock->advance(1.0);  // makes the copy
  const std::string copy = base::readFile(phone.folder.file(game::FlushedCopy::kFileName));
  for (int i = 0; i < 2; ++i) world.addMarker(phone);
  Files files = filesOf(phone);
  files[game::FlushedCopy::kFileName] = copy;  // as if killed now
  return files;
}

TEST(DamagedSave, IsRepairedFromTheRemainingFiles) {
  kit::World other({.seedCitizens = false});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
  other.clock->advance(3600.0);
  const Files otherFiles = playUntilKilled(other);
  kit::World world({.seedCitizens = false});
  const Files killed = playUntilKilled(world);
  kit::Device& phone = world.phone;
  phone.kill();
  const Files ended = filesOf(phone);

  for (const bool orderly : {true, false}) {
    for (const auto& [name, bytes] : killed) {
      for (const Damage& damage : kDamages) {
        SCOPED_TRACE(name + " " + damage.name + (orderly ? " after the end" : " after a kill"));
        for (const std::string& old : base::listFiles(phone.folder.path())) base::removeFile(phone.folder.file(old));
        for (const auto& [fileName, content] : orderly ? ended : killed)
          base::writeFile(phone.folder.file(fileName), content);
        const auto spoiled = damage.apply(bytes, otherFiles.at(name));
        spoiled ? base::writeFile(phone.folder.file(name), *spoiled) : void(base::removeFile(phone.folder.file(name)));

        phone.start();
        if (spoiled && name == "LastSyncedBlob.json") {
          EXPECT_EQ(base::readFile(phone.folder.file("replaced/" + name)), *spoiled) << "it may still be of use";
        }
        // The list of unsent actions is the one file that can't be rebuilt: its copy may be a second old.
        const int lost = !orderly && name == "TransactionBatchList.bin" ? 2 : 0;
        EXPECT_EQ(world.markersOf(phone), 6 - lost);
        EXPECT_EQ(phone.processor().Batcher.AllTransactions().size(), 3 - lost);
        phone.kill();
        phone.start();  // the same after another start
        EXPECT_EQ(world.markersOf(phone), 6 - lost);
        phone.kill();
      }
    }
  }
  for (const auto& [name, content] : killed) base::writeFile(phone.folder.file(name), content);
  phone.start();
  phone.processor().SynchronizeAsync().value();
  EXPECT_EQ(world.markersOf(phone), 6);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// A device that briefly has no file handles left has lost nothing, and must not overwrite what it could not read.
TEST(UnreadableSave, IsReadAgain) {
  kit::World world({.seedCitizens = false});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  playUntilKilled(world);
  kit::Device& phone = world.phone;
  const auto files = std::make_shared<kit::FaultyFiles>();
  phone.files = files;
  for (int blind = 0; blind < 100; ++blind) {
    SCOPED_TRACE(blind);
    phone.kill();
    files->failingReads = blind;
    EXPECT_TRUE(phone.start());
    ASSERT_EQ(world.markersOf(phone), 6);
    ASSERT_EQ(phone.processor().Batcher.AllTransactions().size(), 3);
  }
  phone.processor().SynchronizeAsync().value();
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

}  // namespace
}  // namespace backend
