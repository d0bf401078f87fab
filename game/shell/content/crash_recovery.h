// A start that never ends may be the fault of damaged or broken content. Each start is counted until it has come
// through. The second in a row trusts no stored file by its size; from the fourth on, the newest manifest is fetched
// before anything else, so that a mended release reaches a device that cannot get far enough to ask for it.
#pragma once

#include "base/tasks/life.h"
#include "game/shell/content/content_config.h"
#include "sdk/content/crash_counter.h"

namespace game {

class EmergencyCrashRecoverySystem {
 public:
  static constexpr int32_t kConsistencyCheckingThreshold = 1, kCriticalFixesCheckingThreshold = 4;
  static constexpr int32_t kCriticalFixDownloadRetries = 2;

  explicit EmergencyCrashRecoverySystem(TavrinMatchDlcConfigPtr config);
  const sdk::content::CrashCounter CrashCounter;

  // First of all in a start. `showMessage` gets the key of a text, and none when that is over; without it nothing can
  // be shown, and nothing is fetched.
  base::Task<> CheckForTooManyCrashes(std::function<void(const base::OptText&)> showMessage);
  void OnGameDidLoad();      // the start has come through
  void OnGameLoadBlocked();  // or stopped at a gate, which is no crash

 private:
  base::Task<std::exception_ptr> downloadManifest();
  void clear();
  const TavrinMatchDlcConfigPtr config_;
  bool done_ = false;
  base::Life life_;
};

struct DLCFileHelper {
  // "manifest.zip?t=…": the number makes intermediate caches ask again, each hour or each time.
  static std::string TimestampFilename(const std::string& filename, bool useHoursInsteadOfTicks);
};

}  // namespace game
