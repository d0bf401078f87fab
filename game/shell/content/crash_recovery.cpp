/*
 * Counts starts that don't finish and reacts in steps, first with stricter file checks, then by
 * fetching a manifest. CheckForTooManyCrashes() raises the stored count and keeps it in
 * startCount_. Later OnGameDidLoad(), OnGameLoadBlocked() or OnGameLeft() settles it, and
 * hasFinished_ lets only the first of them act. If none is called, the raised count stays on the
 * device, which is how the next start learns of the crash.
 */
#include "game/shell/content/crash_recovery.h"

#include "base/tasks/pool.h"
#include "game/reports/debug_log.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/statistics.h"
#include "sdk/content/manifest_loader.h"

namespace game {

using namespace sdk::content;

EmergencyCrashRecoverySystem::EmergencyCrashRecoverySystem(TavrinMatchDlcConfigPtr config)
    : CrashCounter(FileRef(config->PersistentDataFileSystem, "crashCount.bin")),
      Releases(config->PersistentDataFileSystem),
      config_(std::move(config)) {
  TrackPerformance("DLC_checkpoint", "start", 1);
}

base::Task<> EmergencyCrashRecoverySystem::CheckForTooManyCrashes(
    std::function<void(const base::OptText&)> showMessage) {
  int32_t& count = startCount_;
  try {
    // If this throws, the count stays 0 and the start goes on as a normal one.
    count = CrashCounter.Increment();
  } catch (const std::exception&) {
    JXCrashReportingManager::LogHandledException(std::current_exception());
  }
  // A count of 1 ends here, 2 and 3 only get the stricter checks, and 4 goes on to the download.
  if (count <= kConsistencyCheckingThreshold) co_return;
  TrackPerformance("DLC_detected_crash", "", count);
  Warn(config_->Logger, "We've crashed at least once at startup so SkipVerifyIfSizeMatches is being set to false.");
  config_->PipelineFactory->SkipVerifyIfSizeMatches = false;
  JXDebugLog::SplunkLog("TechnicalDifficulties; level=" + std::to_string(count), JXDebugLog::ErrorType::GameEngine);
  if (count < kCriticalFixesCheckingThreshold || !showMessage) co_return;

  showMessage("CheckingForCriticalUpdates");
  // Two tries, with 1 and then 0 left. If both fail, the message still goes and the start
  // continues.
  for (int32_t left = kCriticalFixDownloadRetries - 1; left >= 0; --left) {
    const auto downloading = downloadManifest();
    const std::exception_ptr error = co_await base::within(life_, downloading);
    if (!error) break;
    JXDebugLog::SplunkLog("Emergency Crash Recovery System encountered exception! Number of Tries Remaining: " +
                              std::to_string(left) + ", Exception Encountered: " + base::describe(error),
                          "", "", JXDebugLog::LogLevel::DEBUG);
  }
  showMessage(std::nullopt);
}

// Replaces the manifest on the device only by a complete one that is not older. If that release's files cannot be
// fetched, the start goes back to the last good one.
base::Task<std::exception_ptr> EmergencyCrashRecoverySystem::downloadManifest() {
  const FileRef hostManifest(config_->CdnFileSystem,
                             DLCFileHelper::TimestampFilename(Manifest::kDefaultOutputFilename, false));
  const ShortTimeouts shortTimeouts(*config_);
  // The thread gets copies and not `this`, so it can finish even if this object is destroyed
  // meanwhile.
  const auto fetchTask = base::Pool::runOnOwnThread([hostManifest, config = config_]() -> std::exception_ptr {
    try {
      ManifestLoader_Zip loader(config, FileRef(config->PersistentDataFileSystem, Manifest::kDefaultOutputFilename));
      loader.PrimaryFileRefs.push_back(hostManifest);
      loader.RequireManifestAppVersion = config->AppVersion;
      std::optional<FileRef> from;
      loader.Load(true, &from);
      // A manifest from the host counts as success even if errors were noted on the way. One from
      // elsewhere does so only without errors; otherwise the last error is returned and leads to
      // the next try.
      return from == hostManifest || loader.Exceptions.empty() ? nullptr : loader.Exceptions.back();
    } catch (...) {
      return std::current_exception();
    }
  });
  const std::exception_ptr error = co_await base::within(life_, fetchTask);
  TrackPerformance("DLC_manifest", "fetch", 1);
  co_return error;
}

void EmergencyCrashRecoverySystem::OnGameDidLoad() {
  if (hasFinished_) return;
  TrackPerformance("DLC_checkpoint", "complete", 1);
  recordGoodStart();
}

void EmergencyCrashRecoverySystem::OnGameLoadBlocked() {
  if (!hasFinished_) recordGoodStart();
}

void EmergencyCrashRecoverySystem::OnGameLeft() {
  if (std::exchange(hasFinished_, true)) return;
  Releases.Abandon();
  // Takes back only this start: a count of 3 becomes 2. At 0 the count could not be raised, so
  // there is nothing to take back.
  if (startCount_ > 0) setCount(startCount_ - 1);  // earlier crashes still count
}

void EmergencyCrashRecoverySystem::recordGoodStart() {
  hasFinished_ = true;
  Releases.Pass();
  setCount(0);
}

void EmergencyCrashRecoverySystem::setCount(int32_t starts) const {
  try {
    CrashCounter.Clear();
    // Rebuilds the number by counting up from zero, so 2 means one Clear() and two increments.
    for (int32_t i = 0; i < starts; ++i) CrashCounter.Increment();
  } catch (const std::exception&) {
    JXCrashReportingManager::LogHandledException(std::current_exception());
  }
}

std::string DLCFileHelper::TimestampFilename(const std::string& filename, bool useHoursInsteadOfTicks) {
  constexpr int64_t kTicksPerHour = 36'000'000'000;
  const int64_t ticks = base::utcNow().ticks;
  // With hours, the division gives the same name for a whole hour, so a cache can answer within
  // it; with ticks, the name changes from call to call.
  return filename + "?t=" + std::to_string(useHoursInsteadOfTicks ? ticks / kTicksPerHour : ticks);
}

}  // namespace game
