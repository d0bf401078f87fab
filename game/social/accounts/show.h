// What the player is asked about his account, one question at a time. Each answer comes when its dialog has gone,
// however that went.
#pragma once

#include <functional>

#include "base/tasks/task.h"
#include "sdk/services/authentication/prompts.h"

namespace game {

class ClientPackages;

enum class LoginChoice : int32_t { Cancel, Anonymous, Facebook, Email };
base::Task<LoginChoice> AskWhoPlays();

enum class AuthQuestion : int32_t { EmailCreate, FacebookDisconnect, SwitchAccount, ChallengeCancel };
base::Task<std::optional<bool>> AskToConfirm(AuthQuestion question, std::string account = {});  // none: he has not said

enum class EntryChoice : int32_t { CreateAccount, Login, LearnMore, Cancel, Network };
base::Task<EntryChoice> AskHowToSignIn();

base::Task<bool> AskToRecover();  // the city that belongs to a login this device still knows

void ShowProfileCenter();
enum class EmailEntry : int32_t { Login, ChangeEmail, LearnMore };
// What was accepted in the end; none: he has given up, and the flow has ended with him.
base::Task<base::OptText> AskEmail(sdk::LoginFlowPtr flow, EmailEntry kind);
base::Task<base::OptText> AskCode(sdk::AuthCodeFlowPtr flow);
// Services on the player's own machine send no letter. Whoever runs them knows the code that it would bring; without
// him there is a real post.
std::function<std::string(const std::string& address)>& PostAtHome();
base::Task<base::OptText> AskCaptcha(std::string question);  // none: he does not want to
base::Task<base::OptText> AskNetworkUser();                  // "name/password"

void registerAccountTypes();

}  // namespace game
