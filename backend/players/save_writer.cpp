/*
 * Hands each save to a queue that up to 16 pool threads empty, while the caller keeps the text and
 * a future for the result. `start` queues a write, and `finish` waits for it and passes on its
 * error. The lock guards only the queue: `unfinished_` is used without it, so calls to one writer
 * must not overlap.
 */
#include "backend/players/save_writer.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "base/tasks/pool.h"

namespace backend {

struct SaveWriter::Queue {
  static constexpr int kMostThreads = 16;
  std::mutex lock;
  std::condition_variable ended;
  struct Waiting {
    sdk::Pid player;
    std::packaged_task<void()> write;
  };
  std::deque<Waiting> writes;
  int threads = 0;

  // A thread ends when nothing is left to write.
  void run() {
    std::unique_lock guard(lock);
    while (!writes.empty()) {
      std::packaged_task<void()> write = std::move(writes.front().write);
      writes.pop_front();
      guard.unlock();
      // Runs unlocked, so that others can write or queue meanwhile. The task keeps an exception
      // for its future, so it does not end this thread.
      write();
      guard.lock();
    }
    // Under the same lock as the check for an empty queue: `start` either adds its write in time
    // for this thread or sees the lower count and starts another.
    --threads;
    ended.notify_all();
  }
};

SaveWriter::SaveWriter() : queue_(std::make_shared<Queue>()) {}

SaveWriter::~SaveWriter() {
  std::unique_lock guard(queue_->lock);
  queue_->writes.clear();
  // The count rises before a thread is posted, so this also waits for threads that have not begun
  // to run.
  queue_->ended.wait(guard, [this] { return queue_->threads == 0; });
}

void SaveWriter::start(sdk::Pid player, std::string save, Write write) {
  if (const auto earlier = unfinished_.find(player); earlier != unfinished_.end()) {
    // An earlier save must be written first, or it could later replace the newer one. If it
    // failed, `get` throws and its entry stays, so `start` throws again until `finish` is called.
    writeNow(player);
    earlier->second.written.get();
  }
  const auto held = std::make_shared<const std::string>(std::move(save));
  std::packaged_task<void()> task([held, write = std::move(write)] { write(*held); });
  unfinished_[player] = {held, task.get_future().share()};
  {
    const std::lock_guard guard(queue_->lock);
    queue_->writes.push_back({player, std::move(task)});
    // The 16 running threads will get to this write, as none ends while the queue has any.
    if (queue_->threads == Queue::kMostThreads) return;
    ++queue_->threads;
  }
  base::Pool::postApart([queue = queue_] { queue->run(); });
}

void SaveWriter::writeNow(sdk::Pid player) {
  std::packaged_task<void()> write;
  {
    const std::lock_guard guard(queue_->lock);
    const auto waiting = std::ranges::find(queue_->writes, player, &Queue::Waiting::player);
    if (waiting == queue_->writes.end()) return;
    // Once taken out under the lock, the write cannot be run by a pool thread as well. It then
    // runs on the caller's thread.
    write = std::move(waiting->write);
    queue_->writes.erase(waiting);
  }
  write();
}

bool SaveWriter::isWriting(sdk::Pid player) const {
  const auto found = unfinished_.find(player);
  return found != unfinished_.end() &&
         found->second.written.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

void SaveWriter::finish(sdk::Pid player) {
  const auto found = unfinished_.find(player);
  if (found == unfinished_.end()) return;
  if (isWriting(player)) writeNow(player);
  found->second.written.wait();
  // The entry goes before `get` can throw, so that a failed save does not block the player's next
  // `start`.
  const std::shared_future<void> written = std::move(found->second.written);
  unfinished_.erase(found);
  written.get();
}

const std::string* SaveWriter::unfinished(sdk::Pid player) const {
  const auto found = unfinished_.find(player);
  // The pointer holds until the player's next `finish` or `start`.
  return found == unfinished_.end() ? nullptr : found->second.save.get();
}

}  // namespace backend
