// Screens and motions: what a dialog costs to open, and a thousand things on their way.
#include <chrono>

#include "benchmarks/bench.h"
#include "base/io/files.h"
#include "engine/draw/visible.h"
#include "engine/ui/theme.h"
#include "game/city/board/gameboard_model.h"
#include "game/entry/game_component.h"
#include "game/entry/types.h"
#include "game/play/player_city.h"
#include "game/ui/screens/show.h"
#include "game/view/tween/tween.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/line.h"
#include "tests/kit/screens/screens.h"

namespace {

double milliseconds(int times, const std::function<void()>& work, const std::function<void()>& after = [] {}) {
  double best = 1e9;
  for (int i = 0; i < times; ++i) {
    const auto begin = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
    after();
  }
  return best;
}

const bench::Figure motions(
    "motion: a frame with 1000 things on their way",
    [] {
      kit::Screens shown;
      std::vector<engine::Ref<engine::SceneObject>> things;
      for (int i = 0; i < 1000; ++i) things.push_back(engine::makeObject("Thing"));
      const double still = milliseconds(50, [&] { shown.stage.frame(); });
      for (const auto& thing : things)
        game::QTween::Instance().LocalMoveTo(thing, {9, 9, 9}, 1000, game::Ease::EaseOutCubic);
      return milliseconds(50, [&] { shown.stage.frame(); }) - still;
    },
    0.1, "ms");

const bench::Figure dialogs(
    "screens: the settings open, until their first frame is laid out",
    [] {
      kit::Screens shown;
      engine::Frame frame;
      return milliseconds(
          10,
          [&] {
            game::ShowSettings();
            shown.stage.frame();
            engine::gather(frame);
          },
          [&] {
            shown.systems->BackButton.OnBackButton();
            shown.stage.frames(60);
          });
    },
    8, "ms");

// The shipped city with all its counters.
struct PlayedCity {
  kit::Stage stage;
  engine::InterfaceSteps interface { *stage.app };
  base::TempFolder folder;
  std::optional<game::GameTexts> texts;
  game::ModelRoot* root = nullptr;

  PlayedCity() {
    const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
    game::registerGameTypes();
    for (const char* part : {"built-in", "clips", "delivered"})
      stage.app->assets().addFolder(base::joinPath(content, part));
    engine::Theme::use("ui/theme");
    texts.emplace(base::joinPath(content, "built-in"), base::joinPath(content, "text"));
    auto& session = engine::makeObject("Game").add<game::GameComponent>();
    session.Begin({kit::shippedDefinitions(), folder.path(), 0});
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    while (!session.Root()) stage.frame();
    root = session.Root();
    const auto scene = stage.app->scenes().load("City");
    while (!scene->done()) stage.frame();
    stage.app->world().first<game::PlayerCity>()->Show(*root, *texts);
    stage.frames(10);
  }
};

const bench::Figure counters(
    "screens: a coin more, until all counters show it",
    [] {
      PlayedCity city;
      return milliseconds(100, [&] { city.root->GameboardModel->AddCurrency("Coin", 1); }, [&] { city.stage.frame(); });
    },
    0.2, "ms");

}  // namespace
