/*
 * Sets up the fetching of game content and runs its two startup stages. configFor decides where
 * content comes from and when it may be fetched; the constructor then gives the coordinator its
 * systems, its loaders and a check for releases. Each stage connects the coordinator's progress to
 * a part of the loading bar for as long as it runs. Many callbacks keep references to the
 * constructor's arguments, so the database, assets, texts and packages must outlive this object.
 */
#include "game/entry/content_startup.h"

#include "base/io/files.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/setting.h"
#include "game/entry/game_component.h"
#include "game/entry/wardling.h"
#include "game/release_check/release_check.h"
#include "game/shell/build_info.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/view/animation/billboard_video.h"

namespace game {

using sdk::content::TransferProgress;

namespace {

TavrinMatchDlcConfigPtr configFor(const GameLocations& locations, const BuildInfo& build, ProtoDatabase& db,
                                  GameTexts& texts, ClientPackages& packages) {
  const WardlingOverrideHelper overrides(locations.player, &build);
  // An override on the device wins, then the address of the services, then the one in the build.
  // The services' address must end in a slash, since "content" is appended directly.
  const std::string hostUrl = overrides.IsDLCPathOverrideActive() ? overrides.GetDLCPathOverrideValue()
                              : locations.services                ? locations.services.url() + "content"
                                                                  : build.DlcS3BaseURL;
  auto config = std::make_shared<TavrinMatchDlcConfig>(
      TavrinMatchDlcConfig::Locations{base::joinPath(locations.player, "DLC"), locations.packaged,
                                      hostUrl + "/" + build.DlcAppVersion + "/" + build.DlcBuildTarget});
  config->AppVersion = build.DlcAppVersion;
  // Without a host nothing can be fetched, so the game then counts as offline. Emptiness is noted
  // now because hostUrl is a local variable.
  config->IsOnline = [&packages, hasNoHost = hostUrl.empty()] { return !hasNoHost && packages.IsOnline(); };
  // Copies the function instead of capturing the config, which would own itself through its own
  // callback and never be freed. The setting is read at each call, so a changed value takes effect
  // at once.
  config->ShouldBackgroundDownload = [&db, online = config->IsOnline] {
    return db.SettingAsInt("background_dlc") != 0 && online();
  };
  config->GetNewManifestCheckInterval = [&db] { return AsInt64(db.GetSetting("DLCCheckForNewManifestInterval")); };
  config->Factory = std::make_shared<DlcGameStateFactory>(
      []() -> const PlayerBlob* {
        // Looked up at each call, because the config can exist before a session and outlast it.
        const ModelRoot* root = ModelRoot::Current();
        return root && root->LocalPlayerInfo ? &root->LocalPlayerInfo->Blob : nullptr;
      },
      [&texts] { return texts.LocaleCode(); });
  return config;
}

// Where the video is on this device: installed with the game, or downloaded with a newer release.
base::OptText findVideo(const TavrinMatchDlcConfig& config, const std::string& path) {
  const auto* group = config.Manifest ? config.Manifest->GetGroupByName("video") : nullptr;
  const auto* file = group ? group->GetFileByPath(path) : nullptr;
  if (!file) return std::nullopt;
  // The installed copy is tried first and wins if both fit.
  for (const auto& files : {config.StreamingAssetsFileSystem, config.PersistentDataFileSystem}) {
    const auto fileRef = file->MakeUncompressedFileRef(files);
    // The length must match the manifest, which passes over a copy that is incomplete or, with
    // another size, from a different release.
    if (fileRef && fileRef->Exists() && fileRef->Length() == file->Size) return fileRef->FullPath();
  }
  return std::nullopt;
}

// Counts 1024 * 1024 bytes as one megabyte, with one decimal: 1572864 gives 1.5.
std::string megabytes(int64_t bytes) { return base::format("{0:F1}", static_cast<double>(bytes) / 1048576); }

}  // namespace

ContentStartup::ContentStartup(const GameLocations& locations, const BuildInfo& build, ProtoDatabase& db,
                               JXAssetManager& assets, GameTexts& texts, ClientPackages& packages)
    : Coordinator(configFor(locations, build, db, texts, packages)), Dialog(Coordinator) {
  Coordinator.RegisterDLCSystem(std::make_unique<GlobalDataDLCSystem>());
  Coordinator.RegisterDLCSystem(std::make_unique<SceneProgressionDLCSystem>());
  Coordinator.RegisterDLCSystem(std::make_unique<LanguageDLCSystem>());
  Coordinator.RegisterFileLoader(std::make_unique<AssetBundleLoader>(assets));
  // The processor belongs to the session, so it is looked up when needed and is null without one.
  Coordinator.RegisterFileLoader(std::make_unique<ProtoDBLoader>(db, []() -> ClientTransactionProcessor* {
    const ModelRoot* root = ModelRoot::Current();
    return root ? root->TransactionProcessor : nullptr;
  }));
  Coordinator.RegisterFileLoader(std::make_unique<LocalizationLoader>(assets, [&texts] { texts.Reload(); }));
  const std::vector<std::string> builtIn = engine::Assets::current().builtInPaths();
  // The built-in paths are gathered once and kept in the callback as a set for quick lookup.
  Coordinator.FindReleaseFault = [builtIn = std::set(builtIn.begin(), builtIn.end())](
                                     const std::vector<std::string>& files, bool isWhole, const std::string& inUse) {
    // An empty path means that no release is in use, so there is no file to read.
    return FindReleaseFault({files, isWhole, inUse.empty() ? "" : base::readFile(inUse)}, builtIn);
  };
  BillboardVideo::FindVideo = [this](const std::string& path) { return findVideo(Coordinator.Config(), path); };
}

// The finder is shared by all videos and holds a pointer to this object, so it must be removed
// before the object goes.
ContentStartup::~ContentStartup() { BillboardVideo::FindVideo = nullptr; }

// Reports progress for as long as the caller keeps the result. From 0.2 to 0.6 the middle is 0.4:
// half downloaded shows 0.3, half loaded shows 0.5. The key is kept as a bare pointer, so it must
// outlive the subscriptions; a literal does.
base::Subscriptions ContentStartup::showProgress(engine::Ref<LoadingScreenController> screen, const char* fetchingKey,
                                                 float from, float to) {
  const float half = (from + to) / 2;  // the first half is for downloading, the second for loading
  base::Subscriptions subscriptions;
  subscriptions += Coordinator.DownloadProgressUpdated.on([=](TransferProgress progress) {
    // The screen may be gone already, and an unknown total would mean dividing by zero.
    if (!screen || progress.ExpectedBytes <= 0) return;
    const auto share = static_cast<float>(progress.ReceivedBytes) / static_cast<float>(progress.ExpectedBytes);
    screen->UpdateProgress(
        fetchingKey, from + (half - from) * share,
        {{"current", megabytes(progress.ReceivedBytes)}, {"total", megabytes(progress.ExpectedBytes)}});
  });
  subscriptions += Coordinator.LoadingProgressUpdated.on([=](LoadingProgress progress) {
    if (!screen) return;
    // No steps to load counts as finished, which moves the bar to the end of its part.
    const float share = progress.TotalLoadSteps > 0 ? static_cast<float>(progress.LoadStepsCompleted) /
                                                          static_cast<float>(progress.TotalLoadSteps)
                                                    : 1;
    screen->UpdateProgress("LoadingContent", half + (to - half) * share);
  });
  return subscriptions;
}

base::Task<> ContentStartup::Tier0DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to) {
  // Held by the coroutine until it ends, so progress arrives during the whole wait and stops
  // afterwards.
  const base::Subscriptions subscriptions = showProgress(screen, "FetchingContentProgressTier0", from, to);
  std::function<void(const base::OptText&)> showMessage;
  // Without a screen the function stays empty, and the coordinator gets no way to show messages.
  if (screen) {
    showMessage = [screen, from](const base::OptText& message) {
      // The screen can vanish while the startup runs, so it is tested again. A missing message
      // falls back to the general one, and the bar goes to the start of its part.
      if (screen) screen->UpdateProgress(message.value_or("LoadingContent"), from);
    };
  }
  const auto startup = Coordinator.DoTier0Startup(std::move(showMessage));
  // The wait is bound to life_, since the startup may take longer than this object exists.
  co_await base::within(life_, startup);
}

// Works like the first stage with its own text for downloads, but hands the coordinator no
// function for messages.
base::Task<> ContentStartup::Tier1DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to) {
  const base::Subscriptions subscriptions = showProgress(screen, "FetchingContentProgressTier1", from, to);
  const auto startup = Coordinator.DoTier1Startup();
  co_await base::within(life_, startup);
}

}  // namespace game
