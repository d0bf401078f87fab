/*
 * Counts the starts of each release that have not yet succeeded, and keeps the counts on the
 * device. Begin adds the running start in advance, so a crash needs no handling of its own to be
 * counted; Pass erases the count and Abandon takes one start back. Begin reads the stored
 * manifest, which must therefore be written before the call. Errors of the file system are logged
 * and do not reach the caller.
 */
#include "game/shell/content/release_trials.h"

#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "game/shell/crash_reporting.h"
#include "sdk/content/manifest_json.h"

namespace game {

using sdk::content::Manifest;

namespace {

constexpr base::TimeSpan kPutAsideFor{3 * base::TimeSpan::kDay};

// A file that cannot be read or written must not stop the start.
template <class F>
void attempt(F&& work) {
  try {
    work();
  } catch (const base::Error&) {
    JXCrashReportingManager::LogHandledException(std::current_exception());
  }
}

}  // namespace

ReleaseTrials::ReleaseTrials(const sdk::content::FileSystemPtr& device)
    : Current(device, Manifest::kDefaultOutputFilename),
      LastGood(device, "lastGoodManifest.zip"),
      Failures(device, "failedStarts.json") {
  attempt([this] {
    if (!Failures.Exists()) return;
    const base::Value counts = base::parseJson(Failures.ReadAll());
    for (const auto& [hash, failed] : counts.asMap()) {
      if (!failed.isList()) continue;  // put aside for good by an older version
      const base::Date last{failed.asList().at(1).asInt()}, now = base::utcNow();
      // Failures from three days ago or earlier are dropped. So are dates in the future, which a
      // clock that was set back would otherwise keep valid for too long.
      if (last <= now && now - last < kPutAsideFor)
        failures_[std::string(std::string_view(hash))] = {static_cast<int32_t>(failed.asList().at(0).asInt()), last};
    }
  });
}

void ReleaseTrials::Begin(const Manifest& release, bool isLate) {
  if (IsOnTrial() && trialHash_ == release.Hash) return;  // a start loads files in two steps
  trialHash_.clear();
  isLate_ = isLate;
  attempt([&] {
    const std::string archive = Current.ReadAll();
    // The same archive has already passed, so it needs no trial.
    if (LastGood.Exists() && LastGood.ReadAll() == archive) return;
    const auto inUse = sdk::content::ManifestUtil::LoadFromZip(std::make_shared<base::MemoryStream>(archive), false);
    if (inUse->Hash != release.Hash) return;  // a full disk kept it from being stored
    trialHash_ = release.Hash.value_or("");
    // Kept in memory because another release may overwrite the file before Pass stores this one as
    // the last good one.
    trialManifest_ = archive;
    addFailures(trialHash_, 1);
  });
}

void ReleaseTrials::Pass() {
  if (!IsOnTrial()) return;
  attempt([this] {
    // A late release did not build the city, so it loses its failures but does not become the last
    // good one. If this write throws, the trial stays open and the start remains counted.
    if (!isLate_) LastGood.FileSystem()->ReplaceFile(LastGood.Path(), trialManifest_, base::Flush::Later);
    failures_.erase(std::exchange(trialHash_, ""));
    save();
  });
}

void ReleaseTrials::Abandon() {
  // A count of 1 becomes 0 and disappears; a count of 2 falls to 1, so the earlier failure
  // remains.
  if (IsOnTrial()) attempt([this] { addFailures(std::exchange(trialHash_, ""), -1); });
}

void ReleaseTrials::Refuse(const Manifest& release) {
  attempt([&] { addFailures(release.Hash.value_or(""), kMaxFailures); });
}

void ReleaseTrials::addFailures(const std::string& hash, int32_t starts) {
  Failed& failed = failures_[hash];
  // The date is renewed with each change, so the days run from the latest one.
  failed = {failed.starts + starts, base::utcNow()};
  if (failed.starts <= 0) failures_.erase(hash);
  save();
}

// One that was put aside is only opened again if there is no other.
bool ReleaseTrials::MayFail() const { return IsOnTrial() && failures_.at(trialHash_).starts <= kMaxFailures; }

std::set<std::string> ReleaseTrials::RefusedReleases(int32_t minFailures) const {
  std::set<std::string> hashes;
  for (const auto& [hash, failed] : failures_) {
    // The running start is included: a release on its second trial start is already listed at a
    // limit of 2.
    if (failed.starts >= minFailures) hashes.insert(hash);
  }
  return hashes;
}

void ReleaseTrials::save() const {
  if (failures_.empty()) {
    if (Failures.Exists()) Failures.Delete();
    return;
  }
  base::Value counts = base::Value::map({});
  // The constructor reads this pair by position, starts first and ticks second.
  for (const auto& [hash, failed] : failures_)
    counts.asMap().set(hash, base::Value::list({int64_t{failed.starts}, failed.last.ticks}));
  Failures.FileSystem()->ReplaceFile(Failures.Path(), base::writeJson(counts), base::Flush::Later);
}

}  // namespace game
