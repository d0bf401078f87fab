// The two steps of a start, and the manifests that they go by.
#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "game/reports/debug_log.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "sdk/content/bulk_file_deleter.h"
#include "sdk/content/manifest_json.h"
#include "sdk/content/manifest_loader.h"
#include "sdk/tasks/task.h"

namespace game {

using namespace sdk::content;

namespace {

constexpr const char* kManifestName = Manifest::kDefaultOutputFilename;  // of the packaged and the served release
constexpr const char* kNewManifestName = "newManifest.zip";              // newest manifest from the content host

// Downloads have their hash in the name: "data/game_E8AB4ADFEA4C1060FD86E4E1701985569CD801B1.protodb". The others hold
// the state of the downloads, or belong to the player, whose folder this may be.
bool wasDownloaded(const FileRef& file) {
  constexpr size_t kHashLength = 40;
  const std::string_view name = base::fileName(file.Path());
  const size_t hash = name.rfind('_') + 1, end = std::min(name.find('.', hash), name.size());
  return hash > 0 && end - hash == kHashLength &&
         name.substr(hash, kHashLength).find_first_not_of("0123456789ABCDEFabcdef") == std::string_view::npos;
}

bool cameWithTheGame(const TavrinMatchDlcConfig& config) {
  try {
    const FileRef packaged(config.StreamingAssetsFileSystem, kManifestName);
    const auto archive = std::make_shared<base::MemoryStream>(packaged.ReadAll());
    return ManifestUtil::LoadFromZip(archive, false)->Hash == config.Manifest->Hash;
  } catch (const base::Error&) {
    return false;
  }
}

}  // namespace

DLCSystemCoordinator::DLCSystemCoordinator(TavrinMatchDlcConfigPtr config)
    : CrashRecovery(config),
      config_(std::move(config)),
      downloads_(config_->Logger, {std::make_shared<FetchThread>(config_->Logger, "FetchThread1", 4096)}) {
  downloads_.Start();
}

std::string DLCSystemCoordinator::GetManifestHash() const {
  return config_->Manifest ? config_->Manifest->Hash.value_or("") : "NO MANIFEST";
}

TavrinMatchDlcConfigPtr DLCSystemCoordinator::configWith(ManifestPtr manifest) const {
  auto config = std::make_shared<TavrinMatchDlcConfig>(*config_);
  config->Manifest = std::move(manifest);
  return config;
}

base::Task<> DLCSystemCoordinator::DoTier0Startup(std::function<void(const base::OptText&)> showMessage) {
  config_->PipelineFactory->SkipVerifyIfSizeMatches = true;
  const auto checking = CrashRecovery.CheckForTooManyCrashes(std::move(showMessage));
  co_await base::within(life_, checking);
  std::set<std::string> incomplete;
  std::exception_ptr firstError;
  for (;;) {
    const auto choosing = loadStartupManifest(incomplete);
    config_->Manifest = co_await base::within(life_, choosing);
    if (!config_->Manifest && firstError) std::rethrow_exception(firstError);
    const auto fetchTask = fetch(BatchContext::Tier0, {});
    Change change = co_await base::within(life_, fetchTask);
    if (!change.downloadError) {
      const auto loading = load(BatchContext::Tier0, Release::Installed, std::move(change));
      co_await base::within(life_, loading);
      co_return;
    }
    Warn(config_->Logger, "Release {0} is incomplete; {1}", GetManifestHash(), base::messageOf(change.downloadError));
    if (!firstError) firstError = change.downloadError;
    incomplete.insert(GetManifestHash());
  }
}

// The newest release that is not known to be incomplete or bad. If each one has failed before, the fault may lie
// elsewhere: then the one with the fewest failures.
base::Task<ManifestPtr> DLCSystemCoordinator::loadStartupManifest(std::set<std::string> incomplete) {
  const ReleaseTrials& releases = CrashRecovery.Releases;
  const auto loader = std::make_shared<ManifestLoader_Zip>(config_, releases.Current);
  loader->PrimaryFileRefs.push_back(releases.LastGood);
  loader->PrimaryFileRefs.emplace_back(config_->StreamingAssetsFileSystem, kManifestName);
  loader->RequireManifestAppVersion = config_->AppVersion;
  for (int32_t failures = ReleaseTrials::kMaxFailures;; ++failures) {
    const std::set<std::string> refused = releases.RefusedReleases(failures);
    loader->ExcludedHashes = incomplete;
    loader->ExcludedHashes.insert(refused.begin(), refused.end());
    const auto loading = base::Pool::runOnOwnThread([loader, logger = config_->Logger] {
      try {
        return loader->Load(true);
      } catch (const base::IoError& error) {  // a full disk does not keep the installed content from being played
        Warn(logger, "The manifest cannot be kept; {0}", error.message());
        return loader->Load(false);
      }
    });
    const ManifestPtr manifest = co_await base::within(life_, loading);
    if (manifest || refused.empty()) co_return manifest;
  }
}

// Asks only for the first missing file: a host that has withdrawn a release has none of its files.
base::Task<bool> DLCSystemCoordinator::isAvailableAtHost(const Batches& batches) {
  for (const auto& [system, batch] : batches) {
    if (!batch || batch->Complete()) continue;
    const auto missing = std::ranges::find_if(batch->Entries(), [](const auto& entry) { return !IsOnDevice(*entry); });
    if (missing == batch->Entries().end()) continue;
    const ShortTimeouts shortTimeouts(*config_);
    const auto availability = base::Pool::runOnOwnThread([file = (*missing)->CdnFileRef] {
      try {
        return file && file->Exists();
      } catch (const base::Error&) {
        return false;
      }
    });
    const bool isThere = co_await base::within(life_, availability);
    co_return isThere;
  }
  co_return true;
}

base::Task<> DLCSystemCoordinator::DoTier1Startup() {
  const DlcGameState state = config_->Factory->GetCurrentDlcGameState();
  const auto loading = hostAnswer_ ? *std::exchange(hostAnswer_, std::nullopt) : askHost();
  newConfig_ = configWith(co_await base::within(life_, loading));
  const ManifestSufficiency sufficiency = checkManifestSufficiency(state);
  if (sufficiency == ManifestSufficiency::NeitherSufficient) throw OfflineException("There is no suitable release.");
  bool usesNewManifest = sufficiency == ManifestSufficiency::NewManifestSufficient;
  Change change;
  if (usesNewManifest) {
    CrashRecovery.Releases.Abandon();  // the installed release has built the city, whatever happens to this one
    const auto fetchTask = fetchNewer(BatchContext::Tier1, state);
    change = co_await base::within(life_, fetchTask);
    usesNewManifest = !change.downloadError;
  }
  if (!usesNewManifest) {
    const auto fetchTask = fetch(BatchContext::Tier1, state);
    change = co_await base::within(life_, fetchTask);
  }
  if (change.downloadError) std::rethrow_exception(change.downloadError);
  const auto exchanging =
      load(BatchContext::Tier1, usesNewManifest ? Release::New : Release::Installed, std::move(change));
  co_await base::within(life_, exchanging);
  // Checking the release that came with the game would only delay the first start. New ones have been checked.
  if (!usesNewManifest && CrashRecovery.Releases.MayFail() && !cameWithTheGame(*config_)) {
    const auto searching = findFault(config_);
    if (const base::OptText fault = co_await base::within(life_, searching)) throw RestartRequiredException(*fault);
  }
  const auto deleting = deleteObsoleteFiles(config_->Manifest, newConfig_->Manifest);
  co_await base::within(life_, deleting);
  FetchNewReleases();
  sdk::LogExceptions(backgroundFileFetch());
}

// Switches to a newer release if it comes in soon and can be used. Otherwise, the player continues with the installed
// one, and the background fetches the rest.
base::Task<DLCSystemCoordinator::Change> DLCSystemCoordinator::fetchNewer(BatchContext context, DlcGameState state) {
  constexpr double kPatienceSeconds = 60;
  const TavrinMatchDlcConfigPtr before = std::exchange(config_, readyConfig_ ? readyConfig_ : newConfig_);
  state.BackgroundDownloadManifest = true;  // with its later groups: missing ones could not be checked or loaded
  const auto fetchTask = fetch(context, std::move(state), kPatienceSeconds);
  Change change = co_await base::within(life_, fetchTask);
  if (!change.downloadError && config_ != readyConfig_) {
    const auto searching = findFault(config_);
    if (const base::OptText fault = co_await base::within(life_, searching)) {
      CrashRecovery.Releases.Refuse(*config_->Manifest);
      change.downloadError = std::make_exception_ptr(base::BadFormat(*fault));
    }
  }
  if (change.downloadError) {
    Warn(config_->Logger, "The new release {0} is not used yet; {1}", GetManifestHash(),
         base::messageOf(change.downloadError));
    config_ = before;
  }
  co_return change;
}

void DLCSystemCoordinator::AskForNewRelease() {
  if (config_->IsOnline()) hostAnswer_ = askHost();
}

void DLCSystemCoordinator::FetchNewReleases() { sdk::LogExceptions(backgroundManifestFetch()); }

base::Task<ManifestPtr> DLCSystemCoordinator::askHost() {
  const ShortTimeouts shortTimeouts(*config_);
  const auto loading = loadCdnOrNewManifest(IfHostFails::UseSaved);
  const ManifestPtr manifest = co_await base::within(life_, loading);
  co_return manifest;
}

ManifestSufficiency DLCSystemCoordinator::checkManifestSufficiency(const DlcGameState& state) const {
  ManifestSufficiency worst = ManifestSufficiency::ManifestSufficient;
  for (const auto& system : systems_) {
    try {
      worst = std::max(worst, system->CheckManifestSufficiencyForGameState(config_->Manifest.get(),
                                                                           newConfig_->Manifest.get(), state));
    } catch (const base::Error& error) {  // the new release is unclear, so the installed one will do
      Warn(config_->Logger, "The new release cannot be judged; {0}", error.message());
    }
  }
  return worst;
}

// Null if neither the host nor an earlier run has a usable one. The host's answer counts even if it is older than an
// earlier one: it has withdrawn that release.
base::Task<ManifestPtr> DLCSystemCoordinator::loadCdnOrNewManifest(IfHostFails ifHostFails) {
  const FileRef savedManifest(config_->PersistentDataFileSystem, kNewManifestName);
  const auto loader = std::make_shared<ManifestLoader_Zip>(config_, savedManifest);
  const bool isOnline = config_->IsOnline();
  if (!isOnline && !savedManifest.Exists()) co_return nullptr;
  if (isOnline) {
    loader->PrimaryFileRefs = {{config_->CdnFileSystem, DLCFileHelper::TimestampFilename(kManifestName, true)}};
    if (ifHostFails == IfHostFails::UseSaved) loader->FallbackFileRefs.push_back(savedManifest);
  }
  loader->RequireManifestAppVersion = config_->AppVersion;
  const auto loading = base::Pool::runOnOwnThread([loader] { return loader->Load(true); });
  try {
    const ManifestPtr manifest = co_await base::within(life_, loading);
    const bool isBad = manifest && CrashRecovery.Releases.RefusedReleases().contains(manifest->Hash.value_or(""));
    co_return isBad ? nullptr : manifest;
  } catch (const base::Error&) {
    co_return nullptr;  // the log has the details
  }
}

// Makes the downloaded release the one that the next start uses.
base::Task<bool> DLCSystemCoordinator::overwriteManifestWithNewManifest(ManifestPtr manifest) {
  const auto locking = copyLock_.take();
  const base::Hold hold = co_await base::within(life_, locking);
  const auto copying = base::Pool::run([files = config_->PersistentDataFileSystem, hash = manifest->Hash] {
    const auto hasSameManifest = [&hash](const std::string& archive) {
      return ManifestUtil::LoadFromZip(std::make_shared<base::MemoryStream>(archive))->Hash == hash;
    };
    try {
      if (hasSameManifest(FileRef(files, kManifestName).ReadAll()))
        return;  // stored as soon as its files were complete
    } catch (const base::Error&) {
      // It is missing or damaged, and replaced below.
    }
    const std::string bytes = FileRef(files, kNewManifestName).ReadAll();
    if (!hasSameManifest(bytes)) throw base::Error("A newer release has replaced this one meanwhile.");
    files->ReplaceFile(kManifestName, bytes);
  });
  try {
    co_await base::within(life_, copying);
    isManifestSaved_ = true;
  } catch (const base::Error&) {
    isManifestSaved_ = false;
    JXDebugLog::SplunkLog(std::string("DLC failed to copy manifest ") + kNewManifestName + " to " + kManifestName,
                          JXDebugLog::ErrorType::DLCSystem, std::current_exception(), JXDebugLog::LogLevel::ERROR);
  }
  co_return isManifestSaved_;
}

base::Task<> DLCSystemCoordinator::deleteObsoleteFiles(ManifestPtr manifest, ManifestPtr newManifest) {
  if (!manifest || !newManifest || !isManifestSaved_) co_return;  // the next start may still need them
  const auto deleter = std::make_shared<BulkFileDeleter>(config_->Logger, config_->PersistentDataFileSystem);
  const auto deleting = base::Pool::run([deleter, manifest, newManifest, files = config_->PersistentDataFileSystem,
                                         lastGood = CrashRecovery.Releases.LastGood] {
    for (const FileRef& file : files->ListAllFiles()) {
      if (!wasDownloaded(file)) deleter->Keep(file);
    }
    deleter->KeepAllFilesInManifests({manifest.get(), newManifest.get()});
    if (lastGood.Exists()) {
      const auto archive = std::make_shared<base::MemoryStream>(lastGood.ReadAll());
      deleter->KeepAllFilesInManifests({ManifestUtil::LoadFromZip(archive).get()});
    }
    deleter->DeleteAllFilesNotInFilesToKeep();
  });
  try {
    co_await base::within(life_, deleting);
  } catch (const base::Error&) {
    JXDebugLog::SplunkLog("Failed to delete obsolete files", JXDebugLog::ErrorType::DLCSystem,
                          std::current_exception());
  }
}

}  // namespace game
