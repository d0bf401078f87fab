// A thread for sockets and timers. All services run on the same one, one call after another, so they need no locks.
#pragma once

#include <functional>
#include <memory>

#include "base/tasks/job.h"

namespace boost::asio {
class io_context;
}

namespace backend {

class Loop {
 public:
  Loop();
  ~Loop();  // ends the thread and drops waiting calls
  Loop(const Loop&) = delete;

  void post(base::Job job);
  void after(double seconds, base::Job job);
  void call(const std::function<void()>& work);  // runs it there and waits; rethrows what it throws
  bool isCurrent() const;
  void stop();  // call before destroying objects that use the thread

  boost::asio::io_context& sockets();  // only for files of this folder

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace backend
