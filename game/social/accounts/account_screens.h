// Questions about the account, one at a time. Each answer comes when its dialog is gone, however it was closed.
#pragma once

#include <functional>

#include "base/tasks/task.h"
#include "sdk/services/authentication/prompts.h"

namespace game {

class ClientPackages;

enum class LoginChoice : int32_t { Cancel, Anonymous, Facebook, Email };
base::Task<LoginChoice> AskWhoPlays();

enum class AuthQuestion : int32_t {
  EmailCreate,
  FacebookDisconnect,
  SwitchAccount,
  ChallengeCancel,
  ChallengePostpone,
  NewCity
};
base::Task<std::optional<bool>> AskToConfirm(AuthQuestion question, std::string account = {});  // none: no answer

enum class EntryChoice : int32_t { CreateAccount, Login, LearnMore, Cancel, Network };
base::Task<EntryChoice> AskHowToSignIn();

base::Task<bool> AskToRecover();  // whether to load the city of a login that this device still knows

void ShowProfileCenter();
enum class EmailEntry : int32_t { Login, ChangeEmail, LearnMore };
// The accepted text; none if the player cancelled, which also ends the flow.
base::Task<base::OptText> AskEmail(sdk::LoginFlowPtr flow, EmailEntry kind);
base::Task<base::OptText> AskCode(sdk::AuthCodeFlowPtr flow);
// Local services send no emails: set this to return the code that one would contain. Empty if real emails are sent.
std::function<std::string(const std::string& address)>& LocalEmailCode();
base::Task<base::OptText> AskCaptcha(std::string question);  // none: cancelled
base::Task<base::OptText> AskNetworkUser();                  // "name/password"

}  // namespace game
