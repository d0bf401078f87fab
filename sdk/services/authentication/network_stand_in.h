// The social network of the services on this machine: whoever knows a user's name and password is that user, and a new
// pair makes a new one.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/services/authentication/facebook_channel.h"
#include "sdk/tasks/continuations.h"

namespace sdk {

class FacebookWrapperStandIn final : public FacebookWrapperBase,
                                     public std::enable_shared_from_this<FacebookWrapperStandIn> {
 public:
  static constexpr const char* UserKey = "socialNetworkUser";
  // The device remembers its user there until he logs out; none: until the game ends.
  explicit FacebookWrapperStandIn(PreferencesBase* device = nullptr) : device_(device) {}

  // "name/password"; none when the player thinks better of it.
  std::function<Task<base::OptText>()> AskUser;

  bool IsInitialized() const override { return initialized_; }
  bool IsLoggedIn() const override { return user_.has_value(); }
  std::optional<FacebookAccessToken> CurrentAccessToken() const override {
    if (!user_) return std::nullopt;
    return FacebookAccessToken{.TokenString = *user_, .UserId = user_->substr(0, user_->find('/'))};
  }
  Task<> Init(std::string, base::OptText) override {
    if (!std::exchange(initialized_, true) && device_ && device_->HasKey(UserKey)) user_ = device_->GetString(UserKey);
    return base::finished();
  }
  Task<FacebookLoginResult> Login(std::vector<std::string>) override {
    if (user_) return base::finished(FacebookLoginResult{.AccessToken = CurrentAccessToken()});
    if (!AskUser) return base::finished(FacebookLoginResult{.Cancelled = true});
    return CallbackOrForwardErrors(AskUser(), [self = weak_from_this()](const Task<base::OptText>& answered) {
      const base::OptText user = answered.value();
      const auto wrapper = self.lock();
      if (!user || !wrapper) return FacebookLoginResult{.Cancelled = true};
      wrapper->keep(user);
      return FacebookLoginResult{.AccessToken = wrapper->CurrentAccessToken()};
    });
  }
  void Logout() override { keep(std::nullopt); }

 private:
  void keep(const base::OptText& user) {
    user_ = user;
    if (!device_) return;
    user ? device_->SetString(UserKey, *user) : device_->DeleteKey(UserKey);
    device_->Save();
  }
  PreferencesBase* const device_;
  base::OptText user_;
  bool initialized_ = false;
};

}  // namespace sdk
