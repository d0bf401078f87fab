#pragma once

#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

// Runs actions one after another on a thread of its own: file work that must keep its order. With `maxCapacity` actions
// waiting or running, the next caller blocks. An action may send further ones; they run inside the call.
class SingleThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.SingleThreadDispatcher";
  explicit SingleThreadDispatcher(int maxCapacity);
  ~SingleThreadDispatcher() override;

  int Count() const;    // 1 while something is queued or running
  void WaitToFinish();  // for all that was queued before; from its own actions it does not wait

 private:
  struct Core;
  void invoke(base::Job action) override;
  void dispose() override { WaitToFinish(); }
  const std::shared_ptr<Core> core_;
};

}  // namespace sdk
