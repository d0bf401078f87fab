// The limits against attackers are far above what any player reaches.
#include <gtest/gtest.h>

#include "backend/players/storage.h"
#include "game/data/records/city.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// A house on every tile of the land, each with earnings, after a thousand actions without a connection.
TEST(Limits, AllowTheLargestCity) {
  // Everything up to the first agreement check happens on the device after this one
  // synchronization, so houses, earnings and markers all pile up unsent.
  kit::World world({.restored = true});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  std::vector<game::ModifyCityAction> houses;
  std::vector<game::ModifyTapToCollectBankAction> earnings;
  const game::CityDimensions land =
      world.definitions.get({}, {})->GetDataByTypeAndId<game::ProtoCity>("city_0")->GetDimensions();
  // Both ends of each range belong to the land, hence the <= in the two loops.
  for (int32_t x = land.MinX; x <= land.MaxX; ++x) {
    for (int32_t z = land.MinZ; z <= land.MaxZ; ++z) {
      // The number x * 256 + z differs from tile to tile as long as the land spans no more than
      // 256 steps in z: x = 1, z = 2 gives 258, and x = 2, z = 2 gives 514.
      houses.push_back({x, z, std::make_shared<game::TileData>("BuildingHomeBasic_0", x * 256 + z)});
      earnings.push_back({x, z, {{"Coin", 5}, {"gold", 1}, {"Marker", 1}}});
    }
  }
  // Taken before the list is moved into the action, since its size can't be relied on afterwards.
  const size_t tiles = houses.size();
  EXPECT_TRUE(phone.run<game::ModifyCity>("0", std::move(houses))->IsSuccess());
  using Reason = game::BankTapToCollectCurrency::CollectReason;
  EXPECT_TRUE(
      phone.run<game::BankTapToCollectCurrency>("0", std::move(earnings), Reason::NORMAL, world.now())->IsSuccess());
  for (int i = 0; i < 1000; ++i) world.addMarker(phone);

  // After three rounds of synchronizing, a pull must find nothing new and both sides must have the
  // same checksum. The counts are lower bounds, so other markers or tiles in the city do no harm.
  const auto expectAgreed = [&] {
    for (int i = 0; i < 3; ++i) phone.processor().SynchronizeAsync().value();
    EXPECT_EQ(phone.processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
    EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
    EXPECT_GE(world.markersOf(phone), 1000);
    EXPECT_GE((*phone.blob().Cities.TryGetValue("0"))->TileDict.Count(), static_cast<int32_t>(tiles));
  };
  expectAgreed();
  // With the stored save gone, the device has the only copy. The new marker gives it one more
  // action to send.
  world.players.removeSave(world.player);
  world.addMarker(phone);
  expectAgreed();  // the device has sent everything back
}

TEST(Limits, LetAHundredFriendsVisitInOneEvening) {
  kit::World world;
  world.addCityFor(world.player);
  Storage storage(world.players);
  const sdk::BlobId list{world.player, game::VisitText::BlobName("0", game::VisitText::Week(world.now()))};
  // The friends share one list, and each appends a single entry with 25 likes.
  for (int64_t friendId = 1; friendId <= 100; ++friendId) {
    std::vector<game::VisitCityAction> likes;
    // The tiles run from (0, 0) to (24, -24), the same for every friend, so each of them collects
    // 100 visits.
    for (int32_t i = 0; i < 25; ++i) likes.push_back({i, -i, "like"});
    const std::string visit = game::VisitText::Entry(7, 1, 20000000000 + friendId, likes);
    ASSERT_TRUE(storage.append(list, visit, game::VisitText::kLifetimeSeconds).IsSuccessful()) << friendId;
  }
  const std::string text = *storage.read(list, sdk::BlobType::Append).SuccessValue().Blob;
  game::VisitMarks marks;
  // The 7 has to match the one given to Entry above.
  game::VisitText::Read(text, 0, static_cast<int32_t>(text.size()), 7, marks);
  game::VisitText::Limit(marks);
  size_t count = 0;
  for (const auto& [tile, visits] : marks) count += visits.size();
  // 100 friends with 25 likes each make 2500, so Limit must not have dropped any.
  EXPECT_EQ(count, 2500u);
}

}  // namespace
}  // namespace backend
