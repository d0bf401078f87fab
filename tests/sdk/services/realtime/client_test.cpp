// The client's waiting times, on a connection that the test controls.
#include "sdk/services/realtime/client.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "sdk/services/realtime/net_status.h"
#include "sdk/services/realtime/transport.h"
#include "sdk/tasks/logging/config.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

using tessel::State;

// A connection without a network. Connect decides at once, by isAnswering, and the test raises
// later changes and incoming lines by hand.
class ManualTransport final : public tessel::TransportBase {
 public:
  tessel::State State() const override { return state; }
  // Returns true even if the connection fails, because the failure is told through the change of
  // state.
  bool Connect() override {
    ++connectCount;
    enterState(State::Connecting);
    if (isAnswering)
      enterState(State::Connected);
    else
      enterState(State::Disconnected);
    return true;
  }
  void Disconnect() override { enterState(State::Disconnected); }
  void Send(const std::string& message) override { sentMessages.push_back(message); }
  void Dispose() override {}

  void enterState(tessel::State next) {
    // Set before the event is raised, so that a handler which asks for the state sees the new one.
    state = next;
    StateChanged.raise({next});
  }
  void receiveLine(const std::string& line) { MessageReceived.raise({line}); }

  tessel::State state = State::Disconnected;
  bool isAnswering = true;
  int connectCount = 0;
  std::vector<std::string> sentMessages;
};

struct RealtimeClient : testing::Test {
  // Moves the clock and then has the client look at it. With 0 the client checks its state
  // although no time passes.
  void passTime(double seconds) {
    clock->advance(seconds);
    client.MonitorNetworkStatus();
  }
  static TesselSettingsPtr settings() {
    TesselSettings options;
    // Zeros in place of random bytes make each delay exact, so the tests can check to a tenth of a
    // second.
    options.JitterRandom = [](void* bytes, size_t count) { std::fill_n(static_cast<char*>(bytes), count, '\0'); };
    options.JitterStrategy = JitterStrategy::Equal;  // with these draws: half the delay
    return options.Build();
  }

  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  // Members are built in this order, so the manual clock is in use before the client exists and
  // stays in use until the client is gone.
  const base::Hold usesClock = base::useClock(clock);
  const std::shared_ptr<ManualTransport> transport = std::make_shared<ManualTransport>();
  TesselClient client{transport, std::make_shared<FrameThreadDispatcher>(), settings()};
};

TEST_F(RealtimeClient, DecidesWhetherTheGameIsOnlineFromTheFirstSessionOn) {
  // This source never reports a network, so being online can come from the client alone.
  const auto offline = std::make_shared<ReachabilityNetStatus>([] { return ReachabilityKind::NotReachable; },
                                                               std::make_shared<const NetSettings>(),
                                                               std::make_shared<FrameThreadDispatcher>());
  // The client is a member of the fixture, so this pointer must not delete it.
  TesselNetStatus status(std::shared_ptr<TesselClientBase>(&client, [](auto*) {}), offline);
  std::string events;
  const base::Subscription on = status.WentOnline.on([&] { events += "online "; }),
                           off = status.WentOffline.on([&] { events += "offline "; });
  client.EstablishSession("secret");
  EXPECT_FALSE(status.IsOnline()) << "the channel is connected, but nobody is logged in";
  // The session is confirmed twice, but the game may hear of it once: a single "online" comes
  // before "checked".
  for (int i = 0; i < 2; ++i) transport->receiveLine("session gid:7 uid:20000000001");
  EXPECT_TRUE(status.IsOnline());
  status.AfterFirstCheckPerformed([&](bool online) { events += online ? "checked " : "failed "; });
  transport->enterState(State::Disconnected);
  EXPECT_FALSE(status.IsOnline());
  const auto waiting = status.WaitUntilOnline();
  passTime(0);
  // After the first session a connected channel is enough for IsOnline. WaitUntilOnline and the
  // event still wait for the new session, which is why "online" comes last in the list.
  EXPECT_TRUE(status.IsOnline()) << "it has connected again";
  EXPECT_FALSE(waiting.ended());
  transport->receiveLine("session gid:7 uid:20000000001");
  EXPECT_TRUE(waiting.ended());
  EXPECT_EQ(events, "online checked offline online ");
}

TEST_F(RealtimeClient, NoticesASilentConnectionAndRetriesMoreAndMoreRarely) {
  client.EstablishSession("secret", Snid::QisGameAccount, "7");
  ASSERT_EQ(transport->sentMessages.size(), 1u);
  // With a network and a user id the token is packed together with both. The renewed token below
  // comes without them and is sent as it is.
  EXPECT_TRUE(transport->sentMessages[0].starts_with("5 session access_token:nat|47|7|secret cid:"));
  transport->receiveLine("session gid:7 uid:20000000001");
  EXPECT_TRUE(client.IsAuthenticated());
  client.EstablishSession("renewed");
  EXPECT_TRUE(transport->sentMessages.back().starts_with("5 session access_token:renewed "));
  transport->receiveLine("session gid:7 uid:20000000001");
  // Silence is counted from the last line received. It is 9.9 s here and brings no ping; at 10 s
  // the ping goes out. The pong arrives 10 s later and starts the count anew, so the connection
  // holds for another 29.9 s and is given up at 30 s.
  passTime(9.9);
  EXPECT_EQ(transport->sentMessages.size(), 2u);
  passTime(0.1);
  EXPECT_EQ(transport->sentMessages.back(), "5 ping");
  passTime(10);
  transport->receiveLine("pong");
  passTime(29.9);
  EXPECT_TRUE(client.IsConnected());
  // Must be set before the connection is given up, so that the tries to connect again fail.
  transport->isAnswering = false;
  passTime(0.1);  // 30 s of silence
  EXPECT_FALSE(client.IsConnected());

  passTime(0);  // the first try comes at once
  EXPECT_EQ(transport->connectCount, 2);
  // With half the delay in use, these waits belong to delays of 5, 10 and 15 s. Each is checked
  // just before and just after its end, and the next one, 20 s, explains the 10 s below.
  for (const double wait : {2.5, 5.0, 7.5}) {
    const int before = transport->connectCount;
    passTime(wait - 0.1);
    EXPECT_EQ(transport->connectCount, before) << wait;
    passTime(0.1);
    EXPECT_EQ(transport->connectCount, before + 1) << wait;
  }
  transport->isAnswering = true;
  passTime(10);
  EXPECT_TRUE(client.IsConnected());
  EXPECT_TRUE(transport->sentMessages.back().starts_with("5 session "));
  transport->enterState(State::Disconnected);
  passTime(0);
  EXPECT_TRUE(client.IsConnected()) << "once it was connected again, the first try comes at once";
  // The connection is already lost when the game gives it up, so Disconnect has to call off the
  // retry that is due as well.
  transport->enterState(State::Disconnected);
  client.Disconnect();
  passTime(100);
  EXPECT_FALSE(client.IsConnected()) << "the game has given up the connection, so it must not come back";
}

// The end of a connection may be reported after the next login has opened another one.
TEST_F(RealtimeClient, IgnoresTheLateEndOfAnEarlierConnection) {
  client.EstablishSession("secret");
  LogRecorder log(LogLevel::Error);
  // Raises the event without touching the state. The transport still says that it is connected, so
  // the client has to treat the report as outdated, and without logging an error.
  transport->StateChanged.raise({State::Disconnected});
  passTime(0);
  EXPECT_TRUE(client.IsConnected());
  EXPECT_TRUE(log.take().empty());
}

TEST_F(RealtimeClient, IgnoresTheLateRefusalOfAnEarlierToken) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
  int failed = 0;
  const auto counting = client.EstablishingSessionFailed.on([&](const TesselError&) { ++failed; });
  client.EstablishSession("old");
  client.EstablishSession("new");
  const std::string refusal = R"(isys close:0 error:{"cmd":"session","errorCode":1100})";
  // Two tokens were sent, so two refusals can come. The first belongs to "old" and must stay
  // silent; the second concerns "new" and is reported.
  transport->receiveLine(refusal);
  EXPECT_EQ(failed, 0);
  transport->receiveLine(refusal);
  EXPECT_EQ(failed, 1);
}

TEST_F(RealtimeClient, PassesEachMessageToItsHandler) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
  std::vector<std::string> messages;
  // Notes the text and then throws. The client must survive this, since the lines after it still
  // have to be read.
  client.SetHandler("chat", [&](const std::string& text) {
    messages.push_back(text);
    throw base::BadFormat("a handler's own trouble");
  });
  int failed = 0;
  std::string reason;
  const auto counting = client.EstablishingSessionFailed.on([&](const TesselError& error) {
    ++failed;
    reason = error.ToString();
  });
  client.EstablishSession("secret");
  // One good message, then an unknown type, a line without meaning, a session with a bad id and an
  // error that is no object. None of the bad ones may reach the handler or end the connection.
  transport->receiveLine("ipub type:chat msg:{\"a\":\"b c\"}");
  transport->receiveLine("ipub type:unknown msg:x");
  transport->receiveLine("nonsense");
  transport->receiveLine("session gid:none uid:1");
  transport->receiveLine("isys close:0 error:no object");
  EXPECT_EQ(messages, std::vector<std::string>{"{\"a\":\"b c\"}"});
  EXPECT_TRUE(client.IsConnected());

  const auto refuse = [&](int close, int code) {
    transport->receiveLine("isys close:" + std::to_string(close) +
                           " error:{\"cmd\":\"session\",\"errorCode\":" + std::to_string(code) + "}");
  };
  transport->sentMessages.clear();
  // The first 10 refusals each make the client send its session again. After that it gives up and
  // reports the other 90 as failures.
  for (int i = 0; i < 100; ++i) refuse(0, 401);
  EXPECT_EQ(transport->sentMessages.size(), 10u) << "a rejected token must not be sent forever";
  EXPECT_EQ(failed, 90);
  refuse(0, 1001);
  EXPECT_TRUE(reason.starts_with("code=SessionBadRequestMissingAccessToken ")) << reason;
  // With close:1 the server ends the connection too, and no retry follows until the game starts a
  // new session itself.
  refuse(1, 401);
  EXPECT_FALSE(client.IsConnected());
  passTime(100);
  EXPECT_EQ(transport->connectCount, 1) << "the server refused the connection, so the client must not reconnect";
  client.EstablishSession("another");
  passTime(0);
  EXPECT_TRUE(client.IsConnected());

  transport->sentMessages.clear();
  for (const bool paused : {true, false}) client.OnApplicationPause(paused);
  EXPECT_EQ(transport->sentMessages, std::vector<std::string>{"5 ping"})
      << "the connection may have died while the game was away";
}

// Its messages come when the test says so.
struct ManualSocket final : TransportBase {
  bool Connected() const override { return !disposed; }
  bool IsDisposed() const override { return disposed; }
  Task<Result<>> Connect(std::string, int) override { return base::finished(Result<>::Success()); }
  // Each read gets a new source, which the test completes through next. The |= keeps a forbidden
  // read on record, whatever follows it.
  Task<TransportReadResult> Read(size_t) override {
    readAfterDispose |= disposed;
    return (next = {}).task();
  }
  Task<Result<>> Write(std::string) override { return base::finished(Result<>::Success()); }
  void Dispose() override { disposed = true; }

  TaskSource<TransportReadResult> next;
  bool disposed = false, readAfterDispose = false;
};

TEST(TransportTcp, StopsReadingOnceAMessageHasClosedTheConnection) {
  struct Factory final : TransportFactoryBase {
    std::shared_ptr<TransportBase> CreateTransport() override { return socket; }
    const std::shared_ptr<ManualSocket> socket = std::make_shared<ManualSocket>();
  };
  const auto factory = std::make_shared<Factory>();
  const auto transport = std::make_shared<tessel::TransportTcp>(factory, std::make_shared<ImmediateThreadDispatcher>(),
                                                                TesselSettings().Build());
  // The handler hangs up while the transport is still busy with the message, so the transport has
  // to look at the connection again before its next read.
  const auto hangingUp = transport->MessageReceived.on([&](const auto&) { transport->Disconnect(); });
  ASSERT_TRUE(transport->Connect());
  // The line is handled before tryDone returns, so the socket can be checked right away.
  factory->socket->next.tryDone(TransportReadResult("isys close:1\n"));
  EXPECT_TRUE(factory->socket->disposed);
  EXPECT_FALSE(factory->socket->readAfterDispose);
}

}  // namespace
}  // namespace sdk
