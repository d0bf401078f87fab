// A frame of a grown town as players see it: 300 buildings, all people and cars, and their shadows.
#include <chrono>

#include "base/data/random.h"
#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/light.h"
#include "engine/draw/visible.h"
#include "game/entry/entry_types.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_life.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/town/living_town.h"

namespace {

using bench::Figure;

// Builds a grown town with its view and camera, then measures the time to step and plan a frame,
// the time to find what hides planned houses, and what a gliding camera makes the device draw.
// ShownTown joins the simulation, the shown board and the camera, and its next() moves all of them
// one frame on and refills the frame that the figures read. Its root points into the struct
// itself, so a ShownTown must stay where it was built. The two timed figures build a town each,
// while the four of the glide share a single run.
struct ShownTown {
  kit::LivingTown town{300, 3, kit::LivingTown::Won::Everything};
  game::ModelRoot root;
  game::GameboardCameraSystem cameraSystem;  // not controlled by a player
  game::InputLimits limits;
  game::BackButtonStack backButton;
  game::ToDoList screens{engine::makeObject("Host"), backButton};
  game::GameboardInputSystem inputSystem{town.db, town.board, *town.systems.BuildModeModel, limits,
                                         screens};  // no touches
  engine::Frame frame;
  std::optional<game::ShownBoard> shown;

  ShownTown() {
    // The members above, the town among them, are already built when this body runs, so the seed
    // governs the random numbers drawn from here on.
    base::random() = base::Random(7);  // the same traffic each time
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    // Two steps up from the definitions: a path like a/b/c leads to a, and the three folders of
    // assets are looked for there.
    const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
    game::RegisterGameTypes();
    for (const char* part : {"built-in", "delivered", "clips"})
      town.stage.app->assets().addFolder(base::joinPath(content, part));
    root.CitySim = &town.sim;
    root.GameboardModel = &town.board;
    root.GameboardCameraSystem = &cameraSystem;
    root.GameboardInputSystem = &inputSystem;
    // The board lives in the optional, so the pointer stays valid as long as the optional isn't
    // filled again or emptied.
    root.ShownBoard = &shown.emplace(game::ShowBoard(town.systems));
    // CityLife is handed root here, so the pointers above have to be set before this line.
    engine::makeObject("Life", &shown->root).add<game::CityLife>().Initialize(root);
    engine::Camera& camera = engine::makeObject("Camera").add<engine::Camera>();
    camera.fieldOfView = 27.5f, camera.shadowDistance = 90;
    camera.transform().setEuler({51, 27, 0});
    // Going back 60 units along its own forward direction makes the camera look at the origin
    // whatever its angles are. The rotation must be set first, since forward follows from it.
    camera.transform().setPosition(camera.transform().forward() * -60.0f);
    // The same size is passed to the device when the glide is drawn.
    engine::setScreenSize({270, 480});
    engine::setEveningLight(frame.globals);
    town.runUntilRatesAreKnown();
    town.live(60);
  }

  // The order matters: the stage and the systems move first and the visible things are collected
  // last, so the frame holds the positions of this step and not of the one before.
  void next() {
    town.stage.frame();
    town.systems.Update(1.0f / 60);
    engine::collectVisible(frame);
  }
};

const Figure time_(
    "city: a frame of 300 buildings and all who move there",
    [] {
      ShownTown shownTown;
      engine::RenderQueue queue;
      std::vector<engine::Batch> batches;
      std::vector<engine::Instance> instances;
      double best = 1e9;
      for (int run = 0; run < 120; ++run) {
        const auto from = std::chrono::steady_clock::now();
        // The step of the simulation is part of the measured time, along with the plans for the
        // picture and for the shadows.
        shownTown.next();
        // Clearing keeps the capacity of the vectors, so later runs seldom pay for their growth.
        batches.clear();
        instances.clear();
        // Fetched again in each run, as next() refills the frame and an older reference could
        // dangle.
        const engine::View& view = shownTown.frame.views.front();
        using enum engine::RenderQueue::Purpose;
        // The product applies the view first and the projection second, which takes points of the
        // world straight to clip space.
        queue.plan(shownTown.frame.items, view, view.projection * view.view, Picture, batches, instances);
        queue.plan(shownTown.frame.items, view, shadowMatrix(view, {-0.7f, 0.58f, 0.42f}), Shadows, batches, instances);
        // Other programs can only make a run slower, so the fastest of 120 is the steadiest
        // measure.
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
      }
      return best;
    },
    3, "ms");

// Every second house is to be replaced, and the houses in front of such places fold away.
const Figure plans(
    "city: finding in a frame what hides 150 planned houses",
    [] {
      ShownTown shownTown;
      shownTown.next();
      size_t tileCount = 0;
      for (const auto& [index, tile] : *shownTown.town.board.AllTiles()) {
        // Roads are tested first and so aren't counted. Of the other tiles the 2nd, 4th and so on
        // up to the 300th get a plan, which makes 150 if the town has that many.
        if (!shownTown.town.board.IsRoad(game::TileCoordinates(index)) && ++tileCount % 2 == 0 && tileCount <= 300)
          shownTown.town.systems.BuildModeModel->Set(game::TileCoordinates(index),
                                                     std::make_shared<game::TileData>("BuildingHomeBasic_0", index));
      }
      shownTown.town.systems.BuildModeModel->BuildMode.SetValue(game::BuildModeType::ZONE);
      shownTown.town.systems.BuildModeModel->IsBuildPanel.SetValue(true);
      auto& camera = engine::makeObject("Camera").add<game::GameboardCameraController>();
      auto& viewClearer = engine::makeObject("ViewClearer").add<game::ViewClearer>();
      viewClearer.Initialize(*shownTown.shown, shownTown.town.systems, camera);
      shownTown.next();
      // Set after the last next(). No further frame runs, so the timed calls work on this one
      // view, 12 units from the origin.
      camera.transform().setEuler({40, 45, 0});
      camera.transform().setPosition(camera.transform().forward() * -12.0f);
      double best = 1e9;
      for (int run = 0; run < 120; ++run) {
        const auto from = std::chrono::steady_clock::now();
        // Called directly, so the time holds this one step and nothing else of a frame.
        viewClearer.onLateUpdate();
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
      }
      return best;
    },
    0.5, "ms");

// The town is dragged along at six tiles a second. The shadows are only drawn again when the picture leaves their map.
struct Glide {
  // The first three are averages over the frames, and mostTriangles is the largest single frame.
  // All but calls are in thousands, and shadows is also contained in triangles.
  double calls = 0, triangles = 0, shadows = 0, mostTriangles = 0;  // per frame
};
// The whole glide runs at the first call and its result is kept, so the four figures below
// describe the same 60 frames and just one of them pays for the run.
const Glide& glide() {
  static const Glide measured = [] {
    ShownTown shownTown;
    // Declared before the device, so the context still exists when the device is destroyed.
    const engine::gl::Offscreen context;
    engine::gl::Device device;
    device.useProgramPerShape(false);  // counts as with a graphics card
    constexpr int kFrames = 60;
    Glide total;
    for (int i = 0; i < kFrames; ++i) {
      engine::Camera& camera = *engine::Camera::main();
      // The step is 0.1 long, as 0.06² + 0.08² = 0.01, so 60 frames cover six units.
      camera.transform().setPosition(camera.transform().position() + glm::vec3(0.06f, 0, 0.08f));
      shownTown.next();
      const engine::DrawCost cost = device.draw(shownTown.frame, 270, 480);
      // Dividing by 1000.0 and not 1000 keeps the fraction.
      const double triangles = (cost.triangles + cost.shadowTriangles) / 1000.0;
      total.calls += static_cast<double>(cost.calls) / kFrames;
      total.triangles += triangles / kFrames;
      total.shadows += cost.shadowTriangles / 1000.0 / kFrames;
      // The averages hide the frames that redraw the shadows. If 2 of 60 frames drew 300 thousand
      // triangles of shadows, shadows would be 10, while this maximum would hold the full 300 and
      // the picture's own.
      total.mostTriangles = std::max(total.mostTriangles, triangles);
    }
    return total;
  }();
  return measured;
}

const Figure calls(
    "city: a gliding camera, draw calls", [] { return glide().calls; }, 80);
const Figure triangles(
    "city: a gliding camera, triangles", [] { return glide().triangles; }, 250, "thousand");
const Figure shadows(
    "city: a gliding camera, triangles of shadows", [] { return glide().shadows; }, 30, "thousand");
const Figure most(
    "city: a gliding camera, triangles with all shadows", [] { return glide().mostTriangles; }, 0, "thousand");

}  // namespace
