// A thousand players on one machine: each sends the actions of a minute, and gets the answer once they are on the disk.
#include <algorithm>
#include <chrono>
#include <deque>

#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/error/error.h"
#include "base/io/quiet.h"
#include "base/tasks/clock.h"
#include "benchmarks/bench.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/line/line.h"

namespace {

constexpr int kPlayers = 1000, kActions = 10;

struct Crowd {
  base::TempFolder folder;
  backend::Backend services{{.folder = folder.path(), .definitions = kit::shippedDefinitions()},
                            backend::allServices()};

  Crowd() {
    services.loop().call([&] {
      for (int i = 0; i < kPlayers; ++i) services.tokens().allow(tokenOf(i), std::to_string(20'000'000'001 + i));
    });
    everybodySends({std::make_shared<game::NewPlayer>(true), std::make_shared<game::NewCity>("0", now())});
  }
  static std::string tokenOf(int player) { return "player " + std::to_string(player); }
  static base::OffsetDate now() { return base::offsetNow(); }

  double everybodySends(std::vector<game::TransactionPtr> actions) const {
    game::BatchEndpointArgs args{.Batch = std::make_shared<game::TransactionBatch>(), .DeviceId = 1};
    args.Batch->Transactions = std::move(actions);
    args.Batch->Guid = base::Guid::random();
    const std::string payload = base::base64(game::GeneratedSerializer::Serialize(args));
    const std::string body = base::writeJson(base::Value::map({{"payload", payload}}));
    std::deque<base::HttpRequest> calls;
    for (int i = 0; i < kPlayers; ++i)
      calls.emplace_back(base::HttpCall{.method = "POST",
                                        .url = services.url() + "tallmast-prod/batch",
                                        .headers = {{"Authorization", "token " + tokenOf(i)}},
                                        .body = body});
    const auto began = std::chrono::steady_clock::now();
    for (base::HttpRequest& call : calls) call.send();
    base::awaitQuiet();
    const double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
    const auto accepted = [](const base::HttpRequest& call) {
      if (call.status() != 200) return false;
      const auto answer = game::EndpointResultParser::ParseBatchResponse(200, base::parseJson(call.bytes()));
      return answer.BatchResult && !answer.BatchResult->TransactionResults.empty() &&
             std::ranges::all_of(answer.BatchResult->TransactionResults,
                                 [](const auto& one) { return one->IsSuccess(); });
    };
    if (!std::ranges::all_of(calls, accepted))
      throw base::BadOperation("The services have refused a batch: " + calls.front().bytes());
    return took;
  }
};

const bench::Figure batches(
    "services: 1,000 players send a minute each",
    [] {
      const Crowd crowd;
      double best = 1e9;
      for (int round = 0; round < 3; ++round) {
        std::vector<game::TransactionPtr> actions;
        for (int i = 0; i < kActions; ++i)
          actions.push_back(
              std::make_shared<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                          std::vector<game::CurrencyPair>{{"Coin", 3}}, Crowd::now()));
        best = std::min(best, crowd.everybodySends(std::move(actions)));
      }
      return best;
    },
    1, "s");

}  // namespace
