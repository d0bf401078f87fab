#include "sdk/net/net_status.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "sdk/forms/queued_web_client.h"
#include "tests/kit/tcp_server.h"
#include "tests/kit/wait.h"
#include "tests/sdk/net/fake_transfer.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

class Status : public testing::Test {
 protected:
  Status() { web->CreateKilnWebRequestProxy = transfers.factory(); }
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
    auto made = std::make_shared<NetSettings>();
    made->ActiveCheckUrl = host;
    made->ActiveCheckPort = port;
    return made;
  }
  // Sockets answer when they like.
  template <class F>
  void until(F&& reached) {
    kit::waitUntil(reached, [&] { dispatcher->Update(); });
  }

  LogRecorder log;
  std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  base::Hold held = base::useClock(clock);
  FakeTransfers transfers;
  std::shared_ptr<FrameThreadDispatcher> dispatcher = std::make_shared<FrameThreadDispatcher>();
  std::shared_ptr<KilnWebClient> web =
      std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), dispatcher);
  std::string events;
  base::Subscriptions heard;
};

TEST_F(Status, FollowsTheOutcomeOfRequests) {
  NetStatus status(web, dispatcher, settings("127.0.0.1", 80));
  listen(status);
  const auto send = [&](const std::string& url) {
    web->CreateRequest(WebMethod::Get, url, {})->Send();
    return &transfers.all.back();
  };
  send("file:///a")->end(200);
  frame();
  EXPECT_EQ(take(), "");
  send("http://a/")->end(500);
  transfers.all.back().error = "HTTP/1.1 500 Broken";
  frame();
  EXPECT_EQ(take(), "updated first online changed ");
  auto* late = send("http://a/");
  late->timedOut = true;
  frame();
  EXPECT_EQ(take(), "updated offline changed ");
  EXPECT_FALSE(status.IsOnline());

  auto* slow = send("http://a/");  // 15 s at most: late after 7.5
  frame(7);
  EXPECT_FALSE(status.IsLagging());
  frame(1);
  EXPECT_TRUE(status.IsLagging());
  slow->end(200);
  frame();
  EXPECT_TRUE(status.IsLagging());
  send("http://a/")->end(200);
  frame();
  EXPECT_FALSE(status.IsLagging());
}

TEST_F(Status, ChecksByItselfAgainAndAgain) {
  backend::Loop loop;
  int connections = 0;
  std::optional<kit::TcpServer> server;
  server.emplace(loop, 0, backend::TcpHandlers{.connected = [&](const auto&) { ++connections; }});
  const int port = server->port();
  const auto lookup = [](const std::string& host) {
    EXPECT_EQ(host, "services");
    return base::finished(
        std::vector<base::Address>{{base::AddressKind::V6, "::1"}, {base::AddressKind::V4, "127.0.0.1"}});
  };
  NetStatus status(web, dispatcher, settings("services", port), lookup);
  listen(status);
  const auto first = status.WaitForFirstCheck();
  status.StartPeriodicCheck();
  until([&] { return first.ended(); });
  EXPECT_EQ(take(), "updated first online changed ");
  frame(9.9);
  EXPECT_EQ(take(), "");
  server.reset();
  frame(0.2);
  until([&] { return !status.IsOnline(); });
  EXPECT_EQ(take(), "updated offline changed ");

  // Stopped and started within the pause: one round goes on, not two.
  status.StopPeriodicCheck();
  server.emplace(loop, port, backend::TcpHandlers{});
  status.StartPeriodicCheck();
  until([&] { return status.IsOnline(); });
  take();
  clock->advance(10.1);
  until([&] { return !events.empty(); });
  EXPECT_EQ(take(), "updated ");
  status.ForceFailPeriodicCheck = true;
  clock->advance(10.1);
  until([&] { return !events.empty(); });
  EXPECT_EQ(take(), "updated offline changed ");
  status.Dispose();
  EXPECT_FALSE(status.WaitUntilOnline().value());
}

TEST_F(Status, TellsWhoWaitsForTheNetwork) {
  NetStatus status(web, dispatcher, settings("127.0.0.1", 80));
  std::string told;
  const auto tell = [&](bool online) { told += online ? "online " : "not "; };
  status.RunWhenOnline(tell, base::TimeSpan::exact(5));
  frame(5.1);
  EXPECT_EQ(told, "not ");
  status.RunWhenOnline(tell, base::TimeSpan::exact(5));
  status.AfterFirstCheckPerformed(tell);
  status.SetIsOnline(true);
  EXPECT_EQ(told, "not online online ");
}

TEST_F(Status, KnowsOneNetworkFromAnother) {
  auto kind = ReachabilityKind::LocalArea;
  ReachabilityNetStatus status([&] { return kind; }, settings("", 0), dispatcher);
  std::string gained;
  heard += status.GainedLocalAreaNet.on([&] { gained += "local "; });
  heard += status.GainedCarrierDataNet.on([&] { gained += "carrier "; });
  heard += status.LostReachability.on([&] { gained += "lost "; });
  EXPECT_TRUE(status.GetLatestOnlineStatus());
  EXPECT_EQ(gained, "");
  status.StartPeriodicCheck();
  for (const auto next : {ReachabilityKind::CarrierData, ReachabilityKind::LocalArea, ReachabilityKind::LocalArea,
                          ReachabilityKind::NotReachable}) {
    kind = next;
    frame(10.1);
  }
  EXPECT_EQ(gained, "local carrier local lost ");
  EXPECT_FALSE(status.IsOnline());
}

TEST_F(Status, QueueWaitsForRoomAndNetwork) {
  const auto status = std::make_shared<NetStatus>(web, dispatcher, settings("127.0.0.1", 80));
  auto limits = std::make_shared<NetSettings>();
  limits->MaxConcurrentRequests = 2;
  const auto queue = std::make_shared<QueuedWebClient>(web, status, limits, dispatcher);
  int successes = 0;
  heard += queue->Events().OnSuccess.on([&](const WebRequestEventArgs& args) {
    successes += args.Request->Call.Url == "http://a/" && args.Result->Request == args.Request;
  });
  const auto send = [&] {
    const auto request = queue->CreateRequest(WebMethod::Get, "http://a/", {});
    return std::pair(std::weak_ptr(request), request->Send());
  };
  std::string function;
  const auto first = send();
  queue->QueueDelayedRequest([&](bool failure) { function += failure ? "failed " : "ran "; });
  EXPECT_TRUE(transfers.all.empty());
  frame(5.1);
  EXPECT_EQ(first.second.value().ErrorInfo()->Message,
            "Purging all web requests: No Internet connection after 00:00:05");
  EXPECT_EQ(function, "failed ");
  const auto second = send();
  frame(5.1);
  ASSERT_TRUE(second.second.done()) << "it gives up a second time, too";

  status->SetIsOnline(true);
  auto one = send(), two = send(), three = send(), four = send();
  EXPECT_EQ(transfers.all.size(), 2u);
  three.first.lock()->Dispose();  // whoever waits for it must not wait for ever
  ASSERT_TRUE(three.second.done());
  EXPECT_EQ(three.second.value().ErrorValue().ErrorType, WebError::Canceled);
  transfers.all[0].end(200);
  frame();
  EXPECT_TRUE(one.second.value().IsSuccessful());
  ASSERT_EQ(transfers.all.size(), 3u);
  transfers.all[1].end(200);
  transfers.all[2].end(200);
  frame();
  EXPECT_TRUE(four.second.value().IsSuccessful());
  EXPECT_EQ(successes, 3);
  one = two = three = four = {};
  EXPECT_TRUE(one.first.expired());
  for (int i = 0; i < 2 + 256; ++i) (void)send();
  EXPECT_EQ(send().second.value().ErrorInfo()->Message, "QueuedRequest is overflown");
}

TEST_F(Status, QueueOutlivesBrokenAndImpatientCallers) {
  const auto status = std::make_shared<NetStatus>(web, dispatcher, settings("127.0.0.1", 80));
  auto limits = std::make_shared<NetSettings>();
  limits->MaxConcurrentRequests = 1;
  limits->WebQueueWaitForInternetTimeoutTimeSpan = {};
  const auto queue = std::make_shared<QueuedWebClient>(web, status, limits, dispatcher);
  status->SetIsOnline(true);
  queue->RewriteHook() = [](auto&) { throw base::Error("no key"); };
  EXPECT_EQ(queue->CreateRequest(WebMethod::Get, "http://a/", {})->Send().errors().size(), 1u);
  queue->RewriteHook() = {};
  const auto next = queue->CreateRequest(WebMethod::Get, "http://a/", {});
  const auto sent = next->Send();
  EXPECT_EQ(transfers.all.size(), 1u) << "the broken one has left its place";

  status->SetIsOnline(false);
  int tries = 0;
  const std::function<void(bool)> again = [&](bool) {
    if (++tries < 100) queue->QueueDelayedRequest(again);
  };
  queue->QueueDelayedRequest(again);
  EXPECT_EQ(tries, 1);
  queue->Dispose();
  transfers.all[0].end(200);
  frame();
}

}  // namespace
}  // namespace sdk
