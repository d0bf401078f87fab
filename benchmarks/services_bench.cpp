// How long the services take to judge a minute of play and write it to the disk.
#include <algorithm>
#include <chrono>

#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/error/error.h"
#include "base/io/idle.h"
#include "base/tasks/clock.h"
#include "benchmarks/bench.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/game_server/link.h"

namespace {

// Runs the services inside this process on a temporary folder and posts batches of actions to them
// over HTTP. A first, untimed batch creates the player and the city that the later ones collect
// from, so it has to succeed before them. Then 50 batches of 10 actions are timed one after
// another, and their median is the figure. A refused batch throws, so a quick refusal can't pass
// for a quick answer.
constexpr int kMinutes = 50, kActions = 10;

// Gives the milliseconds for one batch. Serialising happens before the clock starts and parsing
// the answer after it stops, so neither is counted.
double send(const backend::Backend& services, std::vector<game::TransactionPtr> actions) {
  game::BatchEndpointArgs args{.Batch = std::make_shared<game::TransactionBatch>(), .DeviceId = 1};
  args.Batch->Transactions = std::move(actions);
  args.Batch->Guid = base::Guid::random();
  // Base64 leaves plain ASCII, which fits into a JSON string whatever the serialised bytes are.
  const std::string payload = base::base64(game::GeneratedSerializer::Serialize(args));
  base::HttpRequest call({.method = "POST",
                          .url = services.url() + "tallmast-prod/batch",
                          .headers = {{"Authorization", "token mine"}},
                          .body = base::writeJson(base::Value::map({{"payload", payload}}))});
  const auto began = std::chrono::steady_clock::now();
  call.send();
  // The clock stops after this wait, so the work it waits for is part of the time, not just the
  // exchange of request and answer.
  base::waitUntilIdle();
  const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - began;
  // Any status but 200 leaves an empty response without a BatchResult, which the check below turns
  // into the exception.
  const auto answer = call.status() == 200
                          ? game::EndpointResultParser::ParseBatchResponse(200, base::parseJson(call.bytes()))
                          : game::BatchEndpointResponse();
  // The list needs its own test for being empty, since all_of is true for an empty range.
  if (!answer.BatchResult || answer.BatchResult->TransactionResults.empty() ||
      !std::ranges::all_of(answer.BatchResult->TransactionResults,
                           [](const auto& result) { return result->IsSuccess(); }))
    throw base::BadOperation("The services have refused a batch: " + call.bytes());
  return took.count();
}

const bench::Figure minute(
    "services: a minute of play, until it is on the disk",
    [] {
      // Declared before the services, so it is destroyed after them and they never lose their
      // folder while running.
      const base::TempFolder folder;
      backend::Backend services({.folder = folder.path(), .definitions = kit::shippedDefinitions()},
                                backend::allServices());
      // The token must equal the one in the Authorization header that send() writes.
      services.loop().call([&] { services.tokens().allow("mine", "20000000001"); });
      send(services,
           {std::make_shared<game::NewPlayer>(true), std::make_shared<game::NewCity>("0", base::offsetNow())});
      std::vector<double> took;
      for (int i = 0; i < kMinutes; ++i) {
        std::vector<game::TransactionPtr> actions;
        for (int action = 0; action < kActions; ++action)
          actions.push_back(std::make_shared<game::CollectCityCurrency>(
              "0", game::CollectCityCurrency::CollectReason::NORMAL, std::vector<game::CurrencyPair>{{"Coin", 3}},
              base::offsetNow()));
        took.push_back(send(services, std::move(actions)));
      }
      // Sorted, the element at 50 / 2 = 25 is the upper of the two middle ones, so a few slow
      // writes hardly move the result.
      std::ranges::sort(took);
      return took[kMinutes / 2];
    },
    20, "ms");

}  // namespace
