// The login of the current player, for what needs one, and the questions that may come up on the way.
#include "game/account/client_packages.h"
#include "game/shell/model_root.h"
#include "game/social/accounts/accounts.h"
#include "game/social/accounts/show.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/save_dialogs.h"
#include "sdk/services/authentication/authentication_package.h"

namespace game {

// Callers that need a login at the same time share one attempt.
base::Task<bool> Accounts::logInFirst() {
  if (!loggingIn_ || loggingIn_.ended()) loggingIn_ = connectAndLogIn();
  return loggingIn_;
}

// For what only a player whom the services know can do.
base::Task<bool> Accounts::logInAsKnownPlayer() {
  const auto loggingIn = logInFirst();
  if (!co_await base::within(life_, loggingIn)) co_return false;
  ClientPackages& packages = *root_.ClientPackages;
  if (!packages.IsAccountLost()) co_return true;
  if (std::exchange(showsLostDialog_, true)) co_return false;
  const auto pause = base::delay(0.5);  // a double tap must not answer the question
  co_await base::within(life_, pause);
  showsLostDialog_ = false;
  ShowAccountLost([&packages] { packages.LogInWithNewAccount(); });
  co_return false;
}

// Without a connection or a login, tells the player.
base::Task<bool> Accounts::connectAndLogIn() {
  ClientPackages& packages = *root_.ClientPackages;
  const auto connectTask = packages.TryToComeOnline();
  if (TellIfOffline(co_await base::within(life_, connectTask))) co_return false;
  if (packages.LoggedIn.Value() || packages.IsAccountLost()) co_return true;
  if (IsWorking()) co_return false;  // another player is logging in
  const auto loggingIn = logIn();
  co_return co_await base::within(life_, loggingIn);
}

// The game started without a connection, the session has expired, or the player has put off a question of the login.
// False if the login fails; the player then knows why.
base::Task<bool> Accounts::logIn() {
  constexpr int kUsualTenths = 50;         // tenths of a second, not counting the player's own time
  constexpr int kAfterAnswerTenths = 150;  // the answer is sent first, and then the login
  constexpr int kOfflineTenths = 10;       // the answer has been lost
  const ClientPackages& packages = *root_.ClientPackages;
  setError(ErrorState::None);
  question_ = {};
  if (postponed_) std::exchange(postponed_, std::nullopt)->tryDone();
  const auto isTold = [&] { return postponed_ || packages.IsAccountLost() || error_ != ErrorState::None; };
  const auto tenthsToWait = [&] {
    return !question_ ? kUsualTenths : packages.IsOnline() ? kAfterAnswerTenths : kOfflineTenths;
  };
  for (int tenths = 0; tenths < tenthsToWait() && !packages.LoggedIn.Value() && !isTold(); ++tenths) {
    const auto waiting = base::delay(0.1);
    co_await base::within(life_, waiting);
    const bool isAsked = question_ ? !question_.ended() : flow()->IsAsking();  // the latter by the phone itself
    if (isAsked || (retryQuestion_ && !retryQuestion_.ended())) tenths = 0;
  }
  if (const auto openQuestion = question_)
    co_await base::within(life_, openQuestion);  // the next dialog would wait behind it
  if (packages.LoggedIn.Value()) co_return true;
  if (!isTold()) finishWithError(ErrorState::Unknown);
  co_return false;
}

base::Task<bool> Accounts::askToTryAgain(bool isKnown) {
  constexpr double kPostponeSeconds = 600;
  const auto confirmation = AskToConfirm(isKnown ? AuthQuestion::ChallengeCancel : AuthQuestion::ChallengePostpone);
  retryQuestion_ = confirmation;
  const std::optional<bool> answer = co_await base::within(life_, confirmation);
  if (answer) co_return *answer;
  // Not answered: the player plays on, and is asked again later or when they want to sign in.
  const base::TaskSource<> postponed = postponed_.emplace();
  base::delay(kPostponeSeconds).onEnd([postponed] { postponed.tryDone(); });
  const auto postponement = postponed.task();
  co_await base::within(life_, postponement);
  postponed_.reset();
  co_return true;
}

}  // namespace game
