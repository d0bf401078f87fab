// What it costs to change one tile while the whole city is shown.
#include <chrono>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "engine/draw/types.h"
#include "game/city/board/gameboard_model.h"
#include "game/entry/game_component.h"
#include "game/shell/local_player_info.h"
#include "game/view/shown_board.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/line.h"
#include "tests/kit/scene/stage.h"

namespace {

using bench::Figure;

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
      const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
      kit::Stage stage;
      base::TempFolder folder;
      engine::registerDrawTypes();
      game::registerViewTypes();
      engine::registerComponent<game::GameComponent>();
      for (const char* part : {"built-in", "delivered"}) stage.app->assets().addFolder(base::joinPath(content, part));
      auto& session = engine::makeObject("Game").add<game::GameComponent>();
      session.Begin({kit::shippedDefinitions(), folder.path(), 0});
      sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
      while (!session.Root()) stage.frame();
      game::ModelRoot& root = *session.Root();
      game::showBoard({*root.ProtoDB, *root.GameboardModel, *root.BuildModeModel, *root.LandSubdivisionSystem});
      stage.frames(400, 0.1);  // until the rates are known and nothing else moves
      const int32_t home = game::TileCoordinates::Index(-3, 0);
      auto& tiles = root.GameboardModel->City()->TileDict;
      return microseconds([&] {
        const game::TilePtr other = tiles[home]->Clone();
        ++other->Seed;
        tiles.Set(home, other);
        stage.frame();
      });
    },
    1000, "us");

}  // namespace
