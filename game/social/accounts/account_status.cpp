/*
 * Derives the account's state from the authentication flow, and keeps track of a running change
 * and its error. The account is never copied: each getter asks the flow again. A change calls
 * `Begin`, sets an error if there is one, and ends with `Finish` or `FinishWithError`. `Changed`
 * is raised at each of these steps, so listeners must cope with several calls for one change.
 */
#include "game/social/accounts/account_status.h"

#include "game/account/client_packages.h"
#include "game/social/network/social_manager.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/simple_dialog.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/authentication/authentication_package.h"

namespace game {

sdk::AuthenticationFlow* AccountStatus::Flow() const {
  const auto& package = packages_.Sdk().Authentication();
  return package ? package->Flow().get() : nullptr;
}

AccountStatus::State AccountStatus::GetState() const {
  const sdk::AccountDetails* account = Flow() ? Flow()->Account() : nullptr;
  // An account without a user account is a guest's.
  return !account ? State::None : account->UserAccount ? State::QorvaneUserAccount : State::Anonymous;
}

// The result points into the account's own data, so it is for immediate use and not to be kept.
static const sdk::EmailState* emailOf(const sdk::AccountDetails* account) {
  return account && account->UserAccount && account->UserAccount->Email ? &*account->UserAccount->Email : nullptr;
}
AccountStatus::EmailState AccountStatus::GetEmailState() const {
  const sdk::EmailState* email = emailOf(Flow() ? Flow()->Account() : nullptr);
  return !email ? EmailState::None : email->Verified ? EmailState::Verified : EmailState::Unverified;
}
std::string AccountStatus::GetEmailAddress() const {
  const sdk::EmailState* email = emailOf(Flow() ? Flow()->Account() : nullptr);
  return email ? email->Id : "";
}

bool AccountStatus::IsWorking() const { return friends_.IsAuthWorking; }
void AccountStatus::setWorking(bool isWorking) {
  friends_.IsAuthWorking = isWorking;
  Changed.raise();
}

void AccountStatus::Begin() {
  // Cleared before `setWorking` raises `Changed`, so that no listener sees the old error with the
  // new change.
  error_ = ErrorState::None;
  setWorking(true);
}

void AccountStatus::SetError(ErrorState error) {
  error_ = error;
  Changed.raise();
}

// For these errors, a missing connection is the likelier cause.
static bool mayBeOffline(AccountStatus::ErrorState error) {
  using enum AccountStatus::ErrorState;
  return error == Unknown || error == ChannelFailedLoginFacebook || error == ChannelFailedLoginEmail ||
         error == ChannelFailedLoginSso;
}

void AccountStatus::Finish() {
  // Also reset before the event. The error itself remains readable until the next `Begin`.
  hasGivenUp_ = false;
  setWorking(false);
  if (error_ == ErrorState::None) return;
  // If the player is told about the missing connection, the error dialog is left out.
  if (mayBeOffline(error_) && TellIfOffline(!packages_.HasLostConnection())) return;
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "AuthError_Title",
              .BodyKey = "AuthError_" + base::nameOf(error_),
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0,
              .WaitsForLessons = true});
}

// Listeners are called twice: first with the error while the change still runs, then when it has
// ended.
void AccountStatus::FinishWithError(ErrorState error) {
  SetError(error);
  Finish();
}

}  // namespace game
