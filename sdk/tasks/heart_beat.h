// A repeating event to drive periodic work.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "base/tasks/clock.h"

namespace sdk {

class ThreadDispatcherBase;

class IHeartBeat {
 public:
  virtual ~IHeartBeat() = default;
  base::Event<> HeartBeat;
};

// Ticks when its owner calls `Pump`; on the main thread that is once per frame.
class ManualHeartBeat : public IHeartBeat {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ManualHeartBeat";
  void Pump();  // an exception of a handler is logged and skips the remaining ones
};

// Ticks immediately and then at a fixed period, on a dispatcher, until it is destroyed.
class TimerHeartBeat : public IHeartBeat {
 public:
  static std::shared_ptr<TimerHeartBeat> Start(std::weak_ptr<ThreadDispatcherBase> threadDispatcher,
                                               base::TimeSpan delay);

 private:
  base::Timer first_, timer_;
};

}  // namespace sdk
