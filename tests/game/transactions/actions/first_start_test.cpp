#include <gtest/gtest.h>

#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "tests/game/data/definitions/content.h"
#include "tests/kit/device/device.h"

namespace game {
namespace {

// The sums are agreed with the server: a change here means that every copy of every save differs.
TEST(FirstStart, GivesTheSameSaveAsTheServerComputes) {
  registerActions();
  ProtoDatabase definitions;
  loadMade(definitions, [](ContentMaker& content) {
    content.add<ProtoBuilding>("BuildingEmpty").ZoneData.emplace().Type = ZoneType::EMPTY;
    auto& plan = content.add<ProtoCity>("city_0");
    plan.Width = 4, plan.Height = 3;
  });
  struct Nobody final : IEndpointCaller {
    base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText) override { throw base::BadOperation(); }
    base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs) override { throw base::BadOperation(); }
  } nobody;
  kit::Device device(nobody, definitions, sdk::Pid(20000000001));
  device.Start();
  EXPECT_TRUE(device.Do<NewPlayer>(true)->IsSuccess());
  EXPECT_EQ(device.Blob().ComputeChecksum(), -653080622);

  const auto then = base::OffsetDate::utc(base::Date::of(2024, 1, 2, 3, 4, 5, 600));
  EXPECT_TRUE(device.Do<NewCity>("0", then)->IsSuccess());
  EXPECT_EQ(device.Blob().Cities["0"]->TileDict.Count(), 12);
  EXPECT_EQ(device.Blob().GetInventoryAmount("Coin"), 300);
  EXPECT_EQ(device.Blob().Cities["0"]->Salt, 1838456);
  EXPECT_EQ(device.Blob().ComputeChecksum(), -2144876464);

  device.Kill();
  EXPECT_TRUE(device.Start());
  EXPECT_EQ(device.Blob().ComputeChecksum(), -2144876464);
  EXPECT_TRUE(device.Do<NewCity>("0", then)->IsSuccess());
}

}  // namespace
}  // namespace game
