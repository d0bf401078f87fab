// Two devices of one player do random things on a line that loses, repeats and damages messages. In the end all copies
// are equal, and everything that succeeded was done exactly once.
#include <gtest/gtest.h>

#include "game/data/wire/message.h"
#include "game/transactions/actions/registry.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/random_player.h"
#include "tests/kit/game_server/world.h"
#include "tests/kit/seeds.h"

namespace backend {
namespace {

using Fault = kit::Link::Fault;

// Drives a phone and a tablet of one player through random steps and compares them with the
// server's copy. Each step waits a little, picks a device and lets it sync, pull, restart or
// commit a random action, sometimes while its disk is set to fail. Markers are the ledger:
// `markerCount` grows with each one added and must be found again on both devices. Faults start
// after a first clean sync and must end before the last one, or the copies could not become equal.
class Session : public kit::World {
 public:
  explicit Session(uint64_t seed) : random(seed) {
    for (kit::Device* device : {&phone, &tablet}) {
      start(*device);
      createPlayer(*device);
    }
    link.nextFault = [this] {
      // The upper bound of `between` is excluded, so three messages in four draw 1 to 3 and pass
      // without a fault.
      return isLineFaultless || random.between(0, 4) ? Fault::None : Fault(random.between(0, kit::Link::kFaults));
    };
  }

  static void start(kit::Device& device) {
    // The device is stopped before its files are exchanged, so that nothing runs on the old ones;
    // a disk that died is replaced here as well.
    device.kill();
    device.files = std::make_shared<kit::FaultyFiles>();
    device.copiesToDisk = true;
    device.start();
  }

  void play(int steps) {
    for (int i = 0; i < steps; ++i) {
      clock->advance(random.between(0, 5000) / 1000.0);
      kit::Device& device = random.between(0, 2) ? phone : tablet;
      const int choice = random.between(0, 100);
      if (choice < 3) {
        // Markers are added before a disk failure can be set for this step, so the count stays
        // exact.
        addMarker(device);
        ++markerCount;
        continue;
      }
      const auto disk = std::static_pointer_cast<kit::FaultyFiles>(device.files);
      // In one step of twenty the disk is set to fail, after 0 to 11 calls.
      if (random.between(0, 20) == 0)
        disk->callsUntilFailure = random.between(0, 12), disk->diesWithFailure = random.between(0, 2);
      performChoice(device, choice);
      // A failed ASSERT leaves just the helper that holds it, so the loop has to ask.
      if (testing::Test::HasFatalFailure()) return;
      // Takes back a failure that was not used up, or it could hit a marker in a later step.
      disk->callsUntilFailure = -1;
      if (choice == 4) {
        clock->advance(1.0);  // earlier changes are on the disk by then
        device.losePower();
      }
      // Choices 3 and 4 have also synced in `performChoice`, so the restart comes right after a
      // sync.
      if (disk->isDead() || choice == 3 || choice == 4) start(device);
    }
  }

  void performChoice(kit::Device& device, int choice) {
    if (choice < 8)
      device.processor().SynchronizeAsync();
    else if (choice < 10)
      device.processor().PullAsync();
    else if (choice < 11)
      server.setVariants(player, random.between(0, 2) ? base::OptText("{}") : std::nullopt);
    else if (choice < 12)
      device.processor().SwitchServerLabelAsync(random.between(0, 2) ? "v1" : "v2");
    else
      commitRandomAction(device);
  }

  // It may be refused, but never fail.
  void commitRandomAction(kit::Device& device) {
    const auto action = kit::anyAction(random, device.blob(), *definitions.get({}, {}), now());
    const auto committing = device.processor().CommitAsync(action);
    ASSERT_EQ(committing.outcome(), base::Outcome::Done);
    const game::TransactionResultType result = committing.value()->ResultType;
    ASSERT_NE(result, game::TransactionResultType::Exception) << committing.value()->ToString();
    ASSERT_NE(result, game::TransactionResultType::BlobModifiedByUnsuccessfulTransaction) << action->ToString();
    checkCounts(device.blob(), *action);
  }

  // An action that changes tiles must also count them again, see `RecountPlaced`.
  static void checkCounts(const game::PlayerBlob& blob, const game::Transaction& after) {
    for (const auto& [id, city] : blob.Cities) {
      std::map<std::string, int32_t> built, counted;
      for (const auto& [index, tile] : city->TileDict) {
        // Tiles with another `Offset` are skipped, so that a building is counted once.
        if (tile->Offset == game::TileReference::O && tile->Id) ++built[*tile->Id];
      }
      for (const auto& [building, count] : city->Placed) {
        // `built` has no entries of zero, so a zero in `Placed` must not make the maps differ.
        if (count != 0) counted[building] = count;
      }
      ASSERT_EQ(counted, built) << after.ToString();
    }
  }

  base::Random random;
  bool isLineFaultless = true;
  int32_t markerCount = 0;
};

// A new action gets its line in random_player.cpp, or none of these tests would know it.
TEST(RandomSession, DrawsFromEveryActionOfAPlayer) {
  game::RegisterActions();
  std::set<std::string_view> actionNames;
  for (const auto* family :
       {&game::wire::MessageOf<game::Transaction>(), &game::wire::MessageOf<game::TimeBasedTransaction>()}) {
    for (const auto& action : family->subtypes) {
      const std::string_view name = action.message->type->shortName();
      // Messages with subtypes are skipped, as they are families and not actions to draw.
      if (action.message->subtypes.empty() && !name.starts_with("Cheat")) actionNames.insert(name);
    }
  }
  std::string missing;
  for (const std::string_view name : actionNames) {
    if (!kit::actionsToChoose().contains(name)) missing.append(name).append(" ");
  }
  EXPECT_EQ(missing, "") << "Add a line for each to tests/kit/game_server/random_player.cpp.";
}

TEST(RandomSession, EndsWithEqualCopiesAndNothingLost) {
  kit::forSeeds(3, [](uint64_t seed) {
    Session session(seed);
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // refusals are expected
    session.syncBoth();
    session.isLineFaultless = false;
    session.play(500);
    // The line is repaired first, as `syncBoth` would otherwise still meet faults.
    session.isLineFaultless = true, session.syncBoth();
    for (kit::Device* device : {&session.phone, &session.tablet}) {
      EXPECT_EQ(device->blob().ComputeChecksum(), session.storedChecksum());
      EXPECT_EQ(session.markersOf(*device), session.markerCount);
      EXPECT_TRUE(device->processor().Batcher.BatchList.Batches.empty());
    }
  });
}

}  // namespace
}  // namespace backend
