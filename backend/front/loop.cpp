/*
 * Runs one io_context on one thread. Jobs arrive through post and after, while call also waits for
 * its work and passes on its exception. Stopping ends the thread without running what is still
 * queued.
 */
#include "backend/front/loop.h"

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <future>
#include <thread>

#include "backend/front/report.h"
#include "base/error/error.h"

namespace backend {

namespace asio = boost::asio;

struct Loop::State {
  asio::io_context context{1};
  // Without this guard, run() would return as soon as nothing is waiting, and the thread would
  // end.
  asio::executor_work_guard<asio::io_context::executor_type> work{context.get_executor()};
  std::thread thread;

  void run() {
    for (;;) {
      try {
        context.run();
        return;
      } catch (...) {  // one faulty call must not end the service for all
        report(base::describe(std::current_exception()));
      }
    }
  }
};

Loop::Loop() : state_(std::make_unique<State>()) {
  // The raw pointer stays valid because the destructor joins the thread before state_ is freed.
  state_->thread = std::thread([state = state_.get()] { state->run(); });
}
Loop::~Loop() { stop(); }

void Loop::stop() {
  state_->context.stop();
  if (state_->thread.joinable()) state_->thread.join();
}

void Loop::post(base::Job job) {
  asio::post(state_->context, [job = std::move(job)]() mutable { job(); });
}

void Loop::after(double seconds, base::Job job) {
  auto timer = std::make_shared<asio::steady_timer>(state_->context);
  timer->expires_after(std::chrono::microseconds(static_cast<int64_t>(seconds * 1e6)));
  // The handler holds the timer, since destroying it would cancel the wait.
  timer->async_wait([timer, job = std::move(job)](const auto& code) mutable {
    if (!code) job();
  });
}

void Loop::call(const std::function<void()>& work) {
  // Waiting on the loop's own thread would block the very thread that has to run the task.
  if (isCurrent() || !state_->thread.joinable()) return work();  // after the thread has stopped, it is safe to run here
  std::packaged_task<void()> task(work);
  auto future = task.get_future();
  post([&task] { task(); });
  future.get();
}

bool Loop::isCurrent() const { return std::this_thread::get_id() == state_->thread.get_id(); }
asio::io_context& Loop::sockets() { return state_->context; }

}  // namespace backend
