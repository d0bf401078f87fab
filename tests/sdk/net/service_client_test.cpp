// The services client against the real backend, over real sockets.
#include "sdk/net/service_client.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "sdk/core/json.h"
#include "tests/kit/tls_proxy.h"
#include "tests/kit/wait.h"
#include "tests/kit/web_server.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk {
namespace {

class Calls : public testing::Test {
 protected:
  // Gives a client that is already logged in: the session gets its token after SetSession, so
  // requests carry "token secret-token".
  ServiceClientPtr connect(const std::string& url) {
    ServicesSettings settings;
    settings.QorvaneAppId = "7";
    settings.QorvaneServiceUrl = url;
    settings.ThreadDispatcher = dispatcher;
    auto client = std::make_shared<ServiceClient>(web, settings.Build());
    const auto session =
        std::make_shared<ServiceSession>(std::nullopt, Qid(int64_t{12}), Snid::QisGameAccount, Snuid("12"));
    client->SetSession(session);
    session->SetToken("secret-token", base::utcNow());
    return client;
  }
  // Runs the dispatcher on the test's thread while waiting; the calls need its updates to end. The
  // reference comes from the task, so copy the value if it is to outlive a temporary one.
  template <class T>
  const T& wait(const Task<T>& task) {
    kit::waitUntil([&] { return task.ended(); }, [&] { dispatcher->Update(); });
    return task.value();
  }

  LogRecorder quiet;
  std::shared_ptr<FrameThreadDispatcher> dispatcher = std::make_shared<FrameThreadDispatcher>();
  std::shared_ptr<KilnWebClient> web =
      std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), dispatcher);
  kit::WebServer server;
  const std::string url = server.url();
};

TEST_F(Calls, PackLargeBodiesAndNameTheSender) {
  server.on("path", {200, R"({"a":1})"});
  const auto client = connect(url);
  // These headers go with the next request only, so "Once" is missing from the second. The
  // session's token wins over an Authorization set here.
  client->SetAdditionnalHeaders(WebHeaders{{"Once", "1"}, {"Authorization", "mine"}});
  // Bodies are compressed from 512 bytes on: 511 go out plain, 512 with gzip.
  const std::string small(511, ' '), large(512, ' ');
  EXPECT_EQ(*wait(client->RequestString("/path", WebMethod::Post, small)).ResponseValue, R"({"a":1})");
  EXPECT_EQ(wait(client->RequestJson("path", WebMethod::Post, large)).ResponseValue["a"], base::Value(1));
  wait(client->SimpleRequestString("path", WebMethod::Get));
  const auto requests = server.requests();
  ASSERT_EQ(requests.size(), 3u);
  const struct {
    std::string once, authorization, encoding, type, app;
  } expected[] = {{"1", "token secret-token", "", "application/json", "7"},
                  {"", "token secret-token", "gzip", "application/json", "7"},
                  {"", "", "", "", ""}};
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_EQ(requests[i].header("Once"), expected[i].once) << i;
    EXPECT_EQ(requests[i].header("Authorization"), expected[i].authorization) << i;
    EXPECT_EQ(requests[i].header("Content-Encoding"), expected[i].encoding) << i;
    EXPECT_EQ(requests[i].header("Content-Type"), expected[i].type) << i;
    EXPECT_EQ(requests[i].header("app-id"), expected[i].app) << i;
  }
  EXPECT_EQ(requests[0].body, small);
  // The test server unpacks the body before it records it, so the comparison is with the text
  // before compression.
  EXPECT_EQ(requests[1].body, large);
}

TEST_F(Calls, EndWithCodeAndFlagUnderEveryFault) {
  server.on("silent", backend::Response{.delivery = {.neverResponds = true}});
  // The connection ends after 4 of 10 bytes. A part of an answer counts as no answer, so the case
  // below expects NoInternet.
  server.on("cut", backend::Response{.body = "0123456789", .delivery = {.cutAfter = 4}});
  server.on("busy", {503, ""});
  server.on("broken", {500, R"({"accessToken": "hidden"})"});
  // Valid JSON, but a list. RequestJson rejects it although the request itself succeeded, so there
  // is no inner web error and no use in trying again.
  server.on("list", {200, "[]"});
  const kit::TlsProxy badTls(server.loop(), server.port(), kit::Certificate::Expired);
  kit::WebServer closed;
  const std::string closedUrl = closed.url();
  // The address is taken first and the server made unreachable after that, so the URL is well
  // formed but nothing answers.
  closed.setUnreachable(true);
  const struct {
    std::string base, path;
    TransportError error;
    WebError web;
    bool retryable;
  } cases[] = {{closedUrl, "x", TransportError::InternalError, WebError::NoInternet, true},
               {url, "cut", TransportError::InternalError, WebError::NoInternet, true},
               {url, "busy", TransportError::InternalError, WebError::Status, true},
               {url, "broken", TransportError::InternalError, WebError::Status, false},
               {badTls.url(), "x", TransportError::InternalError, WebError::SslError, true},
               {"http://no.such.host.invalid/", "x", TransportError::InternalError, WebError::NoDns, true},
               {url, "list", TransportError::CouldNotDeserializeResponse, WebError::None, false}};
  for (const auto& test : cases) {
    const auto client = connect(test.base);
    const auto result = wait(client->RequestJson(test.path, WebMethod::Post, "{}"));
    ASSERT_FALSE(result.IsSuccessful()) << test.base << test.path;
    EXPECT_EQ(result.ErrorValue().ErrorType, test.error) << test.base << test.path;
    const auto& inner = result.ErrorInfo()->InnerError;
    // Null if the failure didn't come from the web request; the checks below then take it as
    // WebError::None and an empty text.
    const auto* web = inner ? inner->Error.as<WebErrorInfo<WebError>>() : nullptr;
    EXPECT_EQ(web ? web->ErrorType : WebError::None, test.web) << test.base << test.path;
    // The body of the 500 answer holds an access token, which must not get into the error's text.
    EXPECT_THAT(web ? web->ToString() : "", testing::Not(testing::HasSubstr("hidden")));
    EXPECT_EQ(result.IsRetryable, test.retryable) << test.base << test.path;
  }
  EXPECT_THAT(quiet.take(), testing::Contains(testing::HasSubstr("WARN No response from " + closedUrl)));
}

TEST_F(Calls, TimeOutAlthoughTheAnswerComesLater) {
  server.on("late", backend::Response{.body = "late", .delivery = {.neverResponds = true}});
  const auto clock = std::make_shared<base::ManualClock>();
  // Replaces the clock for as long as this object lives, so the timeout passes without real
  // waiting.
  const base::Hold usesClock = base::useClock(clock);
  const auto client = connect(url);
  std::weak_ptr<WebRequestBase> request;
  {
    const auto call = client->RequestString("late", WebMethod::Get);
    // The limit is 10 s: at 9.9 the call is still running, and the 0.2 s below take it past the
    // limit.
    clock->advance(9.9);
    dispatcher->Update();
    EXPECT_FALSE(call.ended());
    clock->advance(0.2);
    const StringResult result = wait(call);
    EXPECT_EQ(result.ErrorValue().ErrorType, TransportError::Timeout);
    EXPECT_EQ(result.ErrorInfo()->Message, "The call timed out");
    EXPECT_TRUE(result.IsRetryable);
    EXPECT_EQ(result.Response, nullptr);
    // Kept as a weak pointer. When the scope ends, call and result are gone, so whatever keeps the
    // request alive after that is not the test.
    request = result.Request;
  }
  ASSERT_FALSE(request.expired());  // it is still running
  request.lock()->Dispose();
  dispatcher->Update();
  EXPECT_TRUE(request.expired());
}

TEST_F(Calls, ReportTheEndOfTheSession) {
  // The category is compared without regard to case, and only with status 403: the same category
  // with 401 reports nothing. A deleted account is known by its message; the category alone, as in
  // the last case, is not enough.
  const struct {
    int status;
    std::string category, message;
    int expired, deleted;
  } cases[] = {{403, "PBR.AUTH.EXPIRED", "", 1, 0},
               {403, "pbr.auth.NetworkTokenInvalid", "", 1, 0},
               {401, "pbr.auth.Expired", "", 0, 0},
               {403, "pbr.auth.Exception", "qis.account.accountNotFound", 0, 1},
               {403, "pbr.auth.Exception", "", 0, 0}};
  const auto client = connect(url);
  int expired = 0, deleted = 0;
  const auto first = client->SessionExpired.on([&] {
    ++expired;
    // Counted before the throw. The exception must neither spoil the result of the request nor
    // keep the other events from being raised.
    throw base::Error("a broken handler");
  });
  const auto second = client->AccountDeleted.on([&] { ++deleted; });
  for (const auto& test : cases) {
    expired = deleted = 0;
    backend::Response reply{test.status, "{}"};
    reply.headers = {{"ERROR-CATEGORY", test.category}};
    if (!test.message.empty()) reply.headers.emplace_back("ERROR-MESSAGE", test.message);
    server.on("path", reply);
    const auto result = wait(client->RequestString("path", WebMethod::Get));
    EXPECT_EQ(result.Response->Status, test.status);
    EXPECT_FALSE(result.IsSuccessful());
    // The same reply to a simple request raises no event, so the counts still stand at one at
    // most.
    wait(client->SimpleRequestString("path", WebMethod::Get));
    EXPECT_EQ(expired, test.expired) << test.status << test.category;
    EXPECT_EQ(deleted, test.deleted) << test.status << test.category;
  }
  backend::Response reply{403, "{}"};
  reply.headers = {{"ERROR-CATEGORY", "pbr.auth.Expired"}};
  reply.delivery.delaySeconds = 0.1;  // or it may come before the new token
  server.on("path", reply);
  expired = 0;
  const auto lateRequest = client->RequestString("path", WebMethod::Get);
  // The request went out with the old token and its answer comes after the change. Reporting it
  // would end the new session for a fault of the old one.
  client->Session()->SetToken("next-token", base::utcNow());
  wait(lateRequest);
  EXPECT_EQ(expired, 0) << "the answer is to the login before";
}

TEST_F(Calls, WriteNoSecretIntoTheLog) {
  backend::Response reply{
      200, R"({"qis_token":{"token":"fresh-token"},"install_credentials":{"id":"1","secret":"install-secret"}})"};
  reply.headers = {{"Set-Cookie", "one=cookie-one; two=cookie-two"}};
  server.on("login", reply);
  const auto client = connect(url);
  // Records only from here on, so the text searched below comes from the three requests.
  LogRecorder log;
  // The quote in "it's" matters because the log holds a curl command: in a shell's single quotes
  // it becomes '\'', so both spellings are searched for.
  const std::string body = R"({"login":{"id":"a@b","secret":"login-secret"},"password":"it's"})";
  wait(client->RequestJson("login", WebMethod::Post, body));
  // The 600 spaces take the body past 512 bytes, so this one is sent compressed.
  wait(client->RequestJson("login", WebMethod::Post, body + std::string(600, ' ')));
  wait(client->RequestJson("no-such-secret/login", WebMethod::Get));
  ServiceClientBase::States states;
  std::string text;
  for (const auto& line : log.take()) text += line + "\n";
  for (const std::string secret : {"secret-token", "fresh-token", "install-secret", "login-secret", "it's", "it'\\''s",
                                   "cookie-one", "cookie-two", "H4sI"}) {
    EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
  }
  EXPECT_THAT(text, testing::HasSubstr("Request #0 - Service Call to login"));
  EXPECT_THAT(text, testing::HasSubstr("curl -i -X POST"));
  EXPECT_THAT(text, testing::Not(testing::HasSubstr("-H 'Content-Encoding"))) << "the command's body is not compressed";
  EXPECT_THAT(text, testing::HasSubstr("WARN No service answers at"));
}

TEST_F(Calls, NeitherReadNorLogEndlessAnswers) {
  // 9 MiB of valid JSON. The error is InternalError and not a failed deserialization, so the
  // client gives up on the size before it parses.
  server.on("endless", {200, "{\"a\":\"" + std::string(9 << 20, 'x') + "\"}"});
  // 1 MiB is small enough to be read but isn't JSON. Neither the error nor a line of the log may
  // carry it in full.
  server.on("noise", {200, std::string(1 << 20, 'x')});
  const auto client = connect(url);
  EXPECT_EQ(wait(client->RequestJson("endless", WebMethod::Get)).ErrorValue().ErrorType, TransportError::InternalError);
  LogRecorder log;
  const JsonResult noise = wait(client->RequestJson("noise", WebMethod::Get));
  EXPECT_EQ(noise.ErrorValue().ErrorType, TransportError::CouldNotDeserializeResponse);
  EXPECT_LT(noise.ErrorInfo()->ToString().size(), 10000u);
  for (const std::string& line : log.take()) EXPECT_LT(line.size(), 10000u) << line.substr(0, 200);
}

TEST_F(Calls, WaitForAPlayerAndWorkAtOtherAddresses) {
  ServicesSettings settings;
  settings.QorvaneAppId = "7";
  settings.QorvaneServiceUrl = "http://127.0.0.1:1/";
  const auto client = std::make_shared<ServiceClient>(web, settings.Build());
  const auto ready = client->WaitForReady();
  const auto session =
      std::make_shared<ServiceSession>(std::nullopt, Qid(int64_t{12}), Snid::QisGameAccount, Snuid("12"));
  int readyCount = 0;
  const auto subscription = client->Events().Ready.on([&] { ++readyCount; });
  client->SetSession(session);
  // A session without a token doesn't make the client ready; SetToken does, and raises the event
  // once.
  EXPECT_FALSE(ready.ended());
  session->SetToken("t", {});
  EXPECT_TRUE(ready.succeeded());
  EXPECT_EQ(readyCount, 1);

  const auto brief = std::make_shared<ServiceClient>(web, settings.Build());  // no longer ready after the event
  const auto ending = brief->Events().Ready.on([&] { brief->SetInternalAuth(); });
  // The session has its token already, so this raises Ready at once, and the handler changes the
  // login during the event. WaitForReady must go by the state after it.
  brief->SetSession(session);
  EXPECT_FALSE(brief->WaitForReady().ended());

  server.on("here", {200, "{}"});
  settings.QorvaneServiceUrl = url;
  // Uses the login of client but its own address, so the request carries "token t" to the running
  // server while client still points to a port where nothing answers.
  ServiceClientDecorator elsewhere(client, settings.Build());
  EXPECT_TRUE(wait(elsewhere.RequestJson("here", WebMethod::Get)).IsSuccessful());
  EXPECT_EQ(server.requests()[0].header("Authorization"), "token t");
  EXPECT_TRUE(wait(elsewhere.SimpleRequestJson("here", WebMethod::Get)).IsSuccessful());
  EXPECT_FALSE(wait(elsewhere.SimpleRequestString("here", WebMethod::Get)).IsSuccessful());  // still the old address
  // Settings given with a call win over those of the decorator, so this request goes to the old
  // address and fails.
  const ServiceOptions options{.Settings = client->Settings()};
  EXPECT_FALSE(wait(elsewhere.RequestJson("here", WebMethod::Get, {}, options)).IsSuccessful())
      << "as the call wants it";
  client->Dispose();
  // The decorator has no life of its own: with client disposed, its requests are refused as well.
  EXPECT_EQ(wait(elsewhere.RequestJson("here", WebMethod::Get)).ErrorValue().ErrorType,
            TransportError::PreconditionFailed);
}

}  // namespace
}  // namespace sdk
