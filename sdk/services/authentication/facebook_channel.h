// Logs in with the social network. The connection to the network itself is behind `FacebookWrapperBase`.
#pragma once

#include "base/text/date.h"
#include "sdk/services/authentication/login_channel.h"

namespace sdk {

struct FacebookAccessToken {
  std::string TokenString;
  base::Date ExpirationTime;
  std::vector<std::string> Permissions;
  std::string UserId;
  std::optional<base::Date> LastRefresh;
};
struct FacebookLoginResult {
  std::optional<FacebookAccessToken> AccessToken;
  base::OptText Error;
  base::Value ResultDictionary;
  base::OptText RawResult;
  bool Cancelled = false;
};

class FacebookWrapperBase {
 public:
  virtual ~FacebookWrapperBase() = default;
  virtual bool IsInitialized() const = 0;
  virtual bool IsLoggedIn() const = 0;
  virtual std::optional<FacebookAccessToken> CurrentAccessToken() const = 0;
  virtual Task<> Init(std::string appId, base::OptText clientToken) = 0;  // later calls are ignored
  virtual Task<FacebookLoginResult> Login(std::vector<std::string> permissions) = 0;
  virtual void Logout() = 0;
  // Logins must not survive the end of the game unless they are kept. A wrapper that keeps none needs neither.
  virtual void KeepLoginFor(Pid) {}
  virtual Pid LoginKeptFor() const { return {}; }
  // Between these, another user can log in. If that login isn't kept, the earlier one counts again.
  virtual void Suspend() { Logout(); }
  virtual void Resume() {}
};

// For a build without the network: no player is logged in, and every login fails.
class FacebookWrapperNoOp final : public FacebookWrapperBase {
 public:
  bool IsInitialized() const override { return false; }
  bool IsLoggedIn() const override { return false; }
  std::optional<FacebookAccessToken> CurrentAccessToken() const override { return std::nullopt; }
  Task<> Init(std::string, base::OptText) override { return base::finished(); }
  Task<FacebookLoginResult> Login(std::vector<std::string>) override {
    return base::finished(FacebookLoginResult{.Error = "You cannot use FacebookWrapper in this mode."});
  }
  void Logout() override {}
};

struct LoginChannelFacebookSettings {
  static inline const std::vector<std::string> DefaultPermissions{"email"};
  std::string FacebookAppId;
  std::vector<std::string> FacebookPermissions = DefaultPermissions;
  std::shared_ptr<FacebookWrapperBase> FacebookWrapper;
};

class LoginChannelFacebook final : public LoginChannelBase, public std::enable_shared_from_this<LoginChannelFacebook> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.Facebook.LoginChannelFacebook";
  static constexpr double kSilentSeconds = 10;  // longest wait for operations without a visible screen

  LoginChannelFacebook(std::shared_ptr<FacebookWrapperBase> facebook, LoginChannelFacebookSettings settings)
      : facebook_(std::move(facebook)), settings_(std::move(settings)) {}
  sdk::AuthenticationMethod AuthenticationMethod() const override { return sdk::AuthenticationMethod::Facebook; }
  bool SupportsFrictionless() const override { return true; }
  bool IsAuthenticated() const override { return facebook_->IsInitialized() && facebook_->IsLoggedIn(); }
  Task<ChannelLoginResult> Login() override;
  Task<ChannelLoginResult> LoginFrictionless() override;
  Task<ChannelLogoutResult> Logout() override;
  void KeepLoginFor(Pid player) override { facebook_->KeepLoginFor(player); }
  Pid LoginKeptFor() const override { return facebook_->LoginKeptFor(); }

 private:
  Task<ChannelLoginResult> loginSilently();
  Task<ChannelLogoutResult> logOutNow();
  const std::shared_ptr<FacebookWrapperBase> facebook_;
  const LoginChannelFacebookSettings settings_;
};

}  // namespace sdk
