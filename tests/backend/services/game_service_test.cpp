/*
 * Checks the game service through real HTTP calls: batches are built from game actions,
 * serialized, put into base64 and JSON, posted with a player's token and parsed again. The fixture
 * runs a backend without seeded citizens and with cheats allowed, while the other tests start
 * their own with the options and clock they need. What the service has stored is read from Players
 * inside loop().call.
 */
#include <gtest/gtest.h>

#include "backend/game/neighbours.h"
#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "game/data/save/player_blob.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/cheat_server.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/fetch.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/game_server/link.h"

namespace backend {

namespace {

using base::Value;
using game::GeneratedSerializer;

class GameCalls : public testing::Test {
 protected:
  GameCalls() {
    backend.loop().call([&] { backend.tokens().allow("t", player); });
  }
  Value post(const std::string& path, const Value& body) {
    base::HttpCall call;
    call.method = "POST";
    call.url = backend.url() + "tallmast-prod" + path;
    call.headers = {{"Authorization", "token t"}};
    call.body = base::writeJson(body);
    const kit::Response answer = kit::fetch(std::move(call));
    return answer.status == 200 ? base::parseJson(answer.text) : Value();
  }
  std::shared_ptr<game::BatchResult> beginCity(const base::Guid& guid = base::Guid::random()) {
    return runAction(std::make_shared<game::NewPlayer>(true), guid);
  }
  // Runs one action in a batch of its own. A null result means that no answer with status 200
  // came; passing the same guid again repeats the batch instead of making a new one.
  std::shared_ptr<game::BatchResult> runAction(std::shared_ptr<game::Transaction> action,
                                               const base::Guid& guid = base::Guid::random()) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = guid;
    args.Batch->Transactions = {std::move(action)};
    args.DeviceId = 1001;
    const Value payload = Value::map({{"payload", base::base64(GeneratedSerializer::Serialize(args))}});
    return game::EndpointResultParser::ParseBatchResponse(200, post("/batch", payload)).BatchResult;
  }

  const std::string player = "20000000001";
  Backend backend{{.definitions = kit::shippedDefinitions(), .seedCitizens = false, .allowCheats = true},
                  allServices()};
};

TEST_F(GameCalls, CountABatchOnceIfItsAnswerWasLost) {
  const base::Guid guid = base::Guid::random();
  // The batch is applied and only its answer gets lost, so the device has to send it again with
  // the same Guid.
  kit::loseNextVerdict(backend);
  EXPECT_EQ(beginCity(guid), nullptr);
  EXPECT_TRUE(beginCity(guid)->TransactionResults.at(0)->IsSuccess()) << "the first attempt was applied";
}

TEST_F(GameCalls, LetDevelopersIntoTheCityOfAPlayer) {
  const auto enter = [&](int64_t playerId) {
    const auto cheat = std::make_shared<game::CheatImpersonate>();
    cheat->PlayerId = playerId;
    // On success Message is JSON that carries a token for the city; otherwise it is the text of
    // the refusal.
    return runAction(cheat)->TransactionResults.at(0);
  };
  beginCity();
  EXPECT_EQ(enter(20000000009)->Message, "There is no such player.");
  const Value account = base::parseJson(enter(20000000001)->Message.value());
  backend.loop().call([&] {
    const std::string* opened = backend.tokens().playerOf(std::string(account["token"]["token"].asText()));
    ASSERT_TRUE(opened);
    EXPECT_EQ(*opened, player);
  });
}

// The status of the answer.
int callAsPlayer(Backend& backend, const std::string& name) {
  backend.loop().call([&] { backend.tokens().allow("t", "20000000001"); });
  base::HttpCall call;
  call.method = "POST";
  call.url = backend.url() + "tallmast-prod/" + name;
  call.headers = {{"Authorization", "token t"}};
  // No payload is needed: init has to succeed with this body, while for batch the caller ignores
  // the status.
  call.body = "{}";
  return static_cast<int>(kit::fetch(std::move(call)).status);
}

// The device goes by what the services have stored of the player.
TEST(ExperimentsOfPlayers, EndWithTheLastOne) {
  const base::TempFolder folder;
  const std::string experiments = folder.file("experiments.json");
  // With a single variant the choice is certain, so the stored text can be compared exactly.
  base::writeFile(experiments, R"({"road_price":{"variants":["cheap"]}})");
  const auto variantsWith = [&](const std::string& file) {
    // Each call runs a backend of its own in the shared folder and ends it on return, so the
    // second one finds what the first one stored.
    Backend backend{{.folder = folder.path(), .definitions = kit::shippedDefinitions(), .experiments = file},
                    allServices()};
    EXPECT_EQ(callAsPlayer(backend, "init"), 200);
    base::OptText variants;
    backend.loop().call(
        [&] { variants = backend.find<Players>()->readSave(sdk::Pid(std::string("20000000001"))).Variants; });
    return variants;
  };
  EXPECT_EQ(variantsWith(experiments), R"({"road_price":"cheap"})");
  // The variant stored by the run before must be gone, not merely left unused.
  EXPECT_EQ(variantsWith(""), std::nullopt);
}

// While the machine sleeps, so do the timers that give the neighbours their points.
TEST(ContestsOfNeighbours, HaveGoneOnWhenAPlayerReturns) {
  const auto clock = std::make_shared<base::ManualClock>();
  // Set before the backend starts, so that the server measures time by this clock.
  const base::Hold usesClock = base::useClock(clock);
  Backend backend{{.definitions = kit::shippedDefinitions()}, allServices()};
  const auto points = [&] {
    int32_t sum = 0;
    backend.loop().call([&] {
      for (const Neighbour& neighbour : neighbours()) {
        game::PlayerBlob blob;
        blob.Deserialize(backend.find<Players>()->readSave(sdk::Pid(neighbour.player)).BlobText);
        sum += blob.Rep[game::AcknowledgeContest::GetContestNum(base::offsetNow())];
      }
    });
    return sum;
  };
  const int32_t before = points();
  clock->advance(12 * 3600);
  // Twelve hours pass at once, but no timer has run yet, so nothing has changed.
  EXPECT_EQ(points(), before);
  callAsPlayer(backend, "batch");
  // The player's call makes up for the missed time; the bound of 20 is for the sum over all
  // neighbours.
  EXPECT_GT(points(), before + 20);
}

// The device then sends it in two, which would not help if it is damaged.
TEST_F(GameCalls, SayWhetherABatchIsTooLarge) {
  const auto batchOf = [](size_t actions) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    const auto earning = std::make_shared<game::CollectCityCurrency>();
    earning->Payload.resize(20000);
    args.Batch->Transactions.assign(actions, earning);
    return GeneratedSerializer::Serialize(args);
  };
  const std::string smallBatch = batchOf(1);
  // One action has a payload of 20,000 and passes; 200 make 4,000,000 and are too much. The third
  // batch loses half its bytes before base64, so the encoding is intact and the failure comes from
  // reading the batch itself.
  for (const auto& [bytes, expected] : {std::pair(smallBatch, 200), std::pair(batchOf(200), 413),
                                        std::pair(smallBatch.substr(0, smallBatch.size() / 2), 400)}) {
    base::HttpCall call;
    call.method = "POST";
    call.url = backend.url() + "tallmast-prod/batch";
    call.headers = {{"Authorization", "token t"}};
    call.body = base::writeJson(Value::map({{"payload", base::base64(bytes)}}));
    EXPECT_EQ(kit::fetch(std::move(call)).status, expected);
  }
}

}  // namespace
}  // namespace backend
