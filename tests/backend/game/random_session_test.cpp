// Two devices of one player do everything at random, on a line that loses, repeats and damages. In the end all copies
// are equal, and what always succeeds was done exactly once.
#include <gtest/gtest.h>

#include "backend/game/game_server.h"
#include "backend/game/services.h"
#include "base/tasks/clock.h"
#include "game/data/expressions/simple_functions.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/device/device.h"
#include "tests/kit/line/line.h"
#include "tests/kit/line/random_player.h"

namespace backend {
namespace {

using Trouble = kit::Line::Trouble;

class Session {
 public:
  explicit Session(uint64_t seed) : random(seed) {
    game::TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions.FunctionTable);
    for (kit::Device* device : {&phone, &tablet}) {
      device->Expressions = &expressions;
      device->Services = std::make_shared<GameServices>(players, nullptr);
      start(*device);
      device->Do<game::NewPlayer>(true);
      device->Do<game::NewCity>("0", now());
    }
    line.Next = [this] {
      return quiet || random.between(0, 4) ? Trouble::None : Trouble(random.between(0, kit::Line::kTroubles));
    };
  }

  static void start(kit::Device& device) {
    device.Kill();
    device.Files = std::make_shared<kit::ShakyFiles>();
    device.CopiesToDisk = true;
    device.Start();
  }

  void play(int steps) {
    for (int i = 0; i < steps; ++i) {
      clock->advance(random.between(0, 5000) / 1000.0);
      kit::Device& device = random.between(0, 2) ? phone : tablet;
      const int what = random.between(0, 100);
      if (what < 3) {
        mark(device);
        continue;
      }
      const auto disk = std::static_pointer_cast<kit::ShakyFiles>(device.Files);
      if (random.between(0, 20) == 0) disk->Left = random.between(0, 12), disk->Dies = random.between(0, 2);
      act(device, what);
      if (testing::Test::HasFatalFailure()) return;
      disk->Left = -1;
      if (what == 4) {
        clock->advance(1.0);  // what was done before is on the disk by then
        device.LosePower();
      }
      if (disk->Dead() || what == 3 || what == 4) start(device);
    }
  }

  void act(kit::Device& device, int what) {
    if (what < 8)
      device.Processor().SynchronizeAsync();
    else if (what < 10)
      device.Processor().PullAsync();
    else if (what < 11)
      server.SetVariants(player, random.between(0, 2) ? base::OptText("{}") : std::nullopt);
    else if (what < 12)
      device.Processor().SwitchServerLabelAsync(random.between(0, 2) ? "v1" : "v2");
    else
      commit(device);
  }

  // It may be refused, but never fail.
  void commit(kit::Device& device) {
    const auto action = kit::anyAction(random, device.Blob(), shelf.Get({}, {}), now());
    const auto committing = device.Processor().CommitAsync(action);
    ASSERT_EQ(committing.end(), base::End::Done);
    const game::TransactionResultType result = committing.value()->ResultType;
    ASSERT_NE(result, game::TransactionResultType::Exception) << committing.value()->ToString();
    ASSERT_NE(result, game::TransactionResultType::BlobModifiedByUnsuccessfulTransaction) << action->ToString();
  }

  // Nobody else touches this item, and the action is never refused.
  void mark(kit::Device& device) {
    const auto result = device.Do<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                             std::vector<game::CurrencyPair>{{"Marker", 1}}, now());
    ASSERT_TRUE(result->IsSuccess()) << result->ToString();
    ++marks;
  }

  void settle() {
    quiet = true;
    for (int i = 0; i < 3; ++i) {
      for (kit::Device* device : {&phone, &tablet}) device->Processor().SynchronizeAsync().value();
    }
    for (kit::Device* device : {&phone, &tablet}) device->Processor().PullAsync().value();
  }

  base::OffsetDate now() const { return base::OffsetDate::utc(base::utcNow()); }
  int32_t marksOf(kit::Device& device) { return device.Blob().GetInventoryAmount("Marker"); }

  base::Random random;
  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  bool quiet = true;
  int32_t marks = 0;
  const sdk::Pid player{20000000001};
  base::TempFolder folder;
  Players players{folder.path()};
  DefinitionsShelf shelf{folder.path(), kit::shippedDefinitions()};
  GameServer server{players, shelf, {}};
  kit::Line line{server, player};
  game::ProtoExpressionBaseEvalContext expressions;
  kit::Device phone{line, shelf.Get({}, {}), player, 1001}, tablet{line, shelf.Get({}, {}), player, 1002};
};

TEST(RandomSession, EndsWithEqualCopiesAndNothingLost) {
  game::registerActions();
  const char* wanted = std::getenv("CITY_SEED");  // repeats a run that has failed
  const uint64_t first = wanted ? std::strtoull(wanted, nullptr, 10) : 1;
  const char* rounds = std::getenv("CITY_ROUNDS");
  for (uint64_t seed = first; seed < first + (wanted ? 1 : rounds ? std::strtoull(rounds, nullptr, 10) : 3); ++seed) {
    SCOPED_TRACE("CITY_SEED=" + std::to_string(seed));
    Session session(seed);
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // refusals are no news here
    session.settle();
    session.quiet = false;
    session.play(500);
    session.settle();
    game::PlayerBlob stored(session.player, &session.shelf.Get({}, {}), nullptr);
    stored.Deserialize(session.players.save(session.player).User, true);
    EXPECT_EQ(session.phone.Blob().ComputeChecksum(), stored.ComputeChecksum());
    EXPECT_EQ(session.tablet.Blob().ComputeChecksum(), stored.ComputeChecksum());
    EXPECT_EQ(session.marksOf(session.phone), session.marks);
    EXPECT_EQ(session.phone.Processor().Batcher.BatchList.Batches.size(), 0);
    if (testing::Test::HasFailure()) return;
  }
}

}  // namespace
}  // namespace backend
