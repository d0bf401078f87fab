// Whatever breaks while a device saves: it restarts with the old or the new state, plays on, and agrees with the server
// after the next sync. Every action counts exactly once.
#include <gtest/gtest.h>

#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// Each operation drives the phone through its processor, and the fault strikes somewhere in the
// file calls that this causes.
struct Operation {
  const char* name;
  void (*run)(kit::World& world);
};
constexpr Operation kOperations[] = {
    {"commit", [](kit::World& world) { world.addMarker(world.phone); }},
    {"push", [](kit::World& world) { world.phone.processor().PushAsync().value(); }},
    {"pull", [](kit::World& world) { world.phone.processor().PullAsync().value(); }},
    {"sync", [](kit::World& world) { world.phone.processor().SynchronizeAsync().value(); }},
    {"rebase", [](kit::World& world) { world.phone.processor().LoadLastSyncedBlobAndRebaseAsync().errors(); }},
};

// The values are indexes into kDiskFaultNames below, so the two must keep the same order.
enum class DiskFault { Refuses, EndsTheGame, WritesHalfAndReportsSuccess };

class BrokenSaving : public testing::TestWithParam<std::tuple<Operation, DiskFault>> {};

// Each round breaks a later file call: round 0 the first, round 1 the second. An operation with
// five calls therefore takes six rounds, and the sixth, which meets no failure, ends the loop. The
// city is carried from round to round, so expectedMarkers is a running total.
TEST_P(BrokenSaving, LosesAndRepeatsNoAction) {
  const auto& [operation, disk] = GetParam();
  const bool dies = disk == DiskFault::EndsTheGame;
  kit::World world({.seedCitizens = false});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
  kit::Device &phone = world.phone, &tablet = world.tablet;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  tablet.processor().PullAsync().value();

  int32_t expectedMarkers = 0;
  bool broke = true;
  for (int step = 0; broke; ++step) {
    SCOPED_TRACE(std::string(operation.name) + ", file call " + std::to_string(step));
    world.clock->advance(1.0);
    world.addMarker(phone);
    world.addMarker(tablet);  // so that the server's state has changed
    tablet.processor().SynchronizeAsync().value();
    expectedMarkers += 2;

    const auto files = std::make_shared<kit::FaultyFiles>();
    phone.kill();
    phone.files = files;
    phone.start();
    // Set only after the start, so that the file calls of starting up are not counted.
    files->callsUntilFailure = step, files->diesWithFailure = dies,
    files->reportsSuccess = disk == DiskFault::WritesHalfAndReportsSuccess;
    operation.run(world);
    // Read before the phone does anything else: unless the game dies, it keeps these files, and
    // the marker and the sync below would use up the count as well.
    broke = files->callsUntilFailure < 0;
    if (dies) {
      // Only the file access is exchanged. The phone starts again from what the broken operation
      // left in its folder.
      phone.kill();
      phone.files = std::make_shared<game::SaveFiles>();
      phone.start();
    }
    world.addMarker(phone);
    ++expectedMarkers;
    phone.processor().SynchronizeAsync().value();
    phone.processor().PullAsync().value();
    const bool isCommit = std::string(operation.name) == "commit";  // one more, unless it died before that was saved
    const int32_t actualMarkers = world.markersOf(phone);
    // The commit adds a marker of its own. Round 0 expects 3 without it, so 3 or 4 may be there
    // after a death, and what is found becomes the base for the next round.
    if (isCommit && dies && broke) {
      ASSERT_TRUE(actualMarkers == expectedMarkers || actualMarkers == expectedMarkers + 1)
          << actualMarkers << " of " << expectedMarkers;
      expectedMarkers = actualMarkers;
    } else {
      expectedMarkers += isCommit;
      ASSERT_EQ(actualMarkers, expectedMarkers);
    }
    ASSERT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
    // Nothing may still wait here, or the next round would begin with actions of this one.
    ASSERT_TRUE(phone.processor().Batcher.BatchList.Batches.empty());
    tablet.processor().PullAsync().value();
  }
}

constexpr const char* kDiskFaultNames[] = {"Refused", "Dies", "Half"};

INSTANTIATE_TEST_SUITE_P(Every, BrokenSaving,
                         testing::Combine(testing::ValuesIn(kOperations),
                                          testing::Values(DiskFault::Refuses, DiskFault::EndsTheGame,
                                                          DiskFault::WritesHalfAndReportsSuccess)),
                         [](const auto& info) {
                           // Gives names such as commitRefused or pushDies.
                           return std::string(std::get<0>(info.param).name) +
                                  kDiskFaultNames[static_cast<int>(std::get<1>(info.param))];
                         });

}  // namespace
}  // namespace backend
