/*
 * Turns the network's login and logout into channel results, initializing the wrapper first where
 * needed. An open login may take as long as the player needs. The silent login and the logout run
 * through inTime, which returns a substitute result if they take too long. The silent login reuses
 * the open one, but only once the wrapper reports a player who is already logged in.
 */
#include "sdk/services/authentication/facebook_channel.h"

#include "base/tasks/clock.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

namespace {

using ChannelLog = Log<LoginChannelFacebook>;

// Names the method but carries no identifier or token, whereas notLoggedIn carries no credentials
// at all.
ChannelLoginResult failed(LoginChannelFailure failure) {
  return ChannelLoginResult::Error(
      LoginChannelErrorInfo{failure, LoginCredentials{AuthenticationMethod::Facebook, {}, {}}});
}
ChannelLoginResult notLoggedIn() {
  return ChannelLoginResult::Error(LoginChannelErrorInfo{LoginChannelFailure::Canceled, std::nullopt});
}

}  // namespace

std::string LoginChannelErrorInfo::ToString() const {
  return base::nameOf(LoginChannelFailure) + (LoginCredentials ? " " + LoginCredentials->ToString() : "");
}

Task<ChannelLoginResult> LoginChannelFacebook::Login() {
  const auto self = shared_from_this();
  const auto initTask = facebook_->Init(settings_.FacebookAppId, std::nullopt);
  // Waits for the end without requiring success. If the initialization failed, the login below is
  // still tried and its result decides: FacebookWrapperNoOp, for example, returns an Error, which
  // becomes Unknown.
  co_await WaitForEnd(initTask);
  (void)initTask.errors();
  const auto loggingIn = facebook_->Login(settings_.FacebookPermissions);
  const FacebookLoginResult result = co_await loggingIn;
  // Checked before Cancelled, so a result with both counts as Unknown.
  if (result.Error) {
    ChannelLog::Trace("Facebook login Failure");
    co_return failed(LoginChannelFailure::Unknown);
  }
  if (result.Cancelled) {
    ChannelLog::Trace("Facebook login Cancelled");
    co_return failed(LoginChannelFailure::Canceled);
  }
  if (!result.AccessToken || result.AccessToken->TokenString.empty()) {
    ChannelLog::Error("The social network has logged the player in, but returned no token.");
    co_return failed(LoginChannelFailure::Unknown);
  }
  // The qualified name is needed because the class has a method called AuthenticationMethod, which
  // hides the enum.
  const LoginCredentials login{sdk::AuthenticationMethod::Facebook, {}, result.AccessToken->TokenString};
  co_return ChannelLoginResult::Success(login);
}

Task<ChannelLoginResult> LoginChannelFacebook::loginSilently() {
  const auto self = shared_from_this();
  const auto initTask = facebook_->Init(settings_.FacebookAppId, std::nullopt);
  co_await WaitForEnd(initTask);
  (void)initTask.errors();
  // Must follow the initialization, since IsAuthenticated is false before it and a kept login
  // would be missed.
  if (!IsAuthenticated()) co_return notLoggedIn();
  const auto loggingIn = Login();
  const ChannelLoginResult result = co_await loggingIn;
  co_return result;
}

// Limits the wait: the network may never answer, and the start of the game or the next player depends on this.
template <class R>
static Task<R> inTime(Task<R> work, R otherwise) {
  const auto waiting = EndsWithin(work, base::TimeSpan::exactSeconds(LoginChannelFacebook::kSilentSeconds));
  // True means that the work has ended, so the second wait only fetches its result.
  if (co_await waiting.inlined()) co_return co_await work.inlined();
  ChannelLog::Warn("The social network does not respond; the login continues without it.");
  co_return otherwise;
}

// A timeout looks the same to the caller as a player who is not logged in.
Task<ChannelLoginResult> LoginChannelFacebook::LoginFrictionless() { return inTime(loginSilently(), notLoggedIn()); }
Task<ChannelLogoutResult> LoginChannelFacebook::Logout() {
  return inTime(logOutNow(), ChannelLogoutResult::Error(LoginChannelErrorInfo{}));
}

Task<ChannelLogoutResult> LoginChannelFacebook::logOutNow() {
  const auto self = shared_from_this();
  if (!facebook_->IsInitialized()) {
    ChannelLog::Trace("Not Initialized trying to init before logout");
    const auto initTask = facebook_->Init(settings_.FacebookAppId, std::nullopt);
    co_await WaitForEnd(initTask);
    (void)initTask.errors();
    // The outcome of the initialization is read from the wrapper's state. FacebookWrapperNoOp is
    // never initialized, so its logout ends here with an error.
    if (!facebook_->IsInitialized()) {
      ChannelLog::Error("Failed to init Facebook plugin");
      co_return ChannelLogoutResult::Error(LoginChannelErrorInfo{});
    }
  }
  ChannelLog::Trace("Trying to logout from Facebook");
  // Having nobody to log out counts as success.
  if (!facebook_->IsLoggedIn()) {
    ChannelLog::Trace("Facebook Not logged in");
    co_return ChannelLogoutResult::Success();
  }
  facebook_->Logout();
  if (!facebook_->IsLoggedIn()) co_return ChannelLogoutResult::Success();
  ChannelLog::Trace("Facebook logged in : Trying delay logout");
  // Logging out takes the network a moment; after ten tries, give up.
  for (int wait = 0; wait < 10 && facebook_->IsLoggedIn(); ++wait) {
    // The state is checked again after each pause, so the loop ends early once the logout has
    // taken effect.
    const auto moment = base::delay(0.1);
    co_await moment;
  }
  ChannelLog::Trace(facebook_->IsLoggedIn() ? "Facebook logged in After max attempts of delay logout"
                                            : "Facebook Logged out");
  co_return ChannelLogoutResult::Success();
}

}  // namespace sdk
