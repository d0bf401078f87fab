#include "sdk/content/batch_prioritization_system.h"

namespace sdk::content {

void BatchPrioritizationSystem::wake() {
  for (const auto& thread : threads_) thread->DoWork(queue_);
}

bool BatchPrioritizationSystem::AddBatch(const BatchPtr& batch) {
  batch->MarkPending();
  const bool interrupted = queue_->AddBatch(batch);
  if (started_) wake();
  return interrupted;
}

void BatchPrioritizationSystem::Start() {
  started_ = true;
  Trace(logger_, "BatchPrioritizationSystem starting.");
  if (queue_->HasWorkItemsAvailable()) wake();
}

bool BatchPrioritizationSystem::Stop(int32_t waitTimeForThreadExitInMilliseconds) {
  if (!std::exchange(started_, false)) {
    Trace(logger_, "BatchPrioritizationSystem already stopped.");
    return true;
  }
  Trace(logger_, "BatchPrioritizationSystem stopping.");
  for (const auto& thread : threads_) thread->Stop();
  const base::TimeSpan start = base::steadyNow();
  bool all = true;
  for (const auto& thread : threads_) {
    const double secondsPassed = (base::steadyNow() - start).totalSeconds();
    all &= thread->WaitForExit(std::max(0.0, waitTimeForThreadExitInMilliseconds / 1000.0 - secondsPassed));
  }
  Trace(logger_, "BatchPrioritizationSystem {0}.", all ? "stopped successfully" : "timed out while stopping");
  return all;
}

}  // namespace sdk::content
