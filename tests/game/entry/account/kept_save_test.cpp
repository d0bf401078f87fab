// The save on the disk, when the phone goes into a pocket and when the disk was full.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "game/account/synchronisation.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/saving/flushed_copy.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// Plays a town and reads its save back from the player's files. The processor reference points
// into the city, so city must stay declared before it.
struct KeptSave : testing::Test {
  kit::PlayedCity city;
  ClientTransactionProcessor& processor = *city.root->TransactionProcessor;
  void act(int32_t value) { processor.CommitAsync(std::make_shared<SetBlobFlag>("seen", value)).value(); }
  std::string file(const std::string& name) const { return city.player.file(name); }
};

// Each round commits a flag and then grants 5 coins straight to the city's earnings. No frame runs
// between the grant and the pause, so the pause itself has to bring these coins into the blob and
// the files.
TEST_F(KeptSave, IsUpToDateWheneverTheGamePauses) {
  const auto coins = [&] { return processor.PrimaryPlayerBlob.GetInventoryAmount("Coin"); };
  for (int i = 1; i <= 3; ++i) {
    act(i);
    const int32_t before = coins();
    city.root->CitySim->Earnings.Grant(CityEarnings::CollectReason::NORMAL, "Coin", 5);
    city.stage.app->setPaused(true);
    EXPECT_EQ(coins(), before + 5) << "coins the player has seen must be saved";
    const FlushedSet copy = FlushedFile(file(FlushedCopy::kFileName)).Read();
    // An empty copy would let the loop below pass without comparing anything.
    EXPECT_FALSE(copy.Files.empty());
    for (const auto& [name, bytes] : copy.Files) EXPECT_EQ(copy.Bytes(name), base::readFile(file(name))) << name;
    city.stage.app->setPaused(false);
    city.stage.frame();
  }
}

TEST_F(KeptSave, GetsWhatTheCityEarnsInTheBackground) {
  city.startAt("Quest005");  // from here on, coins are collected without a tap
  processor
      .CommitAsync(
          std::make_shared<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{"Coin", 600}}, base::offsetNow()))
      .value();
  city.stage.app->setPaused(true);
  // Counted after the pause, so that coins the pause itself brings in don't pass for background
  // earnings. At 600 coins an hour, the 3600 seconds below are worth 600.
  const int32_t before = processor.PrimaryPlayerBlob.GetInventoryAmount("Coin");
  city.stage.clock->advance(3600);
  city.stage.app->setPaused(false);
  city.stage.frames(2);
  // The coins may still wait to be collected or be in the purse already; both are fine.
  EXPECT_TRUE(city.root->GameboardModel->AreOfflineEarningsWaiting() ||
              processor.PrimaryPlayerBlob.GetInventoryAmount("Coin") >= before + 600);
}

TEST_F(KeptSave, IsWrittenAsSoonAsTheDiskAllowsItAgain) {
  // A folder under the name of the temporary file blocks the writing of the save. A file left
  // there has to go first, or the folder could not be made.
  const std::string inTheWay = file("PlayerBlob.json.temp");
  base::removeFile(inTheWay);
  base::makeFolder(inTheWay);
  act(7);
  EXPECT_TRUE(processor.Unsaved.Value());
  EXPECT_EQ(processor.WhyUnsaved(), SaveTrouble::Unwritable) << "there is enough disk space";
  int reports = 0;
  const base::Subscription subscription = processor.TroubleReported.on([&](SaveTrouble) { ++reports; });
  // 300 frames of 0.1 seconds are 30 seconds with the save still blocked, and they may bring one
  // report in total.
  city.stage.frames(300, 0.1);
  EXPECT_EQ(reports, 1) << "the player must know, but also be able to play on";
  base::removeFolder(inTheWay);
  // Nothing new is committed here: within 10 seconds the game has to write the waiting change by
  // itself.
  city.stage.frames(100, 0.1);
  EXPECT_FALSE(processor.Unsaved.Value());
  EXPECT_THAT(base::readFile(file("PlayerBlob.json")), testing::HasSubstr("\"seen\":7"));

  base::removeFile(inTheWay);
  base::makeFolder(inTheWay);
  act(8);
  // The way is free again, but no frame runs before the pause, so it is the pause that has to
  // write the 8.
  base::removeFolder(inTheWay);
  city.stage.app->setPaused(true);
  EXPECT_THAT(base::readFile(file("PlayerBlob.json")), testing::HasSubstr("\"seen\":8"))
      << "the system may end a paused game at any time";
  city.stage.app->setPaused(false);
}

}  // namespace
}  // namespace game
