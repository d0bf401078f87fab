// The cost of the interface on the main thread; the picture itself is drawn by the graphics card.
#include <chrono>
#include <memory>

#include "base/io/files.h"
#include "benchmarks/bench.h"
#include "engine/draw/camera.h"
#include "engine/draw/draw_types.h"
#include "engine/scene/layers.h"
#include "engine/ui/canvas.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/interface_steps.h"
#include "game/ui/binding/text_binders.h"
#include "tests/kit/game_server/link.h"

namespace game {

// Measures what the interface costs the main thread on a screen full of cards and labels: at rest,
// with one label changing, with one bound property announced, and with a list built anew.
// FullScreen sets up the app, a camera and the rows, and its step() runs one frame and collects
// what is visible. The figures repeat their work and keep the fastest run. Numbers is the view
// model for the bound widgets, which name its two fields as strings.
struct Numbers final : ViewModelBase {
  int32_t shown = 0, other = 0;
};

}  // namespace game
BINDABLE(Numbers, ViewModelBase, shown, other);

namespace {

using namespace engine;

// A screen of 240 cards and pictures and 60 labels in rows, like a full panel.
struct FullScreen {
  App app;
  // Built from app, so app has to be declared before it.
  InterfaceSteps steps{app};
  Frame frame;
  std::vector<Label*> labels;
  int count = 0;

  FullScreen() {
    registerDrawTypes();
    const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
    app.assets().addFolder(base::joinPath(content, "built-in"));
    // The theme is asked for by its name among the assets, so the folder must be added first.
    Theme::use("ui/theme");
    SceneObject& cameraObject = makeObject("Eye");
    cameraObject.transform().setPosition({0, 0, -1000});
    Camera& camera = cameraObject.add<Camera>();
    camera.parallel = true;
    // From z = -1000 a range of 2000 reaches to z = 1000, which puts the interface at z = 0 in its
    // middle.
    camera.farthest = 2000;
    camera.setLayers({Layer::Interface});
    SceneObject& canvas = makeObject("Canvas");
    // The camera shows this layer alone, so the canvas has to be in it to be seen.
    canvas.setLayer(Layer::Interface);
    canvas.add<Canvas>();
    for (int row = 0; row < 60; ++row) {
      SceneObject& line = makeObject("Row", &canvas);
      line.add<Rect>().setAnchored(glm::vec2(row % 3 * 250 - 250, row / 3 * 60 - 600));
      for (int part = 0; part < 4; ++part) {
        SceneObject& piece = makeObject("Piece", &line);
        piece.add<Rect>().setAnchored(glm::vec2(part * 40, 0));
        piece.add<Card>().setStyle(part ? "frame" : "panel");
      }
      SceneObject& words = makeObject("Words", &line);
      words.add<Rect>();
      labels.push_back(&words.add<Label>());
      labels.back()->setText("Row number " + std::to_string(row));
    }
    // The first frame sets up and lays out everything, so it is run here and not in a measured
    // step.
    step();
  }
  void step() {
    app.frame(1.0 / 60);
    collectVisible(frame);
  }
};

// Gives the fastest of the runs, since disturbances only add time. With times at 0 the result
// would be 1e9.
double microseconds(int times, const std::function<void()>& work) {
  double best = 1e9;
  for (int i = 0; i < times; ++i) {
    const auto begin = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - begin).count());
  }
  return best;
}

const bench::Figure atRest(
    "interface: 300 widgets at rest, main thread",
    [] {
      FullScreen screen;
      return microseconds(200, [&] { screen.step(); });
    },
    500, "us");

const bench::Figure oneLabel(
    "interface: 300 widgets, one label changing each frame",
    [] {
      FullScreen screen;
      return microseconds(200, [&] {
        // The index goes round the 60 labels, and the text contains the count, so it differs from
        // what the label showed before.
        screen.labels[static_cast<size_t>(screen.count) % screen.labels.size()]->setText("Now " +
                                                                                         std::to_string(screen.count));
        ++screen.count;
        screen.step();
      });
    },
    500, "us");

const bench::Figure oneName(
    "interface: one announced name among 300 bound widgets",
    [] {
      FullScreen screen;
      game::Numbers& numbers = World::current().find("Canvas")->add<game::Numbers>();
      for (const char* name : {"shown", "other"}) {
        SceneObject& widget = World::makeTemplate(name);
        widget.add<Rect>();
        widget.add<Label>();
        widget.add<game::UILabelBinder>().bindProperties = {{name}};
        // The loop makes one copy for "shown", as i starts at 299, and 300 for "other". The
        // string_view makes this a comparison of the text and not of pointers.
        for (int i = name == std::string_view("shown") ? 299 : 0; i < 300; ++i) copy(widget, &numbers.object());
      }
      // A frame runs before the timing, so setting up the copies isn't measured.
      screen.step();
      return microseconds(200, [&] {
        // A plain field tells nobody of its change, so the value is set first and then announced
        // by name. No frame runs here: the time is that of the announcement.
        ++numbers.shown;
        numbers.NotifyPropertyChanged("shown");
      });
    },
    50, "us");

const bench::Figure listOfRows(
    "interface: a list of 100 rows from a template, made and laid out",
    [] {
      FullScreen screen;
      // Both templates are loaded ahead of the timing, which leaves the copying and the layout to
      // be measured.
      const Ref<SceneObject> row = load<SceneObject>("ui/row"), list = load<SceneObject>("ui/list");
      SceneObject& rows = *copy(*list, World::current().find("Canvas")).find("Rows");
      return microseconds(8,
                          [&] {
                            // The rows of the previous run are removed within the timed work, so
                            // from the second run on the figure includes clearing away 100 rows.
                            // Dividing the microseconds by 1000 gives the milliseconds of the
                            // limit.
                            destroyChildren(rows);
                            for (int i = 0; i < 100; ++i)
                              copy(*row, &rows).find("Title")->get<Label>()->setText("Row " + std::to_string(i));
                            screen.step();
                          }) /
             1000;
    },
    16, "ms");

}  // namespace
