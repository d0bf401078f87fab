// Batches may come from tampered devices. Whatever they contain, the server answers or refuses, and the player's save
// stays readable.
#include <gtest/gtest.h>

#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/random_player.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using game::GeneratedSerializer;

// Makes a few random changes to the serialized bytes, in place. The indices rely on `between`
// leaving out its upper end: `wild` has three entries, and `index` must stay below the size.
// `bytes` must not be empty.
void damage(std::string& bytes, base::Random& random) {
  static constexpr std::string_view wild[] = {"\xFF\xFF\xFF\xFF\x07", "\x80\x80\x80\x80\xF8\xFF\xFF\xFF\xFF\x01", "\0"};
  for (int32_t i = random.between(1, 4); i > 0; --i) {
    // Drawn anew in each round, as an insertion changes the size.
    const auto index = static_cast<size_t>(random.between(0, static_cast<int32_t>(bytes.size())));
    // An insertion shifts everything behind it, so lengths written earlier no longer fit their
    // content. An overwritten byte keeps the layout and changes a value, a tag or a length.
    if (random.between(0, 3) == 0)
      bytes.insert(index, wild[random.between(0, 3)]);
    else
      bytes[index] = static_cast<char>(random.between(0, 256));
  }
}

TEST(HostileBatches, NeverHarmTheServer) {
  kit::World world;
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  base::Random random(1);
  int judged = 0;
  for (int i = 0; i < 300; ++i) {
    world.clock->advance(1.0);
    game::BatchEndpointArgs args;
    args.DeviceId = 666;
    args.Batch = std::make_shared<game::TransactionBatch>();
    args.Batch->Guid = base::Guid::random();
    // The phone never runs these actions. They are only chosen to suit its save, so that batches
    // with slight damage still reach the game's rules.
    for (int k = 0; k < 3; ++k)
      args.Batch->Transactions.push_back(
          kit::anyAction(random, world.phone.blob(), *world.definitions.get({}, {}), world.now()));
    std::string bytes = GeneratedSerializer::Serialize(args);
    damage(bytes, random);
    // Parsing and judging may both refuse with `base::Error`. An exception of another type leaves
    // the loop and fails the test.
    try {
      world.server.batch(world.player, GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes));
      ++judged;
    } catch (const base::Error&) {  // the front turns this into a refusal
    }
  }
  // If nearly all batches failed at parsing, the test would prove little about the server's rules.
  EXPECT_GT(judged, 30);
  world.storedChecksum();
  world.phone.processor().PullAsync(true).value();
  // An honest action must still go through after all 300 batches.
  world.addMarker(world.phone);
  EXPECT_EQ(world.phone.processor().PushAsync().value().ResultType, game::PushResultType::PushedAllChanges);
}

TEST(HostileBatches, StoreNothingForPlayersWhoDoNotExist) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const sdk::Pid host(40000000001), invented(40000000002);
  world.addCityFor(host);
  // Counted after the host's city was added, so a higher number later can only come from the
  // visits.
  const size_t players = world.players.all().size();
  game::BatchEndpointArgs args;
  args.DeviceId = 666;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  // The invented player comes first, so `back()` below is the result for the host, and shows that
  // the first visit does not spoil the second.
  for (const sdk::Pid visited : {invented, host}) {
    args.Batch->Transactions.push_back(std::make_shared<game::VisitCity>(
        visited.Value(), "0", 1, std::vector<game::VisitCityAction>{{1, 1, "like"}}, 0, world.now()));
  }
  const game::BatchResult result = world.server.batch(world.player, args);
  // An assertion that stops the test, as `back()` needs a result.
  ASSERT_EQ(result.TransactionResults.size(), 2u) << result.Exception.value_or("");
  EXPECT_TRUE(result.TransactionResults.back()->IsSuccess());
  EXPECT_EQ(world.players.all().size(), players);
  const std::string list = game::VisitText::BlobName("0", game::VisitText::Week(world.now()));
  EXPECT_TRUE(world.players.readBlob(host, sdk::BlobType::Append, list));
}

}  // namespace
}  // namespace backend
