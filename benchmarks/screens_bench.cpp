// Screens and motions: what a dialog costs to open, and a thousand things on their way.
#include <chrono>

#include "benchmarks/bench.h"
#include "engine/draw/visible.h"
#include "game/city/board/gameboard_model.h"
#include "game/ui/screens/show.h"
#include "game/view/tween/tween.h"
#include "tests/kit/screens/played_city.h"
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

const bench::Figure counters(
    "screens: a coin more, until all counters show it",
    [] {
      kit::PlayedCity city;
      return milliseconds(100, [&] { city.root->GameboardModel->AddCurrency("Coin", 1); }, [&] { city.stage.frame(); });
    },
    0.2, "ms");

}  // namespace
