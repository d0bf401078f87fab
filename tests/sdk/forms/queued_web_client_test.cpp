#include "sdk/forms/queued_web_client.h"

#include "tests/sdk/net/watched_network.h"

namespace sdk {
namespace {

using QueuedRequests = WatchedNetwork;

struct QueueOfTwoRequests : QueuedRequests {
  auto send() {
    const auto request = queue->CreateRequest(WebMethod::Get, "http://a/", {});
    return std::pair(std::weak_ptr(request), request->Send());
  }
  static std::shared_ptr<const NetSettings> twoAtOnce() {
    auto limits = std::make_shared<NetSettings>();
    limits->MaxConcurrentRequests = 2;
    return limits;
  }
  const std::shared_ptr<NetStatus> status = std::make_shared<NetStatus>(web, dispatcher, settings("127.0.0.1", 80));
  const std::shared_ptr<QueuedWebClient> queue =
      std::make_shared<QueuedWebClient>(web, status, twoAtOnce(), dispatcher);
};

TEST_F(QueueOfTwoRequests, GivesUpIfTheNetworkStaysAway) {
  std::string function;
  const auto first = send();
  queue->QueueDelayedRequest([&](bool failure) { function += failure ? "failed " : "ran "; });
  EXPECT_TRUE(transfers.all.empty());
  frame(5.1);
  EXPECT_EQ(first.second.value().ErrorInfo()->Message,
            "Purging all web requests: No Internet connection after 00:00:05");
  EXPECT_EQ(function, "failed ");
  const auto second = send();
  frame(5.1);
  EXPECT_TRUE(second.second.succeeded()) << "the second request must fail as well";
}

TEST_F(QueueOfTwoRequests, SendsTheNextRequestOnceOneHasEnded) {
  int successes = 0;
  heard += queue->Events().OnSuccess.on([&](const WebRequestEventArgs& args) {
    successes += args.Request->Call.Url == "http://a/" && args.Result->Request == args.Request;
  });
  status->SetIsOnline(true);
  auto one = send(), two = send(), three = send(), four = send();
  EXPECT_EQ(transfers.all.size(), 2u);
  three.first.lock()->Dispose();  // its caller must not wait for ever
  ASSERT_TRUE(three.second.succeeded());
  EXPECT_EQ(three.second.value().ErrorValue().ErrorType, WebError::Canceled);
  transfers.all[0].end(200);
  frame();
  EXPECT_TRUE(one.second.value().IsSuccessful());
  ASSERT_EQ(transfers.all.size(), 3u);
  transfers.all[1].end(200);
  transfers.all[2].end(200);
  frame();
  EXPECT_TRUE(four.second.value().IsSuccessful());
  EXPECT_EQ(successes, 3);
  one = two = three = four = {};
  EXPECT_TRUE(one.first.expired());
}

TEST_F(QueueOfTwoRequests, RefusesRequestsWhenItIsFull) {
  status->SetIsOnline(true);
  for (int i = 0; i < 2 + 256; ++i) (void)send();
  EXPECT_EQ(send().second.value().ErrorInfo()->Message, "QueuedRequest is overflown");
}

TEST_F(QueuedRequests, SurviveCallersThatFailOrGiveUp) {
  const auto status = std::make_shared<NetStatus>(web, dispatcher, settings("127.0.0.1", 80));
  auto limits = std::make_shared<NetSettings>();
  limits->MaxConcurrentRequests = 1;
  limits->WebQueueWaitForInternetTimeoutTimeSpan = {};
  const auto queue = std::make_shared<QueuedWebClient>(web, status, limits, dispatcher);
  status->SetIsOnline(true);
  queue->RewriteHook() = [](auto&) { throw base::Error("no key"); };
  EXPECT_EQ(queue->CreateRequest(WebMethod::Get, "http://a/", {})->Send().errors().size(), 1u);
  queue->RewriteHook() = {};
  const auto next = queue->CreateRequest(WebMethod::Get, "http://a/", {});
  const auto sent = next->Send();
  EXPECT_EQ(transfers.all.size(), 1u) << "the failed request must leave the queue";

  status->SetIsOnline(false);
  int tries = 0;
  const std::function<void(bool)> again = [&](bool) {
    if (++tries < 100) queue->QueueDelayedRequest(again);
  };
  queue->QueueDelayedRequest(again);
  EXPECT_EQ(tries, 1);
  frame(0.15);
  EXPECT_EQ(tries, 2) << "a request queued while its last attempt is failing must be tried again";
  const auto late = queue->CreateRequest(WebMethod::Get, "http://a/", {});
  queue->Dispose();
  EXPECT_EQ(late->Send().value().ErrorInfo()->Message,
            "Purging all web requests: The QueuedWebClient is being disposed.");
  transfers.all[0].end(200);
  frame();
}

}  // namespace
}  // namespace sdk
