// The transport below a web request. Tests put their own in its place.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/io/http.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

class IKilnWebRequestProxy {
 public:
  virtual ~IKilnWebRequestProxy() = default;  // ends the transfer
  virtual void Send() = 0;
  virtual bool isDone() const = 0;
  virtual bool IsTimedOut() const = 0;
  virtual int64_t responseCode() const = 0;  // 0 without a response
  virtual std::string error() const = 0;     // empty if there is none; see web_errors.h
  virtual base::HttpHeaders GetResponseHeaders() const = 0;
  virtual std::string bytes() const = 0;
  virtual float uploadProgress() const = 0;
  virtual float downloadProgress() const = 0;
};
using KilnWebRequestProxyFactory = std::function<std::unique_ptr<IKilnWebRequestProxy>(base::HttpCall)>;

// Over the real network.
class KilnWebRequestProxy : public IKilnWebRequestProxy {
 public:
  explicit KilnWebRequestProxy(base::HttpCall call) : request_(std::move(call)) {}
  void Send() override { request_.send(); }
  bool isDone() const override { return request_.isDone(); }
  bool IsTimedOut() const override { return request_.isTimedOut(); }
  int64_t responseCode() const override { return request_.status(); }
  std::string error() const override { return request_.error(); }
  base::HttpHeaders GetResponseHeaders() const override { return request_.headers(); }
  std::string bytes() const override { return request_.bytes(); }
  float uploadProgress() const override { return request_.uploadProgress(); }
  float downloadProgress() const override { return request_.downloadProgress(); }
  static std::unique_ptr<IKilnWebRequestProxy> CreateProxy(base::HttpCall call) {
    return std::make_unique<KilnWebRequestProxy>(std::move(call));
  }

 private:
  base::HttpRequest request_;
};

// Checks running transfers once per frame, on a dispatcher's thread. When it is destroyed, they are dropped and their
// tasks never end.
class TransferPump : public std::enable_shared_from_this<TransferPump> {
 public:
  explicit TransferPump(const std::shared_ptr<ThreadDispatcherBase>& threadDispatcher);
  // Calls `step` immediately and then every frame until it returns true.
  void Run(std::function<bool()> step);

 private:
  void pump();
  std::vector<std::shared_ptr<std::function<bool()>>> runningSteps_;
  std::shared_ptr<IHeartBeat> heartBeat_;
  base::Subscription frameSubscription_;
};

}  // namespace sdk
