/*
 * Runs real servers on a port that the system picks and talks to most of them through raw sockets,
 * which can send half a call, a broken frame or nothing. The receiving end is part of the check:
 * receiveAll returns once the server has closed the connection. Admission and handlers run on the
 * loop's thread, so what they record is read through loop.call or is atomic. Each loop is declared
 * before its server and outlives it.
 */
#include "backend/front/http_server.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>

#include "backend/front/responses.h"
#include "base/io/files.h"
#include "tests/base/io/as_unprivileged_user.h"
#include "tests/kit/fetch.h"
#include "tests/kit/raw_client.h"
#include "tests/kit/wait.h"

namespace backend {
namespace {

using kit::RawClient;

std::string ask(const HttpServer& server) {
  base::HttpCall call;
  call.url = server.url() + "/question";
  call.timeoutSeconds = 10;
  return kit::fetch(std::move(call)).text;
}

const HttpServer::Handler kAnswer = [](const Request& request) { return Response{200, request.path}; };

TEST(HttpServer, ClosesSilentConnections) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {.silentSeconds = 0.1});
  // Silent at three stages: before the head, within it, and within the body, with 2 of 5 bytes
  // sent.
  for (const char* words : {"", "GET / HT", "POST / HTTP/1.1\r\nHost: localhost\r\nContent-Length: 5\r\n\r\nab"}) {
    EXPECT_EQ(RawClient(server.port(), words).receiveAll(), "") << words;
  }
}

TEST(HttpServer, DoesNotHandleACallThatBreaksOff) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  RawClient half(server.port(), "POST /a HTTP/1.1\r\nHost: localhost\r\nContent-Length: 5\r\n\r\nab");
  half.endSending();
  // kAnswer would have sent the path, so an empty response shows that it was not called.
  EXPECT_EQ(half.receiveAll(), "");
}

TEST(HttpServer, GivesACallItsWholeTimeAfterASilence) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {.silentSeconds = 1});
  RawClient late(server.port());
  // Lets some of the connection's silence pass. If that counted, the server would hang up less
  // than a second after the words below.
  for (int i = 0; i < 30; ++i) ask(server);  // takes a few milliseconds
  if (late.isDisconnected()) GTEST_SKIP() << "This machine is too busy: its calls took a second.";
  const auto sentAt = std::chrono::steady_clock::now();
  late.send("GET / HT");
  EXPECT_EQ(late.receiveAll(), "");
  EXPECT_GE(std::chrono::steady_clock::now() - sentAt, std::chrono::seconds(1));
}

TEST(HttpServer, ServesOthersWhileAClientDoesNotRead) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  std::string words;
  // The answers to 200 calls per client pile up unread, and the clients stay connected in deaf, so
  // each round adds to the burden.
  for (int i = 0; i < 200; ++i)
    words += "GET /a HTTP/1.1\r\nHost: localhost\r\nExpect: 100-continue\r\nContent-Length: 0\r\n\r\n";
  std::vector<std::unique_ptr<RawClient>> deaf;
  for (int i = 0; i < 5; ++i) {
    deaf.push_back(std::make_unique<RawClient>(server.port()));
    deaf.back()->flood(words);
    ASSERT_EQ(ask(server), "question") << i;
  }
}

// Callers who were admitted once keep their connections, and guests make room for each other.
TEST(HttpServer, LimitsItsConnections) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {.connections = 3}, [](const Request& head) {
    if (head.path == "wrong") throw Refusal({404, "", "text/plain"});
    return head.path != "page";
  });
  const std::string end = " HTTP/1.1\r\nHost: localhost\r\n\r\n";
  std::vector<std::unique_ptr<RawClient>> callers, guests;
  const auto call = [&] {
    callers.push_back(std::make_unique<RawClient>(server.port(), "GET /question" + end));
    return callers.back()->receiveSome();
  };
  EXPECT_TRUE(call().ends_with("question"));
  for (int i = 0; i < 100; ++i) {
    // In turn a silent guest, a refused one, a served one and one that stops within its head; end
    // completes only the middle two.
    static constexpr const char* kWords[] = {"", "GET /wrong", "GET /page", "GET /que"};
    const std::string words = kWords[i % 4];
    guests.push_back(std::make_unique<RawClient>(server.port(), i % 4 == 1 || i % 4 == 2 ? words + end : words));
  }
  // The 100 guests far exceed the 3 places, yet two more admitted callers get in, and the oldest
  // guest is cut off. The fourth admitted caller finds every place held by its equals and gets
  // 503, while the first can go on using its connection.
  EXPECT_TRUE(call().ends_with("question"));
  EXPECT_TRUE(call().ends_with("question"));
  EXPECT_EQ(guests.front()->receiveAll(), "");
  EXPECT_TRUE(call().starts_with("HTTP/1.1 503"));
  callers[0]->send("GET /again" + end);
  EXPECT_TRUE(callers[0]->receiveSome().ends_with("again"));
}

TEST(HttpServer, TurnsAwayProgramsOfOtherUsers) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root can be another user.";
  Loop loop;
  std::vector<std::string> callers;
  HttpServer server(loop, 0, kAnswer, {}, [&](const Request& head) {
    callers.push_back(head.path + (head.isFromOwnUser ? ": own user" : ": unknown"));
    return true;
  });
  const auto callFor = [](const std::string& path) { return "GET /" + path + " HTTP/1.1\r\nHost: localhost\r\n\r\n"; };
  ::setenv("SUDO_UID", "65534", 1);
  // SUDO_UID is set only while this server is built, so it takes that user for its own and the
  // other server does not.
  HttpServer withSudo(loop, 0, kAnswer);
  ::unsetenv("SUDO_UID");
  std::optional<RawClient> stranger, player;
  loop.call([&] {  // so that the servers look at the connections afterwards
    const base::AsUnprivilegedUser other({});
    // This caller has already hung up when the server looks, and still must not pass for the own
    // user.
    RawClient(server.port(), callFor("hurried"));
    stranger.emplace(server.port(), callFor("strange"));
    player.emplace(withSudo.port(), callFor("played"));
  });
  EXPECT_EQ(stranger->receiveAll(), "");
  EXPECT_TRUE(player->receiveSome().ends_with("played")) << "the game was started with sudo, the browser without";
  EXPECT_EQ(ask(server), "question");
  // Neither "hurried" nor "strange" got as far as the admission.
  loop.call([&] { EXPECT_THAT(callers, testing::ElementsAre("question: own user")); });
}

TEST(HttpServer, RefusesLargeBodies) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer, {.bodyBytes = 1000});
  const std::string post = "POST /a HTTP/1.0\r\nHost: localhost\r\n", expect = "Expect: 100-continue\r\n";
  // Exactly 1000 bytes are welcomed with 100, while 1001 get 413, whether announced, sent or cut
  // into chunks, where 3e9 is 1001 in hexadecimal. With Expect, the refusal takes the place of the
  // 100, before any body is sent.
  const std::pair<std::string, const char*> cases[] = {
      {expect + "Content-Length: 1001\r\n\r\n", "HTTP/1.1 413"},
      {expect + "Content-Length: 1000\r\n\r\n" + std::string(1000, 'x'), "HTTP/1.1 100"},
      {"Content-Length: 1001\r\n\r\n" + std::string(1001, 'x'), "HTTP/1.1 413"},
      {"Transfer-Encoding: chunked\r\n\r\n3e9\r\n" + std::string(1001, 'x') + "\r\n0\r\n\r\n", "HTTP/1.1 413"}};
  for (const auto& [rest, answer] : cases)
    EXPECT_TRUE(RawClient(server.port(), post + rest).receiveAll().starts_with(answer)) << rest;
  // The semicolon opens an extension of the chunk's size line that never ends. It adds nothing to
  // the body, so a limit on the body alone would let it grow for ever.
  RawClient endless(server.port(), post + "Transfer-Encoding: chunked\r\n\r\n5;");
  endless.flood(std::string(100'000, 'a'));
  endless.receiveAll();  // until the server closes the connection
}

// A new release may arrive while somebody still reads the old one.
TEST(HttpServer, SendsFilesPieceByPiece) {
  const base::TempFolder folder;
  std::string bytes;
  for (int i = 0; i < 300'000; ++i) bytes += std::to_string(i);
  base::writeFile(folder.file("new"), bytes);
  Loop loop;
  HttpServer server(loop, 0, [&](const Request& request) {
    return cutToRange({.file = FilePart{folder.file("new"), 0, bytes.size()}}, request);
  });
  const auto get = [&](const std::string& fields) {
    const std::string response =
        RawClient(server.port(), "GET / HTTP/1.0\r\nHost: localhost\r\n" + fields + "\r\n").receiveAll();
    // Without a blank line, npos + 4 wraps round to 3; min then keeps substr within a shorter
    // response.
    return response.substr(std::min(response.size(), response.find("\r\n\r\n") + 4));
  };
  EXPECT_EQ(get(""), bytes);
  EXPECT_EQ(get("Range: bytes=70000-200000\r\n"), bytes.substr(70000, 130001));
  // The handler keeps announcing the old size, so the file ends before the promised bytes are
  // sent.
  base::writeFile(folder.file("new"), "shorter");
  EXPECT_LT(get("").size(), bytes.size()) << "the connection breaks, so the caller retries";
}

TEST(HttpServer, MayEndWhileClientsWait) {
  Loop loop;
  std::atomic<int> come = 0;
  std::optional<HttpServer> server;
  server.emplace(loop, 0, [&](const Request& request) {
    ++come;
    return Response{
        .delivery = {.delaySeconds = request.path == "late" ? 1000.0 : 0, .neverResponds = request.path == "never"}};
  });
  std::vector<std::unique_ptr<RawClient>> patient;
  for (const char* path : {"late", "never"})
    patient.push_back(std::make_unique<RawClient>(
        server->port(), "GET /" + std::string(path) + " HTTP/1.1\r\nHost: localhost\r\n\r\n"));
  // Both calls must have reached the handler, or the server would end before any response is
  // pending.
  kit::waitUntil([&] { return come == 2; });
  server.reset();
  for (const auto& client : patient) EXPECT_EQ(client->receiveAll(), "");
}

TEST(WebSockets, CloseTheConnectionAfterAnInvalidFrame) {
  Loop loop;
  std::string received;
  const auto handlers =
      std::make_shared<const PeerHandlers>(PeerHandlers{.connected = [](const auto&) {},
                                                        .received =
                                                            [&](const auto& peer, std::string_view line) {
                                                              received += line;
                                                              peer->close();
                                                            },
                                                        .disconnected = [](const auto&) {}});
  HttpServer server(loop, 0, [&](const Request&) { return Response{.webSocket = handlers}; });
  const std::string unmasked(4, '\0'), half = "\xfe" + std::string("\x9c\x40", 2) + unmasked + std::string(40'000, 'x');
  // A frame's first byte gives its kind and whether it is the last piece, the second its length
  // and, in the top bit, the masking that clients owe. Lengths 126 and 127 say that 2 or 8 more
  // bytes hold the real one: 9c 40 is 40000, and 10 with four zero bytes after it is 2^36, or 64
  // GB.
  const struct {
    const char* what;
    std::string frames;
  } cases[] = {{"honest", "\x81\x82" + unmasked + "hi"},
               {"announces 64 GB", "\x81\xff" + std::string("\0\0\0\x10\0\0\0\0", 8) + unmasked + "hi"},
               {"grows in pieces", "\x01" + half + std::string(1, '\0') + half},
               {"speaks as a server", "\x81\x02hi"},
               {"of no kind", "\x83\x82" + unmasked + "hi"}};
  for (const auto& testCase : cases) {
    SCOPED_TRACE(testCase.what);
    RawClient guest(server.port(),
                    "GET /line HTTP/1.1\r\nHost: localhost\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                    "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    EXPECT_TRUE(guest.receiveSome().starts_with("HTTP/1.1 101"));
    guest.send(testCase.frames);
    guest.receiveAll();  // until the server closes the connection
  }
  loop.call([&] { EXPECT_EQ(received, "hi\n"); });
}

// An HTTP/1.0 connection closes unless the server says otherwise.
TEST(HttpServer, TellsOldClientsThatTheConnectionStays) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  RawClient old(server.port(), "GET /a HTTP/1.0\r\nHost: localhost\r\nConnection: keep-alive\r\n\r\n");
  EXPECT_THAT(old.receiveSome(), testing::HasSubstr("Connection: keep-alive"));
}

TEST(HttpServer, RefusesHeadsThatOthersCouldReadInAnotherWay) {
  Loop loop;
  HttpServer server(loop, 0, kAnswer);
  // With a second Host, or a body whose end is unclear, a program in between could see another
  // site or another end of the call than this server does.
  const std::pair<std::string, const char*> cases[] = {{"Host: example.com", "HTTP/1.1 400"},
                                                       {"a: " + std::string(10'000, 'a'), "HTTP/1.1 431"},
                                                       {"Transfer-Encoding: unheard of", "HTTP/1.1 501"},
                                                       {"Transfer-Encoding: chunked, identity", "HTTP/1.1 501"}};
  for (const auto& [field, answer] : cases) {
    RawClient client(server.port(), "POST /a HTTP/1.1\r\nHost: localhost\r\n" + field + "\r\n\r\n");
    EXPECT_TRUE(client.receiveSome().starts_with(answer)) << field;
  }
}

// The head tells whether a call is admitted.
TEST(HttpServer, IgnoresFieldsThatFollowTheBody) {
  Loop loop;
  HttpServer server(loop, 0, [](const Request& request) { return Response{200, std::string(request.header("Name"))}; });
  // The chunk of size 0 ends the body, so Name comes too late to be a header: the handler finds it
  // empty, and the response ends with the blank line after its head.
  RawClient client(server.port(),
                   "POST /a HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\nTransfer-Encoding: chunked\r\n\r\n"
                   "0\r\nName: mina\r\n\r\n");
  const std::string response = client.receiveAll();
  EXPECT_TRUE(response.starts_with("HTTP/1.1 200") && response.ends_with("\r\n\r\n")) << response;
}

TEST(HttpServer, SendsOnlyTheRequestedPartOfAFile) {
  // A range that runs past the 10 bytes is cut, so 8-20 gives 2 bytes; one that starts at 10 has
  // nothing to give and gets 416. Several ranges or a reversed one are ignored, and the whole text
  // is sent.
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
  for (const auto& testCase : cases) {
    Request request;
    request.headers = {{"Range", testCase.range}};
    const Response reply = cutToRange({200, "0123456789"}, request);
    EXPECT_EQ(reply.status, testCase.status) << testCase.range;
    EXPECT_EQ(reply.body, testCase.body) << testCase.range;
    // The tag names a different file, so no range applies any more, not even the one that gave
    // 416; otherwise a client could join parts of two versions.
    request.headers.emplace_back("If-Range", "\"another file\"");
    EXPECT_EQ(cutToRange({200, "0123456789"}, request).status, 200) << testCase.range;
  }
}

}  // namespace
}  // namespace backend
