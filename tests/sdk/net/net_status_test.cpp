/*
 * Checks how the online status follows from finished requests, from regular connection checks and
 * from the kind of network the device reports. The fixture supplies a web client with simulated
 * transfers, a clock that moves only when told, and a text record of the status events. A test
 * ends a transfer or changes the network, lets a frame pass so that the status notices, and
 * compares the events since the last take. Checks against a real server also need until, as their
 * connections take real time.
 */
#include "sdk/net/net_status.h"

#include <gtest/gtest.h>

#include "tests/kit/tcp_server.h"
#include "tests/sdk/net/watched_network.h"

namespace sdk {
namespace {

using NetworkStatus = WatchedNetwork;

TEST_F(NetworkStatus, FollowsTheOutcomeOfRequests) {
  NetStatus status(web, dispatcher, settings("127.0.0.1", 80));
  listen(status);
  const auto send = [&](const std::string& url) {
    web->CreateRequest(WebMethod::Get, url, {})->Send();
    return &transfers.all.back();
  };
  // A file URL says nothing about the network, so no event follows.
  send("file:///a")->end(200);
  frame();
  EXPECT_EQ(take(), "");
  // Even an error status proves that a server was reached, so this counts as online.
  send("http://a/")->end(500);
  transfers.all.back().error = "HTTP/1.1 500 Broken";
  frame();
  EXPECT_EQ(take(), "updated first online changed ");
  auto* late = send("http://a/");
  late->timedOut = true;
  frame();
  EXPECT_EQ(take(), "updated offline changed ");
  EXPECT_FALSE(status.IsOnline());
  send("http://a/")->end(200);
  frame();
  EXPECT_TRUE(status.IsOnline());
  send("http://a/")->fail("Could not resolve host: a");
  frame();
  EXPECT_FALSE(status.IsOnline());

  auto* slow = send("http://a/");  // 15 s at most: counts as slow after 7.5
  frame(7);
  EXPECT_FALSE(status.IsLagging());
  frame(1);
  EXPECT_TRUE(status.IsLagging());
  slow->end(200);
  frame();
  // The slow request has ended, but after 8 s. Only a quick answer afterwards ends the lagging.
  EXPECT_TRUE(status.IsLagging());
  send("http://a/")->end(200);
  frame();
  EXPECT_FALSE(status.IsLagging());

  slow = send("http://a/");
  frame(8);
  slow->end(200);
  frame();
  EXPECT_TRUE(status.IsLagging());
  send("http://a/")->timedOut = true;
  frame();
  EXPECT_FALSE(status.IsLagging()) << "the device is offline, not slow";

  send("http://a/")->end(200);
  frame();
  ASSERT_TRUE(status.IsOnline());
  const auto stalled = web->CreateRequest(WebMethod::Get, "http://a/", {});
  stalled->Call.ProgressTimeoutTimeSpan = base::TimeSpan::exactSeconds(5);
  stalled->Send();
  // Two frames make 10.2 s, less than the 15 s for a whole request, so it is the limit of 5 s
  // without progress that ends it.
  for (int i = 0; i < 2; ++i) frame(5.1);
  EXPECT_FALSE(status.IsOnline()) << "nothing arrives any more";
}

TEST_F(NetworkStatus, IsCheckedRegularly) {
  backend::Loop loop;
  int connections = 0;
  std::optional<kit::TcpServer> server;
  server.emplace(loop, 0, backend::PeerHandlers{.connected = [&](const auto&) { ++connections; }});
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
  // Just short of the pause of 10 s; the 0.2 s below bring the next check, after the server has
  // gone.
  frame(9.9);
  EXPECT_EQ(take(), "");
  server.reset();
  frame(0.2);
  until([&] { return !status.IsOnline(); });
  EXPECT_EQ(take(), "updated offline changed ");

  // Stopped and started within the pause: only one round continues.
  status.StopPeriodicCheck();
  server.emplace(loop, port, backend::PeerHandlers{});
  status.StartPeriodicCheck();
  until([&] { return status.IsOnline(); });
  take();
  // One pause later there must be a single "updated ". If the round from before the stop were
  // still running, there would be two.
  clock->advance(10.1);
  until([&] { return !events.empty(); });
  EXPECT_EQ(take(), "updated ");
  status.ForceFailPeriodicCheck = true;
  clock->advance(10.1);
  until([&] { return !events.empty(); });
  EXPECT_EQ(take(), "updated offline changed ");
  status.Dispose();
  // After Dispose nobody can come online any more, so the task ends at once with false.
  EXPECT_FALSE(status.WaitUntilOnline().value());
}

TEST_F(NetworkStatus, IsStillCheckedWhenAListenerFails) {
  NetStatus status(web, dispatcher, settings("services", 80),
                   [](const std::string&) { return base::finished(std::vector<base::Address>()); });
  int checks = 0;
  const auto broken = status.ConnectionUpdated.on([&] {
    ++checks;
    throw base::Error("a broken listener");
  });
  status.StartPeriodicCheck();
  // Each check fails for lack of an address, and the listener throws each time. A second check
  // shows that the round goes on after the exception.
  for (int i = 0; i < 3; ++i) frame(10.1);
  EXPECT_GE(checks, 2);
}

TEST_F(NetworkStatus, TellsWaitingTasksThatTheNetworkIsBack) {
  NetStatus status(web, dispatcher, settings("127.0.0.1", 80));
  std::string reports;
  const auto tell = [&](bool online) { reports += online ? "online " : "not "; };
  status.RunWhenOnline(tell, base::TimeSpan::exactSeconds(5));
  frame(5.1);
  EXPECT_EQ(reports, "not ");
  status.RunWhenOnline(tell, base::TimeSpan::exactSeconds(5));
  status.AfterFirstCheckPerformed(tell);
  // Tells both waiting callbacks directly, without a frame. The first one was told "not " after
  // its 5 s and isn't called again.
  status.SetIsOnline(true);
  EXPECT_EQ(reports, "not online online ");
}

TEST_F(NetworkStatus, KnowsOneNetworkFromAnother) {
  auto kind = ReachabilityKind::LocalArea;
  ReachabilityNetStatus status([&] { return kind; }, settings("", 0), dispatcher);
  std::string gained;
  heard += status.GainedLocalAreaNet.on([&] { gained += "local "; });
  heard += status.GainedCarrierDataNet.on([&] { gained += "carrier "; });
  heard += status.LostReachability.on([&] { gained += "lost "; });
  EXPECT_TRUE(status.GetLatestOnlineStatus());
  EXPECT_EQ(gained, "");
  status.StartPeriodicCheck();
  // The first "local " comes from the start, before kind changes. The second LocalArea in a row
  // gives no event, as nothing has changed.
  for (const auto next : {ReachabilityKind::CarrierData, ReachabilityKind::LocalArea, ReachabilityKind::LocalArea,
                          ReachabilityKind::NotReachable}) {
    kind = next;
    frame(10.1);
  }
  EXPECT_EQ(gained, "local carrier local lost ");
  EXPECT_FALSE(status.IsOnline());
}

}  // namespace
}  // namespace sdk
