// Converts errors of the identity service to failures of the flow, with a table for each operation.
#pragma once

#include "sdk/services/authentication/authentication_flow.h"

namespace sdk::flow {

using IdentityFailure = std::shared_ptr<const ErrorInfo<IdentityServiceError>>;
using Category = IdentityServiceErrorCategory;

struct Reaction {
  Category category;  // Unknown in the last row means any other
  LoginError error;
  const char* message;  // if it ends with a space, the service's message is appended
  bool includesLogin = false;
  bool isFailedStep = false;
  bool logsOut = false;  // logs out of the login's channel
};

template <size_t N>
const Reaction& ReactionTo(const Reaction (&table)[N], const IdentityFailure& failure) {
  for (const Reaction& row : table) {
    if (row.category == failure->Error.Category) return row;
  }
  return table[N - 1];
}

LoginResult FailedLogin(LoginError error, std::optional<LoginCredentials> login = {}, base::OptText message = {},
                        ErrorInfo<>::Inner inner = nullptr);
LoginResult FailedLogin(const Reaction& reaction, const IdentityFailure& failure,
                        const std::optional<LoginCredentials>& login);

LoginResult PlayerChangeRefused();  // `ConfirmPlayerChange` has kept the current player

// The error that the player sees for a refused code.
AuthSecretError AuthSecretErrorOf(Category category);

// Converts a failure to the other type of result. A conflict becomes a general login error.
AttachResult AsAttachResult(const LoginResult& result);
LoginResult AsLoginResult(const AttachResult& result);
Task<AttachResult> AsAttachResult(Task<LoginResult> login);
Task<LoginResult> AsLoginResult(Task<AttachResult> attaching);
inline AttachResult FailedAttach(LoginError error, std::optional<LoginCredentials> login = {},
                                 base::OptText message = {}, ErrorInfo<>::Inner inner = nullptr) {
  return AsAttachResult(FailedLogin(error, std::move(login), std::move(message), std::move(inner)));
}

// The failure of a login at an external network.
LoginResult FailedChannelLogin(AuthenticationMethod method, const ChannelLoginResult::Info& info);

// Empty if the task was cancelled or failed, which is logged: the search for a login continues without it.
template <class R>
Task<std::optional<R>> ResultUnlessFailed(Task<R> task, AuthenticationMethod method) {
  co_await WaitForEnd(task);
  if (task.succeeded()) co_return task.value();
  if (task.outcome() == base::Outcome::Cancelled) {
    Log<AuthenticationFlow>::Info("login {0} canceled frictionless login", base::nameOf(method));
  } else {
    Log<AuthenticationFlow>::Error(task.errors().front(), "login {0} failed frictionless login", base::nameOf(method));
  }
  co_return std::nullopt;
}

inline std::string CategoryName(const IdentityFailure& failure) { return base::nameOf(failure->Error.Category); }

}  // namespace sdk::flow
