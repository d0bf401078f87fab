// Runs asynchronous work one piece at a time, in the order of the calls.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "base/data/type_name.h"
#include "sdk/tasks/task.h"

namespace sdk {

namespace detail {

// Starts the next piece of work when the previous one has ended; work that ends immediately does not nest calls.
class WorkLine : public std::enable_shared_from_this<WorkLine> {
 public:
  explicit WorkLine(std::function<void()> becameIdle = nullptr) : becameIdle_(std::move(becameIdle)) {}
  void add(base::Job work);  // starts nothing yet
  void go();                 // starts the first unless one is running
  void ended();              // each piece of work must call this once
  bool idle();
  void drop();  // waiting and later work never runs

  // `creator` starts the work and returns its task; the result ends like that task.
  template <class F>
  auto enqueue(F creator) {
    using U = typename std::invoke_result_t<F&>::Value;
    TaskSource<U> source;
    const Task<U> result = source.task();
    add([source, creator = std::move(creator), line = shared_from_this()]() mutable {
      Task<U> work;
      try {
        work = creator();
        if (!work) throw base::NoObject("No task was created.");
      } catch (...) {
        work = base::faulted<U>(std::current_exception());
      }
      // An abandoned task never ends, but its callbacks are destroyed: the destructor then lets the queue continue.
      struct Turn {
        std::shared_ptr<WorkLine> line;
        explicit Turn(std::shared_ptr<WorkLine> line) : line(std::move(line)) {}
        Turn(const Turn&) = delete;
        void end() {
          if (const auto taken = std::move(line)) taken->ended();
        }
        ~Turn() { end(); }
      };
      source.follow(work);  // callers continue before the next work starts
      work.onEnd([turn = std::make_shared<Turn>(line)] { turn->end(); });
    });
    return result;
  }

 private:
  const std::function<void()> becameIdle_;
  std::mutex lock_;
  std::deque<base::Job> waiting_;
  bool running_ = false, starting_ = false, endedMeanwhile_ = false, dropped_ = false;
};

}  // namespace detail

// Runs creators with the same id one after another; refuses new ids above the limit.
class ExclusiveTasks {
 public:
  static constexpr size_t kMaxLines = 256;
  template <class F>
  static auto Run(F taskCreator, const std::string& id) {
    using U = typename std::invoke_result_t<F&>::Value;
    Task<U> result;
    const auto line = lineFor(id, [&](detail::WorkLine& line) { result = line.enqueue(std::move(taskCreator)); });
    if (!line)
      return base::faulted<U>(base::BadOperation("Too many exclusive tasks are created " + std::to_string(kMaxLines)));
    line->go();
    return result;
  }

 private:
  static std::shared_ptr<detail::WorkLine> lineFor(const std::string& id,
                                                   const std::function<void(detail::WorkLine&)>& add);
  static void forgetIdle(const std::string& id);
};

}  // namespace sdk
