/*
 * Runs HTTP calls and streams over real sockets against servers started by the tests, and checks
 * answers, error texts, progress and cancellation. A typical test registers paths on a web server,
 * builds a call with makeCall, sends it and waits until it is done; errorOf bundles the last steps
 * where only the error text matters. Replies that stay silent, break off or come slowly provoke
 * the failures. The stream tests share a fixture that serves one long text both with and without
 * support for ranges.
 */
#include "base/io/http.h"

#include <gtest/gtest.h>

#include <deque>

#include "base/data/compress.h"
#include "base/error/error.h"
#include "base/io/http_stream.h"
#include "base/io/idle.h"
#include "base/io/url.h"
#include "tests/kit/tcp_server.h"
#include "tests/kit/tls_proxy.h"
#include "tests/kit/wait.h"
#include "tests/kit/web_server.h"

namespace base {
namespace {

// With real sockets only the request itself knows when it is done.
void waitUntilDone(const HttpRequest& request) {
  kit::waitUntil([&] { return request.isDone(); });
}

HttpCall makeCall(std::string url, int timeout = 0) {
  HttpCall call;
  call.url = std::move(url);
  call.timeoutSeconds = timeout;
  return call;
}

// Sends the call and waits for its end; an empty result means success. The text is returned by
// value, so it outlives the request.
std::string errorOf(const HttpCall& call) {
  HttpRequest request(call);
  request.send();
  waitUntilDone(request);
  return request.error();
}

TEST(Http, CarriesMethodHeadersAndBodyBothWays) {
  kit::WebServer server;
  server.on("echo", [](const backend::Request& request) {
    // Two gzip members in a row: a client that stops after the first would return only the method.
    // For GET the second one unpacks to nothing.
    const std::string members = pack(request.method + " ", Packing::Gzip) + pack(request.body, Packing::Gzip);
    backend::Response reply{201, members, "text/plain"};
    reply.headers = {{"Content-Encoding", "gzip"}, {"X-Seen", std::string(request.header("x-one"))}};
    return reply;
  });
  for (const std::string method : {"GET", "POST", "PUT", "PATCH", "DELETE"}) {
    HttpCall call = makeCall(server.url("echo"));
    call.method = method;
    call.body = method == "GET" ? "" : "some text";
    // Header names ignore case, so these two are the same header and the later value must win. The
    // server sends what it saw back in X-Seen.
    call.headers = {{"X-One", "old"}, {"x-one", "new"}};
    HttpRequest request(call);
    request.send();
    waitUntilDone(request);
    EXPECT_EQ(request.status(), 201);
    EXPECT_EQ(request.error(), "");
    EXPECT_EQ(request.bytes(), method + " " + call.body);
    bool seen = false;
    for (const auto& [name, value] : request.headers()) seen |= name == "X-Seen" && value == "new";
    EXPECT_TRUE(seen) << method;
  }
  EXPECT_EQ(absoluteUrl(" http://a/b c?q=d e+f\n"), "http://a/b%20c?q=d%20e+f");
  // The percent sign at the end has no digits behind it and is kept as it stands.
  EXPECT_EQ(decodeUrlPart("a+b%20c%"), "a+b c%");
  EXPECT_EQ(decodeFormPart("a+b%20c%"), "a b c%") << "browsers send spaces as plus signs";
}

TEST(Http, NamesEachFailureByItsCode) {
  kit::WebServer server;
  server.on("broken", {500, "why"});
  server.on("silent", backend::Response{.delivery = {.neverResponds = true}});
  server.on("cut", backend::Response{.body = "0123456789", .delivery = {.cutAfter = 4}});
  // The answer arrives whole, but the gzip data in it breaks off. This must be told apart from
  // "cut", where the connection itself ends early.
  server.on("half", backend::Response{.body = pack("0123456789", Packing::Gzip).substr(0, 20),
                                      .headers = {{"Content-Encoding", "gzip"}}});
  // Following this redirect would let a web server make the client read local files.
  server.on("away", backend::Response{.status = 302, .headers = {{"Location", "file:///etc/passwd"}}});
  server.on("round", backend::Response{.status = 302, .headers = {{"Location", "/round"}}});
  EXPECT_EQ(errorOf(makeCall(server.url("broken"))), "HTTP/1.1 500 Internal Server Error");
  EXPECT_EQ(errorOf(makeCall(server.url("silent"), 1)), "Request timeout");
  EXPECT_EQ(errorOf(makeCall("http://no.such.host.invalid/")).substr(0, 6), "-1003,");
  EXPECT_EQ(errorOf(makeCall(server.url("cut"))).substr(0, 6), "-1005,");
  EXPECT_EQ(errorOf(makeCall(server.url("half"))).substr(0, 6), "-1016,");
  EXPECT_EQ(errorOf(makeCall(server.url("away"))).substr(0, 6), "-1000,");
  EXPECT_EQ(errorOf(makeCall(server.url("round"))).substr(0, 6), "-1007,");
  EXPECT_EQ(errorOf(makeCall("gopher://127.0.0.1/")).substr(0, 6), "-1000,");
  HttpCall limitedCall = makeCall(server.url("cut"));
  // The limit of 3 lies below the 4 bytes that arrive before the cut, so the call fails by its
  // limit and not by the lost connection.
  limitedCall.maxBytes = 3;
  EXPECT_EQ(errorOf(limitedCall).substr(0, 6), "-1103,");
  const std::string url = server.url("broken");
  server.setUnreachable(true);
  EXPECT_EQ(errorOf(makeCall(url)).substr(0, 6), "-1004,");
  // The line break would let the URL add a header of its own to the request, so the constructor
  // already refuses it.
  EXPECT_THROW(HttpRequest(makeCall("http://127.0.0.1/\r\nHost: x")), BadArgument);
}

TEST(Http, TrustsOnlyServersThatProveTheirName) {
  kit::WebServer server;
  server.on("secret", {200, "hello"});
  const struct {
    kit::Certificate certificate;
    std::string error;
  } cases[] = {{kit::Certificate::Good, ""},
               {kit::Certificate::OtherHost, "-1200,"},
               {kit::Certificate::Expired, "-1200,"},
               {kit::Certificate::UnknownAuthority, "-1200,"}};
  for (const auto& test : cases) {
    const kit::TlsProxy front(server.loop(), server.port(), test.certificate);
    EXPECT_EQ(errorOf(makeCall(front.url("secret"))).substr(0, 6), test.error) << static_cast<int>(test.certificate);
  }
}

TEST(Http, FollowsToAnotherHostWithoutTheCredentials) {
  kit::WebServer first, second;
  second.on("there", {200, "ok"});
  first.on("here", backend::Response{.status = 302, .headers = {{"Location", second.url("there")}}});
  HttpCall call = makeCall(first.url("here"));
  call.method = "PUT";
  call.body = "some text";
  call.headers = {{"Authorization", "token secret"}};
  EXPECT_EQ(errorOf(call), "");
  // Ends the test on failure, as the lines below read the first request and need it to exist.
  ASSERT_EQ(second.count(), 1u);
  EXPECT_EQ(second.requests()[0].header("Authorization"), "");
  EXPECT_EQ(second.requests()[0].body, call.body);
}

TEST(Http, ProgressMovesWithEveryPieceOfAnAnswer) {
  backend::Loop loop;
  // Set on the loop's thread when the request arrives. The test therefore touches it only inside
  // loop.call, also to let it go at the end.
  std::shared_ptr<backend::Peer> peer;
  const kit::TcpServer server(loop, 0, {.received = [&](const auto& from, std::string_view) {
                                peer = from;
                                peer->send("HTTP/1.1 200 OK\r\nContent-Length: 40\r\n\r\n" + std::string(10, 'x'));
                              }});
  HttpRequest request(makeCall("http://127.0.0.1:" + std::to_string(server.port()) + "/slow"));
  request.send();
  // 10 of 40 bytes give 0.25, and each further piece adds a quarter. These shares are exact in
  // binary, so comparing with == works. The third round sends the last 10 bytes, which complete
  // the answer.
  for (const float share : {0.25f, 0.5f, 0.75f}) {
    kit::waitUntil([&] { return request.downloadProgress() == share; });
    EXPECT_FALSE(request.isDone());
    loop.call([&] { peer->send(std::string(10, 'x')); });
  }
  waitUntilDone(request);
  EXPECT_EQ(request.downloadProgress(), 1);
  loop.call([&] { peer.reset(); });
}

TEST(Http, AbortsCallsThatNoTaskWaitsFor) {
  kit::WebServer server;
  server.on("silent", backend::Response{.delivery = {.neverResponds = true}});
  for (int i = 0; i < 20; ++i) {
    // Destroyed at the end of each round while still unanswered. Its destruction must abort the
    // call, as the server never ends it.
    HttpRequest request(makeCall(server.url("silent")));
    request.send();
  }
  kit::waitUntil([] { return openHttpRequests() == 0; });
}

TEST(Http, FurtherRequestsStartWhenOthersEnd) {
  kit::WebServer server;
  server.on("silent", backend::Response{.delivery = {.neverResponds = true}});
  server.on("prompt", {200, "here", "text/plain"});
  std::deque<HttpRequest> silent;  // more than may run at once
  // A deque does not move its elements when it grows at the end, so requests that are already
  // running keep their address.
  for (int i = 0; i < 200; ++i) silent.emplace_back(makeCall(server.url("silent"))).send();
  HttpRequest last(makeCall(server.url("prompt")));
  last.send();
  // Shows that more than 100 run at once. Clearing the deque then aborts them all and makes room
  // for the last one.
  kit::waitUntil([&] { return server.count() > 100; });
  silent.clear();
  waitUntilDone(last);
  EXPECT_EQ(last.bytes(), "here");
}

TEST(Http, WaitingForAllAnswersEndsIfOneNeverComes) {
  kit::WebServer server;
  server.on("silent", backend::Response{.delivery = {.neverResponds = true}});
  HttpRequest request(makeCall(server.url("silent")));
  request.send();
  waitUntilIdle();
  EXPECT_EQ(openHttpRequests(), 1) << "waitUntilIdle has waited half a minute for it, and given up";
}

class HttpStreams : public testing::Test {
 protected:
  HttpStreams() {
    // The letters repeat only after 26 places, as 7 and 26 share no factor. Text from a wrong
    // offset is therefore noticed: place 0 holds an a, place 150000 a q.
    for (int i = 0; i < 200000; ++i) fileContent += static_cast<char>('a' + i * 7 % 26);
    server.on("file", [this](const backend::Request& request) {
      return cutToRange({200, fileContent, "text/plain"}, request);
    });
    server.on("whole", {200, fileContent, "text/plain"});
  }
  kit::WebServer server;
  std::string fileContent;
};

TEST_F(HttpStreams, ReadsAndContinuesAfterASeek) {
  HttpStream stream(server.url("file"));
  EXPECT_EQ(stream.length(), 200000);
  stream.seek(0);
  EXPECT_EQ(server.count(), 1u) << "an unnecessary request";
  EXPECT_EQ(readAll(stream), fileContent);
  stream.seek(150000);
  EXPECT_EQ(stream.position(), 150000);
  EXPECT_EQ(readAll(stream), fileContent.substr(150000));
}

TEST_F(HttpStreams, FallsBackToTheWholeFileWhereRangesAreIgnored) {
  HttpStream stream(server.url("whole"));
  // The failed seek must leave the stream usable: it stands at 0 and still delivers the whole
  // file.
  EXPECT_THROW(stream.seek(1000), SeekFailed);
  EXPECT_EQ(stream.position(), 0);
  EXPECT_EQ(readAll(stream), fileContent);
}

TEST_F(HttpStreams, EndsWithAnErrorWhenTheServerBreaksOffOrStalls) {
  server.on("cut", [this](const backend::Request&) {
    return backend::Response{.body = fileContent, .delivery = {.cutAfter = 500}};
  });
  server.on("stalled", [this](const backend::Request& request) {
    // HEAD is answered without pieces, so only the body of the real download stalls: 1000 bytes,
    // then a pause of a minute.
    const bool head = request.method == "HEAD";
    return backend::Response{.body = fileContent, .delivery = {.pieceBytes = head ? 0u : 1000u, .pieceSeconds = 60}};
  });
  for (const std::string path : {"cut", "stalled"}) {
    HttpStream stream(server.url(path), {60, 0.2});
    // Both paths deliver at least 500 bytes before the trouble starts, so the first read must
    // succeed and the error belongs to a later one.
    char first[500];
    EXPECT_GT(stream.read(first, sizeof first), 0u) << "the data that arrived must be returned";
    EXPECT_THROW(readAll(stream), HttpFailure) << path;
  }
  // For an unknown path the constructor itself throws, before anything is read.
  EXPECT_THROW(HttpStream(server.url("none")), HttpFailure);
}

}  // namespace
}  // namespace base
