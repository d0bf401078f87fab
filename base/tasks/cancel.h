#pragma once

#include <functional>
#include <memory>

#include "base/data/event.h"

namespace base {

// Tells work whether it is still wanted. An empty token is never cancelled.
class CancelToken {
 public:
  CancelToken() = default;
  bool cancelled() const;
  // Runs `call` on the cancelling thread, or at once if that has happened; not after the subscription's end.
  Subscription onCancel(std::function<void()> call) const;
  bool canCancel() const { return state_ != nullptr; }

 private:
  friend class CancelSource;
  struct State;
  std::shared_ptr<State> state_;
};

class CancelSource {
 public:
  CancelSource();
  void cancel();
  CancelToken token() const { return token_; }

 private:
  CancelToken token_;
};

}  // namespace base
