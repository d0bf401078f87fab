/*
 * Calls a real Door from many sockets and counts whom it lets in. TestDoor builds and destroys the
 * door on the loop's thread, while the tests wait on their own, so entered and takesStrangers are
 * atomic. Blocking the loop with a promise lets calls pile up before anyone can enter. The last
 * tests check what can be told from a greeting that is still incomplete.
 */
#include "backend/front/door.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <atomic>
#include <fstream>
#include <future>
#include <thread>

#include "backend/front/greeting.h"
#include "tests/kit/stranger.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds kLong(600'000);
// Three bytes of body follow kKey, so callers have names of three characters, such as ada or 100.
// A blank line straight after kBegin makes a stranger, with an empty body.
const std::string kBegin = "POST / HTTP/1.1\r\nHost: localhost\r\n", kKey = "Content-Length: 3\r\n\r\n";

// A door at which the body says who calls.
struct TestDoor {
  explicit TestDoor(milliseconds patience = kLong, milliseconds shortRush = {}) {
    const auto callerOf = [](std::string_view greeting) {
      const auto request = requestIn(greeting);
      return request ? request->body : std::string();
    };
    const auto enter = [this](const boost::asio::ip::tcp::socket&) { ++entered; };
    server.call([&] {
      door =
          std::make_unique<Door>(Door::Server{server, enter, callerOf, [this] { return takesStrangers.load(); }, [] {}},
                                 0, Door::Limits{1, 10, 10, 2, patience, shortRush});
    });
  }
  ~TestDoor() {
    server.call([&] { door.reset(); });
  }
  std::unique_ptr<kit::Stranger> caller(const std::string& words) {
    return std::make_unique<kit::Stranger>(door->port(), words);
  }

  Loop server;
  std::atomic<int> entered = 0;
  std::atomic<bool> takesStrangers = false;
  std::unique_ptr<Door> door;
};

TEST(Door, LetsPlayersPassStrangers) {
  TestDoor at;
  const auto stranger = at.caller(kBegin + "\r\n"), player = at.caller(kBegin + kKey + "ada");
  kit::waitUntil([&] { return at.entered == 1; });
  at.takesStrangers = true;
  kit::waitUntil([&] { return at.entered == 2; });
}

// Anyone can have hundreds of accounts, and could otherwise keep all newer players out.
TEST(Door, TurnsNoPlayerWithFewCallsAway) {
  TestDoor at;
  std::promise<void> isFree;
  // Holds the loop until isFree is set, so all 50 calls, each from a different player, are made
  // before the first can enter.
  at.server.post([&] { isFree.get_future().wait(); });
  std::vector<std::unique_ptr<kit::Stranger>> players;
  for (int i = 100; i < 150; ++i) players.push_back(at.caller(kBegin + kKey + std::to_string(i)));
  isFree.set_value();
  kit::waitUntil([&] { return at.entered == 50; });
}

// Even while the server's thread is busy and lets nobody in.
TEST(Door, LeavesDescriptorsForFiles) {
  TestDoor at;
  rlimit before{};
  ::getrlimit(RLIMIT_NOFILE, &before);
  rlimit few = before;
  // Both ends of a call are in this process: 250 callers would take 500 descriptors if the door
  // accepted them all at once, and nothing would be left for files.
  few.rlim_cur = 500;
  ::setrlimit(RLIMIT_NOFILE, &few);
  std::promise<void> isFree;
  at.server.post([&] { isFree.get_future().wait(); });
  std::vector<std::unique_ptr<kit::Stranger>> players;
  for (int i = 100; i < 350; ++i) players.push_back(at.caller(kBegin + kKey + std::to_string(i)));
  for (int i = 0; i < 500; ++i) {
    std::this_thread::sleep_for(milliseconds(1));
    EXPECT_TRUE(std::ifstream("/proc/self/stat").is_open());
  }
  isFree.set_value();
  kit::waitUntil([&] { return at.entered == 250; });
  ::setrlimit(RLIMIT_NOFILE, &before);
}

// There are more of them than may wait, but all can enter soon.
TEST(Door, TurnsNobodyAwayInAShortRush) {
  TestDoor at(kLong, kLong);
  std::vector<std::unique_ptr<kit::Stranger>> strangers;
  for (int i = 0; i < 50; ++i) strangers.push_back(at.caller(kBegin + "\r\n"));
  at.server.call([] {});
  at.takesStrangers = true;
  kit::waitUntil([&] { return at.entered == 50; });
}

TEST(Door, WaitsUntilItIsClearWhoCalls) {
  TestDoor at;
  const auto player = at.caller(kBegin);
  // Each round checks that what was sent so far lets nobody in: the open head, then the head
  // without its 3 bytes, then one byte of them. Only "da" completes the name.
  for (const std::string& words : {kKey, std::string("a"), std::string("da")}) {
    for (int i = 0; i < 3; ++i) at.server.call([] {});
    EXPECT_EQ(at.entered, 0);
    player->say(words);
  }
  kit::waitUntil([&] { return at.entered == 1; });
}

// Others would wait behind them, or they would never be closed.
TEST(Door, LetsSilentCallersInAfterAWhile) {
  TestDoor at(milliseconds(1));
  at.takesStrangers = true;
  const auto silent = at.caller(""), half = at.caller(kBegin);
  kit::waitUntil([&] { return at.entered == 2; });
}

TEST(Door, TurnsSomeAwayWhenTooManyAreSilent) {
  TestDoor at;
  std::vector<std::unique_ptr<kit::Stranger>> silent;
  for (int i = 0; i < 13; ++i) silent.push_back(at.caller(""));
  // The erasure comes first, then the count: of 13 silent callers, 3 are cut off. One of those
  // left can still say who it is and enter.
  kit::waitUntil(
      [&] { return std::erase_if(silent, [](const auto& one) { return one->isCutOff(); }), silent.size() == 10; });
  silent.back()->say(kBegin + kKey + "ada");
  kit::waitUntil([&] { return at.entered == 1; });
}

TEST(Greeting, TellsHowMuchIsMissing) {
  std::string fields;
  for (int i = 0; i < 100; ++i) fields += "a:\r\n";
  // The number is the least that must still come. An unfinished head needs at least 1 byte, as its
  // length is unknown; after it, a body of 3 bytes with "ab" received needs 1. Zero also means
  // that waiting is pointless, as with an authorization field or a text that is far too long.
  const struct {
    std::string greeting;
    size_t missing;
  } cases[] = {
      {"", 1},
      {kBegin, 1},
      {kBegin + "\r\n", 0},
      {kBegin + kKey, 3},
      {kBegin + kKey + "ab", 1},
      {kBegin + kKey + "abc", 0},
      {kBegin + "authorization: token x\r\n" + kKey, 0},
      {kBegin + "Expect: 100-continue\r\n" + kKey, 0},  // it would wait for us
      {kBegin + "Content-Length: 1000000\r\n\r\n", 0},  // too large for a key
      {kBegin + fields + kKey, 0},                      // the server will refuse it
      {"5 session", 1},
      {"5 session\n", 0},
      {"no HTTP\r\n\r\n", 0},
      {std::string(5000, 'x'), 0},
  };
  for (const auto& [greeting, missing] : cases) EXPECT_EQ(missingIn(greeting), missing) << greeting;
}

// After weeks offline, a player's batch may be that large.
TEST(Greeting, ShowsWhoSendsLargeBodies) {
  // Only 3 of 4000000 bytes have come, yet the head is enough to read the field.
  const auto request = requestIn(kBegin + "Authorization: token x\r\nContent-Length: 4000000\r\n\r\nabc");
  ASSERT_TRUE(request);
  EXPECT_EQ(request->header("Authorization"), "token x");
}

}  // namespace
}  // namespace backend
