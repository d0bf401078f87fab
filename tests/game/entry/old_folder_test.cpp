// A folder that an earlier build has left, with the game's save and its services: "lived_in.zip" was written by the
// build of 26 December 2026. At its end the services had taken a batch whose answer was lost, and more was done
// offline.
//
// To guard the new keys of a later release, too, add a city of it as a second archive, and compare what `lastingParts`
// gives.
#include <gtest/gtest.h>

#include "backend/players/players.h"
#include "base/data/json.h"
#include "base/io/zip.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

void unpack(const std::string& archive, const base::TempFolder& folder) {
  const base::ZipReader zip(std::make_shared<base::MemoryStream>(base::readFile(archive)));
  for (const base::ZipEntry& entry : zip.entries()) {
    const std::string path = folder.file(entry.name);
    base::makeFolder(std::string(base::folderOf(path)));
    if (!entry.name.ends_with('/')) base::writeFile(path, zip.read(entry.name));
  }
}

// The save; of the parts that change as soon as the game runs, only whether they are there: the town earns, and its
// people move.
base::Value lastingParts(const std::string& save) {
  base::Value parts = base::parseJson(save);
  for (const char* name :
       {"Inventory", "inventory", "dqprogress", "citizens", "MostRecentTransactionMap", "SessionCount", "Ver"})
    parts.asMap().set(name, !parts[name].isNull());
  base::Value& city = parts.asMap()["Cities"].asMap()["0"];
  for (const char* name : {"time", "taptocollect"}) city.asMap().set(name, !city[name].isNull());
  for (const char* name : {"HoursBegan_Days", "HoursBegan_Seconds"})
    parts.asMap()["Flags"].asMap().remove(name);  // newer
  return parts;
}

TEST(OldFolder, OpensWithNothingLostAndNothingPaidTwice) {
  kit::Start start;
  unpack("tests/game/entry/lived_in.zip", start.player);
  PlayerBlob left;
  const std::string asLeft = base::readFile(start.player.file("PlayerBlob.json"));
  left.Deserialize(asLeft);
  start.stage.clock->advance(left.MostRecentTransactionMap.begin()->second - base::offsetNow());

  engine::openPreferences(start.player.file("preferences.json"));
  backend::Backend backend({.folder = start.player.file("services"), .definitions = kit::shippedDefinitions()},
                           backend::allServices());
  start.locations.services = backend.address();
  ModelRoot& root = start.play();
  const PlayerBlob& now = root.LocalPlayerInfo->Blob;
  const auto checksumAtServer = [&] {
    PlayerBlob blob;
    backend.loop().call([&] {
      blob.Deserialize(backend.find<backend::Players>()->readSave(root.LocalPlayerInfo->Pid.Value()).BlobText);
    });
    return blob.ComputeChecksum();
  };
  start.run([&] {
    return root.TransactionProcessor->Batcher.BatchList.Batches.empty() && checksumAtServer() == now.ComputeChecksum();
  });

  EXPECT_EQ(now.PlayerName.Value(), "Ada");
  const auto& before = **left.Cities.TryGetValue("0");
  for (const auto& [id, amount] : left.Inventory) {
    const int32_t inAMinute = before.AverageCurrencyPerHour[id] / 60 + 1;  // the town goes on earning
    EXPECT_NEAR(now.GetInventoryAmount(id), amount, inAMinute) << id;
  }
  EXPECT_EQ((*now.Cities.TryGetValue("0"))->TapToCollect.size(), before.TapToCollect.size());
  EXPECT_EQ(now.Citizens.Count(), base::parseJson(asLeft)["citizens"].size());
  const base::Value expected = lastingParts(asLeft), opened = lastingParts(now.Serialize());
  EXPECT_GT(expected["Cities"]["0"].size(), 5u);
  for (const auto& [name, value] : expected.asMap())
    EXPECT_TRUE(opened[name] == value) << std::string_view(name) << " is now " << base::writeJson(opened[name]);
  start.end();
  engine::openPreferences({});
}

}  // namespace
}  // namespace game
