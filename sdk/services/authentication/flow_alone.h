// Inside the flow: one operation at a time. Two logins at once would make two players of one.
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk {

template <class F>
auto AuthenticationFlow::alone(F operation) {
  if (running_++) Log<AuthenticationFlow>::Info("An account operation waits for the one before it.");
  const auto task = gate_.Lock([self = shared_from_this(), operation = std::move(operation)] { return operation(); });
  task.onEnd([self = shared_from_this()] { --self->running_; });
  return task;
}

}  // namespace sdk
