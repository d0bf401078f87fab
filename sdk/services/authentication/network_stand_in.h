// The social network of the services on this machine: whoever knows a user's name and password is that user, and a new
// pair makes a new one.
#pragma once

#include "sdk/services/authentication/facebook_channel.h"
#include "sdk/tasks/task.h"

namespace sdk {

class FacebookWrapperStandIn final : public FacebookWrapperBase,
                                     public std::enable_shared_from_this<FacebookWrapperStandIn> {
 public:
  // "name/password"; none when the player thinks better of it.
  std::function<Task<base::OptText>()> AskUser;

  bool IsInitialized() const override { return initialized_; }
  bool IsLoggedIn() const override { return user_.has_value(); }
  std::optional<FacebookAccessToken> CurrentAccessToken() const override {
    return user_ ? std::optional(FacebookAccessToken{.TokenString = *user_}) : std::nullopt;
  }
  Task<> Init(std::string, base::OptText) override {
    initialized_ = true;
    return base::finished();
  }
  Task<FacebookLoginResult> Login(std::vector<std::string>) override {
    const auto self = shared_from_this();
    if (!user_ && AskUser) {
      const auto asking = AskUser();
      user_ = co_await asking.inlined();
    }
    co_return FacebookLoginResult{.AccessToken = CurrentAccessToken(), .Cancelled = !user_};
  }
  void Logout() override { user_.reset(); }

 private:
  base::OptText user_;
  bool initialized_ = false;
};

}  // namespace sdk
