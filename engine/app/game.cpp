#include "engine/app/game.h"

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/app/steps/device_steps.h"
#include "engine/device/console.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/platform.h"
#include "engine/device/preferences.h"
#include "engine/device/reminder_timers.h"
#include "engine/device/screen.h"
#include "engine/device/window.h"
#include "engine/draw/camera.h"
#include "engine/draw/draw_types.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/light.h"
#include "engine/draw/quality.h"
#include "engine/draw/shader.h"
#include "engine/draw/visible.h"
#include "engine/sound/card/speakers.h"
#include "engine/sound/sound_types.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/interface_steps.h"
#include "engine/ui/widgets/text_field.h"

namespace engine {

class GameRun::Parts {
 public:
  explicit Parts(const GameOptions& options)
      : window_({options.title, options.size, options.offscreen},
                {[this](bool paused) { setPaused(paused); }, [this] { isLeaving_ = true; }}) {
    registerDrawTypes();
    registerSoundTypes();
    onMissing([](const std::string& text) { writeConsole(ConsoleKind::Warning, text, "Assets"); });
    for (const std::string& folder : options.contentFolders) app_.assets().addFolder(folder);
    if (!options.offscreen) speakers_ = std::make_unique<Speakers>();
    const bool isOpening = speakers_ && speakers_->opening();  // asked first, as it may end at any moment
    if (speakers_ && speakers_->silent()) {
      const char* cause = isOpening ? "The sound server does not answer yet" : "No sound card found";
      writeConsole(ConsoleKind::Log, std::string(cause) + ": the game is silent.", "Sound");
    }
    setSoundOutput(speakers_.get());
    learnGraphics();
    if (base::fileExists(options.icon)) {
      Image icon = readImage(options.icon);
      window_.setIcon({icon.width, icon.height}, icon.rgba);
    }
    app_.at(Phase::Draw).add(base::handler<&Parts::draw>(this));
  }

  ~Parts() {
    setSoundOutput(nullptr);
    onMissing({});
  }

  bool poll() {
    window_.poll();
    const bool isPaused = app_.paused();
    while (app_.paused() && !isLeaving_) {
      window_.wait(0.5);
      showDueReminders();
    }
    return isPaused;
  }

  // Does not use `setPaused`, which hands over the reminders: the game is not closing, and right after a sleep the
  // desktop may still be slow.
  void resumeAfterSleep() {
    steps_.setPaused(true);
    steps_.setPaused(false);
  }

  void frame(double seconds, Picture picture) {
    isDrawn_ = picture == Picture::Drawn;
    setScreenSize(screen().size());  // constant during a frame
    app_.frame(seconds);
    window_.setTypingArea(typingArea());
  }

  bool leaving() const { return isLeaving_ || app_.quitting(); }
  App& app() { return app_; }
  void saveScreenshot(const std::string& file) { writePng(file, device_.picture()); }

 private:
  static void learnGraphics() {
    const gl::GraphicsFacts found = gl::graphicsFacts();
    DeviceFacts& facts = deviceFacts();
    facts.graphics = found.name;
    facts.graphicsVendor = found.vendor;
    facts.graphicsVersion = found.version;
    facts.largestTexture = found.largestTexture;
    // Chips without memory of their own get up to a quarter of the machine's.
    facts.graphicsMemoryMb = found.memoryMb > 0 ? found.memoryMb : facts.memoryMb / 4;
    platform().compressedTextureFormats = found.compressedTextureFormats;
    facts.shaderLevel = 30;
  }

  void setPaused(bool paused) {
    steps_.setPaused(paused);
    if (paused) handOverReminders();  // a paused game may be closed at any time
  }

  void draw() {
    if (!isDrawn_) return;
    frame_.clear();
    frame_.globals = globalValues();
    frame_.time = static_cast<float>(app_.time().now);
    collectVisible(frame_);
    device_.draw(frame_, screen().size().x, screen().size().y);
    const glm::ivec2 surface = window_.surfaceSize();
    device_.show(surface.x, surface.y);
    window_.setVsync(graphicsQuality().waitsForDisplay);
    if (!window_.show()) device_.onContextLost();
  }

  bool isLeaving_ = false, isDrawn_ = true;
  Window window_;
  gl::Device device_;
  Frame frame_;
  std::unique_ptr<Speakers> speakers_;
  App app_;
  DeviceSteps steps_{app_};
  InterfaceSteps interface_{app_};
};

static void openData(const GameOptions& options) {
  base::MainThread::adopt();
  gatherDeviceFacts(options.dataFolder, options.contentFolders.empty() ? std::string() : options.contentFolders[0]);
  openPreferences(base::joinPath(options.dataFolder, "preferences.json"));
  if (!preferences().warning().empty()) writeConsole(ConsoleKind::Warning, preferences().warning(), "Preferences");
}

GameRun::GameRun(const GameOptions& options) {
  openData(options);
  parts_ = std::make_unique<Parts>(options);
  if (!options.offscreen) {
    const std::string units = ReminderTimers::userFolder();
    if (!units.empty()) {
      ReminderTimers(units, std::string(base::fileName(options.dataFolder))).clear();  // as earlier versions named them
      setReminderTimers(std::make_shared<ReminderTimers>(units, deviceFacts().uniqueId, installationFile()));
    }
  }
  Theme::use("ui/theme");
}

GameRun::~GameRun() {
  setReminderTimers(nullptr);
  parts_.reset();
  openPreferences({});  // makes the old preferences write pending changes now: after main it would be too late
}

App& GameRun::app() { return parts_->app(); }
void GameRun::frame(double seconds, Picture picture) { parts_->frame(seconds, picture); }
bool GameRun::poll() { return parts_->poll(); }
void GameRun::resumeAfterSleep() { parts_->resumeAfterSleep(); }
bool GameRun::leaving() const { return parts_->leaving(); }
void GameRun::saveScreenshot(const std::string& file) { parts_->saveScreenshot(file); }

// True while the window has the focus and was used within the last minute.
static bool isWatched() {
  constexpr double kWatchedSeconds = 60;
  return deviceFacts().focused && (base::steadyNow() - input().usedAt()).totalSeconds() < kWatchedSeconds;
}

// While nobody looks, a frame takes twice as long as in play, and at least a thirtieth of a second. It also rests for
// as long as it was drawn, as slow devices never reach the target; but not beyond the longest time that a frame counts
// for (`FrameTime::maxAdvance`), or the city would earn less.
static double secondsOfFrame(const FrameTime& time, double drawingSeconds) {
  constexpr double kMinUnwatchedSeconds = 1.0 / 30, kMaxRestedSeconds = 0.09;
  const double seconds = 1.0 / std::max(1, time.targetRate);
  if (time.isWatched) return seconds;
  const double restedSeconds = std::max({2 * seconds, kMinUnwatchedSeconds, 2 * drawingSeconds});
  return std::max(seconds, std::min(restedSeconds, kMaxRestedSeconds));
}

void runGame(const GameOptions& options, const std::function<void(App&)>& begin) {
  constexpr double kMaxFrameSeconds = 10;  // no frame takes that long, so the device slept
  GameRun run(options);
  begin(run.app());
  base::TimeSpan lastFrameAt = base::steadyNow();
  for (int count = 0; !run.leaving() && (options.frames == 0 || count < options.frames); ++count) {
    const bool isPaused = run.poll();
    const base::TimeSpan now = base::steadyNow();
    double elapsedSeconds = (now - lastFrameAt).totalSeconds();
    const bool hasSlept = elapsedSeconds > kMaxFrameSeconds;
    if (hasSlept && !isPaused) run.resumeAfterSleep();
    if (hasSlept || isPaused) elapsedSeconds = 0;  // the pause does not count, so that timed messages are still there
    FrameTime& time = run.app().time();
    time.isWatched = options.step > 0 || isWatched();
    run.frame(options.step > 0 ? options.step : elapsedSeconds);
    lastFrameAt = now;
    if (options.step > 0) continue;
    // With a display, its refresh has already set the pace: sleeping for a short rest would miss the next one.
    const double drawingSeconds = (base::steadyNow() - now).totalSeconds();
    const double frameSeconds = secondsOfFrame(time, drawingSeconds), secondsLeft = frameSeconds - drawingSeconds;
    if (secondsLeft > frameSeconds / 4) base::sleepFor(secondsLeft);
  }
  if (!options.picture.empty()) run.saveScreenshot(options.picture);
}

}  // namespace engine
