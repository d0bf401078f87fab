// Strangers on the same machine may open connections and say what they like; the game is served all the same.
#include "backend/front/http_server.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "backend/front/fair_share.h"
#include "tests/kit/ask.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

class Stranger {
 public:
  explicit Stranger(int port, std::string_view words = {}) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(static_cast<uint16_t>(port));
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    connected_ = ::connect(socket_, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0;
    if (!words.empty()) say(words);
  }
  Stranger(const Stranger&) = delete;
  ~Stranger() { ::close(socket_); }
  void say(std::string_view words) { connected_ = ::send(socket_, words.data(), words.size(), MSG_NOSIGNAL) > 0; }
  std::string hearSome() {
    char part[512];
    const ssize_t count = ::recv(socket_, part, sizeof part, 0);
    return {part, static_cast<size_t>(std::max<ssize_t>(count, 0))};
  }
  // Waits for the server, which closes the connection in the end.
  std::string hear() {
    std::string all;
    for (std::string part; !(part = hearSome()).empty();) all += part;
    return all;
  }

 private:
  int socket_;
  bool connected_ = false;
};

std::string ask(const HttpServer& server) {
  base::HttpCall call;
  call.url = server.url() + "/question";
  call.timeoutSeconds = 10;
  return kit::ask(std::move(call)).text;
}

const HttpServer::Answer kAnswer = [](const Request& request) { return Reply{200, request.path}; };

TEST(HttpServer, AnswersThoughOthersOnlyHoldTheLine) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.connections = 20});
  std::vector<std::unique_ptr<Stranger>> silent;
  for (int i = 0; i < 100; ++i) {
    silent.push_back(std::make_unique<Stranger>(server.port(), i % 2 ? "" : "GET / HTTP/1.1\r\nHost: "));
  }
  EXPECT_EQ(ask(server), "question");
  EXPECT_EQ(silent.front()->hear(), "") << "the oldest had to go";
}

TEST(HttpServer, WaitsForNobodyForEver) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.idleSeconds = 0.1, .headSeconds = 0.1, .bodySeconds = 0.1});
  for (const char* words : {"", "GET / HT", "POST / HTTP/1.1\r\nHost: localhost\r\nContent-Length: 5\r\n\r\nab"}) {
    EXPECT_EQ(Stranger(server.port(), words).hear(), "") << words;
  }
}

TEST(HttpServer, TakesNoMoreThanItHasRoomFor) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer,
                    [](const Request& head) {
                      return BodyLimits{head.path == "large" ? 1000u : 10u, 1000, {}};
                    },
                    {.openBodies = 1500});
  const auto post = [&](const std::string& path, size_t sent = 0, size_t size = 900) {
    return "POST /" + path + " HTTP/1.0\r\nHost: localhost\r\nContent-Length: " + std::to_string(size) +
           "\r\nExpect: 100-continue\r\n\r\n" + std::string(sent, 'x');
  };
  EXPECT_TRUE(Stranger(server.port(), post("small")).hear().starts_with("HTTP/1.1 413"));
  std::vector<std::unique_ptr<Stranger>> promises;
  for (int i = 0; i < 5; ++i) promises.push_back(std::make_unique<Stranger>(server.port(), post("large")));
  for (const auto& one : promises) EXPECT_TRUE(one->hearSome().starts_with("HTTP/1.1 100")) << "words take no room";
  Stranger first(server.port(), post("large", 899));
  EXPECT_TRUE(first.hearSome().starts_with("HTTP/1.1 100"));
  EXPECT_TRUE(Stranger(server.port(), post("large", 700, 700)).hear().ends_with("large"));
  EXPECT_EQ(first.hear(), "") << "who holds the most makes room";
  EXPECT_EQ(ask(server), "question");
}

// Bytes may have come already from somebody who has just had to make room: they take up none.
TEST(HttpServer, HasItsRoomBackWhenAllHaveGone) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {}, {.openBodies = 1'000'000});
  const std::string words = "POST / HTTP/1.0\r\nHost: localhost\r\nContent-Length: 900001\r\n\r\n";
  for (int round = 0; round < 10; ++round) {
    std::vector<std::jthread> strangers;
    for (int i = 0; i < 8; ++i) {
      strangers.emplace_back([&] { Stranger(server.port(), words + std::string(900'000, 'x')); });
    }
  }
  kit::waitUntil(  // the last ones may not have left yet
      [&] { return Stranger(server.port(), words + std::string(900'001, 'x')).hear().starts_with("HTTP/1.1 200"); });
}

// Whatever one of them wants done, of eleven seconds the others have ten.
TEST(FairShare, KeepsOneFromTakingTheTimeOfAll) {
  constexpr base::TimeSpan kMillisecond{base::TimeSpan::kMillisecond};
  for (const int64_t piece : {1, 5, 20, 300}) {
    FairShare shares;
    base::TimeSpan now = kMillisecond, greedy, free;
    while (now < kMillisecond * 60'000) {
      shares.used("others", now, kMillisecond / 20);
      if (now >= free && (free = now + shares.wait("greedy", now)) == now) {
        now = now + kMillisecond * piece;
        greedy = greedy + kMillisecond * piece;
        shares.used("greedy", now, kMillisecond * piece);
      }
      now = now + kMillisecond;
    }
    EXPECT_LT(greedy, kMillisecond * (60'000 / 11 + 20 + piece)) << piece;
    EXPECT_GT(greedy, kMillisecond * 4'000) << piece;
    EXPECT_EQ(shares.wait("others", now), base::TimeSpan());
    shares.used("greedy", now, kMillisecond * 5'000);
    EXPECT_EQ(shares.wait("greedy", now + kMillisecond * 1'001), base::TimeSpan()) << "nobody else is there";
  }
}

TEST(HttpServer, ServesOthersWhileALongAnswerIsMade) {
  Loop loop;
  bool asked = false;
  HttpServer server(loop, 0, [&](const Request& request) {
    asked = asked || request.path == "question";
    if (request.path == "question") return Reply{200, "short"};
    return Reply{.more = [&](bool) { return asked ? std::optional(Reply{200, "long"}) : std::nullopt; }};
  });
  Stranger patient(server.port(), "GET /long HTTP/1.0\r\nHost: localhost\r\n\r\n");
  EXPECT_EQ(ask(server), "short");
  EXPECT_TRUE(patient.hear().ends_with("long"));
}

TEST(WebSockets, HangUpOnFramesThatLie) {
  Loop loop;
  std::string heard;
  const auto handlers =
      std::make_shared<const TcpHandlers>(TcpHandlers{.connected = [](const auto&) {},
                                                      .received =
                                                          [&](const auto& peer, std::string_view line) {
                                                            heard += line;
                                                            peer->close();
                                                          },
                                                      .gone = [](const auto&) {}});
  HttpServer server(loop, 0, [&](const Request&) { return Reply{.talk = handlers}; });
  const std::string unmasked(4, '\0'), half = "\xfe" + std::string("\x9c\x40", 2) + unmasked + std::string(40'000, 'x');
  const struct {
    const char* what;
    std::string frames;
  } cases[] = {{"honest", "\x81\x82" + unmasked + "hi"},
               {"announces 64 GB", "\x81\xff" + std::string("\0\0\0\x10\0\0\0\0", 8) + unmasked + "hi"},
               {"grows in pieces", "\x01" + half + std::string(1, '\0') + half},
               {"speaks as a server", "\x81\x02hi"},
               {"of no kind", "\x83\x82" + unmasked + "hi"}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Stranger guest(server.port(),
                   "GET /line HTTP/1.1\r\nHost: localhost\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                   "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    EXPECT_TRUE(guest.hearSome().starts_with("HTTP/1.1 101"));
    guest.say(one.frames);
    guest.hear();  // until the server has hung up
  }
  loop.call([&] { EXPECT_EQ(heard, "hi\n"); });
}

// Of HTTP/1.0, whose line closes unless one is told.
TEST(HttpServer, TellsOldCallersThatTheLineStays) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  Stranger old(server.port(), "GET /a HTTP/1.0\r\nHost: localhost\r\nConnection: keep-alive\r\n\r\n");
  EXPECT_NE(old.hearSome().find("Connection: keep-alive"), std::string::npos);
}

TEST(Ranges, AreThePartsThatWereAskedFor) {
  const struct {
    const char* range;
    int status;
    const char* body;
  } cases[] = {{"bytes=2-4", 206, "234"},
               {"bytes=7-", 206, "789"},
               {"bytes=8-20", 206, "89"},
               {"bytes=10-", 416, ""},
               {"bytes=0-2,5-7", 200, "0123456789"},
               {"bytes=5-2", 200, "0123456789"},
               {"bytes=5-4", 200, "0123456789"}};
  for (const auto& one : cases) {
    Request request;
    request.headers = {{"Range", one.range}};
    const Reply reply = ranged({200, "0123456789"}, request);
    EXPECT_EQ(reply.status, one.status) << one.range;
    EXPECT_EQ(reply.body, one.body) << one.range;
  }
}

}  // namespace
}  // namespace backend
