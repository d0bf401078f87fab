/*
 * Couples one shared queue to a fixed set of fetch threads. Batches may be added before Start and
 * wait in the queue until then; afterwards each new batch wakes all threads. hasStarted_ has no
 * lock, so AddBatch, Start and Stop must not run at the same time.
 */
#include "sdk/content/batch_prioritization_system.h"

namespace sdk::content {

void BatchPrioritizationSystem::wake() {
  for (const auto& thread : threads_) thread->DoWork(queue_);
}

bool BatchPrioritizationSystem::AddBatch(const BatchPtr& batch) {
  // A running thread can take the batch as soon as it is queued, so it is marked first.
  batch->MarkPending();
  const bool hasInterrupted = queue_->AddBatch(batch);
  if (hasStarted_) wake();
  return hasInterrupted;
}

void BatchPrioritizationSystem::Start() {
  hasStarted_ = true;
  Trace(logger_, "BatchPrioritizationSystem starting.");
  if (queue_->HasWorkItemsAvailable()) wake();
}

bool BatchPrioritizationSystem::Stop(int32_t waitTimeForThreadExitInMilliseconds) {
  if (!std::exchange(hasStarted_, false)) {
    Trace(logger_, "BatchPrioritizationSystem already stopped.");
    return true;
  }
  Trace(logger_, "BatchPrioritizationSystem stopping.");
  // All threads are told to stop before the first wait, and they share one deadline: with 1000 ms,
  // a first thread that takes 700 ms leaves 0.3 s for the second.
  for (const auto& thread : threads_) thread->Stop();
  const base::TimeSpan startedAt = base::steadyNow();
  bool haveAllStopped = true;
  for (const auto& thread : threads_) {
    const double secondsPassed = (base::steadyNow() - startedAt).totalSeconds();
    haveAllStopped &= thread->WaitForExit(std::max(0.0, waitTimeForThreadExitInMilliseconds / 1000.0 - secondsPassed));
  }
  Trace(logger_, "BatchPrioritizationSystem {0}.",
        haveAllStopped ? "stopped successfully" : "timed out while stopping");
  return haveAllStopped;
}

}  // namespace sdk::content
