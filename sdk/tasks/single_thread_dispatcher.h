#pragma once

#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

// Runs actions in order on its own thread, for example file access. If `maxCapacity` actions are queued or running, the
// next caller blocks. Actions submitted by another action run immediately, inside the call.
class SingleThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.SingleThreadDispatcher";
  explicit SingleThreadDispatcher(int maxCapacity);
  ~SingleThreadDispatcher() override;

  int Count() const;    // 1 if anything is queued or running, else 0
  void WaitToFinish();  // for everything queued before; returns immediately inside its own actions

 private:
  struct Core;
  void invoke(base::Job action) override;
  void dispose() override { WaitToFinish(); }
  const std::shared_ptr<Core> core_;
};

}  // namespace sdk
