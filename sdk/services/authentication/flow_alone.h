// Runs one operation of the flow at a time: two logins at once would create two players.
//
// An operation that waits for the player or an external network may never end. Until the answer comes, the current
// account may be refreshed, so that an open question does not cost the player the session:
//
//   const auto asking = outside(channel->Login());   // others may refresh
//   const auto login = co_await asking;
//   const auto acting = inside([&] { … });           // handles the answer of an open screen: no refresh meanwhile
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk {

// Increments a counter while it exists, even if the coroutine that holds it is abandoned.
class AuthenticationFlow::Stay {
 public:
  explicit Stay(int& count) : count_(&count) { ++count; }
  Stay(const Stay&) = delete;
  ~Stay() { end(); }
  void end() {
    if (count_) --*std::exchange(count_, nullptr);
  }

 private:
  int* count_;
};

template <class F>
auto AuthenticationFlow::alone(F operation) -> std::invoke_result_t<F&> {
  const auto self = shared_from_this();
  if (running_) Log<AuthenticationFlow>::Info("An account operation is waiting for the previous one.");
  const Stay running(running_);
  const auto turn = gate_.take();
  const base::Hold hold = co_await turn;
  const auto acting = operation();
  const auto result = co_await acting;
  co_return result;
}

template <class T>
Task<T> AuthenticationFlow::outside(Task<T> answer) {
  const auto self = shared_from_this();
  Stay asking(asking_);
  try {
    (void)co_await answer;
  } catch (...) {  // thrown again below
  }
  asking.end();
  const auto refreshed = refreshEnds();
  co_await refreshed;
  co_return answer.value();
}

template <class F>
auto AuthenticationFlow::inside(F operation) -> std::invoke_result_t<F&> {
  const auto self = shared_from_this();
  Stay answering(answering_);
  const auto refreshed = refreshEnds();
  co_await refreshed;
  const auto acting = operation();
  const auto result = co_await acting;
  answering.end();
  co_return result;
}

}  // namespace sdk
