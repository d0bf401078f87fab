// Fetches the files of a work queue, one after another, each up to three times. The loop has a thread only while there
// is work. It owns what it uses, so it may outlive the code that started it.
#pragma once

#include <condition_variable>

#include "sdk/content/batch_entry_fetcher.h"
#include "sdk/content/work_queue.h"

namespace sdk::content {

class FetchThread : public std::enable_shared_from_this<FetchThread> {
 public:
  FetchThread(LoggerPtr logger, std::string name, size_t bufferSize);
  virtual ~FetchThread() = default;
  const std::string Name;
  int32_t NumRetriesPerFile = 3;  // tries, the first included

  void DoWork(std::shared_ptr<IWorkQueue> workQueue);  // does nothing if a loop is running or was stopped
  void Stop();                                         // returns the current file to its queue
  bool WaitForExit(double seconds);                    // false: it still runs

 protected:
  virtual void Fetch(BatchEntry& entry, const StreamCopyArgs& args);

 private:
  enum class State { Running, StopRequested, Stopped };
  WorkQueueItem takeItem(IWorkQueue& queue);
  void processQueue(IWorkQueue& queue);
  void tryFile(const WorkQueueItem& item);
  bool takeFile(const WorkQueueItem& item);
  void releaseFile(const WorkQueueItem& item);

  const LoggerPtr logger_;
  std::string buffer_;
  std::mutex lock_;  // lock it before the queues' locks
  std::condition_variable exitCondition_;
  State state_ = State::Stopped;
  bool isRunning_ = false;
  std::shared_ptr<AsyncControlHandle> currentHandle_;
  int32_t busyWaitMilliseconds_ = 1;
};

}  // namespace sdk::content
