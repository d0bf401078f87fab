/*
 * Hands the files of batches to worker threads and keeps count of them until they come back. Each
 * dequeued item has to return once to its own single queue, through InterruptWorkItem or
 * MarkWorkItemComplete, or inProgress_ never gets back to 0. A stop is signalled through a control
 * handle that the items in progress share. The multi-batch queue holds one single queue per batch,
 * sorted by urgency, and asks them in turn.
 */
#include "sdk/content/work_queue.h"

#include <algorithm>

namespace sdk::content {

SingleBatchWorkQueue::SingleBatchWorkQueue(LoggerPtr logger, BatchPtr batch)
    : Batch(batch ? std::move(batch) : throw base::NoObject("batch")), logger_(std::move(logger)) {
  for (const auto& entry : Batch->Entries()) waiting_.push_back(entry.get());
  if (!waiting_.empty()) return;
  Warn(logger_, "SingleBatchWorkQueue was created for an empty batch: {0}", Batch->Name);
  // No item will ever come back through MarkWorkItemComplete, so an empty batch is completed here.
  Batch->MarkComplete();
}

bool SingleBatchWorkQueue::AreWorkItemsBusy() const {
  const std::lock_guard guard(lock_);
  return inProgress_ > 0;
}

bool SingleBatchWorkQueue::HasWorkItemsAvailable() const {
  const std::lock_guard guard(lock_);
  return !waiting_.empty();
}

WorkQueueItem SingleBatchWorkQueue::DequeueWorkItem() {
  const std::lock_guard guard(lock_);
  if (waiting_.empty()) return {};
  BatchEntry* entry = waiting_.front();
  waiting_.pop_front();
  ++inProgress_;
  return {Batch, entry, shared_from_this(), control_};
}

void SingleBatchWorkQueue::stopAll(AsyncControlState state) {
  Trace(logger_, "SingleBatchWorkQueue {0} all work on batch: {1}",
        state == AsyncControlState::Suspend ? "interrupting" : "cancelling", Batch->Name);
  const std::lock_guard guard(lock_);
  control_->State.store(state, std::memory_order_release);
  // Items already handed out keep the old handle and see the stop. Files dequeued from now on,
  // requeued ones included, get a fresh one and can run.
  control_ = std::make_shared<AsyncControlHandle>();
}

void SingleBatchWorkQueue::InterruptWorkItem(const WorkQueueItem& item) {
  const std::lock_guard guard(lock_);
  --inProgress_;
  waiting_.push_back(item.BatchEntry);
}

void SingleBatchWorkQueue::MarkWorkItemComplete(const WorkQueueItem& item) {
  const std::lock_guard guard(lock_);
  // Clearing first lets the count below end the batch early: with two files in progress, the first
  // failure empties waiting_ and leaves 1, and the other file's return makes 0.
  if (Batch->EndsWithFirstError && item.BatchEntry->State() == BatchEntryState::FailedToFetch) waiting_.clear();
  if (--inProgress_ == 0 && waiting_.empty()) Batch->MarkComplete();
}

bool MultiBatchWorkQueue::AddBatch(const BatchPtr& batch) {
  // Throws for a null batch, before anything below uses it.
  const auto queue = std::make_shared<SingleBatchWorkQueue>(logger_, batch);
  const std::lock_guard guard(lock_);
  Trace(logger_, "Batch added: {0} with priority: {1}", batch->Name, batch->Priority());
  std::erase_if(entries_, [](const Entry& entry) { return entry.queue->Batch->Complete(); });
  entries_.push_back({queue, batch->PriorityChanged.on([this](const Batch& changed) {
                        const std::lock_guard guard(lock_);
                        reprioritize(changed.Priority());
                      })});
  return reprioritize(batch->Priority());
}

bool MultiBatchWorkQueue::reprioritize(int32_t priority) {
  Trace(logger_, "Sorting batches by priority...");
  // Stable, so batches of equal priority keep their relative order. With 5, 3, 3 and a new 4 the
  // order becomes 5, 4, 3, 3, and both 3s are interrupted.
  std::stable_sort(entries_.begin(), entries_.end(), [](const Entry& a, const Entry& b) {
    return a.queue->Batch->Priority() > b.queue->Batch->Priority();
  });
  bool hasInterrupted = false;
  for (const Entry& entry : entries_) {
    const Batch& batch = *entry.queue->Batch;
    Trace(logger_, "Sorted: {0}", batch.Name);
    if (batch.Priority() >= priority) continue;
    Trace(logger_, "Reprioritizing work on batch {0} ({1} < {2}).", batch.Name, batch.Priority(), priority);
    entry.queue->InterruptAllWorkItems();
    hasInterrupted = true;
  }
  return hasInterrupted;
}

bool MultiBatchWorkQueue::AreWorkItemsBusy() const {
  const std::lock_guard guard(lock_);
  return std::any_of(entries_.begin(), entries_.end(), [](const Entry& e) { return e.queue->AreWorkItemsBusy(); });
}

bool MultiBatchWorkQueue::HasWorkItemsAvailable() const {
  const std::lock_guard guard(lock_);
  return std::any_of(entries_.begin(), entries_.end(), [](const Entry& e) { return e.queue->HasWorkItemsAvailable(); });
}

WorkQueueItem MultiBatchWorkQueue::DequeueWorkItem() {
  const std::lock_guard guard(lock_);
  for (const Entry& entry : entries_) {
    // A batch with no waiting files yields an empty item, so threads move on to less urgent
    // batches while its last files are still in progress.
    if (WorkQueueItem item = entry.queue->DequeueWorkItem()) return item;
  }
  return {};
}

void MultiBatchWorkQueue::InterruptAllWorkItems() {
  const std::lock_guard guard(lock_);
  for (const Entry& entry : entries_) entry.queue->InterruptAllWorkItems();
}

void MultiBatchWorkQueue::CancelAllWorkItems() {
  const std::lock_guard guard(lock_);
  for (const Entry& entry : entries_) entry.queue->CancelAllWorkItems();
}

}  // namespace sdk::content
