/*
 * Keeps a user count and a hash for each path, and holds the lock from lookup to result, so that
 * of several threads acquiring an unused file just one is told that its count is one. Loading and
 * unloading are left to the caller, who acts on the result.
 */
#include "sdk/content/active_file_table.h"

namespace sdk::content {

AcquireResult ActiveFileTable::TryAcquire(const ManifestFile& file) {
  const std::lock_guard guard(lock_);
  // Creates an entry with count 0 on first use. Entries are never erased, so one release too many
  // gives ReleasedTooManyTimes, not NotAcquired.
  Entry& entry = entries_[file.Path];
  if (entry.RefCount > 0 && entry.Hash != file.Hash) {
    Trace(logger_, "TryAcquire({0}, {1}) -> AlreadyAcquiredWithADifferentHash: {2}", file.Path, file.Hash, entry.Hash);
    return AcquireResult::AlreadyAcquiredWithADifferentHash;
  }
  entry.Hash = file.Hash;
  ++entry.RefCount;
  Trace(logger_, "TryAcquire({0}, {1}) -> RefCount is now {2}", file.Path, file.Hash, entry.RefCount);
  return entry.RefCount == 1 ? AcquireResult::Success_RefCountIsOne : AcquireResult::Success_RefCountIsGreaterThanOne;
}

ReleaseResult ActiveFileTable::TryRelease(const ManifestFile& file) {
  const std::lock_guard guard(lock_);
  const auto found = entries_.find(file.Path);
  if (found == entries_.end()) {
    Trace(logger_, "TryRelease({0}, {1}) -> NotAcquired", file.Path, file.Hash);
    return ReleaseResult::NotAcquired;
  }
  Entry& entry = found->second;
  // Must come before the hash check: at count 0 the hash is cleared, and the comparison would
  // report a wrong hash instead.
  if (entry.RefCount < 1) {
    Trace(logger_, "TryRelease({0}, {1}) -> ReleasedTooManyTimes", file.Path, file.Hash);
    return ReleaseResult::ReleasedTooManyTimes;
  }
  if (entry.Hash != file.Hash) {
    Trace(logger_, "TryRelease({0}, {1}) -> NotAcquiredWithThisHash, hash is currently {2}", file.Path, file.Hash,
          entry.Hash);
    return ReleaseResult::NotAcquiredWithThisHash;
  }
  if (--entry.RefCount == 0) entry.Hash.reset();
  Trace(logger_, "TryRelease({0}, {1}) -> RefCount is now {2}", file.Path, file.Hash, entry.RefCount);
  return entry.RefCount == 0 ? ReleaseResult::Success_RefCountIsZero : ReleaseResult::Success_RefCountIsGreaterThanZero;
}

}  // namespace sdk::content
