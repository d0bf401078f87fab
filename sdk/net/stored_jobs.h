// Shared by the storages of unsent jobs.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "base/error/error.h"
#include "sdk/core/preconditions.h"
#include "sdk/tasks/job_storage.h"

namespace sdk {

// Batch numbers from 0 to `highest`, then from 0 again; skips those of batches that are still being sent, unless all
// are.
class BatchIds {
 public:
  int Current() const { return currentBatch_; }
  int Next(int highest) {
    const int endedBatch = currentBatch_;
    openBatches_.insert(endedBatch);
    const auto after = [highest](int id) { return id >= highest ? 0 : id + 1; };
    currentBatch_ = after(endedBatch);
    for (int tried = 0; openBatches_.contains(currentBatch_) && tried <= highest; ++tried)
      currentBatch_ = after(currentBatch_);
    if (openBatches_.contains(currentBatch_)) currentBatch_ = after(endedBatch);
    openBatches_.erase(currentBatch_);
    return endedBatch;
  }
  void End(int id) { openBatches_.erase(id); }

 private:
  int currentBatch_ = 0;
  std::set<int> openBatches_;
};

// Reads "data,additional"; both may contain commas, so the last one separates them.
template <class T>
T ReadStoredJob(IJobSerializer<T>& serializer, std::string_view line) {
  const size_t comma = line.rfind(',');
  if (comma == std::string_view::npos) throw base::BadFormat("A stored job has two parts.");
  return serializer.Deserialize(line.substr(0, comma), line.substr(comma + 1));
}

template <class T>
bool IsValidJob(const T& job, const char* condition) {
  if constexpr (requires { job == T(); }) {
    return static_cast<bool>(Preconditions::False(job == T(), condition));
  } else {
    return true;
  }
}

}  // namespace sdk
