// The cost of changing one tile while the whole city is shown.
#include <chrono>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "game/account/client_packages.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/entry/entry_types.h"
#include "game/entry/session.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/actions/registry.h"
#include "game/view/board/shown_board.h"
#include "sdk/core/preferences.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/scene/stage.h"

namespace {

using bench::Figure;

// Times the replacement of a single tile in a complete game session whose city is on screen. The
// session is started with the shipped content, its board is shown and left to settle, and then a
// changed copy of one house is put in its place and a frame is run. This helper repeats the work
// 60 times and returns the shortest time in microseconds, as interruptions by the system can only
// lengthen a run.
double microseconds(const std::function<void()>& work) {
  double best = 1e9;
  for (int run = 0; run < 60; ++run) {
    const auto from = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - from).count());
  }
  return best;
}

const Figure change(
    "board: one house of the shown city replaced, its frame included",
    [] {
      // Two steps up from the definitions file: the folder that holds the content folders added
      // below.
      const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
      kit::Stage stage;
      // Declared before the session, like the database, preferences and packages, so that they are
      // destroyed after it.
      base::TempFolder folder;
      game::RegisterGameTypes();
      for (const char* part : {"built-in", "delivered", "clips"})
        stage.app->assets().addFolder(base::joinPath(content, part));
      game::RegisterActions();
      sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
      game::ProtoDatabase db;
      db.LoadFile(kit::shippedDefinitions());
      sdk::InMemoryPreferences preferences;
      game::ClientPackages packages({}, preferences);
      game::Session session(db, packages, engine::makeObject("Game"), folder.path());
      // The check advances with the stage's frames, so frames are run until it has ended; only
      // then is the session's model used.
      const auto startup = session.PerformStartupBlobCheckAsync();
      while (!startup.ended()) stage.frame();
      game::ModelRoot& root = session.Root;
      game::ShowBoard(*root.Systems);
      stage.frames(400, 0.1);  // until the rates are known and nothing else moves
      // A tile must exist at this place, as the timed work dereferences it.
      const int32_t home = game::TileCoordinates::Index(-3, 0);
      auto& tiles = root.GameboardModel->City()->TileDict;
      return microseconds([&] {
        // A new object with another Seed takes the place of the old one, which is itself left
        // unchanged. Each run clones the tile of the run before, so the Seed grows by one every
        // time and no replacement equals its predecessor.
        const auto other = tiles[home]->Clone();
        ++other->Seed;
        tiles.Set(home, other);
        // Inside the timed work, so that what the board does in that frame because of the change
        // is counted too.
        stage.frame();
      });
    },
    1000, "us");

}  // namespace
