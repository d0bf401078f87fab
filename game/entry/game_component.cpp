/*
 * Keeps one run of the game alive across scenes. `QDKInit` copies the template, the copy claims
 * the singleton and builds the parts that need no content, and `onStarted` begins the asynchronous
 * start. Frame, pause and quit calls then go to the parts that exist by that time, since content
 * and session arrive only during the start. Foreground time is split into finished stretches and
 * the current one, and feeds the loading report and the early-exit check. `end` stops tasks and
 * subscriptions before it destroys the parts.
 */
#include "game/entry/game_component.h"

#include <unicode/uloc.h>

#include "engine/scene/asset_file.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/account/erased_player.h"
#include "game/data/records/setting.h"
#include "game/entry/developer_commands.h"
#include "game/input/input_module.h"
#include "game/input/input_system.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/registry.h"
#include "game/view/tween/tween.h"
#include "sdk/core/json.h"
#include "sdk/tasks/logging/config.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<GameComponent>;

GameComponent* GameComponent::Instance() { return engine::singleton<GameComponent>.get(); }

GameComponent::GameComponent()
    : LoadReport([this] { return secondsInForeground(); },
                 [](const std::string& kingdom, const base::OptText& phylum, float seconds, const base::OptText& step) {
                   // The report counts in seconds, the statistics in whole milliseconds: 1.25
                   // becomes 1250.
                   TrackPerformance(kingdom, phylum.value_or(""), static_cast<int32_t>(seconds * 1000), step);
                 }) {
  const auto applySettings = [this] {  // again when experiments or new content may have changed the settings
    // Past this point `packages_` must exist; `onCreated` builds it before the start loads any
    // definitions.
    if (!ProtoDB.IsLoaded().Value()) return;
    followLoggingRules(ProtoDB);
    *queueEverything_ = ProtoDB.SettingAsBool("KilnThreadDispatcherUpdateOnlyInvoke");
    const float cooldown = ProtoDB.SettingAsFloat("auth_cooldownSeconds");
    // Zero and negative settings become 1 second, so there is always a cooldown; 0.5 stays 0.5.
    packages_->Login().CooldownSeconds = cooldown > 0 ? cooldown : 1;
  };
  subscriptions_ += ProtoDB.IsLoaded().Changed.on(applySettings);
  subscriptions_ += ProtoDB.Changed.on(applySettings);
}

GameComponent::~GameComponent() = default;

void GameComponent::onCreated() {
  // A second copy leaves before it changes shared state. Its `end` still runs, so that method
  // compares itself with the singleton.
  if (Instance()) return engine::destroy(object());
  engine::singleton<GameComponent> = this;
  object().setPersistent(true);
  toleratedFaults_ = std::exchange(engine::AssetFileReader::toleratesFaults, true);
  object().add<QTween>();
  // The loading report's clock reads this, so it is set before the first record; until then the
  // clock stands at 0.
  resumedAt_ = base::steadyNow();
  sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Error|.*|console"}).Loaded);  // until the content brings rules
  LoadReport.RecordAppStartup();
  LoadReport.RecordStart("ClientPackagesInit");
  RegisterActions();
  const GameLocations& locations = GameLocations::Current();
  FinishErasing(locations.player);
  assets_.emplace(locations.program);
  texts_.emplace(*assets_);
  engine::mirrorInterface(uloc_isRightToLeft(texts_->LocaleCode().c_str()));
  packages_.emplace(
      locations.services, preferences_, locations.player, [all = queueEverything_] { return *all; },
      BuildInfo ? BuildInfo->AttributionSecret : std::vector<int64_t>());
  if (BuildInfo) packages_->SetBuild(BuildInfo->GitCommitSha);
  // The early exit is noted first because it reads `content_` and `hasFailed_` of the start that
  // is being given up.
  subscriptions_ += packages_->Login().StartOverRequested.on([this] {
    noteEarlyExit();
    restart();
  });
  InputModule::Install(InputSystem::Instance());
  InputModule::PinsWithSpace = BuildInfo && BuildInfo->IsDevelopment();
  if (InputModule::PinsWithSpace) AddDeveloperCommands(debugMenu_.emplace(), *this);
  LoadReport.RecordEnd("ClientPackagesInit");
}

// A copy that gave way in `onCreated` must not start a second game.
void GameComponent::onStarted() {
  if (Instance() == this) sdk::LogExceptions(showLogoAndStart());
}

std::string GameComponent::GetDLCManifestHash() const {
  return content_ ? content_->Coordinator.GetManifestHash() : "NO MANIFEST";
}

// While the game is paused `resumedAt_` is zero and only finished stretches count. With 40 seconds
// before a pause, the result stays 40 during it and is 45 five seconds after the return.
float GameComponent::secondsInForeground() const {
  const base::TimeSpan sinceResumed = resumedAt_.ticks ? base::steadyNow() - resumedAt_ : base::TimeSpan();
  return static_cast<float>((foregroundDuration_ + sinceResumed).totalSeconds());
}

// Replaces the rules only once the whole setting has been parsed; after a failure the current
// rules stay in force. List items that are not text are skipped.
void GameComponent::followLoggingRules(const IProtoDatabase& db) {
  const ProtoSetting* setting = db.GetSetting("logging_config");
  if (!setting) return Log::Error("ProtoSetting logging_config is missing and needs to be set up.");
  std::vector<std::string> lines;
  try {
    const base::Value rules = sdk::Json::Deserialize(setting->stringValue);
    if (!rules.isList()) return Log::Error("ProtoSetting logging_config is not a json array.");
    for (const base::Value& line : rules.asList()) {
      if (line.isText()) lines.emplace_back(line.asText());
    }
  } catch (const base::Error&) {
    return Log::Error("ProtoSetting logging_config is not a json array.");
  }
  const auto loaded = sdk::Config::Load(lines);
  if (!loaded.IsSuccessful()) return Log::Error("Failed to parse logging_config.");
  sdk::Config::SetCurrent(loaded.Loaded);
}

void GameComponent::onUpdate() {
  const auto seconds = engine::frameSeconds();
  if (packages_) packages_->Update(seconds);
  if (session_) session_->Update(seconds);
  if (debugMenu_) debugMenu_->HandleKeyInput();
}

void GameComponent::onLateUpdate() {
  if (!session_) return;
  const base::Date now = base::utcNow();
  // Wall-clock time, so a stay in the background counts: after five minutes away the next step
  // gets about 300 seconds.
  const double elapsedSeconds = (now - updatedAt_).totalSeconds();
  updatedAt_ = now;
  session_->LateUpdate(engine::frameSeconds(), static_cast<float>(elapsedSeconds));
}

void GameComponent::onPaused(bool paused) {
  if (packages_) packages_->OnPaused(paused);
  if (paused) {
    // Needs a running stretch: if `resumedAt_` were already zero, the clock's whole reading would
    // be added.
    foregroundDuration_ = foregroundDuration_ + (base::steadyNow() - resumedAt_);
    resumedAt_ = {};
  } else {
    resumedAt_ = base::steadyNow();
  }
  JXCrashReportingManager::LeaveBreadcrumb(std::string(paused ? "App Paused, t=" : "App UnPaused, t=") +
                                           std::to_string(engine::frameTime().now));
  if (session_) session_->OnPaused(paused);
}

// A player who closes the game while it still loads has not seen it fail, unless it seems to hang.
void GameComponent::noteEarlyExit() {
  // Only foreground time counts: leaving after 20 seconds is passed to the crash recovery, after
  // 60 it is not.
  constexpr float kLongestLoadingSeconds = 60;
  if (content_ && !hasFailed_ && secondsInForeground() < kLongestLoadingSeconds)
    content_->Coordinator.CrashRecovery.OnGameLeft();
}

void GameComponent::onQuitting() {
  noteEarlyExit();
  JXCrashReportingManager::LeaveBreadcrumb("App Quit t=" + std::to_string(engine::frameTime().now));
  // Quitting counts as a pause, so that the session sends and flushes the save.
  if (session_) session_->OnPaused(true);
}

// Destroys the parts in reverse order of creation; waiting tasks end first.
void GameComponent::end() {
  // Waiting tasks and subscribed handlers use the parts below, so both must end before them.
  life_.end();
  subscriptions_.end();
  debugMenu_.reset();
  content_.reset();
  // Must precede `packages_`, to which the session's destructor still writes.
  session_.reset();
  packages_.reset();
  texts_.reset();
  assets_.reset();
  // A copy that gave way never changed this flag, so it must not restore it.
  if (engine::singleton<GameComponent>.getUntilRemoved() == this)
    engine::AssetFileReader::toleratesFaults = toleratedFaults_;
}

// If the first scene is loaded again while a game runs, nothing is created and only this starter
// object goes.
void QDKInit::onCreated() {
  if (!GameComponent::Instance()) {
    const auto original = engine::load<engine::SceneObject>(prefabName);
    if (!original) throw base::NotFound("There is no template " + prefabName + " to start with.");
    engine::copy(*original);
  }
  engine::destroy(object());
}

}  // namespace game
