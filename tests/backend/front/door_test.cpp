#include "backend/front/door.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include <atomic>
#include <future>
#include <set>

#include "tests/kit/stranger.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

// Connections come one after another while the server is busy with something else. Each letter is a player, "-" someone
// without a login. Returns them in the order in which they enter.
std::string enter(const std::string& callers, size_t mostWaiting = 100) {
  Loop server;
  std::promise<void> end;
  server.post([&] { end.get_future().wait(); });
  std::string entered;
  const auto read = [&](boost::asio::ip::tcp::socket socket) {
    char path[6] = {};
    ::recv(socket.native_handle(), path, sizeof path, MSG_DONTWAIT);
    entered += path[5];
  };
  auto door = std::make_unique<Door>(server, 0, Door::Limits{.atOnce = 1, .waiting = mostWaiting, .ofOne = 2}, read);
  std::vector<std::unique_ptr<kit::Stranger>> all;
  size_t lastOfCrowd = callers.rfind('a');
  for (const char who : callers) {
    const std::string login = who == '-' ? "" : std::string("authorization: token ") + who + "\r\n";
    all.push_back(std::make_unique<kit::Stranger>(
        door->port(), std::string("GET /") + who + " HTTP/1.1\r\nHost: localhost\r\n" + login + "\r\n"));
    if (all.size() <= mostWaiting)
      kit::waitUntil([&] { return door->waiting() == all.size(); });
    else
      all[lastOfCrowd--]->hear();  // returns when this one has been turned away
  }
  end.set_value();
  kit::waitUntil([&] { return door->waiting() == 0; });
  server.call([&] { door.reset(); });
  return entered;
}

TEST(Door, LetsNobodyWaitForTheCrowdOfAnother) {
  const std::string entered = enter("aaaaaaaaaaaaaaaaaaaa-b");
  EXPECT_LT(entered.find('-'), 4u) << entered;
  EXPECT_LT(entered.find('b'), 4u) << entered;
  EXPECT_EQ(std::ranges::count(entered, 'a'), 20);
}

TEST(Door, TurnsAwayOneOfTheLargestCrowdWhenTooManyWait) {
  EXPECT_EQ(std::ranges::count(enter("b-aaaaaaaacd", 10), 'a'), 6);
}

// Turning away the last of them would hit honest callers as well.
TEST(Door, TurnsNobodyAwayWhenManyWaitAlone) {
  Loop server;
  std::promise<void> end;
  server.post([&] { end.get_future().wait(); });
  std::atomic<int> entered = 0;
  auto door = std::make_unique<Door>(server, 0, Door::Limits{.atOnce = 1, .waiting = 10, .ofOne = 2},
                                     [&](const auto&) { ++entered; });
  std::vector<std::unique_ptr<kit::Stranger>> all;
  for (int i = 0; i < 30; ++i) all.push_back(std::make_unique<kit::Stranger>(door->port(), "GET / HTTP/1.1\r\n\r\n"));
  kit::waitUntil([&] { return door->waiting() >= 5; });
  end.set_value();
  kit::waitUntil([&] { return entered == 30; });
  server.call([&] { door.reset(); });
}

// Others would wait behind them, or they would never be closed.
TEST(Door, LetsSilentCallersInAfterAWhile) {
  Loop server;
  std::promise<void> entered;
  Door door(server, 0, {.atOnce = 1, .waiting = 10, .ofOne = 2}, [&](const auto&) { entered.set_value(); });
  const kit::Stranger silent(door.port());
  entered.get_future().wait();
}

}  // namespace
}  // namespace backend
