#include "backend/services/realtime.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "backend/services/table.h"
#include "base/tasks/clock.h"
#include "tests/kit/raw_client.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

class Line {
 public:
  explicit Line(int port) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(::connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
  }
  Line(const Line&) = delete;
  ~Line() { ::close(socket_); }
  void sendText(const std::string& text) const { ::send(socket_, text.data(), text.size(), MSG_NOSIGNAL); }
  std::string readLine() const {  // up to the end of a line; empty if the server has closed the connection
    std::string text;
    for (char c; ::recv(socket_, &c, 1, 0) == 1;) {
      if (c == '\n') return text;
      text += c;
    }
    return "";
  }

 private:
  int socket_;
};

TEST(Realtime, ReachesPlayers) {
  const auto clock = std::make_shared<base::ManualClock>();  // or the first ones time out on a busy machine
  const base::Hold usesClock = base::useClock(clock);
  Backend backend({}, allServices());
  Realtime& realtime = *backend.find<Realtime>();
  const std::vector<std::string> players{"20000000001", "20000000002"};
  std::vector<std::unique_ptr<Line>> lines;
  const auto session = [](const std::string& player) {
    return "5 session access_token:nat|47|7|t" + player + " cid:3\r\n";
  };
  for (const std::string& player : players) {
    backend.loop().call([&] { backend.tokens().allow("t" + player, player); });
    lines.push_back(std::make_unique<Line>(backend.address().port));
    lines.back()->sendText(session(player));
    ASSERT_EQ(lines.back()->readLine(), "session gid:7 uid:" + player);
  }
  lines[0]->sendText("5 ping\r\n");
  EXPECT_EQ(lines[0]->readLine(), "pong");
  backend.loop().call([&] { realtime.push(players, "news", "hello\xC3"); });
  for (const auto& line : lines) ASSERT_EQ(line->readLine(), "ipub type:news msg:\"hello�\"");

  // The same device again: what it may have missed is repeated, even if its old connection answered since. Another
  // device only gets what is new.
  clock->advance(20);
  lines[0]->sendText("5 ping\r\n");
  EXPECT_EQ(lines[0]->readLine(), "pong");
  const Line replacement(backend.address().port);
  replacement.sendText(session(players[0]) + "5 ping\r\n");
  EXPECT_EQ(replacement.readLine(), "session gid:7 uid:" + players[0]);
  EXPECT_EQ(replacement.readLine(), "ipub type:news msg:\"hello�\"");
  EXPECT_EQ(lines[0]->readLine(), "");

  lines[1].reset();  // a connection that has ended
  kit::waitUntil([&] {
    bool isOnline = true;
    backend.loop().call([&] { isOnline = realtime.isOnline(players[1]); });
    return !isOnline;
  });
  backend.loop().call([&] { realtime.push({players[1]}, "news", "more"); });
  const Line reconnection(backend.address().port);
  reconnection.sendText(session(players[1]) + "5 ping\r\n");
  std::string text;
  for (std::string line = reconnection.readLine(); !line.empty() && line != "pong"; line = reconnection.readLine())
    text += line + "\n";
  EXPECT_TRUE(text.ends_with("ipub type:news msg:\"more\"\n")) << "it was sent while the device had no connection";

  // Another player logs in on that device, and hears nothing of what the first one gets.
  const std::string next = "20000000003";
  backend.loop().call([&] { backend.tokens().allow("t" + next, next); });
  reconnection.sendText(session(next));
  EXPECT_EQ(reconnection.readLine(), "session gid:7 uid:" + next);
  backend.loop().call([&] {
    realtime.push({players[1]}, "news", "private");
    realtime.push({next}, "news", "own");
  });
  EXPECT_EQ(reconnection.readLine(), "ipub type:news msg:\"own\"");
}

// Each answer waits, until the server gives the connection up: in the middle of the next answer.
TEST(Realtime, SurvivesClientsThatNeverRead) {
  Backend backend({}, allServices());
  backend.loop().call([&] { backend.tokens().allow("t", "20000000001"); });
  for (int i = 0; i < 3; ++i) {
    kit::RawClient deaf(backend.address().port);
    std::string words;
    for (int k = 0; k < 500; ++k) words += "5 session access_token:nat|47|7|t cid:1\n";
    deaf.flood(words);
    EXPECT_TRUE(deaf.receiveAll().starts_with("session gid:7")) << "it was closed";
  }
  backend.loop().call([&] { EXPECT_FALSE(backend.find<Realtime>()->isOnline("20000000001")); });
}

}  // namespace
}  // namespace backend
