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

std::string state(const char* what, bool on) { return std::string(what) + (on ? ": on" : ": off"); }

void addPlay(DebugMenu& menu) {
  menu.Add({"Frame rate in the corner",
            [] {
              if (ModelRoot* root = ModelRoot::Current()) root->FrameRateSystem->ToggleDisplayMode();
              return std::string("Switched");
            },
            Play});
  menu.Add({"Forget the slowest frame",
            [] {
              if (ModelRoot* root = ModelRoot::Current()) root->FrameRateSystem->ResetMaxValues();
              return std::string("Forgotten");
            },
            Play, engine::Key::RightBracket});
  menu.Add({"Next level of quality",
            [] {
              ModelRoot* root = ModelRoot::Current();
              if (!root) return std::string("Nobody plays");
              PerformanceSystem& device = *root->PerformanceSystem;  // after the highest level comes the device's own
              const auto next = DevicePerformanceLevel((static_cast<int32_t>(device.DebugDplOverride()) + 1) % 6);
              device.SetDebugDplOverride(next);
              device.DebugSetDevicePerformanceLevel(device.GetDefaultDpl());
              device.InitQualitySettings();
              return base::nameOf(next);
            },
            Play});
  menu.Add({"Particles",
            [] {
              ModelRoot* root = ModelRoot::Current();
              if (!root) return std::string("Nobody plays");
              bool& none = root->PerformanceSystem->DebugDisableAllParticles;
              none = !none;
              root->PerformanceSystem->DebugOptimizeParticles();
              return state("Particles", !none);
            },
            Play});
  menu.Add({"Lessons",
            [] {
              FTUESystem::SetFTUEDisabled(!FTUESystem::IsFTUEDisabled());
              return state("Lessons", !FTUESystem::IsFTUEDisabled());
            },
            Play});
  menu.Add({"Smiles each minute",
            [] {
              const ModelRoot* root = ModelRoot::Current();
              if (!root) return std::string("Nobody plays yet");
              bool& often = root->GameboardModel->ShortLikeCooldown;
              return state("A smile each minute", often = !often);
            },
            Play});
  menu.Add({"Who begins motions that fail",
            [] {
              TweenLog::TraceCreators(!TweenLog::TracesCreators());
              return state("Their calls are noted", TweenLog::TracesCreators());
            },
            Play});
  menu.Add({"How long the start took",
            [] {
              const ModelRoot* root = ModelRoot::Current();
              if (!root || !root->LoadReport) return std::string("Nobody has looked");
              root->LoadReport->LogLoadFinishedStat();
              return root->LoadReport->DumpReport();
            },
            Play});
}

void addContent(DebugMenu& menu, GameComponent& game) {
  const auto with = [&game](std::function<std::string(DLCSystemCoordinator&)> work) {
    return [&game, work = std::move(work)] { return game.Content() ? work(*game.Content()) : "There is none yet"; };
  };
  menu.Add({"Ask for a new release", with([](auto& content) {
              content.DebugForceManifestCheck();
              return std::string("Asked");
            }),
            Content});
  menu.Add({"Take the newest release",
            [&game] {
              game.TakeNewRelease();
              return std::string("It comes");
            },
            Content});
  menu.Add({"Files of this release", with([](auto& content) {
              size_t here = 0, there = 0;
              const auto files = content.DebugListOfAllFilesInManifest();
              for (const auto& file : files) here += file.FileExistsLocally, there += file.FileExistsRemotely;
              return base::format("{0} files: {1} here, {2} at the host", files.size(), here, there);
            }),
            Content});
  menu.Add({"Delete all fetched files", with([](auto& content) {
              content.DebugDeleteLocalData();
              return std::string("Deleted");
            }),
            Content});
  menu.Add({"Damage a fetched file", with([](auto& content) {
              content.DebugCorruptFile();
              return std::string("Damaged");
            }),
            Content});
  menu.Add({"Damage the list of files", with([](auto& content) {
              content.DebugCorruptManifest();
              return std::string("Damaged");
            }),
            Content});
}

void addAssets(DebugMenu& menu) {
  menu.Add({"Groups of assets",
            [] {
              JXAssetManager::ToggleAssetGroups();
              return state("Groups", JXAssetManager::EnableAssetGroups);
            },
            Assets});
  menu.Add({"Warn of slow assets",
            [] {
              JXAssetManager::ToggleSlowLoadAssetWarning();
              return state("Warnings", JXAssetManager::DisplaySlowAssetWarning);
            },
            Assets});
  menu.Add({"Note what is loaded",
            [] {
              JXAssetManager::ToggleDebugTrackLoadedAssets();
              JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::PreloadingDone;
              return state("Notes", JXAssetManager::DebugTrackLoadedAssets);
            },
            Assets});
  menu.Add({"What was loaded since",
            [] {
              std::string names = JXAssetManager::DebugLogLoadedAssets();
              JXAssetManager::ClearDebugLoadedAssets();
              return names;
            },
            Assets});
  menu.Add({"Forget known assets",
            [] {
              JXAssetManager::ClearAssetCache();
              return std::string("Forgotten");
            },
            Assets});
}

void addLog(DebugMenu& menu) {
  menu.Add({"The last lines of the log",
            [] {
              constexpr size_t kShown = 12;
              const auto& lines = InGameConsoleDebugLog::Lines();
              std::string text;
              for (size_t i = lines.size() - std::min(kShown, lines.size()); i < lines.size(); ++i)
                text += lines[i] + "\n";
              return text;
            },
            Log});
  menu.Add({"Forget the log",
            [] {
              InGameConsoleDebugLog::Clear();
              return std::string("Forgotten");
            },
            Log});
}

void addServices(DebugMenu& menu, const GameComponent& game) {
  menu.Add({"Other services",
            [&game] {
              const WardlingOverrideHelper overrides(Places::Current().player, &*game.BuildInfo);
              std::string text;
              for (const char* key : {WardlingConstants::ServerOverrideKey, WardlingConstants::DLCOverrideKey}) {
                text += std::string(key) + ": " +
                        (overrides.IsOverrideActive(key) ? overrides.GetOverrideValue(key) : "the usual one") + "\n";
              }
              return text;
            },
            Services});
}

void addDisasters(DebugMenu& menu) {
  menu.Add({"An uncaught error",
            [] {
              engine::reportFault("Menu for developers",
                                  std::make_exception_ptr(base::BadOperation("Somebody wanted an error.")));
              return std::string("Thrown");
            },
            Disasters});
  menu.Add({"Crash", []() -> std::string { std::abort(); }, Disasters});
}

}  // namespace

void AddDeveloperCommands(DebugMenu& menu, GameComponent& game) {
  sdk::Config::RegisterAppender("screen", std::make_shared<InGameConsoleAppender>());
  sdk::Config::RegisterAppender("file",
                                std::make_shared<FileAppender>(base::joinPath(Places::Current().player, "game.log")));
  addPlay(menu);
  addContent(menu, game);
  addAssets(menu);
  addLog(menu);
  addServices(menu, game);
  addDisasters(menu);
}

}  // namespace game
