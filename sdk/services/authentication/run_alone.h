// Runs one operation of the flow at a time: two logins at once would create two players.
//
// An operation that waits for the player or an external network may never end. Until the answer comes, the current
// account may be refreshed, so that an open question does not cost the player the session:
//
//   const auto asking = awaitExternal(channel->Login());   // others may refresh
//   const auto login = co_await asking;
//   const auto acting = handleAnswer([&] { … });           // the answer of an open screen: no refresh meanwhile
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk {

// Increments a counter while it exists, even if the coroutine that holds it is abandoned.
class AuthenticationFlow::ScopedCount {
 public:
  explicit ScopedCount(int& count) : count_(&count) { ++count; }
  ScopedCount(const ScopedCount&) = delete;
  ~ScopedCount() { end(); }
  void end() {
    if (count_) --*std::exchange(count_, nullptr);
  }

 private:
  int* count_;
};

template <class F>
auto AuthenticationFlow::runAlone(F operation) -> std::invoke_result_t<F&> {
  const auto self = shared_from_this();
  if (!client_->IsOnItsThread()) throw base::BadOperation(client_->OtherThread);
  if (running_) Log<AuthenticationFlow>::Info("An account operation is waiting for the previous one.");
  const ScopedCount running(running_);
  const auto turn = gate_.take();
  const base::Hold hold = co_await turn;
  const auto acting = operation();
  const auto result = co_await acting;
  co_return result;
}

template <class T>
Task<T> AuthenticationFlow::awaitExternal(Task<T> answer) {
  const auto self = shared_from_this();
  ScopedCount asking(asking_);
  try {
    (void)co_await answer;
  } catch (...) {  // thrown again below
  }
  asking.end();
  const auto refreshed = waitForRefresh();
  co_await refreshed;
  co_return answer.value();
}

template <class F>
auto AuthenticationFlow::handleAnswer(F operation) -> std::invoke_result_t<F&> {
  const auto self = shared_from_this();
  ScopedCount answering(answering_);
  const auto refreshed = waitForRefresh();
  co_await refreshed;
  const auto acting = operation();
  const auto result = co_await acting;
  answering.end();
  co_return result;
}

}  // namespace sdk
