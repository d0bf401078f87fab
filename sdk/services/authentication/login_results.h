// The failures of logging in, attaching a login and logging out. Each has an English message and, if the services
// refused, their error as the inner one.
#pragma once

#include <variant>

#include "sdk/core/result.h"
#include "sdk/services/authentication/account_details.h"

namespace sdk {

enum class LoginError : int32_t {
  Unknown,
  Preconditions,
  ChannelNotConfigured,
  ChannelFailedLogin,
  SecuringCanceledLogin,  // by the player
  Impersonating,
  InvalidEmailAddress,
  NoLoginAvailable,
  EmailUpdateRequestExpired,
  SecurityChallenge,
  AuthMethodAlreadyAttached,
  NoConnection,
  InvalidExtToken,
  InvalidAuthToken,
  ChannelNotSupported,
  AccountNotFound,
  RequestAuthCodeError,
  InvalidVerificationMethod,
  CaptchaVerificationFailed,
  RequestDenied,
  InvalidInstallCredentials
};

struct LoginErrorInfo {
  sdk::LoginError LoginError = sdk::LoginError::Unknown;
  std::optional<sdk::LoginCredentials> LoginCredentials;
  std::string ToString() const;
  friend bool operator==(const LoginErrorInfo&, const LoginErrorInfo&) = default;
};

// The login belongs to another player; the caller may switch to that account.
struct AttachConflict {
  sdk::LoginCredentials LoginCredentials;
  std::optional<Pid> PlayerId;
  std::string ToString() const;
  friend bool operator==(const AttachConflict&, const AttachConflict&) = default;
};
using AttachError = std::variant<AttachConflict, LoginErrorInfo>;

inline std::string toText(const LoginErrorInfo& error) { return error.ToString(); }
inline std::string toText(const AttachError& error) {
  return std::visit([](const auto& alternative) { return alternative.ToString(); }, error);
}

using LoginResult = Result<AccountDetails, LoginErrorInfo>;
using AttachResult = Result<AccountDetails, AttachError>;

enum class AuthSecretError : int32_t {
  Unknown,
  Invalid,
  NotFound,
  Inactive,
  ServerInternal,
  Expired,
  Cancel,
  Preconditions,
  RequestDenied
};
enum class SecurityMethodChoice : int32_t { Facebook, EmailAuth, EmailPassword, Captcha };
enum class CaptchaChallengeFlowError : int32_t {
  Internal = -1,
  Network = -2,
  Cancel = -3,
  NotSupported = -4,
  Preconditions = -5
};
using CaptchaResult = Result<std::string, CaptchaChallengeFlowError>;  // the answer's token

enum class VerifyError : int32_t { Preconditions, AlreadyVerified, NotVerifiable, ServiceError, Unknown };
struct VerifyErrorInfo {
  VerifyError Error = VerifyError::Unknown;
  base::OptText ErrMesg;
  std::string ToString() const;
};
inline std::string toText(const VerifyErrorInfo& error) { return error.ToString(); }
using VerifyResult = Result<AccountDetails, VerifyErrorInfo>;

enum class ImpersonateError : int32_t { Unknown, InvalidEmailAddress, Preconditions };
enum class LogoutError : int32_t { Unknown, Preconditions, NotLoggedIn };

}  // namespace sdk

template <>
struct base::Names<sdk::SecurityMethodChoice> {
  using enum sdk::SecurityMethodChoice;
  static constexpr EnumName list[] = {
      {"Facebook", Facebook}, {"EmailAuth", EmailAuth}, {"EmailPassword", EmailPassword}, {"Captcha", Captcha}};
};
