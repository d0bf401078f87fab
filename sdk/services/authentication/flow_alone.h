// Inside the flow: one operation at a time. Two logins at once would make two players of one.
//
// An operation that waits for the player, or for a network outside, may wait for ever. Until it has its answer the
// account that is there may be refreshed, so an open question costs nobody his session:
//
//   const auto asking = outside(channel->Login());   // others may refresh
//   const auto login = co_await asking;
//   const auto acting = inside([&] { … });           // the answer of an open screen: nobody else changes the account
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk {

// Counts as long as it lives; the function that holds it may also be given up.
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
  if (running_) Log<AuthenticationFlow>::Info("An account operation waits for the one before it.");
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
