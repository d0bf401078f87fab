#include <gtest/gtest.h>

#include <future>

#include "base/io/host.h"
#include "base/io/tcp.h"
#include "tests/kit/tcp_server.h"

namespace base {
namespace {

template <class T>
Task<T> ended(Task<T> task) {
  std::promise<void> over;
  task.onEnd([&over] { over.set_value(); });
  over.get_future().wait();
  return task;
}

class Tcp : public testing::Test {
 protected:
  backend::Loop loop;
  std::string received;
  std::promise<void> all;
  size_t wanted = 0;
  kit::TcpServer server{loop, 0, {.received = [this](const auto& peer, std::string_view bytes) {
                          received += bytes;
                          if (wanted && received.size() >= wanted) {
                            wanted = 0;
                            all.set_value();
                          }
                          if (bytes == "bye") peer->close();
                          if (bytes == "hello") peer->send("welcome");
                        }}};
};

TEST_F(Tcp, WritesWholeBuffersInOrder) {
  TcpClient client;
  ended(client.connect("localhost", server.port())).value();
  EXPECT_TRUE(client.connected());
  std::string expected;
  wanted = 50 * 100001;
  for (int i = 0; i < 50; ++i) {
    const std::string line = std::string(100000, static_cast<char>('a' + i % 26)) + "\n";
    expected += line;
    (void)client.write(line);
  }
  all.get_future().wait();
  EXPECT_EQ(received, expected);
}

TEST_F(Tcp, ReadsUntilTheOtherSideCloses) {
  TcpClient client(true);
  ended(client.connect("127.0.0.1", server.port())).value();
  const auto first = client.read(100);
  (void)client.write("hello");
  EXPECT_EQ(ended(first).value(), "welcome");
  (void)client.write("bye");
  EXPECT_EQ(ended(client.read(100)).value(), "");
  EXPECT_FALSE(client.connected());
}

TEST_F(Tcp, ClosingEndsWhatIsPending) {
  TcpClient client;
  ended(client.connect("127.0.0.1", server.port())).value();
  const auto read = client.read(100);
  client.close();
  EXPECT_EQ(ended(read).value(), "");
  EXPECT_FALSE(client.connected());
  TcpClient other;
  const auto connecting = other.connect("localhost", server.port());
  other.close();
  EXPECT_TRUE(ended(connecting).succeeded());
}

TEST(Hosts, RefusedAndUnknownHostsFault) {
  int port = 0;
  {
    backend::Loop loop;
    port = kit::TcpServer(loop, 0, {}).port();
  }
  TcpClient client;
  EXPECT_THROW(ended(client.connect("127.0.0.1", port)).value(), IoError);
  EXPECT_THROW(ended(client.connect("no.such.host.invalid", 80)).value(), IoError);
  EXPECT_EQ(ended(resolveHost("::1")).value(), (std::vector<Address>{{AddressKind::V6, "::1"}}));
  EXPECT_FALSE(parseAddress("1.2.3"));
  EXPECT_TRUE(isLinkLocal({AddressKind::V6, "fe80::1"}));
}

}  // namespace
}  // namespace base
