// An external network that can identify the player.
#pragma once

#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/services/identity/records.h"

namespace sdk {

using base::Task;

enum class LoginChannelFailure : int32_t { Unknown, Canceled, NotImplemented, ResponseParsing, NotSupported };
struct LoginChannelErrorInfo {
  sdk::LoginChannelFailure LoginChannelFailure = sdk::LoginChannelFailure::Unknown;
  std::optional<sdk::LoginCredentials> LoginCredentials;  // those that were tried
  std::string ToString() const;
  friend bool operator==(const LoginChannelErrorInfo&, const LoginChannelErrorInfo&) = default;
};
inline std::string toText(const LoginChannelErrorInfo& error) { return error.ToString(); }
using ChannelLoginResult = Result<LoginCredentials, LoginChannelErrorInfo>;
using ChannelLogoutResult = Result<LoginChannelErrorInfo>;

class LoginChannelBase {
 public:
  virtual ~LoginChannelBase() = default;
  virtual sdk::AuthenticationMethod AuthenticationMethod() const = 0;
  virtual bool SupportsFrictionless() const = 0;
  virtual bool IsAuthenticated() const = 0;
  virtual Task<ChannelLoginResult> Login() = 0;
  virtual Task<ChannelLoginResult> LoginFrictionless() = 0;  // without showing anything
  virtual Task<ChannelLogoutResult> Logout() = 0;
  // A login ends with the game, unless it is kept for the player whose account has it.
  virtual void KeepLoginFor(Pid player) = 0;
  virtual Pid LoginKeptFor() const = 0;  // 0 if it is kept for no player
};

}  // namespace sdk

template <>
struct base::Names<sdk::LoginChannelFailure> {
  using enum sdk::LoginChannelFailure;
  static constexpr EnumName list[] = {{"Unknown", Unknown},
                                      {"Canceled", Canceled},
                                      {"NotImplemented", NotImplemented},
                                      {"ResponseParsing", ResponseParsing},
                                      {"NotSupported", NotSupported}};
};
