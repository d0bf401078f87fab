/*
 * Runs the account changes a player asks for as coroutines and moves the game to another city when
 * a different player results. SignIn asks how and hands over to Connect; Connect and Switch pass
 * tryBegin, call Begin, and give `change` a piece of work, either attach or switchTo. Before the
 * login flow replaces the player, it calls ConfirmPlayerChange, where leaveCity starts a sync and
 * holds it. finishPlayerChange then releases that sync and either restarts the game or returns to
 * the old account. These steps share phase_, leaving_ and the error state.
 */
#include "game/social/accounts/accounts.h"

#include "game/account/client_packages.h"
#include "game/account/login_prompts.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/input/locks.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/social/accounts/account_screens.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/loading_transitions.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<Accounts>;

Accounts* Accounts::Current() { return ModelRoot::Current() ? ModelRoot::Current()->Accounts : nullptr; }

// The login uses these dialogs while the interface exists.
Accounts::Accounts(ClientPackages& packages, ClientTransactionProcessor& processor, SocialManager& friends,
                   LoadingScreenSystem& cover)
    : AccountStatus(packages, friends),
      processor_(processor),
      cover_(cover),
      login_(packages, *this),
      rewardChest_(processor, NewPlayer::Setting_FBConnect_Chest) {
  // Several of these handlers capture `this`, so they must not be called once the destructor has
  // run.
  LoginPrompts& prompts = packages_.Prompts();
  prompts.AskEmail = [](sdk::LoginFlowPtr flow) {
    AskEmail(std::move(flow), UIContext::Instance().QISLearnMore ? EmailEntry::LearnMore : EmailEntry::Login);
  };
  prompts.AskNewEmail = [](sdk::LoginFlowPtr flow) { AskEmail(std::move(flow), EmailEntry::ChangeEmail); };
  prompts.AskCode = [this](sdk::AuthCodeFlowPtr flow) {
    if (leaving_ || HasGivenUp())
      return flow->Cancel();  // the city is covered; a new player can prove the address later
    // `attach` may still hold this lock for the social network, and the player has to be able to
    // type the code.
    inputLock_.release();
    // On the way back from a city that could not be loaded, a loading screen would hide the question.
    if (phase_ == Phase::Changing) cover_.HideLoadingScreen();
    // Kept so that UntilQuestionCloses can wait for the dialog, and so that the waiting loop in
    // CurrentLogin does not count the time the player needs.
    login_.LatestQuestion = AskCode(std::move(flow));
  };
  prompts.AskNetworkUser = [this] { return askNetworkUser(); };
  prompts.SetAskCaptcha([this](std::string question) { return askCaptcha(std::move(question)); });
  prompts.ConfirmCreate = [this](std::string address) -> base::Task<bool> {
    if (HasGivenUp()) co_return false;
    const bool isLeaving = GetState() == State::QorvaneUserAccount;  // else the address is for this city
    if (address.empty()) {                                           // of a user of the social network
      const auto& network = packages_.Sdk().Settings()->FacebookSettings.FacebookWrapper;
      address = newLoginText(network->CurrentAccessToken().value_or(sdk::FacebookAccessToken()).UserId);
    }
    const auto confirmation =
        AskToConfirm(isLeaving ? AuthQuestion::NewCity : AuthQuestion::EmailCreate, std::move(address));
    const std::optional<bool> agreed = co_await confirmation.inlined();
    // A question that closes without an answer counts as a refusal, so no account is created by
    // accident.
    co_return agreed.value_or(false);
  };
  prompts.TryAgain = [this](bool isKnown) { return login_.AskToTryAgain(isKnown); };
  prompts.LogIn = [this] { return login_.EnsureKnownPlayer(); };
  prompts.CaptchaFailed = [this] {
    // A running change calls Finish in its own cleanup, so here the error is just recorded.
    // setLoginError later keeps it from being replaced by Unknown.
    if (IsWorking()) return SetError(ErrorState::CaptchaFailed);
    FinishWithError(ErrorState::CaptchaFailed);
  };
}

Accounts::~Accounts() {
  packages_.Prompts().ForgetScreens();
  // `change` stores a callback there that captures `this`. If this object ends in the middle of a
  // change, the flow would otherwise keep a dangling pointer.
  if (Flow()) Flow()->ConfirmPlayerChange = nullptr;
}

sdk::AuthenticationFlowTracking& Accounts::tracking() const { return *packages_.Sdk().Authentication()->Tracking(); }

const IProtoDatabase& Accounts::db() const { return *processor_.PrimaryPlayerBlob.ProtoDB(); }

void Accounts::OnScreenOpened() {
  // While a change is running, its error belongs to that change and must survive the opening of
  // another screen.
  if (IsWorking()) return;
  SetError(ErrorState::None);
  if (Flow()) grantReward();  // a login that led to another city restarts the game before its reward is paid
}
void Accounts::TrackView(Source source) {
  if (Flow()) tracking().AuthenticationPrompt(source);
}
void Accounts::TrackButtons(Source source) {
  const sdk::AccountDetails* account = Flow() ? Flow()->Account() : nullptr;
  // A missing account or one without user data counts as not connected, so the view is counted for
  // it too. Without a flow nothing is counted.
  if (Flow() && (!account || !account->UserAccount || !account->UserAccount->Facebook))
    TrackCount({"fb_connect", base::nameOf(source), "view"});
}

bool Accounts::ShouldHideEmailLogin() const {
  return GetState() == State::Anonymous && db().SettingAsText("fb_master_onoff") == "1";
}

// ---- changes -------------------------------------------------------------------------------------------------------

base::Task<> Accounts::SignIn(Source source) {
  if (!packages_.LoggedIn.Value()) {
    const auto beginTask = tryBegin();
    if (!co_await base::within(life_, beginTask)) co_return;
    // The login that was just awaited may show that the player already has a full account, so
    // there is nothing left to sign in to.
    if (GetState() == State::QorvaneUserAccount) co_return ShowProfileCenter();
  }
  const auto prompt = AskHowToSignIn();
  const EntryChoice choice = co_await base::within(life_, prompt);
  if (choice == EntryChoice::Cancel) co_return;
  // tryBegin has already reset phase_, so other account actions can run while this question is
  // open. The state from before the question can therefore be outdated.
  if (GetEmailState() != EmailState::None) {  // an address was added meanwhile
    if (choice != EntryChoice::LearnMore) tracking().SettingsAction(sdk::TrackSettingsAction::EmailUpdate);
    co_return;
  }
  // The AskEmail handler from the constructor reads this to choose its entry, so it must be set
  // before Connect starts. LearnMore itself continues with the email method, like each choice
  // other than Network.
  UIContext::Instance().QISLearnMore = choice == EntryChoice::LearnMore;
  const auto connectTask =
      Connect(choice == EntryChoice::Network ? Method::Facebook : Method::QorvaneEmailUnverified, source);
  co_await base::within(life_, connectTask);
}

// A second tap does nothing while the first one waits.
base::Task<bool> Accounts::tryBegin() {
  if (IsWorking() || phase_ != Phase::None) co_return false;
  // Set before the wait, so that a second call returns false at once.
  phase_ = Phase::LoggingIn;
  const auto loggingIn = login_.Ensure();
  const bool isLoggedIn = co_await base::within(life_, loggingIn);
  phase_ = Phase::None;
  // IsWorking is checked again because something else may have begun during the login. phase_ is
  // None again by now, so callers that go on to change something must call Begin before they wait
  // for anything else.
  co_return isLoggedIn && !IsWorking();
}

base::Task<> Accounts::Switch(Source source) {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask)) co_return;
  // Runs on each way out, also when the question is cancelled, so that Begin is matched by Finish.
  // `alive` is checked because this object may be gone when the coroutine is torn down.
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) Finish();
  });
  Begin();
  tracking().AuthenticationPrompt(Source::TitleScreen);
  const auto prompt = AskWhoPlays();
  const LoginChoice choice = co_await base::within(life_, prompt);
  if (choice == LoginChoice::Cancel) co_return;
  // Stays empty for a choice that is neither Facebook nor Email; switchTo takes that as the wish
  // to play as a guest.
  std::optional<Method> login;
  if (choice == LoginChoice::Facebook) login = Method::Facebook;
  if (choice == LoginChoice::Email) login = Method::QorvaneEmailUnverified;
  tracking().AuthenticationPrompt(Source::TitleScreen, login);
  const auto changeTask = change([this, login, source] { return switchTo(login, source); });
  const HardSyncResultType result = (co_await base::within(life_, changeTask)).ResultType;
  const auto closing = login_.UntilQuestionCloses();
  co_await base::within(life_, closing);
  // NoRemoteBlob is no failure here, since finishPlayerChange answers it with a new city. A more
  // precise error that was set on the way is kept.
  const bool hasFailed = result == HardSyncResultType::PushFailed || result == HardSyncResultType::PullFailed;
  if (hasFailed && Error() == ErrorState::None) SetError(ErrorState::Unknown);
  // Must follow the check above, because it also clears the Unknown set there: a player who
  // declined the question should not see an error. The exchange resets the flag for the next
  // switch.
  if (std::exchange(hasDeclined_, false)) SetError(ErrorState::None);
}

base::Task<> Accounts::Connect(Method method, Source source) {
  const auto beginTask = tryBegin();
  if (!co_await base::within(life_, beginTask)) co_return;
  // `before` is captured ahead of the attempt, so that notifyFacebookChange gets the state as it
  // was. The reward is handled before Finish ends the change.
  const base::Hold cleanup([this, method, before = GetFacebookState(), alive = life_.ref()] {
    if (!alive) return;
    grantReward();
    Finish();
    if (method == Method::QorvaneEmailUnverified) EmailConnectedChanged.raise();
    notifyFacebookChange(before);
  });
  Begin();
  tracking().AuthenticationPrompt(source, method);
  if (method == Method::Facebook) TrackCount({"fb_connect", base::nameOf(source), "click_connect"});
  const auto changeTask = change([this, method, source] { return attach(method, source); });
  const HardSyncResult result = co_await base::within(life_, changeTask);
  const auto closing = login_.UntilQuestionCloses();
  co_await base::within(life_, closing);
  // A login that merely failed comes back from `change` as Success, with its error already set by
  // `attach`. PushFailed means that the sync reported it or that there was no flow.
  if (result.ResultType != HardSyncResultType::PushFailed) co_return;
  if (method == Method::QorvaneEmailUnverified) {
    Log::Info("SocialLoginViewModel.LoginUsingEmail HardSynchronizeAsync PushFailed {0}", result.Message);
  } else {
    Log::Info("SocialLoginViewModel.Connect {0}, HardSynchronizeAsync PushFailed Message={1}", base::nameOf(method),
              result.Message);
  }
  SetError(method == Method::Facebook     ? ErrorState::ChannelFailedLoginFacebook
           : method == Method::QorvaneSso ? ErrorState::ChannelFailedLoginSso
                                          : ErrorState::ChannelFailedLoginEmail);
}

// The player keeps the account; a new address counts once it is verified.
base::Task<> Accounts::EditAddress(AddressStep step) {
  const auto beginTask = tryBegin();
  // The flow is checked after the wait for the login, because the code below uses it without
  // asking again.
  if (!co_await base::within(life_, beginTask) || !Flow()) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) Finish();
  });
  Begin();
  if (step == AddressStep::Confirm) {
    const auto verifying = Flow()->VerifyAccount();
    const auto verified = co_await base::within(life_, verifying);
    const bool hasFailed = !verified.IsSuccessful() && verified.ErrorInfo()->Error.ErrMesg;  // not just cancelled
    if (hasFailed) SetError(ErrorState::Unknown);
    co_return;
  }
  tracking().SettingsAction(sdk::TrackSettingsAction::EmailUpdate);
  const auto updateTask = Flow()->UpdateEmail();
  (co_await base::within(life_, updateTask)).PreventUncheckedError();  // already shown to the player
}

// Exists while another player takes over: from the decision until the new player's city is loaded.
struct Accounts::Leaving {
  // Filled in by the callback that leaveCity gives to the loading screen, and awaited by
  // finishPlayerChange.
  base::Task<HardSyncResult> syncing;
  // The sync waits for this task in the middle of its work. finishPlayerChange completes it once
  // the account is settled.
  base::TaskSource<> changed;  // the account
};

// Covers the city, sends what was done in it, and keeps the save until `change` has ended. False if it cannot be sent.
base::Task<bool> Accounts::leaveCity() {
  // A second request can come within the same change, for example when leaveClosedAccount logs the
  // previous player back in. The sync that is already held is used again; if it has ended, the
  // answer is false.
  if (leaving_) co_return !leaving_->syncing.ended();
  leaving_ = std::make_shared<Leaving>();
  const base::TaskSource<bool> isHeld;
  // Holds its own reference to the shared state, because finishPlayerChange empties leaving_ while
  // the sync is still running.
  const auto leave = [this, isHeld, leaving = leaving_] {
    leaving->syncing = processor_.HardSynchronizeAsync([isHeld, changed = leaving->changed.task()] {
      isHeld.tryDone(true);
      return changed;
    });
    // Covers a sync that ends without reaching the callback above; otherwise the caller would wait
    // forever. After a true answer this has no effect.
    leaving->syncing.onEnd([isHeld] { isHeld.tryDone(false); });
  };
  cover_.ShowLoadingScreen(leave, {}, {.keepMusic = true});
  const auto holding = isHeld.task();
  co_return co_await base::within(life_, holding);
}

// `work` may log another player in, whose save is then loaded. It must not throw, or half of the change would be
// missing.
base::Task<HardSyncResult> Accounts::change(Work work) {
  // Takes its values as parameters because a coroutine copies those into its frame, while captures
  // would stay in the lambda object.
  const auto guarded = [](base::LifeRef alive, Accounts& self, Work work) -> base::Task<> {
    try {
      const auto working = work();
      co_await base::within(alive, working);
    } catch (const base::Error& error) {
      Log::Error(error, "The account could not be changed.");
      self.SetError(ErrorState::Unknown);
    }
  };
  if (!Flow()) co_return HardSyncResult{HardSyncResultType::PushFailed};
  phase_ = Phase::Changing;
  const base::Hold changed([this, alive = life_.ref()] {
    if (alive) phase_ = Phase::None;
  });
  // Compared with the current Pid afterwards: that comparison, not the result of the login, tells
  // whether the player has changed.
  const sdk::Pid player = packages_.Pid.Value();
  // A copy, because the account held by the flow can be replaced or logged out during the work.
  const std::optional<sdk::AccountDetails> oldAccount =
      Flow()->Account() ? std::optional(*Flow()->Account()) : std::nullopt;
  // The flow asks this before another player takes over. A change that has been given up is
  // refused without covering the city.
  Flow()->ConfirmPlayerChange = [this] { return HasGivenUp() ? base::finished(false) : leaveCity(); };
  const auto working = guarded(life_.ref(), *this, std::move(work));
  co_await base::within(life_, working);
  // Cleared before finishPlayerChange, whose return to the old account would otherwise ask to
  // leave the city once more.
  Flow()->ConfirmPlayerChange = nullptr;
  const auto tidying = Flow()->LogOutOfOtherNetworks();  // a refused, cancelled or failed login leaves them open
  co_await base::within(life_, tidying);
  Changed.raise();
  // Nobody was about to take over, so there is no sync to finish. This is also the way out after a
  // failed or cancelled login, whose error is found in Error().
  if (!leaving_) {
    if (packages_.Pid.Value() == player)
      packages_.Login().AssignSaveToAccount();  // signing in again gives the same player a new key
    co_return HardSyncResult{HardSyncResultType::Success};
  }
  const auto settling = finishPlayerChange(player, oldAccount);
  co_return co_await base::within(life_, settling);
}

// Loads the new player's city, or returns to the one of `oldPlayer`.
base::Task<HardSyncResult> Accounts::finishPlayerChange(sdk::Pid oldPlayer,
                                                        std::optional<sdk::AccountDetails> oldAccount) {
  // Emptied before the waits below, because the AskCode handler cancels questions while leaving_
  // is set, and the login in returnTo may need one.
  const auto leaving = std::exchange(leaving_, nullptr);
  // Must come before the wait for the sync, which cannot end until this is done.
  leaving->changed.tryDone();
  const HardSyncResult synced = co_await base::within(life_, leaving->syncing);
  // The change came to nothing: the login failed after the city was covered, or the previous
  // player was logged back in. Uncovering the city is enough.
  if (packages_.Pid.Value() == oldPlayer) {
    cover_.HideLoadingScreen();
    co_return synced;
  }
  if (synced.ResultType == HardSyncResultType::NoRemoteBlob) {  // the player has no city yet
    packages_.Login().RestartForNewCity();
    co_return synced;
  }
  if (synced.ResultType == HardSyncResultType::Success) {
    packages_.Login().AssignSaveToAccount();
  } else if (oldAccount) {  // the other city could not be loaded
    SetError(ErrorState::Unknown);
    const auto returning = returnTo(*oldAccount);
    co_await base::within(life_, returning);
    Changed.raise();
    // returnTo does not report how it went, so the Pid decides. If the old player is not back, the
    // game starts over below.
    if (packages_.Pid.Value() == oldPlayer) {
      cover_.HideLoadingScreen();
      co_return synced;
    }
  }
  // Reached after a successful load, when there was no old account to return to, or when the
  // return failed.
  packages_.Login().StartOverRequested.raise();  // the next start finds the player by the key stored beside the save
  co_return synced;
}

// Logs out whoever is logged in, then logs in with the given details. Failures of both steps are
// dropped on purpose; finishPlayerChange checks the Pid afterwards. The details are taken by value
// because the logout can change the account they came from.
base::Task<> Accounts::returnTo(sdk::AccountDetails oldAccount) {
  const auto loggingOut = Flow()->Logout();
  (co_await base::within(life_, loggingOut)).PreventUncheckedError();
  const auto loggingIn = Flow()->Login(std::move(oldAccount));
  (co_await base::within(life_, loggingIn)).PreventUncheckedError();
}

base::Task<bool> Accounts::ProveAddress() {
  const auto needsProof = [this] {
    // The order matters: the account is read only if there is an unverified address. Other address
    // states need no proof, nor does an account that can be recovered in another way.
    return GetEmailState() == EmailState::Unverified && !Flow()->Account()->CanBeRecovered();
  };
  if (!needsProof()) co_return true;
  const auto proofTask = Flow()->VerifyAccount();
  (co_await base::within(life_, proofTask)).PreventUncheckedError();
  const auto closing = login_.UntilQuestionCloses();
  co_await base::within(life_, closing);
  Changed.raise();
  // Asks the condition anew instead of relying on the result of the verification, so a cancelled
  // attempt gives false unless the account became recoverable meanwhile.
  co_return !needsProof();
}

// An account without a way back in is kept. If only the address is not verified yet, the player can do that now.
base::Task<> Accounts::switchTo(std::optional<Method> login, Source source) {
  if (!Flow()) co_return;
  const auto proofTask = ProveAddress();
  if (!co_await base::within(life_, proofTask)) co_return SetError(ErrorState::AddressUnproven);
  const bool isMember = Flow()->Account() && Flow()->Account()->CanBeRecovered();
  if (login) {
    // A member leaves this city for the one behind the login, while a guest gets the login added
    // to their own. A guest who chooses to play as a guest matches neither branch, and nothing is
    // changed.
    const auto entering = isMember ? logInToOtherCity(*login, source) : attach(*login, source);
    co_await base::within(life_, entering);
  } else if (isMember) {
    const auto accounts = packages_.Sdk().Authentication()->AccountStore()->GetAccounts();
    // A stored account that is complete but has no way back in is a guest's. With an empty list
    // none_of is true, so the player is asked then as well.
    const auto isWaiting = [](const sdk::AccountDetails& a) { return a.IsComplete() && !a.CanBeRecovered(); };
    if (std::ranges::none_of(accounts, isWaiting)) {  // no guest has played here: a new city would begin
      const auto confirmation = AskToConfirm(AuthQuestion::NewCity, T("Dialogs", "Account_AGuest"));
      if (!(co_await base::within(life_, confirmation)).value_or(false)) co_return;
    }
    const auto loggingOut = Flow()->Logout();
    const auto loggedOut = co_await base::within(life_, loggingOut);
    if (!loggedOut.IsSuccessful()) co_return SetError(ErrorState::Unknown);
    const auto entering = Flow()->Login(true);
    const sdk::LoginResult entered = co_await base::within(life_, entering);
    // Remembered for Switch, which removes the error after a declined login.
    hasDeclined_ =
        !entered.IsSuccessful() && entered.ErrorInfo()->Error.LoginError == sdk::LoginError::SecuringCanceledLogin;
  }
  Changed.raise();
}

// The player stays in this city until the other one has proved who they are.
base::Task<> Accounts::logInToOtherCity(Method method, Source source) {
  SetError(ErrorState::None);
  const sdk::AccountDetails oldAccount = *Flow()->Account();
  // Declared outside the condition so that the network stays suspended until this method ends,
  // including a possible return by leaveClosedAccount.
  base::Hold suspension;
  if (method == Method::Facebook) {  // otherwise the network would name the same user again
    const auto network = packages_.Sdk().Settings()->FacebookSettings.FacebookWrapper;
    network->Suspend();
    suspension = base::Hold([network, alive = life_.ref()] {
      if (alive) network->Resume();
    });
  }
  const auto entering = Flow()->Login(method, true);
  const sdk::LoginResult result = co_await base::within(life_, entering);
  if (!result.IsSuccessful()) {
    const sdk::LoginError error = result.ErrorInfo()->Error.LoginError;
    // A change that was given up shows no error and is not counted as a failed login.
    if (HasGivenUp()) co_return SetError(ErrorState::None);
    co_return setLoginError(method, error, source);
  }
  const auto looking = leaveClosedAccount(oldAccount);
  co_await base::within(life_, looking);
}

// An account that is marked at the services must not be played: the previous player returns.
base::Task<bool> Accounts::leaveClosedAccount(sdk::AccountDetails oldAccount) {
  const auto looking = processor_.ReadGdprFlagAtServer();
  // A flag of 0 lets the player stay and gives false; 1 or more sends them back and gives true.
  if (co_await base::within(life_, looking) < 1) co_return false;
  Log::Info("That account cannot be played; the player keeps the current one.");
  const auto returning = returnTo(std::move(oldAccount));
  co_await base::within(life_, returning);
  SetError(ErrorState::AccountRests);
  co_return true;
}

base::Task<> Accounts::attach(Method method, Source source) {
  SetError(ErrorState::None);
  if (!Flow()) co_return;
  if (method == Method::Facebook) inputLock_ = InputDisablerSystem::GetHandle();
  // A safeguard for early exits. AskCode and askCaptcha may have released the lock already, and
  // for other methods it was not taken.
  base::Hold unlocksInput([this, alive = life_.ref()] {
    if (alive) inputLock_.release();
  });
  const auto attaching = Flow()->Attach(method);
  const sdk::AttachResult result = co_await base::within(life_, attaching);
  // Released before the result is handled, because `recover` may put a question that the player
  // must be able to touch.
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
  if (HasGivenUp()) co_return;
  using enum sdk::TrackPromptAction;
  // If this setting is off, the switch goes ahead without a question and is tracked as
  // "automatic".
  const bool asksPlayer = db().SettingAsBool("confirmRecoverAccount_ONOFF");
  if (asksPlayer) {
    if (conflict.PlayerId)
      Log::Info("Securing conflict on {0} with player {1}", base::nameOf(method), conflict.PlayerId->ToString());
    tracking().RecoverPrompt(&conflict, View);
    // The dialog that led to the conflict may still be open, and the next question must not
    // compete with it.
    const auto closing = login_.UntilQuestionCloses();
    co_await base::within(life_, closing);
    const auto confirmation = AskToConfirm(AuthQuestion::SwitchAccount);
    if (!(co_await base::within(life_, confirmation)).value_or(false)) {
      Log::Info("not recovering {0}", base::nameOf(method));
      co_return tracking().RecoverPrompt(&conflict, Cancel);
    }
  }
  // Comes after the player has agreed and before the login, because an unproven address would
  // leave no way back to the current city.
  const auto proofTask = ProveAddress();
  if (!co_await base::within(life_, proofTask)) co_return SetError(ErrorState::AddressUnproven);
  if (!Flow()->Account()) co_return SetError(ErrorState::Unknown);  // the services have lost it meanwhile
  Log::Info("recovering {0}", base::nameOf(method));
  tracking().RecoverPrompt(&conflict, Submit, asksPlayer ? "manual" : "automatic");
  // Copied before the login replaces it; leaveClosedAccount needs it to bring the player back.
  const sdk::AccountDetails oldAccount = *Flow()->Account();
  const auto entering = Flow()->Login(conflict.LoginCredentials, false);
  const sdk::LoginResult result = co_await base::within(life_, entering);
  if (result.IsSuccessful()) {
    const auto looking = leaveClosedAccount(oldAccount);
    const bool isClosedAccount = co_await base::within(life_, looking);
    if (isClosedAccount) co_return tracking().RecoverPrompt(&conflict, Fail, "marked");
    co_return tracking().RecoverPrompt(&conflict, Success);
  }
  const sdk::LoginError error = result.ErrorInfo()->Error.LoginError;
  tracking().RecoverPrompt(&conflict, Fail, base::nameOf(error));
  if (error != sdk::LoginError::SecuringCanceledLogin) SetError(ErrorState::Unknown);
}

// While another player takes over, a loading screen covers the city. It opens for the question.
base::Task<base::OptText> Accounts::askCaptcha(std::string question) {
  inputLock_.release();
  // Remembered because the loading screen must be restored afterwards, but just if it was showing
  // when the question came.
  const bool isCovered = phase_ == Phase::Changing && cover_.Showing.Value();
  if (isCovered) cover_.HideLoadingScreen();
  const auto prompt = AskCaptcha(std::move(question));
  login_.LatestQuestion = prompt;
  const base::OptText answer = co_await base::within(life_, prompt);
  while (isCovered &&
         cover_.Showing.Value()) {  // after a quick answer: the next cover would never open behind this one
    const auto pause = base::delay(0.05);
    co_await base::within(life_, pause);
  }
  // Shown without callbacks, unlike in leaveCity: the sync was started there and must not be
  // started twice.
  if (isCovered) cover_.ShowLoadingScreen({}, {}, {.keepMusic = true});
  co_return answer;
}

static Accounts::ErrorState errorStateFor(sdk::AuthenticationMethod method, sdk::LoginError error) {
  using enum Accounts::ErrorState;
  // Each method other than Facebook gets the email variant of an error.
  const bool isFacebook = method == sdk::AuthenticationMethod::Facebook;
  switch (error) {
    case sdk::LoginError::ChannelFailedLogin:
      return isFacebook ? ChannelFailedLoginFacebook : ChannelFailedLoginEmail;
    case sdk::LoginError::AuthMethodAlreadyAttached:
      return isFacebook ? AuthMethodAlreadyAttachedFacebook : AuthMethodAlreadyAttachedEmail;
    case sdk::LoginError::InvalidEmailAddress:
      return InvalidEmailAddress;
    default:
      return Unknown;
  }
}

void Accounts::setLoginError(Method method, sdk::LoginError error, Source source) {
  if (error != sdk::LoginError::SecuringCanceledLogin) {
    Log::Error("Authentication action was not successful: {0}", base::nameOf(error));
    const ErrorState state = errorStateFor(method, error);
    // CaptchaFailed says more than Unknown, so it stays. A specific error still replaces it: after
    // CaptchaFailed, InvalidEmailAddress is shown as such.
    const bool wasCaptcha = state == ErrorState::Unknown && Error() == ErrorState::CaptchaFailed;
    SetError(wasCaptcha ? ErrorState::CaptchaFailed : state);
  }
  // Cancelled logins are counted here too, although they set no error.
  TrackCount({"fb_connect", base::nameOf(source), "fail_connect", base::nameOf(error)});
}

}  // namespace game
