/*
 * Runs TcpClient, host lookup and WebSocket against small servers on the same machine, which work
 * on a backend::Loop. The servers ask for port 0, so the system picks a free one and the tests
 * read it back with port(). Results cross threads through promises: waitFor blocks until a task
 * has ended, and the handlers fulfil promises that the test waits for. The main concern is how
 * connections end: what was written before a close must arrive, and a close must end what is
 * pending.
 */
#include <gtest/gtest.h>

#include <future>

#include "backend/front/http_server.h"
#include "base/io/host.h"
#include "base/io/tcp.h"
#include "base/io/web_socket.h"
#include "tests/kit/tcp_server.h"
#include "tests/kit/tls_proxy.h"

namespace base {
namespace {

// Blocks until the task has ended, well or not, and returns it so that the caller can look at the
// outcome. It runs nothing while it waits, so another thread must end the task unless it has ended
// already.
template <class T>
Task<T> waitFor(Task<T> task) {
  std::promise<void> promise;
  task.onEnd([&promise] { promise.set_value(); });
  promise.get_future().wait();
  return task;
}

class Tcp : public testing::Test {
 protected:
  backend::Loop loop;
  std::string received;
  std::promise<void> allReceived;
  // 0 means that nobody waits. The handler sets it back to 0 before it fulfils the promise,
  // because a second set_value would throw.
  size_t wantedBytes = 0;
  // Comes last and is therefore destroyed first, since its handler uses the members above.
  kit::TcpServer server{loop, 0, {.received = [this](const auto& peer, std::string_view bytes) {
                          received += bytes;
                          if (wantedBytes && received.size() >= wantedBytes) {
                            wantedBytes = 0;
                            allReceived.set_value();
                          }
                          // Compares a single chunk, not all that was received, so a word is
                          // answered only if it arrives whole and alone.
                          if (bytes == "bye") peer->close();
                          if (bytes == "hello") peer->send("welcome");
                        }}};
};

TEST_F(Tcp, WritesWholeBuffersInOrder) {
  TcpClient client;
  waitFor(client.connect("localhost", server.port())).value();
  EXPECT_TRUE(client.connected());
  std::string expected;
  wantedBytes = 50 * 100001;
  for (int i = 0; i < 50; ++i) {
    // The letter changes from line to line, so swapped or missing pieces show up in the
    // comparison.
    const std::string line = std::string(100000, static_cast<char>('a' + i % 26)) + "\n";
    expected += line;
    (void)client.write(line);
  }
  allReceived.get_future().wait();
  EXPECT_EQ(received, expected);
}

TEST_F(Tcp, SendsWhatWasWrittenJustBeforeItCloses) {
  constexpr int kClients = 200;
  wantedBytes = 2 * kClients;
  for (int i = 0; i < kClients; ++i) {
    // Is destroyed at the end of each round, right after two writes whose results nobody waits
    // for.
    TcpClient client;
    waitFor(client.connect("127.0.0.1", server.port())).value();
    for (const char* piece : {"x", "y"}) (void)client.write(piece);
  }
  // 2 * 200 = 400 bytes are due. The time limit turns a lost byte into a failure instead of a
  // hang.
  EXPECT_EQ(allReceived.get_future().wait_for(std::chrono::seconds(10)), std::future_status::ready) << received.size();
}

TEST_F(Tcp, ReadsUntilTheOtherSideCloses) {
  TcpClient client(TcpClient::Send::AtOnce);
  waitFor(client.connect("127.0.0.1", server.port())).value();
  const auto first = client.read(100);
  (void)client.write("hello");
  EXPECT_EQ(waitFor(first).value(), "welcome");
  (void)client.write("bye");
  // The server closes when it gets "bye", and read reports that end as an empty string, not as a
  // fault.
  EXPECT_EQ(waitFor(client.read(100)).value(), "");
  EXPECT_FALSE(client.connected());
}

TEST_F(Tcp, ClosingEndsWhatIsPending) {
  TcpClient client;
  waitFor(client.connect("127.0.0.1", server.port())).value();
  const auto read = client.read(100);
  client.close();
  EXPECT_EQ(waitFor(read).value(), "");
  EXPECT_FALSE(client.connected());
  TcpClient other;
  const auto connection = other.connect("localhost", server.port());
  other.close();
  // Success tells only that connecting has ended, not that the connection is still open.
  EXPECT_TRUE(waitFor(connection).succeeded());
}

TEST(Hosts, RefusedAndUnknownHostsFault) {
  int port = 0;
  {
    backend::Loop loop;
    // The temporary server is gone after this statement, which leaves a port where nobody should
    // listen.
    port = kit::TcpServer(loop, 0, {}).port();
  }
  TcpClient client;
  EXPECT_THROW(waitFor(client.connect("127.0.0.1", port)).value(), IoError);
  EXPECT_THROW(waitFor(client.connect("no.such.host.invalid", 80)).value(), IoError);
  EXPECT_EQ(waitFor(resolveHost("::1")).value(), (std::vector<Address>{{AddressKind::V6, "::1"}}));
  EXPECT_FALSE(parseAddress("1.2.3"));
  EXPECT_TRUE(isLinkLocal({AddressKind::V6, "fe80::1"}));
}

TEST(WebSockets, SendEverythingBeforeTheyClose) {
  for (const bool isDestroyed : {false, true}) {
    backend::Loop loop;
    int receivedMessages = 0;
    std::promise<void> opened, disconnected;
    const auto handlers = std::make_shared<const backend::PeerHandlers>(
        backend::PeerHandlers{.connected = [](const auto&) {},
                              .received = [&](const auto&, auto) { ++receivedMessages; },
                              .disconnected = [&](const auto&) { disconnected.set_value(); }});
    const backend::HttpServer server(loop, 0, [&](const auto&) { return backend::Response{.webSocket = handlers}; });
    std::optional<WebSocket> socket;
    socket.emplace("ws://localhost:" + std::to_string(server.port()), std::vector<std::string>(),
                   WebSocketHandlers{.open = [&] { opened.set_value(); }});
    socket->connect();
    opened.get_future().wait();
    for (int i = 0; i < 50; ++i) socket->send(std::string(1000, 'a'), FrameKind::Text);
    if (isDestroyed)
      socket.reset();
    else
      socket->close(1000, "");
    // Messages may still be under way when the socket is closed or destroyed, so the count is
    // final only after this.
    disconnected.get_future().wait();
    EXPECT_EQ(receivedMessages, 50);
  }
}

TEST(SecureWebSockets, OpenOnlyToServersWithATrustedCertificate) {
  backend::Loop loop;
  const auto handlers = std::make_shared<const backend::PeerHandlers>(backend::PeerHandlers{
      .connected = [](const auto&) {}, .received = [](const auto&, auto) {}, .disconnected = [](const auto&) {}});
  const backend::HttpServer server(loop, 0, [&](const auto&) { return backend::Response{.webSocket = handlers}; });
  // Puts a TLS proxy with the given certificate before the plain server and tells whether the
  // socket opened or reported an error. Proxy and socket live until the answer is there.
  const auto opensWith = [&](kit::Certificate certificate) {
    const kit::TlsProxy front(loop, server.port(), certificate);
    std::promise<bool> opened;
    WebSocket socket("wss://localhost:" + std::to_string(front.port()), {},
                     {.open = [&] { opened.set_value(true); }, .error = [&](const auto&) { opened.set_value(false); }});
    socket.connect();
    return opened.get_future().get();
  };
  EXPECT_FALSE(opensWith(kit::Certificate::UnknownAuthority));
  EXPECT_TRUE(opensWith(kit::Certificate::Good)) << "its authority is trusted since a moment ago";
  EXPECT_FALSE(opensWith(kit::Certificate::OtherHost));
}

}  // namespace
}  // namespace base
