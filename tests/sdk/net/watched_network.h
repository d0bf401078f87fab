// A network whose requests, time and frames are controlled by the test; it records what a status reports.
#pragma once

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "sdk/net/net_status.h"
#include "tests/kit/wait.h"
#include "tests/sdk/net/fake_transfer.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {

class WatchedNetwork : public testing::Test {
 protected:
  WatchedNetwork() { web->CreateKilnWebRequestProxy = transfers.factory(); }
  void frame(double seconds = 0) {
    clock->advance(seconds);
    dispatcher->Update();
  }
  void listen(NetStatusBase& status) {
    const auto note = [this](base::Event<>& event, const char* name) {
      heard += event.on([this, name] { events += name; });
    };
    note(status.ConnectionUpdated, "updated ");
    note(status.FirstCheckPerformed, "first ");
    note(status.WentOnline, "online ");
    note(status.WentOffline, "offline ");
    note(status.StatusChanged, "changed ");
  }
  std::string take() { return std::exchange(events, {}); }
  std::shared_ptr<const NetSettings> settings(const std::string& host, int port) {
    auto result = std::make_shared<NetSettings>();
    result->ActiveCheckUrl = host;
    result->ActiveCheckPort = port;
    return result;
  }
  // Sockets may answer at any time.
  template <class F>
  void until(F&& reached, kit::Place place = kit::Place::current()) {
    kit::waitUntil(
        reached, [&] { dispatcher->Update(); }, place);
  }

  LogRecorder log;
  std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  base::Hold usesClock = base::useClock(clock);
  FakeTransfers transfers;
  std::shared_ptr<FrameThreadDispatcher> dispatcher = std::make_shared<FrameThreadDispatcher>();
  std::shared_ptr<KilnWebClient> web =
      std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), dispatcher);
  std::string events;
  base::Subscriptions heard;
};

}  // namespace sdk
