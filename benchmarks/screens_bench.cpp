// Screens and motions: the cost of opening a dialog, and of a thousand moving objects.
#include <GLES3/gl3.h>

#include <chrono>

#include "base/error/error.h"
#include "benchmarks/bench.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/quality.h"
#include "engine/draw/visible.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/planning/build_mode_model.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tasks/task_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/social/social_screens.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/settings.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/tween/tween.h"
#include "tests/kit/screens/played_city.h"
#include "tests/kit/screens/screens.h"

namespace {

// Returns the quickest run, because interruptions can only make one longer. What has to be put
// back between two runs belongs in after, which is not timed.
double milliseconds(
    int times, const std::function<void()>& work, const std::function<void()>& after = [] {}) {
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
      kit::Screens screens;
      std::vector<engine::Ref<engine::SceneObject>> objects;
      for (int i = 0; i < 1000; ++i) objects.push_back(engine::makeObject("Thing"));
      // Measured with the 1000 objects already there but still at rest, so that the subtraction
      // leaves only the cost of moving them. With 0.30 ms at rest and 0.38 ms in motion, the
      // figure is 0.08 ms.
      const double idleTime = milliseconds(50, [&] { screens.stage.frame(); });
      for (const auto& object : objects)
        game::QTween::Instance().LocalMoveTo(object, {9, 9, 9}, 1000, game::Ease::EaseOutCubic);
      return milliseconds(50, [&] { screens.stage.frame(); }) - idleTime;
    },
    0.1, "ms");

// Each of the large screens in a city, until its first frame is laid out; the slowest counts.
const bench::Figure dialogs(
    "screens: the largest dialog opens, until its first frame is laid out",
    [] {
      kit::PlayedCity city;
      engine::Frame frame;
      const std::function<void()> shows[] = {
          game::ShowSettings, game::ShowDailyTasks, [] { game::ShowSocialPanel(); },
          [] { game::ShowAnnouncement(game::AnnouncementType::CityPopulationMilestone); }};
      double longest = 0;
      for (const auto& show : shows) {
        const auto open = [&] {
          show();
          city.stage.frame();
          engine::collectVisible(frame);
          // A dialog that failed to open would otherwise look very quick. The exception is not
          // caught, so it ends the process of this kind, and main reports the failure.
          if (!game::ToDoList::Busy()) throw base::BadOperation("a dialog has not opened");
        };
        const auto close = [&] {
          // Closes the dialog and lets 60 frames pass, so that the next run starts without it.
          // None of this is timed.
          city.root->BackButtonStack->OnBackButton();
          city.stage.frames(60);
        };
        // The quickest of 10 runs for each screen, then the slowest screen: with 3, 5, 4 and 2 ms
        // the figure is 5.
        longest = std::max(longest, milliseconds(10, open, close));
      }
      return longest;
    },
    8, "ms");

// Draws with the processor, as on a machine without a graphics card. Both ways give the same picture, which is checked
// first.
struct DrawnDialog {
  // Has to stay above the device: it is then created earlier and destroyed later, and OpenGL calls
  // need a context.
  engine::gl::Offscreen context;
  kit::PlayedCity city;
  engine::gl::Device device;
  engine::Frame frame;

  // The settings come before the dialog, and 60 frames let it come to rest. The frame is collected
  // once, so both ways draw exactly the same list.
  DrawnDialog() {
    engine::graphicsQuality() = {.samples = 1, .shadows = false, .worldScale = 0.5f};  // the game's settings there
    game::ShowSettings();
    city.stage.frames(60);
    engine::collectVisible(frame);
    // The comma draws first and then returns the pixels of that drawing.
    const auto picture = [this](bool programPerShape) { return draw(programPerShape), device.picture().rgba; };
    if (picture(true) != picture(false)) throw base::BadOperation("one program for each shape gives another picture");
  }
  void draw(bool programPerShape) {
    device.useProgramPerShape(programPerShape);
    device.draw(frame, 1080, 1920);
    // OpenGL may only queue its commands. This waits until they are done, so that the time covers
    // the drawing and not just the calls.
    glFinish();
  }
  // The quality is global, so it goes back to its defaults for whatever comes next.
  ~DrawnDialog() { engine::graphicsQuality() = {}; }
  static DrawnDialog& get() {
    static DrawnDialog instance;
    return instance;
  }
};

// The first use of get() builds the dialog and compares the pictures. That happens in the run that
// batchOf makes before it measures.
const bench::Comparison drawnDialog(
    "processor: a dialog of 1080x1920, no graphics chip", "one program for all forms", 0.6,
    [] { DrawnDialog::get().draw(true); }, [] { DrawnDialog::get().draw(false); });

// A piece of road is planned and a tile of the city changes while the tools are open, with every counter on the screen.
const bench::Figure tiles(
    "screens: a tile changes, until purse, counters and tools show it",
    [] {
      kit::PlayedCity city;
      game::ShowBuildTools();
      city.stage.frames(60);
      game::BuildModeModel& plan = *city.root->BuildModeModel;
      const game::TileCoordinates tile(-5, -1);
      const auto road = std::make_shared<game::TileData>("BuildingRoad_0", tile.index);
      // Only this is timed: setting the planned road and raising the event, with all that the
      // listeners do during the call. Work that they leave for the next frame does not count.
      const auto change = [&] {
        plan.Set(tile, road);
        city.root->GameboardModel->TilesChanged.raise();
      };
      return milliseconds(100, change, [&] {
        // Removes the planned road again, so that each of the 100 runs starts from an empty plan,
        // and lets a frame pass untimed.
        plan.ClearPlanning();
        city.stage.frame();
      });
    },
    0.2, "ms");

const bench::Figure counters(
    "screens: a coin more, until all counters show it",
    [] {
      kit::PlayedCity city;
      // The coins are not taken back, so every run shows a new amount. As above, the frame that
      // follows is outside the measured time.
      return milliseconds(
          100, [&] { city.root->GameboardModel->AddCurrency("Coin", 1); }, [&] { city.stage.frame(); });
    },
    0.2, "ms");

}  // namespace
