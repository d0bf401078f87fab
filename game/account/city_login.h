// Keeps the player logged in with the account that owns the city: logs in at the start and after each lost session, and
// renews the token before it expires.
#pragma once

#include "base/data/event.h"
#include "base/tasks/life.h"
#include "base/text/date.h"
#include "game/account/city_account.h"
#include "game/data/observable/observable.h"

namespace sdk {
class AuthenticationFlow;
class PreferencesBase;
class ServiceClientBase;
class ZarediVireve;
enum class LoginError : int32_t;
}  // namespace sdk

namespace game {

class LoginPrompts;

// Set by CityLogin; others read it in ClientPackages.
struct LoginState {
  Observable<bool> LoggedIn{false}, LoginAttempted{false};
  Observable<sdk::Pid> Pid;
  Observable<int64_t> AuthCredentialsDeviceId;
};

class CityLogin {
 public:
  static constexpr std::string_view FullName = "game.ClientPackages";  // in the log

  // All waits end with `life`; the other arguments must outlive this. `folder`: see CityAccount.
  CityLogin(LoginState& state, sdk::ZarediVireve& sdk, sdk::ServiceClientBase& client, LoginPrompts& prompts,
            sdk::PreferencesBase& preferences, const std::string& folder, base::LifeRef life);

  void Start();                // the first login; not without services
  void Update(float seconds);  // each frame
  void DropOldToken();         // call before the realtime connection uses it again
  void RetryNow();             // at the player's request, as the next regular attempt may be a minute away
  float CooldownSeconds = 1;   // between two attempts

  // The services no longer know the account of this device's city; it is played without them.
  bool IsAccountLost() const { return isAccountLost_; }
  void LogInWithNewAccount();         // at the player's request: the city continues under it; sets the old key aside
  std::function<bool()> ReleaseCity;  // called before that; set by the session. False: the save cannot be changed now
  base::Event<> StartOverRequested;   // the player starts over instead of proving who they are: restart the game
  // Marks the save on this device as the current account's. Call it after each pull, and when another account's save
  // has come.
  void AssignSaveToAccount();
  void RestartForNewCity();  // the current account has no city: the game restarts and founds one
  bool IsOwnCity() const;    // false if the city belongs to an earlier player of this device
  sdk::Pid Player() const;   // who is logged in, or else will be; 0 if unknown

 private:
  sdk::AuthenticationFlow* flow() const;  // null: this game has no accounts
  void followSession();
  void applySession();
  bool prepareLogin();
  bool mayLogIn() const;
  enum class AfterLogin : uint8_t { Rest, RetryNow, AskPlayer };
  AfterLogin noteLoginError(sdk::LoginError error);
  base::Task<> attemptLogin();
  base::TimeSpan tokenAge() const;
  base::Task<> renewToken();

  LoginState& state_;
  sdk::ZarediVireve& sdk_;
  sdk::ServiceClientBase& client_;
  LoginPrompts& prompts_;
  const base::LifeRef life_;
  const std::shared_ptr<sdk::AccountStoreBase> accounts_;
  const CityAccount cityAccount_;
  bool hasStarted_ = false, isLoggingIn_ = false, isAccountLost_ = false;
  bool needsNewAccount_ = false;  // the next login makes a new account
  float cooldownSeconds_ = 0, offlineSeconds_ = 0;
  base::TimeSpan tokenRenewedAt_, tokenLifetime_;  // 0: unknown
  base::Subscriptions subscriptions_;
};

}  // namespace game
