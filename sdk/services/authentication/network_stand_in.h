// A local replacement for the social network: a user is identified by name and password alone, and a new pair creates a
// new user.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/services/authentication/facebook_channel.h"
#include "sdk/tasks/task.h"

namespace sdk {

class FacebookWrapperStandIn final : public FacebookWrapperBase,
                                     public std::enable_shared_from_this<FacebookWrapperStandIn> {
 public:
  static constexpr const char* UserKey = "socialNetworkUser";
  static constexpr size_t ShortestPassword = 8;
  // `device` remembers the user until the logout; if null, the user is forgotten when the game ends.
  explicit FacebookWrapperStandIn(PreferencesBase* device = nullptr) : device_(device) {}

  // Returns "name/password"; empty if the player cancels.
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
    const auto self = shared_from_this();
    if (!user_ && AskUser) {
      const auto asking = AskUser();
      if (const base::OptText user = co_await asking.inlined()) keep(user);
    }
    co_return FacebookLoginResult{.AccessToken = CurrentAccessToken(), .Cancelled = !user_};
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
