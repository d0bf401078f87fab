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
  static constexpr const char *UserKey = "socialNetworkUser", *PlayerKey = "socialNetworkPlayer";
  static constexpr size_t ShortestPassword = 8;
  // `device` stores the user that is kept; if null, every user is forgotten when the game ends.
  explicit FacebookWrapperStandIn(PreferencesBase* device = nullptr) : device_(device ? *device : memory_) {
    if (LoginKeptFor().Value() == 0) forget();  // older versions stored users without their player
  }

  // Returns "name/password"; empty if the player cancels.
  std::function<Task<base::OptText>()> AskUser;

  bool IsInitialized() const override { return isInitialized_; }
  bool IsLoggedIn() const override { return user_.has_value(); }
  std::optional<FacebookAccessToken> CurrentAccessToken() const override {
    if (!user_) return std::nullopt;
    return FacebookAccessToken{.TokenString = *user_, .UserId = user_->substr(0, user_->find('/'))};
  }
  Task<> Init(std::string, base::OptText) override {
    if (!std::exchange(isInitialized_, true) && !isSuspended_ && device_.HasKey(UserKey)) Resume();
    return base::finished();
  }
  Task<FacebookLoginResult> Login(std::vector<std::string>) override {
    const auto self = shared_from_this();
    if (!user_ && AskUser) {
      const auto userTask = AskUser();
      if (const base::OptText user = co_await userTask.inlined()) user_ = user;
    }
    co_return FacebookLoginResult{.AccessToken = CurrentAccessToken(), .Cancelled = !user_};
  }
  void Logout() override {
    user_.reset();
    if (!isSuspended_) forget();
  }
  void Suspend() override {
    isSuspended_ = true;
    user_.reset();
  }
  void Resume() override {
    isSuspended_ = false;
    user_ = device_.HasKey(UserKey) ? base::OptText(device_.GetString(UserKey)) : std::nullopt;
  }
  void KeepLoginFor(Pid player) override {
    if (!user_) return;
    isSuspended_ = false;
    device_.SetString(UserKey, *user_);
    device_.SetLong(PlayerKey, player.Value());
    device_.Save();
  }
  Pid LoginKeptFor() const override {
    const int64_t player = isSuspended_ ? 0 : device_.GetLong(PlayerKey);
    return player > 0 ? Pid(player) : Pid();
  }

 private:
  void forget() {
    if (!device_.HasKey(UserKey)) return;
    for (const char* key : {UserKey, PlayerKey}) device_.DeleteKey(key);
    device_.Save();
  }
  InMemoryPreferences memory_;
  PreferencesBase& device_;
  base::OptText user_;
  bool isInitialized_ = false, isSuspended_ = false;
};

}  // namespace sdk
