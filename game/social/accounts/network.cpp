// The social network of a player who also has another login: connecting, logging out there, and the one-time reward.
#include "engine/ui/text/markup.h"
#include "game/account/client_packages.h"
#include "game/data/records/i_proto_database.h"
#include "game/shell/translate.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/network/social_manager.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/identity/identity_client.h"

namespace game {

using Log = sdk::Log<Accounts>;

Accounts::FacebookState Accounts::GetFacebookState() {
  const auto& settings = packages_.Sdk().Settings()->FacebookSettings;
  if (!settings.FacebookWrapper) {
    Log::Error("GetFacebookStateHelper null facebookWrapper");
    return FacebookState::Disconnected;
  }
  if (settings.FacebookWrapper->IsInitialized())
    return settings.FacebookWrapper->IsLoggedIn() ? FacebookState::Connected : FacebookState::Disconnected;
  if (!std::exchange(hasRequestedNetwork_, true)) sdk::LogExceptions(startNetwork());
  return FacebookState::NotInitialized;
}

std::string Accounts::Owner() {
  if (GetState() != State::QorvaneUserAccount) return T("Dialogs", "Account_GuestHere");
  const sdk::UserAccount& user = *Flow()->Account()->UserAccount;
  // An address that isn't confirmed may be mistyped, and lead nobody back.
  if (user.Email && (user.Email->Verified || !user.Facebook)) return user.Email->Id;
  const std::string name = user.Name.value_or("");  // older accounts have none
  if (name.empty()) return T("Dialogs", "Account_Network");
  return T("Dialogs", "Account_NetworkUser", {{"name", base::Any(engine::escapeMarkup(name))}});
}

// For a question about a login that has no city yet.
std::string Accounts::newLoginText(const std::string& networkUser) {
  return T("Dialogs", "Account_NetworkLogin", {{"name", base::Any(engine::escapeMarkup(networkUser))}});
}

base::Task<> Accounts::startNetwork() {
  const auto& settings = packages_.Sdk().Settings()->FacebookSettings;
  try {
    const auto initTask = settings.FacebookWrapper->Init(settings.FacebookAppId, std::nullopt);
    co_await base::within(life_, initTask);
  } catch (const base::Error& error) {
    Log::Error("Failed to init Facebook plugin, exception: {0}", error.message());
  }
  if (settings.FacebookWrapper->IsInitialized()) co_return Changed.raise();
  Log::Error("Failed to init Facebook plugin");
}

base::Task<> Accounts::ToggleFacebook(Source source) {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask)) co_return;
  if (GetFacebookState() != FacebookState::Connected) {
    const auto connectTask = Connect(Method::Facebook, source);
    co_await base::within(life_, connectTask);
    co_return;
  }
  const auto confirmation = AskToConfirm(AuthQuestion::FacebookDisconnect);
  if (!(co_await base::within(life_, confirmation)).value_or(false)) co_return;
  tracking().SettingsAction(sdk::TrackSettingsAction::FacebookDisconnect);
  packages_.Sdk().Settings()->FacebookSettings.FacebookWrapper->Logout();
  notifyFacebookChange(FacebookState::Connected);
  Changed.raise();
}

void Accounts::notifyFacebookChange(FacebookState before) {
  const bool isConnected = GetFacebookState() == FacebookState::Connected;
  if (isConnected == (before == FacebookState::Connected)) return;
  FacebookConnectedChanged.raise();
  if (isConnected && db().SettingAsBool("fb_friends_onoff")) friends_.Load();
}

// Only in the player's own city: after a change of players the game restarts first.
void Accounts::grantReward() {
  const sdk::AccountDetails* account = Flow() ? Flow()->Account() : nullptr;
  if (!account || !account->UserAccount || !account->UserAccount->Facebook || !packages_.Login().IsOwnCity() ||
      !rewardChest_.IsWaiting())
    return;
  reward_ = rewardChest_.Gold();
  rewardChest_.Claim();
}

// The network's own page opens in the middle of the login and needs touches. Afterwards the player can continue to
// play until the services have answered.
base::Task<base::OptText> Accounts::askNetworkUser() {
  inputLock_.release();
  for (;;) {
    const auto prompt = AskNetworkUser();
    const base::OptText user = co_await base::within(life_, prompt);
    if (!user || GetState() != State::Anonymous) co_return user;
    // The simulated network accepts any user, so a mistyped one would get the guest's city.
    const auto lookup = packages_.Sdk().Identity()->Service()->UserAccountExists({Method::Facebook, {}, *user});
    const auto hasCity = co_await base::within(life_, lookup);
    if (!hasCity.IsSuccessful()) {
      SetError(ErrorState::ChannelFailedLoginFacebook);
      co_return std::nullopt;
    }
    if (hasCity.SuccessValue()) co_return user;
    const auto confirmation = AskToConfirm(AuthQuestion::EmailCreate, newLoginText(user->substr(0, user->find('/'))));
    if ((co_await base::within(life_, confirmation)).value_or(false)) co_return user;
  }
}

}  // namespace game
