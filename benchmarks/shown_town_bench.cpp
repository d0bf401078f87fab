// A frame of a grown town as players see it: 300 buildings, everybody who moves there, and their shadows.
#include <chrono>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/light.h"
#include "engine/draw/visible.h"
#include "game/entry/types.h"
#include "game/play/city_life.h"
#include "game/shell/model_root.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/line.h"
#include "tests/kit/town/town.h"

namespace {

using bench::Figure;

struct ShownTown {
  kit::Town town{300, 3, true};
  game::ModelRoot root;
  game::GameboardCameraSystem camera;  // looks after nobody
  engine::Frame frame;

  ShownTown() {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
    game::registerGameTypes();
    for (const char* part : {"built-in", "delivered"})
      town.stage.app->assets().addFolder(base::joinPath(content, part));
    root.CitySim = &town.sim;
    root.GameboardCameraSystem = &camera;
    auto& board = game::showBoard({town.db, town.board, *town.city.BuildModeModel, *town.city.LandSubdivisionSystem}).root;
    engine::makeObject("Life", &board).add<game::CityLife>().follow(root);
    engine::Camera& camera = engine::makeObject("Camera").add<engine::Camera>();
    camera.fieldOfView = 27.5f, camera.shadowDistance = 90;
    camera.transform().setEuler({51, 27, 0});
    camera.transform().setPosition(camera.transform().forward() * -60.0f);
    engine::setScreenSize({270, 480});
    engine::setEveningLight(frame.globals);
    town.LiveUntilRatesAreKnown();
    town.Live(60);
  }

  void next() {
    town.stage.frame();
    town.city.Update(1.0f / 60);
    engine::gather(frame);
  }
};

const Figure time_(
    "city: a frame of 300 buildings and all who move there",
    [] {
      ShownTown shown;
      engine::RenderQueue queue;
      std::vector<engine::Batch> batches;
      std::vector<engine::Instance> instances;
      double best = 1e9;
      for (int run = 0; run < 120; ++run) {
        const auto from = std::chrono::steady_clock::now();
        shown.next();
        batches.clear();
        instances.clear();
        const engine::View& view = shown.frame.views.front();
        using enum engine::RenderQueue::Purpose;
        queue.plan(shown.frame.items, view, view.projection * view.view, Picture, batches, instances);
        queue.plan(shown.frame.items, view, shadowMatrix(view, {-0.7f, 0.58f, 0.42f}), Shadows, batches, instances);
        best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
      }
      return best;
    },
    3, "ms");

const engine::DrawCost& cost() {
  static const engine::DrawCost drawn = [] {
    ShownTown shown;
    const engine::gl::Offscreen context;
    engine::gl::Device device;
    shown.next();
    return device.draw(shown.frame, 270, 480);
  }();
  return drawn;
}

const Figure calls(
    "city: draw calls of that frame, shadows included", [] { return static_cast<double>(cost().calls); }, 100);
const Figure triangles(
    "city: triangles of that frame, shadows included",
    [] { return static_cast<double>(cost().triangles + cost().shadowTriangles) / 1000; }, 250, "thousand");


// A finger that drags the town along, at six tiles a second.
const Figure gliding(
    "city: triangles of the shadows of a frame while the camera glides",
    [] {
      ShownTown shown;
      const engine::gl::Offscreen context;
      engine::gl::Device device;
      int64_t drawn = 0;
      constexpr int kFrames = 60;
      for (int i = 0; i < kFrames; ++i) {
        engine::Camera& camera = *engine::Camera::main();
        camera.transform().setPosition(camera.transform().position() + glm::vec3(0.06f, 0, 0.08f));
        shown.next();
        drawn += device.draw(shown.frame, 270, 480).shadowTriangles;
      }
      return static_cast<double>(drawn) / kFrames / 1000;
    },
    30, "thousand");

}  // namespace
