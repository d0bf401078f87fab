// Strangers on the same machine may open connections and say what they like; the game is served all the same.
#include "backend/front/http_server.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "tests/kit/ask.h"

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
    if (!words.empty()) connected_ = ::send(socket_, words.data(), words.size(), MSG_NOSIGNAL) > 0;
  }
  Stranger(const Stranger&) = delete;
  ~Stranger() { ::close(socket_); }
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
                      return BodyLimits{head.path == "large" ? 1000u : 10u, 1000};
                    },
                    {.openBodies = 1500});
  const auto post = [&](const std::string& path) {
    return "POST /" + path + " HTTP/1.1\r\nHost: localhost\r\nContent-Length: 900\r\nExpect: 100-continue\r\n\r\n";
  };
  EXPECT_TRUE(Stranger(server.port(), post("small")).hear().starts_with("HTTP/1.1 413"));
  Stranger first(server.port(), post("large"));
  EXPECT_TRUE(first.hearSome().starts_with("HTTP/1.1 100")) << "it may send, so its room is kept";
  EXPECT_TRUE(Stranger(server.port(), post("large")).hear().starts_with("HTTP/1.1 503"));
  EXPECT_EQ(ask(server), "question");
}

TEST(HttpServer, ServesOthersWhileALongAnswerIsMade) {
  Loop loop;
  bool asked = false;
  HttpServer server(loop, 0, [&](const Request& request) {
    asked = asked || request.path == "question";
    if (request.path == "question") return Reply{200, "short"};
    return Reply{.more = [&]() { return asked ? std::optional(Reply{200, "long"}) : std::nullopt; }};
  });
  Stranger patient(server.port(), "GET /long HTTP/1.0\r\nHost: localhost\r\n\r\n");
  EXPECT_EQ(ask(server), "short");
  EXPECT_TRUE(patient.hear().ends_with("long"));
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
