#include "game/social/accounts/accounts.h"

#include "engine/ui/text/markup.h"
#include "game/account/client_packages.h"
#include "game/account/login_prompts.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/locks.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/social/accounts/show.h"
#include "game/social/network/social_manager.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/simple_dialog.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<Accounts>;

Accounts* Accounts::Current() { return ModelRoot::Current() ? ModelRoot::Current()->Accounts : nullptr; }

// The login uses these dialogs while the interface exists.
Accounts::Accounts(ModelRoot& root) : root_(root) {
  root_.Accounts = this;
  LoginPrompts& prompts = root_.ClientPackages->Prompts();
  prompts.AskEmail = [this](sdk::LoginFlowPtr flow) {
    AskEmail(std::move(flow), root_.UIContext->QISLearnMore ? EmailEntry::LearnMore : EmailEntry::Login);
  };
  prompts.AskNewEmail = [](sdk::LoginFlowPtr flow) { AskEmail(std::move(flow), EmailEntry::ChangeEmail); };
  prompts.AskCode = [this](sdk::AuthCodeFlowPtr flow) {
    if (leaving_ || givenUp_) return flow->Cancel();  // the city is covered; a new player can prove the address later
    inputLock_.release();
    // On the way back from a city that could not be loaded, a loading screen would hide the question.
    if (LoadingScreenSystem* cover = phase_ == Phase::Changing ? root_.SceneTransitionHelper->Cover() : nullptr)
      cover->HideLoadingScreen();
    question_ = AskCode(std::move(flow));
  };
  prompts.AskNetworkUser = [this] { return askNetworkUser(); };
  prompts.SetAskCaptcha([this](std::string question) { return askCaptcha(std::move(question)); });
  prompts.ConfirmCreate = [this](std::string address) -> base::Task<bool> {
    if (givenUp_) co_return false;
    const auto confirmation = AskToConfirm(AuthQuestion::EmailCreate, std::move(address));
    const std::optional<bool> agreed = co_await confirmation.inlined();
    co_return agreed.value_or(false);
  };
  prompts.TryAgain = [this](bool isKnown) { return askToTryAgain(isKnown); };
  prompts.LogIn = [this] { return logInAsKnownPlayer(); };
  prompts.CaptchaFailed = [this] {
    IsWorking() ? setError(ErrorState::CaptchaFailed) : finishWithError(ErrorState::CaptchaFailed);
  };
}

Accounts::~Accounts() {
  LoginPrompts& prompts = root_.ClientPackages->Prompts();
  prompts.AskEmail = prompts.AskNewEmail = nullptr;
  prompts.AskCode = nullptr;
  prompts.AskNetworkUser = nullptr;
  prompts.SetAskCaptcha(nullptr);
  prompts.ConfirmCreate = nullptr;
  prompts.TryAgain = nullptr;
  prompts.LogIn = nullptr;
  prompts.CaptchaFailed = nullptr;
  if (flow()) flow()->ConfirmPlayerChange = nullptr;
  root_.Accounts = nullptr;
}

sdk::AuthenticationFlow* Accounts::flow() const {
  const auto& package = root_.ClientPackages->Sdk().Authentication();
  return package ? package->Flow().get() : nullptr;
}
sdk::AuthenticationFlowTracking& Accounts::tracking() const {
  return *root_.ClientPackages->Sdk().Authentication()->Tracking();
}

// ---- state ---------------------------------------------------------------------------------------------------------

Accounts::State Accounts::GetState() const {
  const sdk::AccountDetails* account = flow() ? flow()->Account() : nullptr;
  return !account ? State::None : account->UserAccount ? State::QorvaneUserAccount : State::Anonymous;
}

static const sdk::EmailState* emailOf(const sdk::AccountDetails* account) {
  return account && account->UserAccount && account->UserAccount->Email ? &*account->UserAccount->Email : nullptr;
}
Accounts::EmailState Accounts::GetEmailState() const {
  const sdk::EmailState* email = emailOf(flow() ? flow()->Account() : nullptr);
  return !email ? EmailState::None : email->Verified ? EmailState::Verified : EmailState::Unverified;
}
std::string Accounts::GetEmailAddress() const {
  const sdk::EmailState* email = emailOf(flow() ? flow()->Account() : nullptr);
  return email ? email->Id : "";
}

bool Accounts::IsWorking() const { return root_.SocialManager && root_.SocialManager->IsAuthWorking; }
void Accounts::setWorking(bool working) {
  if (root_.SocialManager) root_.SocialManager->IsAuthWorking = working;
  Changed.raise();
}
void Accounts::setError(ErrorState error) {
  error_ = error;
  Changed.raise();
}
void Accounts::OnScreenOpened() {
  if (IsWorking()) return;
  setError(ErrorState::None);
  if (flow()) grantReward();  // a login that led to another city restarts the game before its reward is paid
}
void Accounts::TrackView(Source source) {
  if (flow()) tracking().AuthenticationPrompt(source);
}
void Accounts::TrackButtons(Source source) {
  const sdk::AccountDetails* account = flow() ? flow()->Account() : nullptr;
  if (flow() && (!account || !account->UserAccount || !account->UserAccount->Facebook))
    TrackCount({"fb_connect", base::nameOf(source), "view"});
}

bool Accounts::ShouldHideEmailLogin() const {
  return GetState() == State::Anonymous && root_.ProtoDB->SettingAsText("fb_master_onoff") == "1";
}

// ---- changes -------------------------------------------------------------------------------------------------------

base::Task<> Accounts::SignIn(Source source) {
  if (!root_.ClientPackages->LoggedIn.Value()) {
    const auto beginTask = tryBegin();
    if (!co_await base::within(life_, beginTask)) co_return;
    if (GetState() == State::QorvaneUserAccount) co_return ShowProfileCenter();
  }
  const auto prompt = AskHowToSignIn();
  const EntryChoice choice = co_await base::within(life_, prompt);
  if (choice == EntryChoice::Cancel) co_return;
  if (GetEmailState() != EmailState::None) {  // an address was added meanwhile
    if (choice != EntryChoice::LearnMore) tracking().SettingsAction(sdk::TrackSettingsAction::EmailUpdate);
    co_return;
  }
  root_.UIContext->QISLearnMore = choice == EntryChoice::LearnMore;
  const auto connectTask =
      Connect(choice == EntryChoice::Network ? Method::Facebook : Method::QorvaneEmailUnverified, source);
  co_await base::within(life_, connectTask);
  // The player hoped for another city. If there were one, it would be loaded by now, or declined.
  if (choice != EntryChoice::Login || GetEmailState() == EmailState::None) co_return;
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "NoCityFound_Title",
              .BodyKey = "NoCityFound_Text",
              .BodyTextReplacements = {{"address", base::Any(engine::escapeMarkup(GetEmailAddress()))}},
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0,
              .AfterLessons = true});
}

// For these errors, a missing connection is the likelier cause.
static bool mayBeOffline(Accounts::ErrorState error) {
  using enum Accounts::ErrorState;
  return error == Unknown || error == ChannelFailedLoginFacebook || error == ChannelFailedLoginEmail ||
         error == ChannelFailedLoginSso;
}

// Errors are shown here, as the screen on which the change began may be gone.
void Accounts::finishAndShowError() {
  givenUp_ = false;
  setWorking(false);
  if (error_ == ErrorState::None) return;
  if (mayBeOffline(error_) && TellIfOffline(!root_.ClientPackages->IsCutOff())) return;
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "AuthError_Title",
              .BodyKey = "AuthError_" + base::nameOf(error_),
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0,
              .AfterLessons = true});
}

void Accounts::finishWithError(ErrorState error) {
  setError(error);
  finishAndShowError();
}

// A second tap does nothing while the first one waits.
base::Task<bool> Accounts::tryBegin() {
  if (IsWorking() || phase_ != Phase::None) co_return false;
  phase_ = Phase::LoggingIn;
  const auto loggingIn = logInFirst();
  const bool isLoggedIn = co_await base::within(life_, loggingIn);
  phase_ = Phase::None;
  co_return isLoggedIn && !IsWorking();
}

base::Task<> Accounts::Switch(Source source) {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask)) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) finishAndShowError();
  });
  error_ = ErrorState::None;
  setWorking(true);
  tracking().AuthenticationPrompt(Source::TitleScreen);
  const auto prompt = AskWhoPlays();
  const LoginChoice choice = co_await base::within(life_, prompt);
  if (choice == LoginChoice::Cancel) co_return;
  std::optional<Method> login;
  if (choice == LoginChoice::Facebook) login = Method::Facebook;
  if (choice == LoginChoice::Email) login = Method::QorvaneEmailUnverified;
  tracking().AuthenticationPrompt(Source::TitleScreen, login);
  const auto changeTask = change([this, login, source] { return switchTo(login, source); });
  const HardSyncResultType result = (co_await base::within(life_, changeTask)).ResultType;
  if (const auto openQuestion = question_)
    co_await base::within(life_, openQuestion);  // the error would wait behind the next page
  const bool failed = result == HardSyncResultType::PushFailed || result == HardSyncResultType::PullFailed;
  if (failed && error_ == ErrorState::None) setError(ErrorState::Unknown);
  if (std::exchange(declined_, false)) setError(ErrorState::None);
}

base::Task<> Accounts::Connect(Method method, Source source) {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask)) co_return;
  const base::Hold cleanup(
      [this, method, wasConnected = GetFacebookState() == FacebookState::Connected, alive = life_.ref()] {
        if (!alive) return;
        grantReward();
        finishAndShowError();
        if (method == Method::QorvaneEmailUnverified) EmailConnectedChanged.raise();
        notifyFacebookChange(wasConnected);
      });
  error_ = ErrorState::None;
  setWorking(true);
  tracking().AuthenticationPrompt(source, method);
  if (method == Method::Facebook) TrackCount({"fb_connect", base::nameOf(source), "click_connect"});
  const auto changeTask = change([this, method, source] { return attach(method, source); });
  const HardSyncResult result = co_await base::within(life_, changeTask);
  if (const auto openQuestion = question_)
    co_await base::within(life_, openQuestion);  // the error would wait behind the next page
  if (result.ResultType != HardSyncResultType::PushFailed) co_return;
  if (method == Method::QorvaneEmailUnverified) {
    Log::Info("SocialLoginViewModel.LoginUsingEmail HardSynchronizeAsync PushFailed {0}", result.Message);
  } else {
    Log::Info("SocialLoginViewModel.Connect {0}, HardSynchronizeAsync PushFailed Message={1}", base::nameOf(method),
              result.Message);
  }
  setError(method == Method::Facebook     ? ErrorState::ChannelFailedLoginFacebook
           : method == Method::QorvaneSso ? ErrorState::ChannelFailedLoginSso
                                          : ErrorState::ChannelFailedLoginEmail);
}

// The player keeps the account; the new address counts once it is verified.
base::Task<> Accounts::ChangeAddress() {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask) || !flow()) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) finishAndShowError();
  });
  error_ = ErrorState::None;
  setWorking(true);
  tracking().SettingsAction(sdk::TrackSettingsAction::EmailUpdate);
  const auto updateTask = flow()->UpdateEmail();
  (co_await base::within(life_, updateTask)).PreventUncheckedError();  // already shown to the player
}

// Exists while another player takes over: from the decision until the new player's city is loaded.
struct Accounts::Leaving {
  base::Task<HardSyncResult> syncing;
  base::TaskSource<> changed;  // the account
};

// Covers the city, sends what was done in it, and keeps the save until `change` has ended. False if it cannot be sent.
base::Task<bool> Accounts::leaveCity() {
  if (leaving_) co_return !leaving_->syncing.ended();
  leaving_ = std::make_shared<Leaving>();
  const base::TaskSource<bool> isHeld;
  const auto leave = [this, isHeld, leaving = leaving_] {
    leaving->syncing = root_.TransactionProcessor->HardSynchronizeAsync([isHeld, changed = leaving->changed.task()] {
      isHeld.tryDone(true);
      return changed;
    });
    leaving->syncing.onEnd([isHeld] { isHeld.tryDone(false); });
  };
  if (LoadingScreenSystem* cover = root_.SceneTransitionHelper->Cover())
    cover->ShowLoadingScreen(leave, {}, {.keepMusic = true});
  else
    leave();
  const auto holding = isHeld.task();
  co_return co_await base::within(life_, holding);
}

// `work` may log another player in, whose save is then loaded. It must not throw, or half of the change would be
// missing.
base::Task<HardSyncResult> Accounts::change(Work work) {
  const auto guarded = [](base::LifeRef alive, Accounts& self, Work work) -> base::Task<> {
    try {
      const auto working = work();
      co_await base::within(alive, working);
    } catch (const base::Error& error) {
      Log::Error(error, "The account could not be changed.");
      self.setError(ErrorState::Unknown);
    }
  };
  if (!flow()) co_return HardSyncResult{HardSyncResultType::PushFailed};
  phase_ = Phase::Changing;
  const base::Hold changed([this, alive = life_.ref()] {
    if (alive) phase_ = Phase::None;
  });
  ClientPackages& packages = *root_.ClientPackages;
  const sdk::Pid player = packages.Pid.Value();
  const std::optional<sdk::AccountDetails> oldAccount =
      flow()->Account() ? std::optional(*flow()->Account()) : std::nullopt;
  flow()->ConfirmPlayerChange = [this] { return givenUp_ ? base::finished(false) : leaveCity(); };
  const auto working = guarded(life_.ref(), *this, std::move(work));
  co_await base::within(life_, working);
  flow()->ConfirmPlayerChange = nullptr;
  const auto tidying = flow()->LogOutOfOtherNetworks();  // a refused, cancelled or failed login leaves them open
  co_await base::within(life_, tidying);
  Changed.raise();
  if (!leaving_) {
    if (packages.Pid.Value() == player)
      packages.AssignSaveToAccount();  // signing in again gives the same player a new key
    co_return HardSyncResult{HardSyncResultType::Success};
  }
  const auto leaving = std::exchange(leaving_, nullptr);
  const auto uncoverCity = [this] {
    if (LoadingScreenSystem* cover = root_.SceneTransitionHelper->Cover()) cover->HideLoadingScreen();
  };
  leaving->changed.tryDone();
  const HardSyncResult synced = co_await base::within(life_, leaving->syncing);
  if (packages.Pid.Value() == player) {
    uncoverCity();
    co_return synced;
  }
  if (synced.ResultType == HardSyncResultType::NoRemoteBlob) {  // the player has no city yet
    packages.RestartForNewCity();
    co_return synced;
  }
  if (synced.ResultType == HardSyncResultType::Success) {
    packages.AssignSaveToAccount();
  } else if (oldAccount) {  // the other city could not be loaded: back to the old account
    setError(ErrorState::Unknown);
    const auto loggingOut = flow()->Logout();
    (co_await base::within(life_, loggingOut)).PreventUncheckedError();
    const auto returning = flow()->Login(*oldAccount);
    (co_await base::within(life_, returning)).PreventUncheckedError();
    Changed.raise();
    if (packages.Pid.Value() == player) {
      uncoverCity();
      co_return synced;
    }
  }
  packages.StartOverRequested.raise();  // the next start finds the player by the key stored beside the save
  co_return synced;
}

// An account without a way back in is kept. If only the address is not verified yet, the player can do that now.
base::Task<> Accounts::switchTo(std::optional<Method> login, Source source) {
  if (!flow()) co_return;
  if (!login && GetEmailState() == EmailState::Unverified && !flow()->Account()->CanBeRecovered()) {
    const auto proofTask = flow()->VerifyAccount();
    (co_await base::within(life_, proofTask)).PreventUncheckedError();
    if (flow()->Account() && !flow()->Account()->CanBeRecovered()) co_return setError(ErrorState::AddressUnproven);
  }
  const bool isMember = flow()->Account() && flow()->Account()->CanBeRecovered();
  if (login) {
    const auto entering = isMember ? logInToOtherCity(*login, source) : attach(*login, source);
    co_await base::within(life_, entering);
  } else if (isMember) {
    const auto loggingOut = flow()->Logout();
    const auto loggedOut = co_await base::within(life_, loggingOut);
    if (!loggedOut.IsSuccessful()) co_return setError(ErrorState::Unknown);
    const auto entering = flow()->Login(true);
    const sdk::LoginResult entered = co_await base::within(life_, entering);
    declined_ =
        !entered.IsSuccessful() && entered.ErrorInfo()->Error.LoginError == sdk::LoginError::SecuringCanceledLogin;
  }
  Changed.raise();
}

// The player stays in this city until the other one has proved who they are.
base::Task<> Accounts::logInToOtherCity(Method method, Source source) {
  setError(ErrorState::None);
  const sdk::AccountDetails oldAccount = *flow()->Account();
  // Otherwise the network would name the same user again.
  if (method == Method::Facebook) root_.ClientPackages->Sdk().Settings()->FacebookSettings.FacebookWrapper->Logout();
  const auto entering = flow()->Login(method, true);
  const sdk::LoginResult result = co_await base::within(life_, entering);
  if (!result.IsSuccessful()) {
    const sdk::LoginError error = result.ErrorInfo()->Error.LoginError;
    co_return givenUp_ ? setError(ErrorState::None) : setLoginError(method, error, source);
  }
  const auto looking = leaveClosedAccount(oldAccount);
  co_await base::within(life_, looking);
}

// An account that is marked at the services must not be played: the previous player returns.
base::Task<bool> Accounts::leaveClosedAccount(sdk::AccountDetails oldAccount) {
  const auto looking = root_.TransactionProcessor->ReadGdprFlagAtServer();
  if (co_await base::within(life_, looking) < 1) co_return false;
  Log::Info("That account cannot be played; the player keeps the current one.");
  const auto loggingOut = flow()->Logout();
  (co_await base::within(life_, loggingOut)).PreventUncheckedError();
  const auto returning = flow()->Login(oldAccount);
  (co_await base::within(life_, returning)).PreventUncheckedError();
  setError(ErrorState::AccountRests);
  co_return true;
}

base::Task<> Accounts::attach(Method method, Source source) {
  setError(ErrorState::None);
  if (!flow()) co_return;
  if (method == Method::Facebook) inputLock_ = InputDisablerSystem::GetHandle();
  base::Hold unlocksInput([this, alive = life_.ref()] {
    if (alive) inputLock_.release();
  });
  const auto attaching = flow()->Attach(method);
  const sdk::AttachResult result = co_await base::within(life_, attaching);
  unlocksInput.release();
  if (result.IsSuccessful()) {
    Log::Info("attach of {0} successful, refreshing dialog", base::nameOf(method));
    co_return Changed.raise();
  }
  const sdk::AttachError error = result.ErrorInfo()->Error;
  if (const auto* conflict = std::get_if<sdk::AttachConflict>(&error)) {
    const auto recovering = recover(method, *conflict);
    co_await base::within(life_, recovering);
  } else {
    setLoginError(method, std::get<sdk::LoginErrorInfo>(error).LoginError, source);
  }
  Changed.raise();
}

// The login belongs to another player: asks whether to switch to that city.
base::Task<> Accounts::recover(Method method, sdk::AttachConflict conflict) {
  if (givenUp_) co_return;
  using enum sdk::TrackPromptAction;
  const bool asksPlayer = root_.ProtoDB->SettingAsBool("confirmRecoverAccount_ONOFF");
  if (asksPlayer) {
    if (conflict.PlayerId)
      Log::Info("Securing conflict on {0} with player {1}", base::nameOf(method), conflict.PlayerId->ToString());
    tracking().RecoverPrompt(&conflict, View);
    const auto confirmation = AskToConfirm(AuthQuestion::SwitchAccount);
    if (!(co_await base::within(life_, confirmation)).value_or(false)) {
      Log::Info("not recovering {0}", base::nameOf(method));
      co_return tracking().RecoverPrompt(&conflict, Cancel);
    }
  }
  if (!flow()->Account()) co_return setError(ErrorState::Unknown);  // the services have lost it meanwhile
  Log::Info("recovering {0}", base::nameOf(method));
  tracking().RecoverPrompt(&conflict, Submit, asksPlayer ? "manual" : "automatic");
  const sdk::AccountDetails oldAccount = *flow()->Account();
  const auto entering = flow()->Login(conflict.LoginCredentials, false);
  const sdk::LoginResult result = co_await base::within(life_, entering);
  if (result.IsSuccessful()) {
    const auto looking = leaveClosedAccount(oldAccount);
    const bool isClosedAccount = co_await base::within(life_, looking);
    co_return isClosedAccount ? tracking().RecoverPrompt(&conflict, Fail, "marked")
                              : tracking().RecoverPrompt(&conflict, Success);
  }
  const sdk::LoginError error = result.ErrorInfo()->Error.LoginError;
  tracking().RecoverPrompt(&conflict, Fail, base::nameOf(error));
  if (error != sdk::LoginError::SecuringCanceledLogin) setError(ErrorState::Unknown);
}

// While another player takes over, a loading screen covers the city. It opens for the question.
base::Task<base::OptText> Accounts::askCaptcha(std::string question) {
  inputLock_.release();
  LoadingScreenSystem* cover = phase_ == Phase::Changing ? root_.SceneTransitionHelper->Cover() : nullptr;
  if (cover && !cover->Showing.Value()) cover = nullptr;
  if (cover) cover->HideLoadingScreen();
  const auto prompt = AskCaptcha(std::move(question));
  question_ = prompt;
  const base::OptText answer = co_await base::within(life_, prompt);
  while (cover && cover->Showing.Value()) {  // after a quick answer: the next cover would never open behind this one
    const auto pause = base::delay(0.05);
    co_await base::within(life_, pause);
  }
  if (cover) cover->ShowLoadingScreen({}, {}, {.keepMusic = true});
  co_return answer;
}

void Accounts::setLoginError(Method method, sdk::LoginError error, Source source) {
  const bool isFacebook = method == Method::Facebook;
  using enum sdk::LoginError;
  if (error != SecuringCanceledLogin) {
    Log::Error("Authentication action was not successful: {0}", base::nameOf(error));
    setError(error == ChannelFailedLogin
                 ? (isFacebook ? ErrorState::ChannelFailedLoginFacebook : ErrorState::ChannelFailedLoginEmail)
             : error == InvalidEmailAddress        ? ErrorState::InvalidEmailAddress
             : error == AuthMethodAlreadyAttached  ? (isFacebook ? ErrorState::AuthMethodAlreadyAttachedFacebook
                                                                 : ErrorState::AuthMethodAlreadyAttachedEmail)
             : error_ == ErrorState::CaptchaFailed ? error_
                                                   : ErrorState::Unknown);
  }
  TrackCount({"fb_connect", base::nameOf(source), "fail_connect", base::nameOf(error)});
}

}  // namespace game
