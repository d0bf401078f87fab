#include "engine/app/game.h"

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/app/steps/device_steps.h"
#include "engine/device/console.h"
#include "engine/device/facts.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "engine/device/window.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/light.h"
#include "engine/draw/shader.h"
#include "engine/draw/types.h"
#include "engine/draw/visible.h"
#include "engine/sound/al/speakers.h"
#include "engine/sound/types.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/interface_steps.h"
#include "engine/ui/widgets/text_field.h"

namespace engine {

namespace {

class Game {
 public:
  explicit Game(const GameOptions& options)
      : options_(options),
        window_({options.title, options.size, options.offscreen},
                {[this](bool paused) { steps_.pause(paused); }, [this] { leaving_ = true; }}) {
    registerDrawTypes();
    registerSoundTypes();
    onMissing([](const std::string& text) { writeConsole(ConsoleKind::Warning, text, "Assets"); });
    for (const std::string& folder : options.contentFolders) app_.assets().addFolder(folder);
    if (!options.offscreen) speakers_ = std::make_unique<al::Speakers>();
    setSoundOutput(speakers_.get());
    learnGraphics();
    app_.at(Phase::Input).add(base::handler<&Game::measure>(this));
    app_.at(Phase::Draw).add(base::handler<&Game::draw>(this));
  }

  ~Game() {
    setSoundOutput(nullptr);
    onMissing({});
  }

  void run(const std::function<void(App&)>& begin) {
    Theme::use("ui/theme");
    begin(app_);
    base::TimeSpan last = base::steadyNow();
    for (int count = 0; !leaving_ && !app_.quitting() && (options_.frames == 0 || count < options_.frames); ++count) {
      window_.poll();
      while (app_.paused() && !leaving_) window_.wait(0.5);
      const base::TimeSpan now = base::steadyNow();
      app_.frame(options_.step > 0 ? options_.step : (now - last).totalSeconds());
      if (typing_ != wantsKeyboard()) (typing_ = wantsKeyboard()) ? window_.startTyping() : window_.stopTyping();
      last = now;
      if (options_.step > 0) continue;
      base::rest(1.0 / std::max(1, app_.time().targetRate) - (base::steadyNow() - now).totalSeconds());
    }
    if (!options_.picture.empty()) writePng(options_.picture, device_.picture());
  }

 private:
  static void learnGraphics() {
    const gl::GraphicsFacts found = gl::graphicsFacts();
    DeviceFacts& facts = deviceFacts();
    facts.graphics = found.name;
    facts.graphicsVendor = found.vendor;
    facts.graphicsVersion = found.version;
    facts.largestTexture = found.largestTexture;
    facts.shaderLevel = 30;
  }

  void measure() { setScreenSize(screen().size()); }

  void draw() {
    frame_.clear();
    frame_.globals = globalValues();
    frame_.time = static_cast<float>(app_.time().now);
    gather(frame_);
    device_.draw(frame_, screen().size().x, screen().size().y);
    const glm::ivec2 surface = window_.surfaceSize();
    device_.show(surface.x, surface.y);
    window_.show();
  }

  const GameOptions& options_;
  bool leaving_ = false, typing_ = false;
  Window window_;
  gl::Device device_;
  Frame frame_;
  std::unique_ptr<al::Speakers> speakers_;
  App app_;
  DeviceSteps steps_{app_};
  InterfaceSteps interface_{app_};
};

}  // namespace

void runGame(const GameOptions& options, const std::function<void(App&)>& begin) {
  base::MainThread::adopt();
  gatherDeviceFacts(options.dataFolder, options.contentFolders.empty() ? std::string() : options.contentFolders[0]);
  openPreferences(base::joinPath(options.dataFolder, "preferences.json"));
  if (!preferences().warning().empty()) writeConsole(ConsoleKind::Warning, preferences().warning(), "Preferences");
  Game(options).run(begin);
  preferences().save();
}

}  // namespace engine
