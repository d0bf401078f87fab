// How the flow turns refusals of the identity service into failures of its own: by one table for each operation.
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk::flow {

using IdentityFailure = std::shared_ptr<const ErrorInfo<IdentityServiceError>>;
using Category = IdentityServiceErrorCategory;

struct Reaction {
  Category category;  // Unknown, in the last row: any other
  LoginError error;
  const char* message;   // the service's own words follow on a blank at its end
  bool named = false;    // tells which login was tried
  bool tracked = false;  // counts as a failed step
  bool leaves = false;   // the login's channel is logged out
};

template <size_t N>
const Reaction& reactionTo(const Reaction (&table)[N], const IdentityFailure& failure) {
  for (const Reaction& row : table) {
    if (row.category == failure->Error.Category) return row;
  }
  return table[N - 1];
}

LoginResult failed(LoginError error, std::optional<LoginCredentials> login = {}, base::OptText message = {},
                   ErrorInfo<>::Inner inner = nullptr);
LoginResult failed(const Reaction& reaction, const IdentityFailure& failure,
                   const std::optional<LoginCredentials>& login);

// What a refused code is to the player.
AuthSecretError secretError(Category category);

// The same failure, as the other kind of result tells it. A conflict met while logging in has no name there.
AttachResult asAttach(const LoginResult& result);
LoginResult asLogin(const AttachResult& result);
Task<AttachResult> asAttach(Task<LoginResult> login);
Task<LoginResult> asLogin(Task<AttachResult> attaching);
inline AttachResult failedAttach(LoginError error, std::optional<LoginCredentials> login = {},
                                 base::OptText message = {}, ErrorInfo<>::Inner inner = nullptr) {
  return asAttach(failed(error, std::move(login), std::move(message), std::move(inner)));
}

// A network outside that did not let the player in.
LoginResult channelFailed(AuthenticationMethod method, const ChannelLoginResult::Info& info);

// None where the task was cancelled or broke, which the log tells: the search for a login goes on without it.
template <class R>
Task<std::optional<R>> settled(Task<R> task, AuthenticationMethod method) {
  co_await AtEnd(task);
  if (task.done()) co_return task.value();
  if (task.end() == base::End::Cancelled) {
    Log<AuthenticationFlow>::Info("login {0} canceled frictionless login", base::nameOf(method));
  } else {
    Log<AuthenticationFlow>::Error(task.errors().front(), "login {0} failed frictionless login", base::nameOf(method));
  }
  co_return std::nullopt;
}

inline std::string categoryName(const IdentityFailure& failure) { return base::nameOf(failure->Error.Category); }

}  // namespace sdk::flow
