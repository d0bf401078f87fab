// A transport that does what the test says.
#pragma once

#include <deque>

#include "sdk/net/transfer.h"

namespace sdk {

class FakeTransfers {
 public:
  struct One {
    base::HttpCall call;
    bool sent = false, done = false, timedOut = false, cancelled = false;
    int64_t status = 0;
    std::string error, body;
    base::HttpHeaders headers;
    float progress = 0;
    void end(int64_t code, std::string text = {}, base::HttpHeaders with = {}) {
      status = code, body = std::move(text), headers = std::move(with), done = true;
    }
    void fail(std::string text) { error = std::move(text), done = true; }
  };
  std::deque<One> all;  // in order; references stay valid

  KilnWebRequestProxyFactory factory() {
    return [this](base::HttpCall call) {
      all.push_back({std::move(call)});
      return std::make_unique<Proxy>(all.back());
    };
  }

 private:
  struct Proxy : IKilnWebRequestProxy {
    explicit Proxy(One& one) : one(one) {}
    void Send() override { one.sent = true; }
    bool isDone() const override {
      if (one.cancelled) throw base::Cancelled("The transfer was cancelled.");
      return one.done;
    }
    bool IsTimedOut() const override { return one.timedOut; }
    int64_t responseCode() const override { return one.status; }
    std::string error() const override { return one.error; }
    base::HttpHeaders GetResponseHeaders() const override { return one.headers; }
    std::string bytes() const override { return one.body; }
    float uploadProgress() const override { return 0; }
    float downloadProgress() const override { return one.progress; }
    One& one;
  };
};

}  // namespace sdk
