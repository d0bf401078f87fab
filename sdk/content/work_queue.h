// What the fetch threads work through: the files of each batch in order, the batches by priority. Any thread.
#pragma once

#include <deque>
#include <mutex>

#include "sdk/content/batch.h"

namespace sdk::content {

class SingleBatchWorkQueue;

// One file in somebody's hands. It goes back to its queue, done or not.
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
  virtual WorkQueueItem DequeueWorkItem() = 0;  // an empty one when nothing waits
  // Stop what has been handed out; suspended files wait again, cancelled ones have failed.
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
  void InterruptWorkItem(const WorkQueueItem& item);     // takes it back; it waits behind the others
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
  bool AddBatch(const BatchPtr& batch);  // did a less urgent batch have to stop?

  bool AreWorkItemsBusy() const override;
  bool HasWorkItemsAvailable() const override;
  WorkQueueItem DequeueWorkItem() override;
  void InterruptAllWorkItems() override;
  void CancelAllWorkItems() override;

 private:
  struct Entry {
    std::shared_ptr<SingleBatchWorkQueue> queue;
    base::Subscription priorityChanged;
  };
  bool reprioritize(int32_t priority);
  const LoggerPtr logger_;
  mutable std::recursive_mutex lock_;  // taken before that of a single queue
  std::vector<Entry> entries_;         // the most urgent first
};

}  // namespace sdk::content
