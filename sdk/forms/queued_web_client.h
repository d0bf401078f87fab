// Queues requests: only a limited number runs at once, and none without a network. Main thread only.
#pragma once

#include <deque>

#include "sdk/net/net_status.h"

namespace sdk {

class QueuedWebClient : public WebClientBase, public std::enable_shared_from_this<QueuedWebClient> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.QueuedWebClient";
  static constexpr size_t MaxRequestQueueSize = 256;
  using DelayedWebRequest = std::function<void(bool failure)>;

  QueuedWebClient(std::shared_ptr<WebClientBase> wrappedClient, std::shared_ptr<NetStatusBase> netStatus,
                  std::shared_ptr<const NetSettings> settings, std::shared_ptr<ThreadDispatcherBase> threadDispatcher);

  KilnWebRequest::RewriteHook& RewriteHook() override {
    return wrapped_ ? wrapped_->RewriteHook() : WebClientBase::RewriteHook();
  }
  WebRequestPtr CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) override;
  WebRequestPtr CreateRequest(const base::OptText& url, const WebHeaders* parameters) override;
  // The function is called when it is next in the queue, or with true if the queue is dropped.
  void QueueDelayedRequest(DelayedWebRequest requestFunc);
  void Dispose() override;

  bool IsClearAndOnline() const;

 private:
  class QueuedRequest;
  struct Item {
    std::shared_ptr<QueuedRequest> request;  // either this, or the function
    DelayedWebRequest function;
  };
  WebRequestPtr queued(WebRequestPtr request);
  bool schedule(Item item);
  void pump();
  void waitForNetwork();
  void completed(const std::shared_ptr<QueuedRequest>& request);
  void purge(const std::string& reason);

  std::shared_ptr<WebClientBase> wrapped_;
  std::shared_ptr<NetStatusBase> netStatus_;
  std::shared_ptr<const NetSettings> settings_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;
  std::deque<Item> queue_;
  int activeRequests_ = 0;
  bool waitingForInternet_ = false, pumping_ = false, purging_ = false;
};

}  // namespace sdk
