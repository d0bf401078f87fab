// Logs the current player in, for what needs a login: the game may have started without a connection, the session may
// have expired, or the player has put off a question.
#pragma once

#include "base/tasks/life.h"
#include "base/text/text.h"

namespace game {

class AccountStatus;
class ClientPackages;

class CurrentLogin {
 public:
  CurrentLogin(ClientPackages& packages, AccountStatus& status) : packages_(packages), status_(status) {}

  // False without a connection or a login; the player then knows why. Simultaneous calls share one attempt.
  base::Task<bool> Ensure();
  base::Task<bool> EnsureKnownPlayer();  // the same; also false if the services have lost the account
  // The player has not proved who they are. Ends when the login can continue: true to ask again, false to start over.
  base::Task<bool> AskToTryAgain(bool isKnown);

  base::Task<base::OptText> LatestQuestion;  // of any login; ends when its dialog is gone
  // Await this before the next dialog, which would otherwise open behind the page where the login began.
  base::Task<> UntilQuestionCloses();

 private:
  base::Task<bool> connectAndLogIn();
  base::Task<bool> logIn();

  ClientPackages& packages_;
  AccountStatus& status_;
  base::Task<bool> loggingIn_;   // the latest attempt
  base::Task<bool> toldOfLoss_;  // the one after which the player was told that the account is lost
  // After a question that the player has not answered: whether to be asked again; if put off, the login waits until
  // `postponed_` ends.
  base::Task<std::optional<bool>> retryQuestion_;
  std::optional<base::TaskSource<>> postponed_;
  base::Life life_;
};

}  // namespace game
