// Recovers from starts that never finish, as damaged or broken content may be the cause. Each start is counted until it
// succeeds. From the second start in a row on, stored files are checked by more than their size; from the third on, a
// release that has never worked here is no longer used; from the fourth on, the newest manifest is fetched before
// anything else, so that a fixed release reaches a device that cannot get far enough to ask for it.
#pragma once

#include "base/tasks/life.h"
#include "game/shell/content/content_config.h"
#include "game/shell/content/release_trials.h"
#include "sdk/content/crash_counter.h"

namespace game {

class EmergencyCrashRecoverySystem {
 public:
  static constexpr int32_t kConsistencyCheckingThreshold = 1, kCriticalFixesCheckingThreshold = 4;
  static constexpr int32_t kCriticalFixDownloadRetries = 2;

  explicit EmergencyCrashRecoverySystem(TavrinMatchDlcConfigPtr config);
  const sdk::content::CrashCounter CrashCounter;
  ReleaseTrials Releases;

  // Call it first in a start. `showMessage` gets a text's key, and null when the message can go; without the callback
  // nothing is fetched.
  base::Task<> CheckForTooManyCrashes(std::function<void(const base::OptText&)> showMessage);
  void OnGameDidLoad();      // the start has succeeded
  void OnGameLoadBlocked();  // a gate has stopped the start, which is not a crash
  void OnGameLeft();         // the player has left; before the start has succeeded, this is not a crash either

 private:
  base::Task<std::exception_ptr> downloadManifest();
  void recordGoodStart();
  void setCount(int32_t starts) const;
  const TavrinMatchDlcConfigPtr config_;
  bool hasFinished_ = false;
  int32_t startCount_ = 0;  // in a row, with this one
  base::Life life_;
};

struct DLCFileHelper {
  // "manifest.zip?t=…": the number makes intermediate caches ask again, each hour or each time.
  static std::string TimestampFilename(const std::string& filename, bool useHoursInsteadOfTicks);
};

}  // namespace game
