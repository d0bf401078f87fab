/*
 * Logs the current player in and lets several callers share one attempt. Ensure starts
 * connectAndLogIn, which goes online and then has logIn watch for the login until it succeeds, an
 * error is set or time runs out. LatestQuestion, retryQuestion_ and postponed_ tell that loop
 * whether the player is being asked something.
 */
#include "game/social/accounts/current_login.h"

#include "game/account/client_packages.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/account_status.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/save_dialogs.h"
#include "sdk/services/authentication/authentication_package.h"

namespace game {

base::Task<bool> CurrentLogin::Ensure() {
  // A running attempt is shared; once it has ended, the next call starts another.
  if (!loggingIn_ || loggingIn_.ended()) loggingIn_ = connectAndLogIn();
  return loggingIn_;
}

base::Task<bool> CurrentLogin::EnsureKnownPlayer() {
  const auto loggingIn = Ensure();
  if (!co_await base::within(life_, loggingIn)) co_return false;
  if (!packages_.Login().IsAccountLost()) co_return true;
  // Callers that shared one attempt get the same task, so the loss is shown once per attempt.
  if (std::exchange(toldOfLoss_, loggingIn) != loggingIn)
    ShowAccountLost([&packages = packages_] { packages.Login().LogInWithNewAccount(); });
  co_return false;
}

base::Task<bool> CurrentLogin::connectAndLogIn() {
  const auto connectTask = packages_.TryToComeOnline();
  if (TellIfOffline(co_await base::within(life_, connectTask))) co_return false;
  // A lost account also gives true, which is why EnsureKnownPlayer checks for it separately.
  if (packages_.LoggedIn.Value() || packages_.Login().IsAccountLost()) co_return true;
  if (status_.IsWorking()) co_return false;  // another player is logging in
  const auto loggingIn = logIn();
  co_return co_await base::within(life_, loggingIn);
}

base::Task<bool> CurrentLogin::logIn() {
  constexpr int kUsualTenths = 50;         // tenths of a second, not counting the player's own time
  constexpr int kAfterAnswerTenths = 150;  // the answer is sent first, and then the login
  constexpr int kOfflineTenths = 10;       // the answer has been lost
  using enum AccountStatus::ErrorState;
  status_.SetError(None);
  LatestQuestion = {};
  // Ends the wait in AskToTryAgain, which then answers true.
  if (postponed_) std::exchange(postponed_, std::nullopt)->tryDone();
  const auto isTold = [&] { return postponed_ || packages_.Login().IsAccountLost() || status_.Error() != None; };
  const auto tenthsToWait = [&] {
    return !LatestQuestion ? kUsualTenths : packages_.IsOnline() ? kAfterAnswerTenths : kOfflineTenths;
  };
  // Each step takes 0.1 seconds, so 50 steps give 5 seconds, 150 after a question 15, and 10 when
  // offline 1. An open question sets the count back to 0.
  for (int tenths = 0; tenths < tenthsToWait() && !packages_.LoggedIn.Value() && !isTold(); ++tenths) {
    const auto waiting = base::delay(0.1);
    co_await base::within(life_, waiting);
    const bool isAsked =
        LatestQuestion ? !LatestQuestion.ended() : status_.Flow()->IsAsking();  // the latter by the phone itself
    if (isAsked || (retryQuestion_ && !retryQuestion_.ended())) tenths = 0;
  }
  const auto closing = UntilQuestionCloses();
  co_await base::within(life_, closing);
  if (packages_.LoggedIn.Value()) co_return true;
  // Skipped if the player already knows the reason.
  if (!isTold()) status_.FinishWithError(Unknown);
  co_return false;
}

base::Task<> CurrentLogin::UntilQuestionCloses() {
  if (const auto question = LatestQuestion) co_await base::within(life_, question);
}

base::Task<bool> CurrentLogin::AskToTryAgain(bool isKnown) {
  constexpr double kPostponeSeconds = 600;
  const auto confirmation = AskToConfirm(isKnown ? AuthQuestion::ChallengeCancel : AuthQuestion::ChallengePostpone);
  retryQuestion_ = confirmation;
  const std::optional<bool> answer = co_await base::within(life_, confirmation);
  if (answer) co_return *answer;
  // Not answered: the player continues, and is asked again later or when they want to sign in.
  const base::TaskSource<> postponed = postponed_.emplace();
  // Whichever comes first ends the wait: these 600 seconds or the next logIn.
  base::delay(kPostponeSeconds).onEnd([postponed] { postponed.tryDone(); });
  const auto postponement = postponed.task();
  co_await base::within(life_, postponement);
  postponed_.reset();
  co_return true;
}

}  // namespace game
