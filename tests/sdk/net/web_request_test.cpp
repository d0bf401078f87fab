#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "sdk/net/web_client.h"
#include "sdk/net/web_errors.h"
#include "tests/sdk/net/fake_transfer.h"

namespace sdk {
namespace {

class WebRequests : public testing::Test {
 protected:
  WebRequests() {
    client->CreateKilnWebRequestProxy = transfers.factory();
    started = client->Events().OnRequestStarted.on([this](const auto&) { events.push_back("started"); });
    succeeded = client->Events().OnSuccess.on([this](const auto&) { events.push_back("success"); });
    failed = client->Events().OnError.on(
        [this](const auto& args) { events.push_back(base::nameOf(args.Result->ErrorValue().ErrorType)); });
  }
  WebRequestPtr request() { return client->CreateRequest(WebMethod::Post, "http://host/path", "body"); }
  void runFrame(double seconds = 0) {
    clock->advance(seconds);
    dispatcher->Update();
  }

  std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  base::Hold usesClock = base::useClock(clock);
  FakeTransfers transfers;
  std::shared_ptr<FrameThreadDispatcher> dispatcher = std::make_shared<FrameThreadDispatcher>();
  std::shared_ptr<KilnWebClient> client =
      std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), dispatcher);
  std::vector<std::string> events;
  base::Subscription started, succeeded, failed;
};

TEST_F(WebRequests, TriesAgainWithinOneTimeout) {
  const auto sendTask = request()->Send();
  EXPECT_EQ(transfers.all[0].call.timeoutSeconds, 15);
  transfers.all[0].fail("-1004,refused");
  runFrame(6);
  ASSERT_EQ(transfers.all.size(), 2u);
  EXPECT_EQ(transfers.all[1].call.timeoutSeconds, 9);
  transfers.all[1].fail("-1005,lost");
  runFrame(6);
  ASSERT_EQ(transfers.all.size(), 3u);
  EXPECT_EQ(transfers.all[2].call.timeoutSeconds, 3);
  transfers.all[2].fail("-1005,lost");
  runFrame(4);
  ASSERT_EQ(transfers.all.size(), 3u);
  ASSERT_TRUE(sendTask.succeeded());
  EXPECT_EQ(sendTask.value().ErrorValue().ErrorType, WebError::Timeout);
  EXPECT_EQ(sendTask.value().ErrorInfo()->Message, "Request timed out after 15 seconds.");
  EXPECT_TRUE(sendTask.value().IsRetryable);
  EXPECT_EQ(events, std::vector<std::string>{"started"});
}

TEST_F(WebRequests, GivesUpAfterThreeRetries) {
  const auto sendTask = request()->Send();
  for (size_t i = 0; i < 4; ++i) {
    ASSERT_EQ(transfers.all.size(), i + 1);
    transfers.all[i].fail("-1003,no such name");
    runFrame();
  }
  ASSERT_TRUE(sendTask.succeeded());
  EXPECT_EQ(sendTask.value().ErrorInfo()->Message,
            "Gave up retrying after low-level network error: -1003,no such name");
  EXPECT_EQ(events, (std::vector<std::string>{"started", "NoDns"}));
}

TEST_F(WebRequests, ClassifyFinishedTransfers) {
  const struct {
    int64_t status;
    std::string error, statusHeader;
    WebError type;
    bool retryable;
    int32_t seen;
  } cases[] = {{200, "", "", WebError::None, false, 200},
               {304, "", "", WebError::None, false, 304},
               {404, "HTTP/1.1 404 Not Found", "", WebError::Status, false, 404},
               {503, "HTTP/1.1 503 Busy", "", WebError::Status, true, 503},
               {302, "odd", "", WebError::Status, false, 302},
               {200, "Network is unreachable", "", WebError::NoInternet, true, 200},
               {0, "Could not resolve host: city", "", WebError::NoDns, true, 0},
               {0, "timeout exceeded", "", WebError::Timeout, true, 0},
               {0, "", "HTTP/1.1 503 Busy", WebError::Status, true, 503},
               {0, "404: gone", "", WebError::Status, false, 404},
               {0, "404,gone", "", WebError::UnknownError, false, 0},
               {0, "-1000,bad", "", WebError::BadRequest, false, 0}};
  for (const auto& test : cases) {
    const auto sendTask = request()->Send();
    transfers.all.back().error = test.error;
    transfers.all.back().end(
        test.status, "text",
        test.statusHeader.empty() ? base::HttpHeaders() : base::HttpHeaders{{"STATUS", test.statusHeader}});
    runFrame();
    ASSERT_TRUE(sendTask.succeeded());
    const WebResult& result = sendTask.value();
    EXPECT_EQ(result.IsSuccessful() ? WebError::None : result.ErrorValue().ErrorType, test.type)
        << test.status << test.error;
    EXPECT_EQ(result.IsRetryable, test.retryable) << test.status << test.error;
    EXPECT_EQ(result.Response->Status, test.seen) << test.status << test.error;
    EXPECT_EQ(result.Response->Text.has_value(), test.error.empty() || test.seen >= 400) << test.status << test.error;
  }
}

TEST_F(WebRequests, EndWhenNothingMovesOrTheTransportSaysSo) {
  auto slow = request();
  slow->Call.ProgressTimeoutTimeSpan = base::TimeSpan::exactSeconds(5);
  slow->Call.HoldCompletion = true;
  const auto first = slow->Send();
  runFrame(4);
  transfers.all[0].progress = 0.5f;
  runFrame(4);
  transfers.all[0].end(200);
  runFrame(4);
  EXPECT_FALSE(first.ended());
  runFrame(2);
  ASSERT_TRUE(first.succeeded());
  EXPECT_EQ(first.value().ErrorInfo()->Message, "Request made no progress for 5 seconds and timed out.");

  const auto second = request()->Send();
  transfers.all[1].timedOut = true;
  runFrame();
  EXPECT_EQ(second.value().ErrorValue().ErrorType, WebError::Timeout);

  const auto third = request()->Send();
  transfers.all[2].cancelled = true;
  runFrame();
  ASSERT_TRUE(third.succeeded());
  EXPECT_TRUE(third.value().IsRetryable);
  EXPECT_EQ(events.back(), "Canceled");
}

TEST_F(WebRequests, TakeTheOutcomeThatTheirCallerPutsInPlace) {
  const auto outcomeWith = [this](auto&& replace) {
    const auto webRequest = std::static_pointer_cast<KilnWebRequest>(request());
    std::string retries;
    const auto subscription =
        webRequest->OnInternalWebError.on([&](const auto& args) { retries += args.WillRetry ? "again " : "no "; });
    const auto sendTask = webRequest->Send();
    replace(*webRequest->WrappedRequest());
    runFrame();
    if (!sendTask.succeeded()) return retries + "open";
    const WebResult& result = sendTask.value();
    return retries + (result.IsSuccessful() ? *result.Response->Text + *result.Response->GetHeader("kind")
                                            : base::nameOf(result.ErrorValue().ErrorType));
  };
  EXPECT_EQ(outcomeWith([](auto& attempt) { attempt.FakeResponse("", {{"Kind", "!"}}, "hello"); }), "hello!");
  EXPECT_EQ(outcomeWith([](auto& attempt) { attempt.FakeTimeout(); }), "Timeout");
  EXPECT_EQ(outcomeWith([](auto& attempt) { attempt.FakeResponse("-1005,lost", {}, ""); }), "again open");
}

TEST_F(WebRequests, AreSentOnceAndFaultWhenDisposed) {
  const auto webRequest = request();
  const auto firstSend = webRequest->Send();
  const auto secondSend = webRequest->Send();
  ASSERT_TRUE(secondSend.succeeded());
  EXPECT_EQ(secondSend.value().ErrorValue().ErrorType, WebError::UnknownError);
  EXPECT_TRUE(secondSend.value().IsRetryable);
  webRequest->Dispose();
  runFrame();
  EXPECT_EQ(firstSend.outcome(), base::Outcome::Faulted);
  (void)firstSend.errors();
  EXPECT_EQ(client->CreateRequest(WebMethod::Get, std::nullopt, {}), nullptr);
  const auto relative = client->CreateRequest(WebMethod::Get, "no address", {})->Send();
  EXPECT_EQ(relative.value().ErrorValue().ErrorType, WebError::UnknownError);
  EXPECT_EQ(events, std::vector<std::string>{"started"});
}

// The request must be reported even if its caller disposes it while handling the result.
TEST_F(WebRequests, RaiseTheirEventsAfterTheResultAndAreThenFreed) {
  std::weak_ptr<WebRequestBase> watched;
  {
    const auto webRequest = request();
    watched = webRequest;
    webRequest->Send().onEnd([weak = watched, this] {
      events.push_back("result");
      weak.lock()->Dispose();
    });
  }
  transfers.all[0].end(200);
  runFrame();
  EXPECT_EQ(events, (std::vector<std::string>{"started", "result", "success"}));
  EXPECT_TRUE(watched.expired());
}

TEST(WebClientNoOp, FailsWithinSend) {
  WebClientNoOp client;
  std::vector<std::string> events;
  const auto started = client.Events().OnRequestStarted.on([&](const auto&) { events.push_back("started"); });
  const auto failed = client.Events().OnError.on([&](const auto&) { events.push_back("error"); });
  const WebHeaders form{{"a", "b c"}, {"d", "e"}};
  const auto request = client.CreateRequest("http://host/", &form);
  EXPECT_EQ(request->Call.Bytes, "a=b c&d=e");
  const auto sendTask = request->Send();
  ASSERT_TRUE(sendTask.succeeded());
  EXPECT_EQ(sendTask.value().ErrorValue().ErrorType, WebError::NoInternet);
  EXPECT_FALSE(sendTask.value().IsRetryable);
  EXPECT_EQ(events, (std::vector<std::string>{"started", "error"}));
}

}  // namespace
}  // namespace sdk
