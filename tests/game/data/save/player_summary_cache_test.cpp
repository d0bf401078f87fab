#include "game/data/save/player_summary_cache.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/setting.h"
#include "tests/kit/device/device.h"

namespace game {
namespace {

TEST(PlayerSummaryCache, AsksOnceForManyAndOnlyWhatIsOld) {
  struct Storage final : kit::NoServices {
    base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
      // Notes the size of each request, so the final comparison shows both how many requests were
      // made and how many ids each had.
      asked.push_back(ids.size());
      sdk::BlobDataResults results;
      for (const auto& id : ids) {
        // Player 3 has no save. The cache must leave such a player out of its result and still
        // return the other two.
        results.set(id, id.UserId.Value() == 3
                            ? sdk::BlobDataResult::Error(sdk::StorageError::DoesNotExist)
                            : sdk::BlobDataResult::Success({blob.Serialize(PlayerBlobType::Summary), sdk::Cas{1}}));
      }
      return base::finished(sdk::MultiBlobDataResult::Success(results));
    }
    PlayerBlob blob;
    std::vector<size_t> asked;
  } storage;
  storage.blob.PlayerName.SetValue("Mina");
  storage.blob.Locale.SetValue("de_DE");
  storage.blob.PlayerStats.Set("merges", 7);

  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  ProtoDatabase db;
  db.LoadCustom([](ProtoDatabase::DataMap& data) {
    const auto setting = std::make_shared<ProtoSetting>();
    setting->id = "PlayerSummaryExpireSeconds", setting->stringValue = "3600";
    return data.set(setting->id, setting), true;
  });
  PlayerSummaryCache cache(storage, db);
  const std::vector<sdk::Pid> ids = {sdk::Pid(1), sdk::Pid(2), sdk::Pid(3)};
  const auto first = cache.GetPlayerSummaries(ids).value();
  ASSERT_EQ(first.size(), 2);
  EXPECT_EQ(first.at(sdk::Pid(1))->Name, "Mina");
  EXPECT_EQ(first.at(sdk::Pid(1))->Locale, "de_DE");
  clock->advance(3600.0);
  // At exactly 3600 seconds the summary still counts as fresh, so this returns the earlier one
  // without a request. Another 0.1 seconds makes it too old.
  EXPECT_EQ(cache.GetPlayerSummaries({ids[0], ids[1]}).value().at(ids[1]), first.at(ids[1]));
  clock->advance(0.1);
  cache.GetPlayerSummaries({ids[0], ids[1]}).value();
  EXPECT_EQ(storage.asked, (std::vector<size_t>{3, 2}));
}

}  // namespace
}  // namespace game
