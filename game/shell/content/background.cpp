// Background work while the player plays: the next release, files for later, and the change to another state.
#include "base/error/error_as.h"
#include "base/tasks/when_ended.h"
#include "game/reports/debug_log.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "game/shell/statistics.h"
#include "sdk/content/bulk_file_deleter.h"
#include "sdk/tasks/task.h"

namespace game {

using namespace sdk::content;

// Uses the steady clock, as the date jumps when the device's clock is corrected.
static int64_t secondsNow() { return base::steadyNow().ticks / base::TimeSpan::kSecond; }

// A floor for the configured interval: a setting of 0 still gives one check a minute, and 3600
// stays 3600.
static constexpr int64_t kShortestIntervalSeconds = 60;

// Runs until the coordinator is destroyed.
base::Task<> DLCSystemCoordinator::backgroundManifestFetch() {
  // The first check is due at once. Later the loop naps one second at a time instead of sleeping
  // through the interval, because a failed download or DebugForceManifestCheck() can move
  // nextCheckAt_ to an earlier time.
  for (nextCheckAt_ = secondsNow();;) {
    if (secondsNow() < nextCheckAt_) {
      const auto waiting = base::delay(1.0);
      co_await base::within(life_, waiting);
      continue;
    }
    // A setting that is missing reads as 0.
    nextCheckAt_ = secondsNow() + std::max(kShortestIntervalSeconds, config_->GetNewManifestCheckInterval());
    // The next check is already scheduled, so a missing answer below waits for it instead of
    // asking again at once.
    const auto loading = loadCdnOrNewManifest(IfHostFails::UseSaved);
    const ManifestPtr manifest = co_await base::within(life_, loading);
    if (!manifest) continue;
    // The installed release may be newer than the host's, and an answer may come late from a cache.
    const Manifest& newest = *(readyConfig_ ? readyConfig_ : config_)->Manifest;
    if (manifest->Hash == newest.Hash || manifest->IsOlderThan(newest)) continue;
    newConfig_ = configWith(manifest);
    const auto fetchTask = fetchNewRelease(manifest);
    sdk::LogExceptions(fetchTask);
    const auto fetchEnded = base::whenEnded(fetchTask);  // a malformed release doesn't end the search for the next one
    co_await base::within(life_, fetchEnded);
  }
}

// Once all needed files of the release are complete on the device, the next start uses it.
base::Task<> DLCSystemCoordinator::fetchNewRelease(ManifestPtr manifest) {
  // A checkpoint can replace newConfig_ while this waits, so the release being fetched is held
  // here.
  const TavrinMatchDlcConfigPtr config = newConfig_;
  const Batches batches = wholeRelease(config);
  for (const auto& [system, batch] : batches) {
    // An error in one file rejects the whole release below, so the rest of its batch need not be
    // fetched.
    batch->EndsWithFirstError = true;
    downloads_.AddBatch(batch);
  }
  for (const auto& [system, batch] : batches) {
    while (!batch->Complete()) {
      const auto waiting = base::delay(0.1);
      co_await base::within(life_, waiting);
    }
  }
  if (const std::exception_ptr error = failureOf(batches)) {
    // An error can only bring the next check closer: with an interval of 3600, a failure 200
    // seconds after the check moves it from 3600 to 260.
    nextCheckAt_ = std::min(nextCheckAt_, secondsNow() + kShortestIntervalSeconds);  // continues from here
    const bool isRequired = checkManifestSufficiency(config_->Factory->GetCurrentDlcGameState()) ==
                            ManifestSufficiency::NewManifestSufficient;
    // The flag is exchanged last, so an error of another kind, or a release that isn't required,
    // doesn't use up the single report.
    if (isRequired && base::errorAs<OutOfStorageException>(error) && !std::exchange(hasReportedFullDisk_, true))
      DiskFull.raise(error);
    co_return;
  }
  // Runs before the manifest is overwritten, so a faulty release leaves the saved one in place.
  const auto searching = findFault(config);
  if (const base::OptText fault = co_await base::within(life_, searching)) {
    Warn(config_->Logger, "The new release {0} is not used. {1}", manifest->Hash.value_or(""), *fault);
    CrashRecovery.Releases.Refuse(*manifest);
    co_return;
  }
  const auto copying = overwriteManifestWithNewManifest(manifest);
  if (!co_await base::within(life_, copying)) co_return;
  // Set only after the manifest is saved. From here on the search compares new manifests with this
  // release, so it isn't fetched again, and a checkpoint takes it.
  readyConfig_ = config;
  TrackCount({"DLC", "DLC_manifest", "new_manifest_overwrite", "background", manifest->Hash, "", {}, 0});
  NewReleaseReady.raise();
}

// Runs until the coordinator is destroyed.
base::Task<> DLCSystemCoordinator::backgroundFileFetch() {
  // Slot i belongs to systems_[i]. The size is fixed here, so all systems must be registered
  // before this runs.
  std::vector<BatchPtr> batches(systems_.size());
  for (;;) {
    // Asked before each system, so a change can stop the pass midway. A finished batch then stays
    // in its slot until downloads are allowed again.
    for (size_t i = 0; config_->ShouldBackgroundDownload() && i < systems_.size(); ++i) {
      GameDLCSystem& system = *systems_[i];
      if (batches[i] && !batches[i]->Complete()) continue;
      // Emptying the slot means that each batch is reported once. The same pass then asks the
      // system for its next batch; null leaves the slot empty until a later pass.
      if (const BatchPtr batch = std::exchange(batches[i], nullptr)) {
        system.OnBackgroundBatchComplete(batch);
        if (batch->EncounteredErrors()) TrackPerformance("DLC_failure", batch->Name, 1);
      }
      batches[i] = system.GetBatchForBackgroundFetch(config_);
      if (batches[i]) downloads_.AddBatch(batches[i]);
    }
    const auto pause = base::delay(config_->BackgroundDownloadCheckInterval);
    co_await base::within(life_, pause);
  }
}

// One checkpoint runs at a time, as the hold lasts to the end. Without a given state, the current
// one is read after the lock is taken, so a checkpoint that had to wait uses the state of that
// later moment.
base::Task<> DLCSystemCoordinator::DoDlcCheckpoint(std::optional<DlcGameState> state) {
  const auto locking = checkpointLock_.take();
  const base::Hold hold = co_await base::within(life_, locking);
  const auto running = checkpoint(state ? *state : config_->Factory->GetCurrentDlcGameState());
  co_await base::within(life_, running);
}

base::Task<> DLCSystemCoordinator::checkpoint(DlcGameState state) {
  if (!newConfig_) newConfig_ = configWith(nullptr);
  ManifestSufficiency sufficiency = checkManifestSufficiency(state);
  // Asks for a manifest at most twice, in tries 0 and 1. At 2 it logs and returns without an
  // exception, and nothing is loaded.
  for (int tries = 0; sufficiency == ManifestSufficiency::NeitherSufficient; ++tries) {
    if (tries == 2) {
      DownloadingStatus.SetValue(DlcCheckpointStatus::None);
      JXDebugLog::SplunkLog("The CDN manifest wasn't sufficient.  This shouldn't be possible.",
                            JXDebugLog::ErrorType::DLCSystem);
      co_return;
    }
    DownloadingStatus.SetValue(DlcCheckpointStatus::FetchingManifest);
    const auto loading = loadCdnOrNewManifest(IfHostFails::GiveUp);
    const ManifestPtr manifest = co_await base::within(life_, loading);
    if (!manifest) {
      // Back to None before the throw, or the dialog's Downloading would stay true.
      DownloadingStatus.SetValue(DlcCheckpointStatus::None);
      throw OfflineException("The content host has no manifest.");
    }
    newConfig_ = configWith(manifest);
    sufficiency = checkManifestSufficiency(state);
  }
  // A release that the background work has completed is taken even if the installed one would do.
  const bool usesNewManifest = readyConfig_ || sufficiency == ManifestSufficiency::NewManifestSufficient;
  const auto fetchTask =
      usesNewManifest ? fetchNewer(BatchContext::GameState, state) : fetch(BatchContext::GameState, state);
  Change change = co_await base::within(life_, fetchTask);
  // Thrown before the next line clears readyConfig_, so a failed download doesn't discard the
  // finished release here.
  if (change.downloadError) std::rethrow_exception(change.downloadError);
  readyConfig_ = nullptr;
  const auto loading =
      load(BatchContext::GameState, usesNewManifest ? Release::New : Release::Installed, std::move(change));
  co_await base::within(life_, loading);
}

// ---- for developers -----------------------------------------------------------------------------------------------

void DLCSystemCoordinator::DebugDeleteLocalData() {
  BulkFileDeleter(config_->Logger, config_->PersistentDataFileSystem).DeleteAllFilesNotInFilesToKeep();
}

// Leaves 4096 bytes of alternating 1 and 0: a longer file is cut, a shorter one grows. A file that
// had 4096 bytes keeps its size, so only a check of its contents can notice.
static void corrupt(const FileRef& file) {
  std::string bytes(4096, '\0');
  for (size_t i = 0; i < bytes.size(); i += 2) bytes[i] = 1;
  const StreamPtr stream = file.Open(sdk::FileMode::Open, FileAccess::ReadWrite, FileShare::None);
  stream->write(bytes);
  stream->truncate(4096);
}

void DLCSystemCoordinator::DebugCorruptFile() {
  const std::vector<FileRef> files = config_->PersistentDataFileSystem->ListAllFiles();
  if (!files.empty()) corrupt(files.front());
}

void DLCSystemCoordinator::DebugCorruptManifest() {
  corrupt(FileRef(config_->PersistentDataFileSystem, Manifest::kDefaultOutputFilename));
}

std::vector<DLCSystemCoordinator::DebugManifestFileInfo> DLCSystemCoordinator::DebugListOfAllFilesInManifest() const {
  // Only collects the entries with their dependencies; it isn't queued for download.
  Batch batch(config_, "DEBUG");
  for (const ManifestGroup* group : config_->Manifest->Groups) batch.AddGroupAndDependencies(*group);
  std::vector<DebugManifestFileInfo> list;
  for (const auto& entry : batch.Entries()) {
    const std::string& path = entry->UncompressedFileRef.FullPath();
    // "a/b.zip" gives "b.zip". Without a slash, npos + 1 wraps to 0 and the whole path is the
    // name.
    list.push_back(
        {path.substr(path.rfind('/') + 1),
         BatchEntry::GetFirstFileRefThatExists({entry->UncompressedFileRef, entry->StreamingAssetsFileRef}).has_value(),
         entry->CdnFileRef->Exists()});
  }
  return list;
}

}  // namespace game
