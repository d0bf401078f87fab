// A repeating tick that others hang their work on.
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

// Ticks when its owner says so; the main thread's once a frame.
class ManualHeartBeat : public IHeartBeat {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ManualHeartBeat";
  void Pump();  // a handler that throws ends this round and is logged
};

// Ticks at once and then at a fixed period, on a dispatcher, until it goes.
class TimerHeartBeat : public IHeartBeat {
 public:
  static std::shared_ptr<TimerHeartBeat> Start(std::weak_ptr<ThreadDispatcherBase> threadDispatcher,
                                               base::TimeSpan delay);

 private:
  base::Timer first_, timer_;
};

}  // namespace sdk
