// Game and server are killed at any moment, while the operating system runs on. Accepted actions are there at the next
// start, exactly once; CITY_KILLS sets the number of kills for longer runs.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "base/data/random.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// What a player has seen in one run of the game.
struct RunReport {
  // -1 means that the run was killed before it had reported its start. The other two hold the last
  // number reported, not a sum, and `begunActions` is at most one ahead of `acceptedActions`.
  int32_t actionsAtStart = -1, begunActions = 0, acceptedActions = 0;
};

// Each life is a forked child that plays on a copy of this process's memory. What it keeps only in
// memory dies with it, so the next life sees just what has reached the disk.
class KilledGameAndServer : public testing::Test {
 protected:
  // Plays until it is killed, and reports every step.
  [[noreturn]] void live(int out, uint64_t seed) {
    base::Random random(seed);
    const auto tell = [out](char step, int32_t number) {
      char message[1 + sizeof number] = {step};
      std::memcpy(message + 1, &number, sizeof number);
      // `_exit` leaves without the cleanup of the test framework, which belongs to the parent.
      if (::write(out, message, sizeof message) != sizeof message) ::_exit(1);
    };
    kit::Device& phone = world.phone;
    phone.start();
    // A life may have ended between these two steps, so each is checked separately.
    if (!phone.blob().Initialized) phone.run<game::NewPlayer>(true);
    if (!phone.blob().Cities.ContainsKey("0")) phone.run<game::NewCity>("0", world.now());
    tell('s', world.markersOf(phone));
    for (int32_t count = 1;; ++count) {
      world.clock->advance(random.between(0, 2000) / 1000.0);
      // Told before the action, and 'a' after it. A kill during the third action leaves 3 begun
      // and 2 accepted.
      tell('b', count);
      world.addMarker(phone);
      tell('a', count);
      if (random.between(0, 3) == 0) phone.processor().SynchronizeAsync();
      if (random.between(0, 9) == 0) phone.processor().PullAsync();
    }
  }

  RunReport runUntilKilled(uint64_t seed) {
    int ends[2];
    EXPECT_EQ(::pipe(ends), 0);
    const pid_t child = ::fork();
    // `live` never returns, so the child runs none of the code below. The parent closes its own
    // writing end, or `read` would never see the end of the pipe.
    if (child == 0) live(ends[1], seed);
    ::close(ends[1]);
    RunReport report;
    const auto read = [&] {
      char message[5];
      if (::read(ends[0], message, sizeof message) != sizeof message) return false;
      int32_t number;
      std::memcpy(&number, message + 1, sizeof number);
      (message[0] == 's'   ? report.actionsAtStart
       : message[0] == 'b' ? report.begunActions
                           : report.acceptedActions) = number;
      return true;
    };
    const bool isEarly = seed % 4 == 0;  // also kills it while it starts
    // Other lives wait for the first report, so that the kill falls into play.
    while (!isEarly && report.actionsAtStart < 0 && read()) {
    }
    ::usleep(static_cast<useconds_t>(base::Random(seed).between(0, 20'000)));
    ::kill(child, SIGKILL);
    // The pipe keeps what was written before the kill. Without reading it to the end, accepted
    // actions would be missing from the report.
    while (read()) {
    }
    ::close(ends[0]);
    int status = 0;
    ::waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status)) << "the process ended by itself";
    return report;
  }

  kit::World world{{.seedCitizens = false}};
};

TEST_F(KilledGameAndServer, LoseAndRepeatNoAcceptedAction) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  // From here on only the children use the phone's files.
  world.phone.kill();
  world.phone.copiesToDisk = true;
  const char* setting = std::getenv("CITY_KILLS");
  const uint64_t kills = setting ? std::strtoull(setting, nullptr, 10) : 150;
  int32_t acceptedActions = 0, possible = 0;  // the last action of a run may count without a report
  for (uint64_t seed = 1; seed <= kills; ++seed) {
    SCOPED_TRACE("life " + std::to_string(seed));
    const RunReport report = runUntilKilled(seed);
    // A life without a start report leaves both bounds as they are for the next one.
    if (report.actionsAtStart >= 0) {
      ASSERT_GE(report.actionsAtStart, acceptedActions) << "accepted actions were lost";
      ASSERT_LE(report.actionsAtStart, possible) << "an action was applied twice";
      acceptedActions = possible = report.actionsAtStart;
    }
    // From 5 markers, a run with 3 begun and 2 accepted actions allows 7 to 8 at the next start.
    acceptedActions += report.acceptedActions, possible += report.begunActions;
    world.clock->advance(60.0);
    // The expectations in `runUntilKilled` do not stop the test by themselves.
    if (HasFailure()) return;
    SUCCEED();
  }
  world.phone.start();
  world.phone.processor().SynchronizeAsync().value();
  world.phone.processor().PullAsync().value();
  EXPECT_GE(world.markersOf(world.phone), acceptedActions);
  EXPECT_LE(world.markersOf(world.phone), possible);
  EXPECT_EQ(world.phone.blob().ComputeChecksum(), world.storedChecksum());
}

}  // namespace
}  // namespace backend
