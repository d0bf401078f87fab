// From the first scene to the playable city, with all content packaged and nothing drawn.
#include <chrono>
#include <thread>

#include "backend/services/table.h"
#include "benchmarks/bench.h"
#include "benchmarks/phone_line.h"
#include "engine/device/preferences.h"
#include "game/account/client_packages.h"
#include "game/entry/game_component.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/start/start.h"

namespace {

using bench::PhoneLine;

// Without the time of the logo, as the game's clock is moved by hand.
double measureStart() {
  kit::Start device;
  const auto began = std::chrono::steady_clock::now();
  device.play();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
}

const bench::Figure alone("start: to the playable city, everything packaged", measureStart, 1, "s");

// A player returns to the city in real time, including the logo.
class Phone {
 public:
  Phone() {
    engine::openPreferences(game_.player.file("preferences.json"));
    const game::ModelRoot& root = game_.play();
    game_.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  }
  ~Phone() {
    game_.end();
    engine::openPreferences({});
  }

  double start(PhoneLine::Behaviour behaviour) {
    game_.end();
    const PhoneLine line(services_.address().port, behaviour);
    game_.locations.services.port = line.port();
    const auto began = std::chrono::steady_clock::now();
    game_.begin();
    for (double last = 0;;) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the definitions switch the log on
      const double now = std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
      game_.stage.frame(now - std::exchange(last, now));
      const auto* game = game::GameComponent::Instance();
      if (game && game->DLCStartupComplete.Value()) return contentWaited = line.contentWaited(), now;
    }
  }
  double contentWaited = 0;  // seconds, in the last start

 private:
  const std::string content_{base::folderOf(base::folderOf(kit::shippedDefinitions()))};
  backend::Backend services_{
      {.definitions = kit::shippedDefinitions(), .content = base::joinPath(content_, "packaged")},
      backend::allServices()};
  kit::Start game_{services_.address()};
};

const bench::Comparison onTheWay("start: on a phone's line", "all asked in turn", 0.7, [] {
  Phone phone;
  bench::Comparison::Seconds best{1e9, 1e9};
  for (int round = 0; round < 3; ++round) {
    best.ours = std::min(best.ours, phone.start({}));
    best.theirs = std::min(best.theirs, phone.start({.inTurn = true}));
  }
  return best;
});
// Each request times out after ten seconds.
const bench::Comparison silence("start: behind services that are silent", "all asked in turn", 0.55, [] {
  Phone phone;
  const double ours = phone.start({.silent = true});
  return bench::Comparison::Seconds{ours, ours + phone.contentWaited};
});

}  // namespace
