/*
 * Switches on faults of the game server and checks how it answers, also when memory or waiting
 * room runs short. The fixture sends actions as a device does: it packs them into a batch with a
 * Guid, serializes it, wraps it in base64 and JSON, posts it and parses the result. Two tests go
 * beneath HTTP: they build a game server of their own on the backend's loop, call answer and move
 * each Reply on by calling more themselves. Tokens and players are touched through loop().call,
 * whose lambda has finished when it returns.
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
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/ask.h"
#include "tests/kit/line/line.h"

namespace backend {

std::unique_ptr<Service> makeGameServer(Backend& backend);

namespace {

using base::Value;
using game::BatchResultType;
using game::GeneratedSerializer;

// Faults that tests of the game switch on to see how it copes.
class GameServerFaults : public testing::Test {
 protected:
  GameServerFaults() {
    backend.loop().call([&] { backend.tokens().allow("t", player); });
  }
  Value post(const std::string& path, const Value& body) {
    base::HttpCall call;
    call.method = "POST";
    call.url = backend.url() + "tallmast-prod" + path;
    call.headers = {{"Authorization", "token t"}};
    call.body = base::writeJson(body);
    const kit::Answer answer = kit::ask(std::move(call));
    // A refused or lost answer becomes null, and ParseBatchResponse turns that into a null
    // BatchResult, which the tests below look for.
    return answer.status == 200 ? base::parseJson(answer.text) : Value();
  }
  game::InitResult init() {
    return *game::EndpointResultParser::ParseInitResponse(200, post("/init", Value::map({{"clientId", 200}})))
                .InitResult;
  }
  std::shared_ptr<game::BatchResult> begin(const base::Guid& guid = base::Guid::random()) {
    return act(std::make_shared<game::NewPlayer>(true), guid);
  }
  std::shared_ptr<game::BatchResult> act(std::shared_ptr<game::Transaction> action,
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

TEST_F(GameServerFaults, ShowOnceInTheNextCall) {
  EXPECT_EQ(init().Blob, std::nullopt);
  backend.fault("game", "late");
  EXPECT_EQ(begin(), nullptr);
  EXPECT_EQ(init().Blob, std::nullopt) << "the delayed batch has not arrived yet";
  backend.fault("game", "lostAnswer");
  // Both attempts carry the same Guid, by which the server can tell the repetition from a new
  // batch.
  const base::Guid guid = base::Guid::random();
  EXPECT_EQ(begin(guid), nullptr);
  EXPECT_TRUE(begin(guid)->TransactionResults.at(0)->IsSuccess()) << "the first attempt was applied";
  backend.fault("game", "verdict", 1, 1);
  EXPECT_EQ(begin(guid)->ResultType, BatchResultType::Timeout);
  backend.fault("game", "noResults");
  EXPECT_EQ(begin(guid), nullptr);

  const std::string whole = *init().Blob;
  backend.fault("game", "damagedBlob");
  EXPECT_LT(init().Blob->size(), whole.size());
  backend.fault("game", "newerBlob");
  EXPECT_EQ(init().Blob, "{\"Ver\":5}");
  // The last argument is the fault's own value: 7 comes back as the TTL. The init after it has the
  // whole blob again, so the earlier faults have left the save alone.
  backend.fault("game", "ttl", 1, 7);
  EXPECT_EQ(init().TTL, 7);
  EXPECT_EQ(init().Blob, whole);
  backend.fault("game", "dataProtection", 1, Value::map({{"player", player}, {"mark", 2}}));
  EXPECT_NE(init().Blob->find("\"GDPRFlag\":2"), std::string::npos);
}

TEST_F(GameServerFaults, LetDevelopersIntoTheCityOfAPlayer) {
  // The result's Message holds either the refusal or, on success, JSON with a token for that
  // player's city.
  const auto enter = [&](int64_t who) {
    const auto cheat = std::make_shared<game::CheatImpersonate>();
    cheat->PlayerId = who;
    return act(cheat)->TransactionResults.at(0);
  };
  begin();
  EXPECT_EQ(enter(20000000009)->Message, "There is no such player.");
  const Value account = base::parseJson(enter(20000000001)->Message.value());
  backend.loop().call([&] {
    const std::string* opened = backend.tokens().playerOf(std::string(account["token"]["token"].asText()));
    ASSERT_TRUE(opened);
    EXPECT_EQ(*opened, player);
  });
}

// While the machine sleeps, so do the timers that give the neighbours their points.
TEST(ContestsOfNeighbours, HaveGoneOnWhenAPlayerReturns) {
  const auto clock = std::make_shared<base::ManualClock>();
  // The clock must be in place before the backend starts, and being declared first it also
  // outlasts the backend.
  const base::Hold usesClock = base::useClock(clock);
  Backend backend{{.definitions = kit::shippedDefinitions()}, allServices()};
  const auto points = [&] {
    int32_t sum = 0;
    backend.loop().call([&] {
      for (const Neighbour& one : neighbours()) {
        game::PlayerBlob blob;
        blob.Deserialize(backend.find<Players>()->save(sdk::Pid(one.player)).User, true);
        // Rep is read at the contest of the present moment, so two sums compare only while the
        // clock stays within one contest.
        sum += blob.Rep[game::AcknowledgeContest::GetContestNum(base::offsetNow())];
      }
    });
    return sum;
  };
  const int32_t before = points();
  clock->advance(12 * 3600);
  // Moving the clock by 12 hours runs no timer, so the points stand still until the player calls.
  EXPECT_EQ(points(), before);
  backend.loop().call([&] { backend.tokens().allow("t", "20000000001"); });
  base::HttpCall call;
  call.method = "POST";
  call.url = backend.url() + "tallmast-prod/batch";
  call.headers = {{"Authorization", "token t"}};
  call.body = "{}";
  kit::ask(std::move(call));
  EXPECT_GT(points(), before + 20);
}

// The device then sends it in two.
TEST_F(GameServerFaults, SayWhetherABatchIsTooLarge) {
  // One action has a payload of 20,000, which passes; 30 of them come to 600,000 and get 413.
  for (const size_t actions : {1, 30}) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    const auto earning = std::make_shared<game::CollectCityCurrency>();
    earning->Payload.resize(20000);
    args.Batch->Transactions.assign(actions, earning);
    const Value payload = Value::map({{"payload", base::base64(GeneratedSerializer::Serialize(args))}});
    base::HttpCall call;
    call.method = "POST";
    call.url = backend.url() + "tallmast-prod/batch";
    call.headers = {{"Authorization", "token t"}};
    call.body = base::writeJson(payload);
    EXPECT_EQ(kit::ask(std::move(call)).status, actions == 1 ? 200 : 413);
  }
}

// Each batch in progress holds a whole save. When memory runs short, the largest begins again later.
TEST_F(GameServerFaults, JudgeLargeBatchesWhenThereIsRoom) {
  backend.loop().call([&] {
    const std::unique_ptr<Service> game = makeGameServer(backend);
    // Makes memory short, so that the larger of two batches has to wait.
    game->setFault("memory", 1);
    const auto send = [&](const char* token, int64_t who, int actions) {
      backend.tokens().allow(token, std::to_string(who));
      game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
      args.Batch->Guid = base::Guid::random();
      args.Batch->Transactions = {std::make_shared<game::NewPlayer>(true)};
      for (int i = 0; i < actions; ++i)
        args.Batch->Transactions.push_back(std::make_shared<game::SetBlobFlag>("flag", i));
      const Value body = Value::map({{"payload", base::base64(GeneratedSerializer::Serialize(args))}});
      // Request and Call end with this function, while the Reply goes on; it has to hold whatever
      // it still needs.
      const Request request{.method = "POST",
                            .path = "tallmast-prod/batch",
                            .headers = {{"Authorization", std::string("token ") + token}},
                            .body = base::writeJson(body)};
      Call call(backend, request);
      return *game->answer(call);
    };
    Reply large = send("a", 20000000002, 4000), small = send("b", 20000000003, 2000);
    const auto begin = [](Reply& reply) {
      // A call of more(true) takes one step for a caller who is still connected. No value means
      // that further steps follow, a Reply with rests asks to wait until rests() is false, and any
      // other Reply is the final answer.
      const auto unpacks = reply.more(true);
      while (unpacks && unpacks->rests()) std::this_thread::yield();
      EXPECT_FALSE(reply.more(true)) << "it takes several steps";
    };
    // The large one starts first and still has to wait, so size decides and not the order of
    // arrival.
    begin(large);
    begin(small);
    const auto waits = large.more(true);
    ASSERT_TRUE(waits && waits->rests);
    EXPECT_TRUE(waits->rests()) << "the large request waits for the small one";
    const auto finish = [](Reply& reply) {
      std::optional<Reply> made;
      while (!made || made->rests) made = reply.more(true);
      const auto result = game::EndpointResultParser::ParseBatchResponse(200, base::parseJson(made->body)).BatchResult;
      return result->TransactionResults.back()->IsSuccess() ? result->TransactionResults.size() : 0;
    };
    // The small batch must end first: the large one rests until then, and on this single thread
    // finish(large) would loop for ever. 2,000 flags and one NewPlayer make 2,001 results.
    EXPECT_EQ(finish(small), 2001u);
    EXPECT_EQ(finish(large), 4001u);
  });
}

// A device sends one request at a time. Many more are refused, but the player is never locked out.
TEST_F(GameServerFaults, LetFewCallsOfAPlayerWait) {
  backend.loop().call([&] {
    const std::unique_ptr<Service> game = makeGameServer(backend);
    backend.tokens().allow("other", "20000000002");
    const auto ask = [&](const std::string& token) {
      const Request request{.method = "POST",
                            .path = "tallmast-prod/init",
                            .headers = {{"Authorization", "token " + token}},
                            .body = "{}"};
      Call call(backend, request);
      return *game->answer(call);
    };
    std::deque<Reply> waiting;
    // Collects replies until one comes without more, which is a refusal. The bound of 100 ends the
    // loop if no call is refused.
    for (Reply reply = ask("t"); reply.more && waiting.size() < 100; reply = ask("t")) waiting.push_back(reply);
    ASSERT_EQ(waiting.size(), 16u);
    EXPECT_EQ(ask("t").status, 503) << "too many requests are waiting; the game tries again later";
    // The limit counts per player: another one is answered in the first step.
    EXPECT_EQ(ask("other").more(true)->status, 200);

    const auto later = waiting.back().more(true);
    ASSERT_TRUE(later && later->yields);
    EXPECT_TRUE(later->rests()) << "other requests come first";
    // Calling more(false) gives up the place, so the ask below is let in and 16 calls are waiting
    // again.
    EXPECT_EQ(waiting.back().more(false)->status, 503) << "the caller has disconnected";
    waiting.back() = ask("t");
    for (Reply& reply : waiting) {
      ASSERT_TRUE(reply.more);
      // Going from the front, each call is done in one step. The value_or turns an unfinished one
      // into status 0, so it fails the check instead of reading an empty optional.
      EXPECT_EQ(reply.more(true).value_or(Reply{.status = 0}).status, 200);
    }
    EXPECT_TRUE(ask("t").more);
  });
}

}  // namespace
}  // namespace backend
