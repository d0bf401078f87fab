/*
 * Fills the developers' menu with commands that switch, report on or deliberately break parts of
 * the running game. Each entry has a label, a function that does the work and returns the text to
 * report, a section and sometimes a key. The functions use static state or a reference to the
 * GameComponent, and look up the model root or the content coordinator when they run, since either
 * can be absent. AddDeveloperCommands registers two log appenders, then lets one helper per area
 * add its entries.
 */
#include "game/entry/developer_commands.h"

#include "base/io/files.h"
#include "engine/scene/faults.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/debug/debug_menu.h"
#include "game/entry/game_component.h"
#include "game/entry/wardling.h"
#include "game/performance/performance_system.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/shell/developer_log.h"
#include "game/shell/player_prefs.h"
#include "game/view/tween/tween_log.h"
#include "sdk/tasks/logging/config.h"

namespace game {

namespace {

enum Section { Play, Content, Assets, Log, Services, Disasters };

std::string onOffText(const char* name, bool isOn) { return std::string(name) + (isOn ? ": on" : ": off"); }

// The entries capture game by reference and run after this function has returned, so the
// GameComponent has to outlive them. Root() is asked again on each run and may be null, so no
// entry keeps the pointer.
void addGraphics(DebugMenu& menu, GameComponent& game) {
  menu.Add({"Show the frame rate",
            [&game] {
              if (ModelRoot* root = game.Root()) root->FrameRateSystem->ToggleDisplayMode();
              return std::string("Switched");
            },
            Play});
  menu.Add({"Reset the slowest frame",
            [&game] {
              if (ModelRoot* root = game.Root()) root->FrameRateSystem->ResetMaxValues();
              return std::string("Reset");
            },
            Play, engine::Key::RightBracket});
  menu.Add({"Next quality level",
            [&game] {
              ModelRoot* root = game.Root();
              if (!root) return std::string("No game is running");
              PerformanceSystem& device = *root->PerformanceSystem;  // after the highest level comes the device's own
              // The + 1 makes DPL_UnAssigned a stop of its own in the cycle. If its value were 3,
              // kLevels would be 4 and the steps 0, 1, 2, 3 and back to 0, as (3 + 1) % 4 is 0.
              constexpr int32_t kLevels = static_cast<int32_t>(DevicePerformanceLevel::DPL_UnAssigned) + 1;
              const auto next = DevicePerformanceLevel((static_cast<int32_t>(device.DebugDplOverride()) + 1) % kLevels);
              device.SetDebugDplOverride(next);
              // next may be DPL_UnAssigned, which names no level to run at, so the level applied
              // is the one GetDefaultDpl() gives once the override is stored.
              device.DebugSetDevicePerformanceLevel(device.GetDefaultDpl());
              device.InitQualitySettings();
              return base::nameOf(next);
            },
            Play});
  menu.Add({"Particles",
            [&game] {
              ModelRoot* root = game.Root();
              if (!root) return std::string("No game is running");
              // The flag says that particles are off, so the report negates it: a change from
              // false to true reads "Particles: off". DebugOptimizeParticles() runs after the flip
              // and so finds the new value in place.
              bool& none = root->PerformanceSystem->DebugDisableAllParticles;
              none = !none;
              root->PerformanceSystem->DebugOptimizeParticles();
              return onOffText("Particles", !none);
            },
            Play});
}

void addPlay(DebugMenu& menu, GameComponent& game) {
  menu.Add({"Lessons",
            [] {
              FTUESystem::SetFTUEDisabled(!FTUESystem::IsFTUEDisabled());
              return onOffText("Lessons", !FTUESystem::IsFTUEDisabled());
            },
            Play});
  menu.Add({"A smile every minute",
            [&game] {
              const ModelRoot* root = game.Root();
              if (!root) return std::string("No game is running");
              bool& often = root->GameboardModel->ShortLikeCooldown;
              return onOffText("A smile every minute", often = !often);
            },
            Play});
  menu.Add({"Trace failing animations",
            [] {
              TweenLog::TraceCreators(!TweenLog::TracesCreators());
              return onOffText("Tracing", TweenLog::TracesCreators());
            },
            Play});
  menu.Add({"Loading times",
            [&game] {
              const ModelRoot* root = game.Root();
              if (!root || !root->LoadReport) return std::string("Not measured");
              root->LoadReport->LogLoadFinishedStat();
              return root->LoadReport->DumpReport();
            },
            Play});
}

void addContent(DebugMenu& menu, GameComponent& game) {
  // Wraps work in a function that tests for the coordinator each time the command runs, so entries
  // can be added before the content is loaded. The inner capture of game refers to the
  // GameComponent itself, not to this local lambda, so it stays valid after addContent returns.
  const auto withContent = [&game](std::function<std::string(DLCSystemCoordinator&)> work) {
    return [&game, work = std::move(work)] { return game.Content() ? work(*game.Content()) : "Not loaded yet"; };
  };
  menu.Add({"Check for a new release", withContent([](auto& content) {
              content.DebugForceManifestCheck();
              return std::string("Checking");
            }),
            Content});
  menu.Add({"Switch to the newest release",
            [&game] {
              game.SwitchToNewRelease();
              return std::string("Switching");
            },
            Content});
  menu.Add({"Files of this release", withContent([](auto& content) {
              size_t onDevice = 0, onHost = 0;
              const auto files = content.DebugListOfAllFilesInManifest();
              // Each bool adds 0 or 1, and the two counts are independent. With three files, one
              // in both places, one only on the host and one in neither, the text is "3 files: 1
              // on this device, 2 on the host".
              for (const auto& file : files) {
                onDevice += file.FileExistsLocally;
                onHost += file.FileExistsRemotely;
              }
              return base::format("{0} files: {1} on this device, {2} on the host", files.size(), onDevice, onHost);
            }),
            Content});
  menu.Add({"Delete all fetched files", withContent([](auto& content) {
              content.DebugDeleteLocalData();
              return std::string("Deleted");
            }),
            Content});
  menu.Add({"Damage a fetched file", withContent([](auto& content) {
              content.DebugCorruptFile();
              return std::string("Damaged");
            }),
            Content});
  menu.Add({"Damage the list of files", withContent([](auto& content) {
              content.DebugCorruptManifest();
              return std::string("Damaged");
            }),
            Content});
}

void addAssets(DebugMenu& menu) {
  menu.Add({"Asset groups",
            [] {
              JXAssetManager::ToggleAssetGroups();
              return onOffText("Groups", JXAssetManager::EnableAssetGroups);
            },
            Assets});
  menu.Add({"Warn about slow assets",
            [] {
              JXAssetManager::ToggleSlowLoadAssetWarning();
              return onOffText("Warnings", JXAssetManager::DisplaySlowAssetWarning);
            },
            Assets});
  menu.Add({"Record loaded assets",
            [] {
              JXAssetManager::ToggleDebugTrackLoadedAssets();
              JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::PreloadingDone;
              return onOffText("Recording", JXAssetManager::DebugTrackLoadedAssets);
            },
            Assets});
  menu.Add({"List recorded assets",
            [] {
              // Take the names before the clearing, which would leave nothing to list. Each run
              // thus starts a new record for the next.
              std::string names = JXAssetManager::DebugLogLoadedAssets();
              JXAssetManager::ClearDebugLoadedAssets();
              return names;
            },
            Assets});
  menu.Add({"Clear the asset cache",
            [] {
              JXAssetManager::ClearAssetCache();
              return std::string("Cleared");
            },
            Assets});
}

void addLog(DebugMenu& menu) {
  menu.Add({"Show the end of the log",
            [] {
              constexpr size_t kMaxLines = 12;
              const auto& lines = InGameConsoleDebugLog::Lines();
              std::string text;
              // Taking the smaller of the two counts keeps the unsigned subtraction from wrapping
              // round. With 20 lines the loop starts at 8 and shows 12; with 5 it starts at 0 and
              // shows all; with none the text stays empty.
              for (size_t i = lines.size() - std::min(kMaxLines, lines.size()); i < lines.size(); ++i)
                text += lines[i] + "\n";
              return text;
            },
            Log});
  menu.Add({"Clear the log",
            [] {
              InGameConsoleDebugLog::Clear();
              return std::string("Cleared");
            },
            Log});
}

void addServices(DebugMenu& menu, const GameComponent& game) {
  menu.Add({"Other services",
            [&game] {
              const WardlingOverrideHelper overrides(GameLocations::Current().player, &*game.BuildInfo);
              std::string text;
              for (const char* key : {WardlingConstants::ServerOverrideKey, WardlingConstants::DLCOverrideKey}) {
                text += std::string(key) + ": " +
                        (overrides.IsOverrideActive(key) ? WithoutCredentials(overrides.GetOverrideValue(key))
                                                         : "the usual one") +
                        "\n";
              }
              return text;
            },
            Services});
}

void addDisasters(DebugMenu& menu) {
  menu.Add({"An uncaught error",
            [] {
              // make_exception_ptr builds the error without a throw here, so the command goes on
              // and returns its text.
              engine::reportFault("Developer menu",
                                  std::make_exception_ptr(base::BadOperation("This error was requested.")));
              return std::string("Thrown");
            },
            Disasters});
  // abort() does not return, so there is nothing to deduce a result type from and the lambda has
  // to spell out std::string. No destructors run on the way out.
  menu.Add({"Crash", []() -> std::string { std::abort(); }, Disasters});
}

}  // namespace

// The path of game.log is worked out once, in this call, from the player folder of that moment.
// The services command instead asks for the current folder on each run.
void AddDeveloperCommands(DebugMenu& menu, GameComponent& game) {
  sdk::Config::RegisterAppender("screen", std::make_shared<InGameConsoleAppender>());
  sdk::Config::RegisterAppender(
      "file", std::make_shared<FileAppender>(base::joinPath(GameLocations::Current().player, "game.log")));
  addGraphics(menu, game);
  addPlay(menu, game);
  addContent(menu, game);
  addAssets(menu);
  addLog(menu);
  addServices(menu, game);
  addDisasters(menu);
}

}  // namespace game
