// The two steps of a start, and the manifests that they go by.
#include "base/tasks/pool.h"
#include "game/reports/debug_log.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "sdk/content/bulk_file_deleter.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/manifest_json.h"
#include "sdk/content/manifest_loader.h"
#include "sdk/tasks/task.h"

namespace game {

using namespace sdk::content;

namespace {

constexpr const char* kManifest = Manifest::kDefaultOutputFilename;  // manifest of the release in use
constexpr const char* kNewManifest = "newManifest.zip";              // newest manifest from the content host

// Shortens the timeouts, so that a silent host cannot hold up the start for long.
class ShortWaits {
 public:
  explicit ShortWaits(const FileSystemPtr& host) : host_(std::dynamic_pointer_cast<HttpFileSystem>(host)) {
    if (host_) before_ = host_->TimeoutForRequestsInMilliseconds.exchange(10000);
  }
  ~ShortWaits() {
    if (host_) host_->TimeoutForRequestsInMilliseconds = before_;
  }

 private:
  const std::shared_ptr<HttpFileSystem> host_;
  int32_t before_ = 0;
};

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
  config_->Manifest = loadStartupManifest();
  const auto running = runNewBatches(BatchContext::Tier0, false, {});
  co_await base::within(life_, running);
}

ManifestPtr DLCSystemCoordinator::loadStartupManifest() {
  ManifestLoader_Zip loader(config_, FileRef(config_->PersistentDataFileSystem, kManifest));
  loader.PrimaryFileRefs.emplace_back(config_->StreamingAssetsFileSystem, kManifest);
  loader.RequireManifestAppVersion = config_->AppVersion;
  try {
    return loader.Load(true);
  } catch (const base::IoError& error) {  // a full disk does not keep the installed content from being played
    Warn(config_->Logger, "The manifest cannot be kept; {0}", error.message());
    return loader.Load(false);
  }
}

base::Task<> DLCSystemCoordinator::DoTier1Startup() {
  const DlcGameState state = config_->Factory->GetCurrentDlcGameState();
  const auto loading = asked_ ? *std::exchange(asked_, std::nullopt) : askHost();
  newConfig_ = configWith(co_await base::within(life_, loading));
  const ManifestSufficiency sufficiency = checkManifestSufficiency(state);
  if (sufficiency == ManifestSufficiency::NeitherSufficient) throw OfflineException("No release fits.");
  const bool usingNewManifest = sufficiency == ManifestSufficiency::NewManifestSufficient;
  if (usingNewManifest) config_ = newConfig_;
  const auto running = runNewBatches(BatchContext::Tier1, usingNewManifest, state);
  co_await base::within(life_, running);
  const auto deleting = deleteObsoleteFiles(config_->Manifest, newConfig_->Manifest);
  co_await base::within(life_, deleting);
  sdk::LogExceptions(backgroundManifestFetch());
  sdk::LogExceptions(backgroundFileFetch());
}

void DLCSystemCoordinator::AskForNewRelease() {
  if (config_->IsOnline()) asked_ = askHost();
}

base::Task<ManifestPtr> DLCSystemCoordinator::askHost() {
  const ShortWaits waits(config_->CdnFileSystem);
  const auto loading = loadCdnOrNewManifest(true);
  const ManifestPtr manifest = co_await base::within(life_, loading);
  co_return manifest;
}

ManifestSufficiency DLCSystemCoordinator::checkManifestSufficiency(const DlcGameState& state) const {
  ManifestSufficiency worst = ManifestSufficiency::ManifestSufficient;
  for (const auto& system : systems_) {
    worst = std::max(worst, system->CheckManifestSufficiencyForGameState(config_->Manifest.get(),
                                                                         newConfig_->Manifest.get(), state));
  }
  return worst;
}

// Null if neither the host nor an earlier run has one.
base::Task<ManifestPtr> DLCSystemCoordinator::loadCdnOrNewManifest(bool fallBack) {
  const FileRef saved(config_->PersistentDataFileSystem, kNewManifest);
  const auto loader = std::make_shared<ManifestLoader_Zip>(config_, saved);
  const bool online = config_->IsOnline();
  if (!online && !saved.Exists()) co_return nullptr;
  if (online) {
    loader->PrimaryFileRefs.emplace_back(config_->CdnFileSystem, DLCFileHelper::TimestampFilename(kManifest, true));
  }
  if (fallBack) loader->FallbackFileRefs.push_back(saved);
  loader->RequireManifestAppVersion = config_->AppVersion;
  const auto loading = base::Pool::runApart([loader] { return loader->Load(true); });
  try {
    co_return co_await base::within(life_, loading);
  } catch (const base::Error&) {
    co_return nullptr;  // the log has the details
  }
}

// Makes the downloaded release the one that the next start uses.
base::Task<bool> DLCSystemCoordinator::overwriteManifestWithNewManifest(ManifestPtr manifest) {
  const auto turn = copying_.take();
  const base::Hold hold = co_await base::within(life_, turn);
  const auto copying = base::Pool::run([files = config_->PersistentDataFileSystem, hash = manifest->Hash] {
    const std::string bytes = FileRef(files, kNewManifest).ReadAll();
    if (ManifestUtil::LoadFromZip(std::make_shared<base::MemoryStream>(bytes))->Hash != hash)
      throw base::Error("A newer release has replaced this one meanwhile.");
    files->ReplaceFile(kManifest, bytes);
  });
  try {
    co_await base::within(life_, copying);
    manifestSaved_ = true;
  } catch (const base::Error&) {
    manifestSaved_ = false;
    JXDebugLog::SplunkLog(std::string("DLC failed to copy manifest ") + kNewManifest + " to " + kManifest,
                          JXDebugLog::ErrorType::DLCSystem, std::current_exception(), JXDebugLog::LogLevel::ERROR);
  }
  co_return manifestSaved_;
}

base::Task<> DLCSystemCoordinator::deleteObsoleteFiles(ManifestPtr manifest, ManifestPtr newManifest) {
  if (!manifest || !newManifest || !manifestSaved_) co_return;  // the next start may still need them
  const auto sweep = std::make_shared<BulkFileDeleter>(config_->Logger, config_->PersistentDataFileSystem);
  for (const char* name : {kManifest, kNewManifest}) sweep->Keep(FileRef(config_->PersistentDataFileSystem, name));
  sweep->Keep(CrashRecovery.CrashCounter.File());
  const auto deleting = base::Pool::run([sweep, manifest, newManifest] {
    sweep->KeepAllFilesInManifests({manifest.get(), newManifest.get()});
    sweep->DeleteAllFilesNotInFilesToKeep();
  });
  try {
    co_await base::within(life_, deleting);
  } catch (const base::Error&) {
    JXDebugLog::SplunkLog("Failed to delete obsolete files", JXDebugLog::ErrorType::DLCSystem,
                          std::current_exception());
  }
}

}  // namespace game
