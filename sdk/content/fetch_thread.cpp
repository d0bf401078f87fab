/*
 * Runs the loop that takes items from a queue and downloads them. For each item, the loop first
 * claims the file's path in a set shared by the whole process, then tries to fetch the file and
 * finally frees the path; an item whose path is taken goes back to its queue. lock_ ties the
 * loop's state to the handle of its current item, so that a stop reaches either the running copy
 * or the next look at the queue.
 */
#include "sdk/content/fetch_thread.h"

#include <set>

#include "base/tasks/pool.h"

namespace sdk::content {

namespace {

// The files that some fetch thread of this process is working on, by the path of their plain copy.
struct BusyFiles {
  std::mutex lock;
  std::condition_variable released;
  std::set<std::string> paths;
  static BusyFiles& all() {
    static auto* files = new BusyFiles;  // loops may run until the very end of the process
    return *files;
  }
};

const std::string& pathOf(const WorkQueueItem& item) { return item.BatchEntry->UncompressedFileRef.FullPath(); }

}  // namespace

FetchThread::FetchThread(LoggerPtr logger, std::string name, size_t bufferSize)
    : Name(std::move(name)), logger_(std::move(logger)), buffer_(bufferSize, '\0') {}

void FetchThread::DoWork(std::shared_ptr<IWorkQueue> workQueue) {
  {
    const std::lock_guard guard(lock_);
    if (state_ != State::Stopped) return;
    state_ = State::Running;
    // Kept apart from state_, because Stop overwrites that while the loop still runs. It is set
    // before the loop is posted, so a WaitForExit right after DoWork does wait.
    isRunning_ = true;
  }
  base::Pool::postOnOwnThread(
      [self = shared_from_this(), queue = std::move(workQueue)] { self->processQueue(*queue); });
}

void FetchThread::Stop() {
  const std::lock_guard guard(lock_);
  // StreamUtil::Copy sees this after its next read and throws, and tryFile then gives the item
  // back.
  if (currentHandle_) currentHandle_->State.store(AsyncControlState::Suspend, std::memory_order_release);
  state_ = State::StopRequested;
}

bool FetchThread::WaitForExit(double seconds) {
  std::unique_lock guard(lock_);
  return exitCondition_.wait_for(guard, std::chrono::duration<double>(seconds), [this] { return !isRunning_; });
}

// Finding nothing to do and stopping is one step: work that is offered afterwards starts a new loop.
WorkQueueItem FetchThread::takeItem(IWorkQueue& queue) {
  const std::lock_guard guard(lock_);
  const bool isStopRequested = state_ == State::StopRequested;
  WorkQueueItem item = isStopRequested ? WorkQueueItem() : queue.DequeueWorkItem();
  currentHandle_ = item.AsyncControlHandle;
  if (!item) {
    Trace(logger_, "{0}: Stopping due to {1}.", Name, isStopRequested ? "request" : "empty work queue");
    state_ = State::Stopped;
    isRunning_ = false;
    exitCondition_.notify_all();
  }
  return item;
}

void FetchThread::processQueue(IWorkQueue& queue) {
  ThreadedLogger::CurrentLoggingKey() = this;
  Trace(logger_, "{0}: Started.", Name);
  while (const WorkQueueItem item = takeItem(queue)) {
    if (!takeFile(item)) continue;
    Trace(logger_, "{0}: Beginning work on Batch: {1}, File: {2}", Name, item.Batch->Name, item.BatchEntry->File.Path);
    try {
      tryFile(item);
    } catch (...) {  // no batch may wait for ever
      Error(logger_, "{0}: Encountered an uncaught exception; {1}", Name, base::describe(std::current_exception()));
    }
    // Runs after errors, too; a path left in the set would block this file for every thread.
    releaseFile(item);
  }
  ThreadedLogger::CurrentLoggingKey() = nullptr;
}

void FetchThread::Fetch(BatchEntry& entry, const StreamCopyArgs& args) {
  BatchEntryFetcher(*entry.Config(), entry).Fetch(args);
}

// Only a suspended item goes back to the queue; any other end, even after the last failed try,
// marks it complete. A bad hash shows up as a state instead of an exception and is retried as
// well. A missing source is not retried.
void FetchThread::tryFile(const WorkQueueItem& item) {
  const StreamCopyArgs args{buffer_, item.AsyncControlHandle.get()};
  for (int32_t left = NumRetriesPerFile; left > 0;) {
    --left;
    try {
      Fetch(*item.BatchEntry, args);
      if (item.BatchEntry->State() != BatchEntryState::FailedToFetch) break;
    } catch (const AsyncControlException& stopped) {
      Trace(logger_, "{0}: RetryLoopForEntry exiting early due to AsyncControlState.{1}", Name,
            base::nameOf(stopped.State));
      if (stopped.State == AsyncControlState::Suspend) return item.Queue->InterruptWorkItem(item);
      break;
    } catch (const NoDataSourceException&) {
      break;
    } catch (...) {
      Trace(logger_, "RetryLoopForEntry: Retries left: {0}", left);
    }
  }
  item.Queue->MarkWorkItemComplete(item);
}

// The item goes back to its queue before the wait, so it is not held up here. The busy lock is
// held from the failed insert to the wait, so no release is missed. Waits that time out grow from
// 1 to 10, 100 and 1000 ms and stay there; a release or a claimed file sets them back to 1.
bool FetchThread::takeFile(const WorkQueueItem& item) {
  BusyFiles& busy = BusyFiles::all();
  std::unique_lock guard(busy.lock);
  if (busy.paths.insert(pathOf(item)).second) {
    busyWaitMilliseconds_ = 1;
    return true;
  }
  Trace(logger_,
        "{0}: Batch: {1}, File: {2}'s file is in use by another thread; looking for something else to work on.", Name,
        item.Batch->Name, item.BatchEntry->File.Path);
  item.Queue->InterruptWorkItem(item);
  const auto wait = std::chrono::milliseconds(busyWaitMilliseconds_);
  const bool wasReleased = busy.released.wait_for(guard, wait) == std::cv_status::no_timeout;
  busyWaitMilliseconds_ = wasReleased ? 1 : std::min(busyWaitMilliseconds_ * 10, 1000);
  return false;
}

void FetchThread::releaseFile(const WorkQueueItem& item) {
  BusyFiles& busy = BusyFiles::all();
  {
    const std::lock_guard guard(busy.lock);
    busy.paths.erase(pathOf(item));
  }
  busy.released.notify_all();
  // lock_ is taken only after the busy lock is free, so this thread never holds the two together.
  const std::lock_guard guard(lock_);
  currentHandle_ = nullptr;
}

}  // namespace sdk::content
