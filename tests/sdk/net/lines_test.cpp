// Bytes and messages to another machine: the TCP transport and the web sockets.
#include <gtest/gtest.h>

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>
#include <future>

#include "sdk/core/plugin_callbacks.h"
#include "sdk/net/transport.h"
#include "sdk/net/web_socket.h"
#include "tests/kit/tcp_server.h"
#include "tests/kit/tls_proxy.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

// Blocks the calling thread until the task ends, without a time limit, so something else must
// complete the task. The reference comes from the task: with a temporary task, use it in the same
// expression or copy it, as closed below does.
template <class T>
const T& wait(const Task<T>& task) {
  std::promise<void> completion;
  task.onEnd([&completion] { completion.set_value(); });
  completion.get_future().wait();
  return task.value();
}

TEST(TcpTransport, AnswersEverythingWithAResult) {
  const LogRecorder log;
  backend::Loop loop;
  std::string received;
  std::optional<kit::TcpServer> server;
  server.emplace(loop, 0, backend::PeerHandlers{.received = [&](const auto& peer, std::string_view bytes) {
                   received += bytes;
                   peer->send("pong");
                   peer->close();
                 }});
  const int port = server->port();
  TcpTransport line;
  // Reading before Connect gives a failed result; nothing is thrown.
  EXPECT_EQ(wait(line.Read(5)).ErrorInfo()->Message, "Exception occured attempting to read.");
  EXPECT_TRUE(wait(line.Connect("127.0.0.1", port)).IsSuccessful());
  // The read is started before the write, so the transport must send while a read is still
  // pending.
  const auto answer = line.Read(100);
  // The literal is split because a hex escape takes in every hex digit that follows, and "A" is
  // one. The length is given because the first byte is null and would otherwise end the string.
  const std::string bytes(
      "\0\xff\xfe\x80"
      "A",
      5);
  EXPECT_TRUE(wait(line.Write(bytes)).IsSuccessful());
  EXPECT_EQ(wait(answer).Bytes, "pong");
  // Once the peer has closed, a read succeeds with no bytes, and so does the next one: the end of
  // the stream is not an error and stays readable.
  for (int twice = 0; twice < 2; ++twice) {
    const auto closed = wait(line.Read(100));
    EXPECT_TRUE(closed.IsSuccessful());
    EXPECT_EQ(closed.Bytes, "");
  }
  EXPECT_EQ(received, bytes);
  line.Dispose();
  EXPECT_EQ(wait(line.Write("x")).ErrorInfo()->Message, "TcpTransport is disposed");
  server.reset();
  TcpTransport other;
  EXPECT_EQ(wait(other.Connect("127.0.0.1", port)).ErrorInfo()->Message,
            "Error connecting to 127.0.0.1:" + std::to_string(port));
  // The highest port is 65535, so this fails before a connection is tried and has another message
  // than the refused one above.
  EXPECT_EQ(wait(other.Connect("127.0.0.1", 65536)).ErrorInfo()->Message,
            "Exception occured attempting to connect to 127.0.0.1:65536");
}

// The server cuts off only a client that doesn't read, however much it has sent before.
TEST(TcpTransport, ReceivesAnyAmountOverOneConnection) {
  constexpr size_t kReplyBytes = 64 << 10;
  backend::Loop loop;
  const kit::TcpServer server(loop, 0, backend::PeerHandlers{.received = [&](const auto& peer, std::string_view) {
                                peer->send(std::string(kReplyBytes, 'x'));
                              }});
  TcpTransport line;
  ASSERT_TRUE(wait(line.Connect("127.0.0.1", server.port())).IsSuccessful());
  for (int round = 0; round < 8; ++round) {
    wait(line.Write("more"));
    // TCP may deliver a reply in pieces, so this reads on until all 65,536 bytes are there.
    // Without the check for an empty read, a closed connection would keep the loop going forever.
    for (size_t received = 0; received < kReplyBytes;) {
      const std::string bytes = wait(line.Read(kReplyBytes)).Bytes;
      ASSERT_FALSE(bytes.empty()) << "closed in round " << round;
      received += bytes.size();
    }
  }
}

// One connection; echoes each message until either side says farewell.
class EchoServer {
 public:
  // Port 0 lets the system choose a free one. The acceptor listens before the thread starts, so a
  // client can connect as soon as the constructor returns. The thread starts in the body because
  // it writes farewell_, which is declared after thread_ and has to exist by then.
  EchoServer() : acceptor_(context_, {boost::asio::ip::address_v4::loopback(), 0}) {
    thread_ = std::thread([this] {
      namespace websocket = boost::beast::websocket;
      websocket::stream<boost::asio::ip::tcp::socket> stream(context_);
      boost::system::error_code code;
      acceptor_.accept(stream.next_layer(), code);
      stream.accept(code);
      while (!code) {
        boost::beast::flat_buffer buffer;
        stream.read(buffer, code);
        if (code) break;
        if (boost::beast::buffers_to_string(buffer.data()) == "leave") {
          stream.close(websocket::close_code::none, code);
          break;
        }
        // Sends the echo as the kind that came in, text or binary; the listeners tell the two
        // apart.
        stream.text(stream.got_text());
        stream.write(buffer.data(), code);
      }
      const auto& end = stream.reason();
      farewell_ = std::to_string(end.code) + " " + std::string(end.reason.data(), end.reason.size());
    });
  }
  // Joinable unless waitForFarewell has joined already. The join waits for the end of the
  // connection, so a client that never connects or never closes would block it.
  ~EchoServer() {
    if (thread_.joinable()) thread_.join();
  }
  // Call it once at most, as a second join throws. The join also makes it right to read farewell_,
  // which the thread writes, without a lock.
  std::string waitForFarewell() {  // of the client
    thread_.join();
    return farewell_;
  }
  int port() const { return acceptor_.local_endpoint().port(); }
  std::string url() const { return "ws://127.0.0.1:" + std::to_string(port()) + "/line"; }

 private:
  boost::asio::io_context context_;
  boost::asio::ip::tcp::acceptor acceptor_;
  std::thread thread_;
  std::string farewell_;
};

// Writes each socket event down as a line of text, under a lock, since events may come from
// another thread than the test's. The test calls wait to block until enough lines are there and
// gets a copy, which later events don't change.
struct SocketLog {
  explicit SocketLog(WebSocketBase& socket) {
    subscriptions += socket.OnOpen.on([this] { addEvent("open"); });
    subscriptions += socket.OnMessage.on(
        [this](const WebSocketMessageEvent& e) { addEvent((e.IsBinary ? "bytes " : "text ") + e.Data); });
    subscriptions += socket.OnClose.on([this](const WebSocketCloseEvent& e) {
      addEvent("close " + std::to_string(e.Code) + " " + e.Reason + (e.WasClean ? " clean" : ""));
    });
    subscriptions += socket.OnError.on([this] { addEvent("error"); });
  }
  void addEvent(std::string event) {
    const std::lock_guard guard(lock);
    events.push_back(std::move(event));
    changed.notify_all();
  }
  std::vector<std::string> wait(size_t count) {
    std::unique_lock guard(lock);
    changed.wait(guard, [&] { return events.size() >= count; });
    return events;
  }
  std::mutex lock;
  std::condition_variable changed;
  std::vector<std::string> events;
  base::Subscriptions subscriptions;
};

TEST(WebSockets, CarryTextsAndBytes) {
  const LogRecorder log;
  EchoServer server;
  WebSocketPackageWrapper socket;
  SocketLog listener(socket);
  // Throws on each message. The echoes and the close below must arrive all the same.
  const auto broken = socket.OnMessage.on([](const auto&) { throw base::Error("a broken handler"); });
  socket.Send("too early");
  EXPECT_EQ(socket.ReadyState(), ReadyState::Closed);
  socket.Connect(server.url(), {"line"});
  listener.wait(1);
  EXPECT_EQ(socket.ReadyState(), ReadyState::Open);
  socket.Send("one");
  socket.SendBytes("\x01");
  listener.wait(3);
  socket.Close(1000, "bye");
  // "too early" is missing, as it was sent before Connect. The two spaces after 1000 enclose an
  // empty reason: the event doesn't repeat the "bye" of this side.
  EXPECT_EQ(listener.wait(4), (std::vector<std::string>{"open", "text one", "bytes \x01", "close 1000  clean"}));
  socket.Dispose();

  backend::Loop loop;
  EchoServer behind;
  const kit::TlsProxy front(loop, behind.port());
  WebSocketPackageWrapper secure;
  SocketLog quietly(secure);
  secure.Connect("wss://localhost:" + std::to_string(front.port()), {});
  quietly.wait(1);
  secure.Send("hidden");
  EXPECT_EQ(quietly.wait(2), (std::vector<std::string>{"open", "text hidden"}));
  secure.Close(1000, "");
  quietly.wait(3);

  EchoServer busy;
  WebSocketPackageWrapper hurried;
  SocketLog last(hurried);
  hurried.Connect(busy.url(), {});
  last.wait(1);
  // Close follows at once on a message of 1 MiB, and the connection must still end cleanly.
  hurried.Send(std::string(1 << 20, 'x'));
  hurried.Close(1000, "");
  size_t heardOf = 2;  // the echo may come before the end
  while (!last.wait(heardOf).back().starts_with("close")) ++heardOf;
  EXPECT_EQ(last.wait(heardOf).back(), "close 1000  clean");

  EchoServer silent;
  WebSocketPackageWrapper left;
  SocketLog farewell(left);
  left.Connect(silent.url(), {});
  farewell.wait(1);
  left.Send("leave");
  EXPECT_EQ(farewell.wait(2).back(), "close 1005  clean") << "a close message needs no reason";

  EchoServer polite;
  WebSocketPackageWrapper brief;
  SocketLog beginning(brief);
  brief.Connect(polite.url(), {});
  beginning.wait(1);
  // A close message has room for 123 bytes of reason. "Schönen Abend! " takes 16, as "ö" has two,
  // and the dots bring it to 122. The next "ö" would need bytes 123 and 124, so it is left out
  // whole, not cut in half.
  brief.Close(1000, "Schönen Abend! " + std::string(106, '.') + "ööö");  // 123 bytes end within the first of these
  brief.Dispose();
  EXPECT_EQ(polite.waitForFarewell(), "1000 Schönen Abend! " + std::string(106, '.'));

  WebSocketPackageWrapper refusedSocket;
  SocketLog refusedEvents(refusedSocket);
  refusedSocket.Connect("ws://127.0.0.1:1/", {});
  EXPECT_EQ(refusedEvents.wait(2), (std::vector<std::string>{"error", "close 1006 "}));
}

TEST(WebSockets, StandInsAnswerWithoutANetwork) {
  const LogRecorder log;
  WebSocketPackageWrapperNoOp loop;
  SocketLog listener(loop);
  loop.Connect("ws://any/", {});
  EXPECT_EQ(loop.ReadyState(), ReadyState::Open);
  listener.wait(1);
  loop.Send("hello");
  loop.Send("Error");
  loop.SendBytes("b");
  EXPECT_EQ(listener.events, (std::vector<std::string>{"open", "text hello", "error", "text b"}));

  PluginCallbacks callbacks;
  WebSocketBrowser browser(callbacks);
  SocketLog page(browser);
  browser.Connect("ws://any/", {});
  // Nine messages, four events. Only "byte[]" data in Base64 counts as a message here. A close
  // needs wasClean and a code that fits into 16 bits, so 65536 and -1 give nothing, and neither
  // does the unknown event type 9.
  for (const std::string data :
       {R"({"eventType":1})", R"({"eventType":2,"type":"byte[]","data":"aGk="})",
        R"({"eventType":2,"type":"other","data":"x"})", R"({"eventType":3,"code":1000,"reason":"r"})",
        R"({"eventType":3,"code":1000,"reason":"r","wasClean":true})",
        R"({"eventType":3,"code":65536,"reason":"r","wasClean":true})",
        R"({"eventType":3,"code":-1,"reason":"r","wasClean":true})", R"({"eventType":4})", R"({"eventType":9})"}) {
    callbacks.InvokeCallback(R"({"callbackId":"1","data":)" + data + "}");
  }
  EXPECT_EQ(page.events, (std::vector<std::string>{"open", "bytes hi", "close 1000 r clean", "error"}));
}

}  // namespace
}  // namespace sdk
