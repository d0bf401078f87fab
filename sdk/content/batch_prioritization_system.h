// The download scheduler: takes batches and has the fetch threads work on them, the most urgent first.
#pragma once

#include "sdk/content/fetch_thread.h"

namespace sdk::content {

class BatchPrioritizationSystem {
 public:
  BatchPrioritizationSystem(LoggerPtr logger, std::vector<std::shared_ptr<FetchThread>> fetchThreads)
      : logger_(std::move(logger)),
        queue_(std::make_shared<MultiBatchWorkQueue>(logger_)),
        threads_(std::move(fetchThreads)) {}
  ~BatchPrioritizationSystem() { Stop(DisposeWaitTimeInMilliseconds); }
  BatchPrioritizationSystem(const BatchPrioritizationSystem&) = delete;

  int32_t DisposeWaitTimeInMilliseconds = 1000;
  bool AddBatch(const BatchPtr& batch);  // true if a less urgent batch was interrupted
  void Start();
  bool Stop(int32_t waitTimeForThreadExitInMilliseconds);  // for good; false: a thread still runs

 private:
  void wake();
  const LoggerPtr logger_;
  const std::shared_ptr<MultiBatchWorkQueue> queue_;
  const std::vector<std::shared_ptr<FetchThread>> threads_;
  bool hasStarted_ = false;
};

}  // namespace sdk::content
