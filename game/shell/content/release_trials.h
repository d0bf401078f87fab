// Keeps a bad release from locking the player out. A release is on trial until a start with it has reached the city.
// Until then the last good one stays on the device, with its files. A release that fails twice on trial is put aside
// for some days: starts open another one.
//
//   trials.Begin(*manifest);  // before its files are loaded
//   trials.Pass();            // the player sees the city
//
// Main thread only.
#pragma once

#include <map>
#include <set>

#include "base/text/date.h"
#include "sdk/content/manifest.h"

namespace game {

class ReleaseTrials {
 public:
  static constexpr int32_t kMaxFailures = 2;
  explicit ReleaseTrials(const sdk::content::FileSystemPtr& device);

  const sdk::content::FileRef Current;   // manifest of the release that starts use
  const sdk::content::FileRef LastGood;  // manifest of the last release that passed
  const sdk::content::FileRef Failures;

  // `isLate`: the city was already built from another release. This one can fail now, but passes at the next start.
  void Begin(const sdk::content::Manifest& release, bool isLate = false);
  void Pass();
  void Abandon();                                      // the player left while it loaded: this start does not count
  void Refuse(const sdk::content::Manifest& release);  // puts it aside without a trial
  bool IsOnTrial() const { return !trialHash_.empty(); }
  bool MayFail() const;  // whether it is on trial, and starts would then open another release
  // Hashes of releases that have failed at least that often.
  std::set<std::string> RefusedReleases(int32_t minFailures = kMaxFailures) const;

 private:
  void save() const;
  struct Failed {
    int32_t starts = 0;
    base::Date last;
  };
  void addFailures(const std::string& hash, int32_t starts);
  std::map<std::string, Failed> failures_;  // by hash; includes the start that is running
  std::string trialHash_, trialManifest_;   // hash and stored manifest of the release on trial
  bool isLate_ = false;
};

}  // namespace game
