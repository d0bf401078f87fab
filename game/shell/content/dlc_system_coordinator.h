// Supplies the game with its content. A start has two steps:
//
//   DLCSystemCoordinator content(config);
//   content.RegisterDLCSystem(std::make_unique<GlobalDataDLCSystem>());      // … which files, when
//   content.RegisterFileLoader(std::make_unique<LocalizationLoader>(…));     // … and what loads them
//   co_await content.DoTier0Startup();    // with what is on the device: the game can log in and load the save
//   co_await content.DoTier1Startup();    // asks the content host; takes a new release only where it must
//
// After that, new releases are downloaded while the player plays, and used from the next start on. A start always opens
// the newest release that is complete and works: if files of a newer one are missing or cannot be loaded, the last good
// one on the device opens, else the one installed with the game. Main thread only; destroying it at any moment cancels
// its pending tasks.
#pragma once

#include <cmath>

#include "base/tasks/lock.h"
#include "game/data/observable/observable.h"
#include "game/shell/content/crash_recovery.h"
#include "game/shell/content/file_loaders.h"
#include "game/shell/content/game_dlc_system.h"
#include "sdk/content/batch_prioritization_system.h"

namespace game {

// Needed content cannot be downloaded, and no older release is complete.
class OfflineException : public base::Error {
 public:
  using Error::Error;
  std::string_view name() const noexcept override { return "OfflineException"; }
};

class OutOfStorageException : public base::Error {
 public:
  explicit OutOfStorageException(int64_t bytesRequired)
      : Error("New content needs " + std::to_string(bytesRequired) + " more bytes."), BytesRequired(bytesRequired) {}
  std::string_view name() const noexcept override { return "OutOfStorageException"; }
  const int64_t BytesRequired;
};

enum class BatchContext { Tier0, Tier1, GameState };
enum class DlcCheckpointStatus { None, FetchingManifest, Downloading, Loading };

struct LoadingProgress {
  int32_t LoadStepsCompleted = 0, TotalLoadSteps = 0;
};

class DLCSystemCoordinator {
 public:
  explicit DLCSystemCoordinator(TavrinMatchDlcConfigPtr config);

  void RegisterDLCSystem(std::unique_ptr<GameDLCSystem> system) { systems_.push_back(std::move(system)); }
  void RegisterFileLoader(std::unique_ptr<DlcFileLoader> loader) { loaders_.push_back(std::move(loader)); }
  template <class T>
  T* GetDLCSystem() const {
    return firstOf<T>(systems_);
  }
  template <class T>
  T* GetFileLoader() const {
    return firstOf<T>(loaders_);
  }

  // Both throw what keeps the game from continuing: OfflineException, OutOfStorageException, RestartRequiredException,
  // or any other error.
  base::Task<> DoTier0Startup(std::function<void(const base::OptText&)> showMessage = nullptr);
  base::Task<> DoTier1Startup();
  // Call it between the two, so that the content host answers while the player logs in.
  void AskForNewRelease();
  // Fetches newer releases for the next start, without the second step, for a start that goes no further.
  void FetchNewReleases();
  // Loads the content for a changed game state.
  base::Task<> DoDlcCheckpoint(std::optional<DlcGameState> state = std::nullopt);

  Observable<DlcCheckpointStatus> DownloadingStatus{DlcCheckpointStatus::None};
  base::Event<sdk::content::TransferProgress> DownloadProgressUpdated;
  base::Event<LoadingProgress> LoadingProgressUpdated;
  base::Event<> NewReleaseReady;             // fully downloaded; the next checkpoint or start uses it
  base::Event<std::exception_ptr> DiskFull;  // a required release has no room; raised once
  // Names what a downloaded release lacks, before it is used during play and when it first starts. Called on another
  // thread; null: any release will do. `isWhole`: no file is missing. `inUse`: path of the definitions in use; may be
  // empty.
  std::function<base::OptText(const std::vector<std::string>& files, bool isWhole, const std::string& inUse)>
      FindReleaseFault;
  EmergencyCrashRecoverySystem CrashRecovery;

  const TavrinMatchDlcConfig& Config() const { return *config_; }
  std::string GetManifestHash() const;

  // ---- for developers ----
  struct DebugManifestFileInfo {
    std::string FileName;
    bool FileExistsLocally, FileExistsRemotely;
  };
  void DebugDeleteLocalData();
  void DebugCorruptFile();
  void DebugCorruptManifest();
  void DebugForceManifestCheck() { nextCheckAt_ = 0; }
  std::vector<DebugManifestFileInfo> DebugListOfAllFilesInManifest() const;

 private:
  using BatchPtr = sdk::content::BatchPtr;
  using ManifestPtr = sdk::content::ManifestPtr;
  using Batches = std::vector<std::pair<GameDLCSystem*, BatchPtr>>;  // one per system; null if it needs none
  struct Change {
    Batches batches;
    std::vector<sdk::content::BatchDiff> diffs;
    std::exception_ptr downloadError;  // why a file is missing; null if all are on the device
  };

  template <class T, class List>
  static T* firstOf(const List& list) {
    for (const auto& entry : list) {
      if (auto* found = dynamic_cast<T*>(entry.get())) return found;
    }
    return nullptr;
  }

  // startup.cpp
  base::Task<ManifestPtr> loadStartupManifest(std::set<std::string> incomplete);
  base::Task<bool> isAvailableAtHost(const Batches& batches);
  base::Task<Change> fetchNewer(BatchContext context, DlcGameState state);
  enum class IfHostFails : uint8_t { GiveUp, UseSaved };
  base::Task<ManifestPtr> loadCdnOrNewManifest(IfHostFails ifHostFails);
  base::Task<ManifestPtr> askHost();
  base::Task<bool> overwriteManifestWithNewManifest(ManifestPtr manifest);
  base::Task<> deleteObsoleteFiles(ManifestPtr manifest, ManifestPtr newManifest);
  ManifestSufficiency checkManifestSufficiency(const DlcGameState& state) const;
  TavrinMatchDlcConfigPtr configWith(ManifestPtr manifest) const;

  // run_new_batches.cpp
  base::Task<Change> fetch(BatchContext context, DlcGameState state, double patienceSeconds = INFINITY);
  enum class Release : uint8_t { Installed, New };
  base::Task<> load(BatchContext context, Release release, Change change);
  BatchPtr createBatch(GameDLCSystem& system, BatchContext context, const DlcGameState& state) const;
  BatchPtr batchLoadedFor(const GameDLCSystem* system) const;
  base::Task<> download(const Batches& batches, double patienceSeconds);
  static std::exception_ptr failureOf(const Batches& batches);
  base::Task<> applyDiffs(std::vector<sdk::content::BatchDiff> diffs);
  Batches wholeRelease(const TavrinMatchDlcConfigPtr& config) const;
  base::Task<base::OptText> findFault(TavrinMatchDlcConfigPtr config);
  DlcFileLoader* loaderOf(const sdk::content::BatchEntry& entry) const;

  // background.cpp
  base::Task<> backgroundManifestFetch();
  base::Task<> fetchNewRelease(ManifestPtr manifest);
  base::Task<> backgroundFileFetch();
  base::Task<> checkpoint(DlcGameState state);

  TavrinMatchDlcConfigPtr config_, newConfig_;  // the release in use, and the host's newest
  TavrinMatchDlcConfigPtr readyConfig_;         // fully downloaded, for the next start; null if there is none
  std::vector<std::unique_ptr<GameDLCSystem>> systems_;
  std::vector<std::unique_ptr<DlcFileLoader>> loaders_;
  Batches loaded_;
  sdk::content::BatchPrioritizationSystem downloads_;
  base::AsyncLock copyLock_, checkpointLock_;
  std::optional<base::Task<ManifestPtr>> hostAnswer_;
  base::OptText loadedManifestHash_;
  bool isManifestSaved_ = true;  // "manifest.zip" describes the release in use
  bool hasReportedFullDisk_ = false;
  int64_t nextCheckAt_ = 0;
  base::Life life_;
};

}  // namespace game
