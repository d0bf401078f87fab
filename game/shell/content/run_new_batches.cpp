// Matches the loaded content to what the game needs: downloads missing files, unloads unneeded ones, loads new ones.
#include "base/io/http_stream.h"
#include "base/tasks/pool.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "game/shell/statistics.h"

namespace game {

using namespace sdk::content;

namespace {

const char* nameOf(BatchContext context) {
  return context == BatchContext::Tier0 ? "Tier0" : context == BatchContext::Tier1 ? "Tier1" : "GameState";
}

// Bytes that were on the device before this run, which do not count as progress.
int64_t bytesToSkip(const BatchEntry& entry) {
  // A copy in the streaming assets counts in full. Otherwise the stored part does: 400 of 1000
  // bytes give 400. A stored file of 1200 bytes cannot be the beginning of one with 1000, so it
  // gives 0.
  const int64_t size = entry.File.Size;
  if (entry.File.LoadableFromStreamingAssets && entry.StreamingAssetsFileRef && entry.StreamingAssetsFileRef->Exists())
    return size;
  const FileRef& file = entry.UncompressedFileRef;
  const int64_t storedSize = file.Exists() ? file.Length() : 0;
  return storedSize <= size ? storedSize : 0;
}

}  // namespace

BatchPtr DLCSystemCoordinator::createBatch(GameDLCSystem& system, BatchContext context,
                                           const DlcGameState& state) const {
  // Tier0 depends on the release alone; the other contexts also look at the state and at whether
  // the release differs from the loaded one.
  if (context == BatchContext::Tier0) return system.CreateTier0Batch(config_);
  return system.CreateBatchForGameState(config_, state, loadedManifestHash_ != config_->Manifest->Hash);
}

// Systems are told apart by address. Null means that nothing is loaded for this one, and the diff
// then has no old side.
BatchPtr DLCSystemCoordinator::batchLoadedFor(const GameDLCSystem* system) const {
  for (const auto& [owner, batch] : loaded_) {
    if (owner == system) return batch;
  }
  return nullptr;
}

// Gets all files of `config_`'s release that the game needs now. Nothing is loaded yet.
// After `patienceSeconds`, the downloads continue behind others.
base::Task<DLCSystemCoordinator::Change> DLCSystemCoordinator::fetch(BatchContext context, DlcGameState state,
                                                                     double patienceSeconds) {
  Change change;
  for (const auto& system : systems_) {
    BatchPtr batch = createBatch(*system, context, state);
    const BatchPtr old = batchLoadedFor(system.get());
    BatchDiff diff(old.get(), batch.get());
    // Keeps the old object if the files are the same, so that the system can tell from the pointer
    // that nothing changed.
    if (!diff.Changes()) batch = old;
    change.diffs.push_back(std::move(diff));
    change.batches.emplace_back(system.get(), std::move(batch));
  }
  const auto availability = isAvailableAtHost(change.batches);
  if (!co_await base::within(life_, availability)) {
    // Failures to download are returned in the change, not thrown, so the caller decides what
    // follows from them.
    change.downloadError = std::make_exception_ptr(OfflineException("The content host does not have this release."));
    DownloadingStatus.SetValue(DlcCheckpointStatus::None);
    co_return change;
  }
  const base::TimeSpan start = base::steadyNow();
  const auto downloading = download(change.batches, patienceSeconds);
  co_await base::within(life_, downloading);
  TrackPerformance("DLC_downloadTime", "", static_cast<int32_t>((base::steadyNow() - start).totalSeconds() * 1000));
  // A batch that outlasted the patience counts as failed here, although its download goes on.
  change.downloadError = failureOf(change.batches);
  if (change.downloadError) DownloadingStatus.SetValue(DlcCheckpointStatus::None);
  co_return change;
}

base::Task<> DLCSystemCoordinator::load(BatchContext context, Release release, Change change) {
  const bool usesNewManifest = release == Release::New;
  if (usesNewManifest) {
    // The manifest has to be stored before Begin, which reads it back and starts no trial if its
    // hash is not that of the release.
    const auto copying = overwriteManifestWithNewManifest(config_->Manifest);
    co_await base::within(life_, copying);
    TrackCount({"DLC",
                "DLC_manifest",
                "new_manifest_overwrite",
                "foreground",
                config_->Manifest->Hash,
                nameOf(context),
                {},
                0});
  }
  // A release that comes in while the player plays has its trial at the next start.
  if (context != BatchContext::GameState) CrashRecovery.Releases.Begin(*config_->Manifest, usesNewManifest);
  DownloadingStatus.SetValue(DlcCheckpointStatus::Loading);
  const auto exchanging = applyDiffs(std::move(change.diffs));
  co_await base::within(life_, exchanging);
  // Runs after the whole exchange, when old files are out and new ones in, and before the systems
  // announce their batches.
  for (const auto& loader : loaders_) loader->AfterLoadComplete();
  for (const auto& [system, batch] : change.batches) {
    if (batch) system->OnBatchLoaded(batch);
  }
  // The old batches must live until here, since the diffs hold plain pointers to their entries. If
  // loading throws, the batches and the hash of the previous release stay recorded.
  loaded_ = std::move(change.batches);
  loadedManifestHash_ = config_->Manifest->Hash;
  DownloadingStatus.SetValue(DlcCheckpointStatus::None);
  TrackCount({"DLC", "DLC_batches", "complete", nameOf(context), loadedManifestHash_, "", {}, 0});
}

base::Task<> DLCSystemCoordinator::download(const Batches& batches, double patienceSeconds) {
  const base::TimeSpan start = base::steadyNow();
  std::vector<BatchPtr> incomplete;
  // Counts a file once if two batches need it.
  base::OrderedMap<std::string, std::pair<const BatchEntry*, int64_t>> files;
  for (const auto& [system, batch] : batches) {
    if (!batch || batch->Complete()) continue;
    for (const auto& entry : batch->Entries())
      files.add(BatchEntryPathComparer::Key(*entry), std::pair(entry.get(), bytesToSkip(*entry)));
    incomplete.push_back(batch);
    // Set before the batch is queued, so that it holds from its first file on. One failed file is
    // enough for failureOf to report the batch, so the rest need not be awaited.
    batch->EndsWithFirstError = true;
    downloads_.AddBatch(batch);
  }
  // The first pauses are short, so that a start with all files present does not wait.
  for (double pause = 0.001;; pause = std::min(0.016, pause * 2)) {
    std::erase_if(incomplete, [](const BatchPtr& batch) { return batch->Complete(); });
    TransferProgress total;
    for (const auto& [path, item] : files) {
      const TransferProgress progress = item.first->GetProgress();
      // With 400 of 1000 bytes stored before, 700 received count as 300 of 600. An entry that
      // reports less than was stored would give a negative number and is held at 0.
      total = total + TransferProgress{std::max<int64_t>(0, progress.ReceivedBytes - item.second),
                                       progress.ExpectedBytes - item.second};
    }
    if (total.ExpectedBytes > 0) DownloadingStatus.SetValue(DlcCheckpointStatus::Downloading);
    DownloadProgressUpdated.raise(total);
    // Tested after the event, so that listeners also get the final state.
    if (incomplete.empty()) co_return;
    if ((base::steadyNow() - start).totalSeconds() > patienceSeconds) {
      // The batches stay queued and just lose priority, so the caller gets control back without
      // giving up what is in transfer.
      for (const BatchPtr& batch : incomplete) batch->SetPriorityAndReschedule(-1);
      co_return;
    }
    // The pauses double from 1 to 2, 4, 8 and 16 milliseconds and then stay at 16.
    const auto waiting = base::delay(pause);
    co_await base::within(life_, waiting);
  }
}

// Picks one exception for all batches: lack of space comes first, then a fault of the device, and
// being offline is what remains. Null means that no batch is incomplete or has errors.
std::exception_ptr DLCSystemCoordinator::failureOf(const Batches& batches) {
  bool hasFailed = false, isFull = false;
  int64_t bytesRequired = 0;
  std::exception_ptr cause, ofDevice;
  for (const auto& [system, batch] : batches) {
    if (!batch || (batch->Complete() && !batch->EncounteredErrors())) continue;
    hasFailed = true;
    // This batch was too slow and is still in progress, so it counts as a failure without a cause.
    if (!batch->Complete()) continue;
    for (const auto& entry : batch->Entries()) {
      // Entries still in this state add what they lack, such as 600 for a file of 1000 bytes with
      // 400 stored. The sum matters only if the disk is full.
      if (entry->State() == BatchEntryState::Unknown) bytesRequired += entry->File.Size - bytesToSkip(*entry);
      if (!entry->FetchException()) continue;
      cause = entry->FetchException();
      // Rethrown to sort it by type. HttpFailure is caught ahead of IoError, so a network failure
      // is not taken for a fault of the device.
      try {
        std::rethrow_exception(cause);
      } catch (const OutOfDiskSpaceException& error) {
        isFull = true;
        bytesRequired += error.BytesRequired;
      } catch (const base::HttpFailure&) {
      } catch (const base::IoError&) {
        ofDevice = cause;
      } catch (...) {
      }
    }
  }
  if (!hasFailed) return nullptr;
  if (isFull)
    return std::make_exception_ptr(OutOfStorageException(bytesRequired + BatchEntryFetcher::kReservedDiskBytes));
  if (ofDevice) return ofDevice;  // going online would not help
  return std::make_exception_ptr(
      OfflineException("Content could not be fetched: " + (cause ? base::messageOf(cause) : "it was slow or damaged")));
}

// All files that the game may ever load from this release.
DLCSystemCoordinator::Batches DLCSystemCoordinator::wholeRelease(const TavrinMatchDlcConfigPtr& config) const {
  DlcGameState state = config->Factory->GetCurrentDlcGameState();
  // Makes the progression system include groups whose files are not on the device yet.
  state.BackgroundDownloadManifest = true;
  Batches batches;
  for (const auto& system : systems_) {
    // The last argument asks for a batch from this config; with false, the global system would
    // answer with the one already loaded.
    if (BatchPtr batch = system->CreateBatchForGameState(config, state, true))
      batches.emplace_back(system.get(), std::move(batch));
  }
  return batches;
}

// What the release lacks, as far as its files have come in; null if it can be used.
base::Task<base::OptText> DLCSystemCoordinator::findFault(TavrinMatchDlcConfigPtr config) {
  if (!FindReleaseFault) co_return std::nullopt;
  bool isWhole = true;
  std::vector<std::string> files;
  for (const auto& [system, batch] : wholeRelease(config)) {
    for (const auto& entry : batch->Entries()) {
      const auto file =
          BatchEntry::GetFirstFileRefThatExists({entry->UncompressedFileRef, entry->StreamingAssetsFileRef});
      // A file that is present but has the wrong size is treated like a missing one: it is not
      // searched, and the release no longer counts as whole.
      if (file && IsOnDevice(*entry)) {
        files.push_back(file->FullPath());
      } else {
        isWhole = false;
      }
    }
  }
  std::string inUse;
  // Finds the definitions that are loaded now, which the search gets beside the release's own
  // files. The path stays empty if none are loaded.
  for (const auto& [system, batch] : loaded_) {
    if (!batch) continue;
    for (const auto& entry : batch->Entries()) {
      if (entry->File.IsProtoDB()) inUse = entry->LoadableFileRef()->FullPath();
    }
  }
  // The search reads files, so it runs off this thread. The lambda holds copies of all that it
  // uses and does not touch the coordinator.
  const auto searching = base::Pool::runOnOwnThread([=, find = FindReleaseFault] {
    try {
      return find(files, isWhole, inUse);
    } catch (const base::IoError&) {  // the device's fault; loading checks the files again
      return base::OptText();
    }
  });
  co_return co_await base::within(life_, searching);
}

// The first loader whose extension fits is taken. Null means that no loader handles the file;
// applyDiffs then just counts its step.
DlcFileLoader* DLCSystemCoordinator::loaderOf(const BatchEntry& entry) const {
  for (const auto& loader : loaders_) {
    if (loader->CanLoadFile(entry.File)) return loader.get();
  }
  return nullptr;
}

// Unloads old files before loading new ones, so that a file makes room for its successor.
base::Task<> DLCSystemCoordinator::applyDiffs(std::vector<BatchDiff> diffs) {
  LoadingProgress progress;
  for (const BatchDiff& diff : diffs) {
    // With 3 files to unload and 5 to load, the total is 8. Each entry must call step() below even
    // if nothing is done for it, or the progress would not reach the total.
    progress.TotalLoadSteps += static_cast<int32_t>(diff.LeftOnly.size() + diff.RightOnly.size());
  }
  const auto step = [&] {
    ++progress.LoadStepsCompleted;
    LoadingProgressUpdated.raise(progress);
  };
  LoadingProgressUpdated.raise(progress);
  for (const BatchDiff& diff : diffs) {
    for (const BatchEntry* entry : diff.LeftOnly) {
      DlcFileLoader* loader = loaderOf(*entry);
      // Several batches can hold the same file, so it is unloaded only when the last holder lets
      // go.
      if (loader && config_->ActiveFileTable->TryRelease(entry->File) == ReleaseResult::Success_RefCountIsZero) {
        loader->UnloadFile(*entry->LoadableFileRef());
      }
      step();
    }
  }
  for (const BatchDiff& diff : diffs) {
    for (const BatchEntry* entry : diff.RightOnly) {
      DlcFileLoader* loader = loaderOf(*entry);
      // Only the first holder loads the file. If a file moves from one system to another and had
      // no other holder, it was unloaded above and is loaded again here.
      if (loader && config_->ActiveFileTable->TryAcquire(entry->File) == AcquireResult::Success_RefCountIsOne) {
        // Files are loaded one after another. An exception from a loader skips the rest and ends
        // load() before the new batches are recorded.
        const auto loading = loader->LoadFile(*entry->LoadableFileRef(), entry->File);
        co_await base::within(life_, loading);
      }
      step();
    }
  }
}

}  // namespace game
