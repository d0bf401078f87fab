// Which version of each file is loaded, and how many users it has. Only one version at a time: a newer one can be
// acquired once all users have released the older one. Any thread.
#pragma once

#include <mutex>
#include <unordered_map>

#include "sdk/content/loggers.h"
#include "sdk/content/manifest.h"

namespace sdk::content {

enum class AcquireResult {
  Success_RefCountIsOne,  // load it now
  Success_RefCountIsGreaterThanOne,
  AlreadyAcquiredByThisBatchEntry,
  AlreadyAcquiredWithADifferentHash
};
enum class ReleaseResult {
  Success_RefCountIsZero,  // unload it now
  Success_RefCountIsGreaterThanZero,
  NotAcquired,
  NotAcquiredByThisBatchEntry,
  NotAcquiredWithThisHash,
  ReleasedTooManyTimes
};

class ActiveFileTable {
 public:
  explicit ActiveFileTable(LoggerPtr logger) : logger_(std::move(logger)) {}
  AcquireResult TryAcquire(const ManifestFile& file);
  ReleaseResult TryRelease(const ManifestFile& file);

 private:
  struct Entry {
    base::OptText Hash;
    int32_t RefCount = 0;
  };
  const LoggerPtr logger_;
  std::mutex lock_;
  std::unordered_map<std::string, Entry> entries_;
};

}  // namespace sdk::content
