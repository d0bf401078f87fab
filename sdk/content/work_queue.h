// The files that the fetch threads work through: each batch in order, the batches by priority. Any thread.
#pragma once

#include <deque>
#include <mutex>

#include "sdk/content/batch.h"

namespace sdk::content {

class SingleBatchWorkQueue;

// A file that a thread is working on. It must be handed back to its queue, done or not.
struct WorkQueueItem {
  BatchPtr Batch;
  content::BatchEntry* BatchEntry = nullptr;
  std::shared_ptr<SingleBatchWorkQueue> Queue;
  std::shared_ptr<content::AsyncControlHandle> AsyncControlHandle;
  explicit operator bool() const { return BatchEntry != nullptr; }
};

class IWorkQueue {
 public:
  virtual ~IWorkQueue() = default;
  virtual bool AreWorkItemsBusy() const = 0;
  virtual bool HasWorkItemsAvailable() const = 0;
  virtual WorkQueueItem DequeueWorkItem() = 0;  // empty if no file is waiting
  // Both stop the work in progress. Interrupted files are queued again, cancelled ones have failed.
  virtual void InterruptAllWorkItems() = 0;
  virtual void CancelAllWorkItems() = 0;
};

class SingleBatchWorkQueue final : public IWorkQueue, public std::enable_shared_from_this<SingleBatchWorkQueue> {
 public:
  SingleBatchWorkQueue(LoggerPtr logger, BatchPtr batch);  // an empty batch is complete at once
  const BatchPtr Batch;

  bool AreWorkItemsBusy() const override;
  bool HasWorkItemsAvailable() const override;
  WorkQueueItem DequeueWorkItem() override;
  void InterruptAllWorkItems() override { stopAll(AsyncControlState::Suspend); }
  void CancelAllWorkItems() override { stopAll(AsyncControlState::Cancel); }
  void InterruptWorkItem(const WorkQueueItem& item);     // queues it again, behind the others
  void MarkWorkItemComplete(const WorkQueueItem& item);  // the last one completes the batch

 private:
  void stopAll(AsyncControlState state);
  const LoggerPtr logger_;
  mutable std::mutex lock_;
  std::deque<BatchEntry*> waiting_;
  int32_t inProgress_ = 0;
  std::shared_ptr<AsyncControlHandle> control_ = std::make_shared<AsyncControlHandle>();
};

class MultiBatchWorkQueue final : public IWorkQueue {
 public:
  explicit MultiBatchWorkQueue(LoggerPtr logger) : logger_(std::move(logger)) {}
  bool AddBatch(const BatchPtr& batch);  // true if a less urgent batch had to stop

  bool AreWorkItemsBusy() const override;
  bool HasWorkItemsAvailable() const override;
  WorkQueueItem DequeueWorkItem() override;
  void InterruptAllWorkItems() override;
  void CancelAllWorkItems() override;

 private:
  struct Entry {
    std::shared_ptr<SingleBatchWorkQueue> queue;
    base::Subscription prioritySubscription;
  };
  bool reprioritize(int32_t priority);  // needs the lock
  const LoggerPtr logger_;
  mutable std::mutex lock_;     // locked before the lock of a single queue
  std::vector<Entry> entries_;  // the most urgent first
};

}  // namespace sdk::content
