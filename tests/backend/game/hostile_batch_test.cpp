// Batches may come from tampered devices. Whatever they contain, the server answers or refuses, and the player's save
// stays readable.
#include <gtest/gtest.h>

#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/random_player.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using game::GeneratedSerializer;

void damage(std::string& bytes, base::Random& random) {
  static constexpr std::string_view wild[] = {"\xFF\xFF\xFF\xFF\x07", "\x80\x80\x80\x80\xF8\xFF\xFF\xFF\xFF\x01", "\0"};
  for (int32_t i = random.between(1, 4); i > 0; --i) {
    const auto index = static_cast<size_t>(random.between(0, static_cast<int32_t>(bytes.size())));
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
    for (int k = 0; k < 3; ++k)
      args.Batch->Transactions.push_back(
          kit::anyAction(random, world.phone.blob(), *world.definitions.get({}, {}), world.now()));
    std::string bytes = GeneratedSerializer::Serialize(args);
    damage(bytes, random);
    try {
      world.server.batch(world.player, GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes));
      ++judged;
    } catch (const base::Error&) {  // the front turns this into a refusal
    }
  }
  EXPECT_GT(judged, 30);
  world.storedChecksum();
  world.phone.processor().PullAsync(true).value();
  world.addMarker(world.phone);
  EXPECT_EQ(world.phone.processor().PushAsync().value().ResultType, game::PushResultType::PushedAllChanges);
}

// Every name in a save is part of the checksum after every action, for as long as the player has it.
TEST(HostileBatches, CannotFillASave) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const auto flags = [&] {
    int32_t count = 0;
    world.server.edit(world.player, [&](game::PlayerBlob& blob) { count = blob.Flags.Count(); });
    return count;
  };
  world.server.edit(world.player, [&](game::PlayerBlob& blob) {
    for (int i = 0; i < 2900; ++i) blob.Flags.Set("flag" + std::to_string(i), 1);
  });
  game::BatchEndpointArgs args;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  for (int i = 0; i < 300; ++i)
    args.Batch->Transactions.push_back(std::make_shared<game::SetBlobFlag>("more" + std::to_string(i), 1));
  const int32_t before = flags();
  const game::BatchResult result = world.server.batch(world.player, args);
  EXPECT_TRUE(result.TransactionResults.front()->IsSuccess());
  EXPECT_FALSE(result.TransactionResults.back()->IsSuccess());
  EXPECT_LT(flags(), before + 200);
}

// Each house keeps the game of a visitor busy.
TEST(HostileBatches, CannotBuildFarBeyondTheLand) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  game::BatchEndpointArgs args;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  for (int x = 0; x < 20; ++x) {
    std::vector<game::ModifyCityAction> row;
    for (int z = -100; z < 100; ++z) row.push_back({x, z, std::make_shared<game::TileData>("BuildingHomeBasic_0", z)});
    args.Batch->Transactions.push_back(std::make_shared<game::ModifyCity>("0", std::move(row)));
  }
  const game::BatchResult result = world.server.batch(world.player, args);
  EXPECT_TRUE(result.TransactionResults.front()->IsSuccess());
  EXPECT_FALSE(result.TransactionResults.back()->IsSuccess());
  world.server.edit(world.player, [&](game::PlayerBlob& blob) {
    EXPECT_LT((*blob.Cities.TryGetValue("0"))->TileDict.Count(), 2000);
  });
}

TEST(HostileBatches, StoreNothingForPlayersWhoDoNotExist) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const sdk::Pid host(40000000001), invented(40000000002);
  world.addCityFor(host);
  const size_t players = world.players.all().size();
  game::BatchEndpointArgs args;
  args.DeviceId = 666;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  for (const sdk::Pid visited : {invented, host}) {
    args.Batch->Transactions.push_back(std::make_shared<game::VisitCity>(
        visited.Value(), "0", 1, std::vector<game::VisitCityAction>{{1, 1, "like"}}, 0, world.now()));
  }
  const game::BatchResult result = world.server.batch(world.player, args);
  ASSERT_EQ(result.TransactionResults.size(), 2u) << result.Exception.value_or("");
  EXPECT_TRUE(result.TransactionResults.back()->IsSuccess());
  EXPECT_EQ(world.players.all().size(), players);
  const std::string list = game::VisitText::BlobName("0", game::VisitText::Week(world.now()));
  EXPECT_TRUE(world.players.readBlob(host, sdk::BlobType::Append, list));
}

// The save is written with each batch, and read by everybody who visits.
TEST(HostileBatches, MakeNoSaveTooLarge) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const auto paint = [&](int32_t tiles) {
    std::vector<game::ModifyCityAction> actions;
    for (int32_t i = 0; i < tiles; ++i) {
      const auto tile = std::make_shared<game::TileData>("BuildingRoad_0", i);
      tile->PaletteId = std::string(1900, 'x');
      actions.push_back({i % 100, i / 100, tile});
    }
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {std::make_shared<game::ModifyCity>("0", std::move(actions))};
    return world.server.batch(world.player, args).TransactionResults.at(0)->IsSuccess();
  };
  EXPECT_TRUE(paint(20));
  EXPECT_FALSE(paint(3000));
  EXPECT_LT(world.players.readSave(world.player).BlobText->size(), 200'000u);
  EXPECT_TRUE(paint(30)) << "the player must still be able to paint";

  world.server.edit(world.player, [](game::PlayerBlob& blob) {  // the save is from before there was a limit
    game::CityData& city = *blob.Cities["0"];
    for (const int32_t index : city.TileDict.Keys()) {
      ChangeTile(city, index, [](game::TileData& tile) {
        if (tile.PaletteId) tile.PaletteId = std::string(100'000, 'x');
      });
    }
  });
  EXPECT_TRUE(paint(1)) << "it has become smaller";
  EXPECT_FALSE(paint(3000));
}

// Winnings are compared with each other.
TEST(HostileBatches, AreRefusedWithTooManyKindsOfWinnings) {
  kit::World world;
  world.createPlayer(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const auto win = [&](int kinds) {
    std::vector<game::MinigameResult> results;
    for (int i = 0; i < kinds; ++i) results.push_back({std::to_string(i), 1});
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {std::make_shared<game::SetMinigameResult>(0, "0", "game", std::move(results))};
    return world.server.batch(world.player, args).TransactionResults.at(0)->IsSuccess();
  };
  EXPECT_TRUE(win(400));
  EXPECT_TRUE(win(1000)) << "the limit of the save is checked before each action";
  EXPECT_FALSE(win(1));
}

// Small to send, and a hundred times as large in memory.
TEST(HostileBatches, AreRefusedWithTooManyParts) {
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Transactions = {std::make_shared<game::ModifyCity>(
      "0", std::vector<game::ModifyCityAction>(1000, {0, 0, std::make_shared<game::TileData>()}))};
  const std::string bytes = GeneratedSerializer::Serialize(args);
  size_t enough = 10000, tooFew = 1500;
  EXPECT_TRUE(GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes, &enough).Batch);
  EXPECT_THROW(GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes, &tooFew), base::BadFormat);
}

// A map compares each new key with all that have the same hash: a batch of 300 kB kept the server busy for 18 seconds.
TEST(HostileBatches, ChooseNoKeysWithEqualHashes) {
  std::vector<std::string> keys;
  for (int64_t i = 0; keys.size() < 1000; ++i) {
    if (base::KeyHash<std::string>()(std::to_string(i)) % 4096 == 0) keys.push_back(std::to_string(i));
  }
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  for (const std::string& key : keys) args.SetOfActiveVariantHashes.add(key);
  const std::string bytes = GeneratedSerializer::Serialize(args);
  EXPECT_THROW(GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes), base::BadFormat);

  game::PlayerBlob blob;
  const std::string names = "[\"" + base::join(keys, "\",\"") + "\"]";
  EXPECT_THROW(blob.Deserialize("{\"Discovered\":" + names + "}"), base::BadFormat);
}

}  // namespace
}  // namespace backend
