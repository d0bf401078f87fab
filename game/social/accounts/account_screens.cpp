// The account in the settings, and the page of a player who has signed in.
#include "game/social/accounts/account_screens.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/social/accounts/accounts.h"
#include "game/social/accounts/question.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/save_dialogs.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/tasks/task.h"

namespace game {

// The common part of both.
class SocialLoginViewModel : public ScreenModel {
 public:
  using Source = sdk::TrackAuthenticationPromptSource;
  // Tells the statistics which screen an action came from. It is passed along with each login that
  // starts here.
  virtual Source GetTrackSource() const = 0;

  // Screens get plain numbers instead of enums. Without accounts the result is 0, which the titles
  // below treat as not logged in.
  int32_t GetState() const { return accounts() ? static_cast<int32_t>(accounts()->GetState()) : 0; }
  int64_t PlayerID() const {
    const ModelRoot* root = ModelRoot::Current();
    // Either link may still be missing while a screen is already shown; the ID is then 0.
    return root && root->LocalPlayerInfo ? root->LocalPlayerInfo->Pid.Value().Value() : 0;
  }
  int32_t GetFacebookState() const { return accounts() ? static_cast<int32_t>(accounts()->GetFacebookState()) : 0; }
  // The text of a button that toggles, so it names the opposite of the present state.
  std::string NetworkLocKey() const {
    const bool isConnected = GetFacebookState() == static_cast<int32_t>(Accounts::FacebookState::Connected);
    return isConnected ? "Account_LeaveNetwork" : "Account_AddNetwork";
  }
  int32_t GetEmailState() const { return accounts() ? static_cast<int32_t>(accounts()->GetEmailState()) : 0; }
  std::string GetEmailAddress() const { return accounts() ? accounts()->GetEmailAddress() : ""; }
  std::string LoginName() const { return accounts() ? accounts()->Owner() : std::string(); }
  std::string GetErrorLocKey() const {
    // The key contains the enumerator's name, as in "AuthError_CaptchaFailed". Renaming an error
    // therefore needs a new key in the texts as well.
    return HasError() ? "AuthError_" + base::nameOf(accounts()->Error()) : std::string();
  }
  int32_t GetErrorState() const { return accounts() ? static_cast<int32_t>(accounts()->Error()) : 0; }
  bool EnableAuthOptions() const { return true; }
  bool HasError() const { return accounts() && accounts()->Error() != Accounts::ErrorState::None; }
  bool IsAuthWorking() const { return accounts() && accounts()->IsWorking(); }
  bool ShouldHideEmailLogin() const { return accounts() && accounts()->ShouldHideEmailLogin(); }
  std::string GetTrackSourceString() const { return base::nameOf(GetTrackSource()); }

  void onStarted() override {
    // Without accounts, the screen listens to nothing and keeps its default values.
    if (!accounts()) return;
    accounts()->OnScreenOpened();
    TrackView();
    if (ShouldLogInitializeButtonStat) accounts()->TrackButtons(GetTrackSource());
    // `Refresh` is virtual, so a derived screen runs its own version on each change, and may close
    // itself there.
    listen(accounts()->Changed, [this] { Refresh(); });
    listen(ModelRoot::Instance().ClientPackages->LoggedIn.Changed, [this] { NotifyAllPropertiesChanged(); });
    // Named with its class on purpose: this first call skips an override, such as the one of the
    // profile center that can close the screen. It also shows what `OnScreenOpened` may have
    // changed before the listeners were added.
    SocialLoginViewModel::Refresh();
  }
  virtual void Refresh() {
    NotifyAllPropertiesChanged();
    // This runs on each change of the accounts. If there is no new reward, it ends below and
    // leaves an amount that is still shown alone.
    const int32_t gold = accounts() ? accounts()->TakeReward() : 0;
    if (gold == 0) return;
    // The amount is set before it becomes visible, and only then does the time until it is hidden
    // begin.
    SetProperty(gold_, gold, "GetGold");
    HandleFBIncentiveClaimed();
    HideGold();
  }

  bool ShouldLogInitializeButtonStat = true;
  void TrackView() {
    if (accounts()) accounts()->TrackView(GetTrackSource());
  }

  // How long the reward for the first login with the social network is shown. While nothing is for sale, no layout
  // shows it: players could neither see nor spend the gold.
  float GoldHideDelaySecs = 1;
  bool GetHasFacebookChestToClaim() const { return accounts() && accounts()->IsRewardWaiting(); }
  int32_t GetGold() const { return gold_; }
  float GetGoldAlpha() const { return goldAlpha_; }
  // Changes the visibility only; `gold_` keeps the amount after it is hidden.
  void ShowGold(bool isShown) { SetProperty(goldAlpha_, isShown ? 1.0f : 0.0f, "GetGoldAlpha"); }
  void HandleFBIncentiveClaimed() { ShowGold(true); }
  // Returns at once, as the waiting happens in the routine.
  void HideGold() { start(hideGoldAfterDelay()); }

  void ShowLoginDialog() {
    // The task isn't awaited here. Its exceptions go to the log, and the screen learns of progress
    // through `Changed`.
    if (accounts()) sdk::LogExceptions(accounts()->Switch(GetTrackSource()));
  }
  void ConnectToFacebook() { connect(sdk::AuthenticationMethod::Facebook); }
  void ToggleConnectedToFacebook() {
    if (accounts()) sdk::LogExceptions(accounts()->ToggleFacebook(GetTrackSource()));
  }
  void AttachWithSsoToken() { connect(sdk::AuthenticationMethod::QorvaneSso); }
  void LoginUsingEmail() { connect(sdk::AuthenticationMethod::QorvaneEmailUnverified); }
  void OnTap_QisProfileCenter() { ShowProfileCenter(); }
  void AttachEmail() {
    // Only for players without any address, verified or not. Others change theirs in the profile
    // center.
    if (GetEmailState() != 0) return;
    ModelRoot::Instance().UIContext->QISLearnMore = false;
    LoginUsingEmail();
  }
  // One button for three states. A full account opens its profile, a guest's tap is counted before
  // the sign-in starts, and without a login the city's account is looked at first.
  void OnTap_QorvaneAuth() {
    switch (static_cast<Accounts::State>(GetState())) {
      case Accounts::State::QorvaneUserAccount:
        return ShowProfileCenter();
      case Accounts::State::None: {
        CityLogin& login = ModelRoot::Instance().ClientPackages->Login();
        // If the account is lost, signing in is replaced by a dialog whose answer logs in with a
        // new one. The callback keeps a reference, so `login` must outlive the dialog.
        if (login.IsAccountLost()) return ShowAccountLost([&login] { login.LogInWithNewAccount(); });
        if (accounts()) sdk::LogExceptions(accounts()->SignIn(GetTrackSource()));
        return;
      }
      case Accounts::State::Anonymous:
        TrackCount({"QIS_Auth", GetTrackSourceString(), "click_signup"});
        if (accounts()) sdk::LogExceptions(accounts()->SignIn(GetTrackSource()));
    }
  }

 protected:
  // Asked anew each time and not stored, as it can be null; callers check it before use.
  static Accounts* accounts() { return Accounts::Current(); }

 private:
  // The common way of all logins with a fixed method. Without accounts, a tap does nothing.
  void connect(sdk::AuthenticationMethod method) {
    if (accounts()) sdk::LogExceptions(accounts()->Connect(method, GetTrackSource()));
  }
  engine::Routine hideGoldAfterDelay() {
    // The delay is read when the routine starts to wait, so a later change of it doesn't affect an
    // amount already shown.
    co_yield engine::Seconds{GoldHideDelaySecs};
    ShowGold(false);
  }
  int32_t gold_ = 0;
  float goldAlpha_ = 0;
};

class AuthInterstitialViewModel final : public SocialLoginViewModel {
 public:
  Source GetTrackSource() const override { return Source::Interstitial; }
  // The player's address in another of the publisher's games on this device.
  std::string Email() const {
    const auto& package = ModelRoot::Instance().ClientPackages->Sdk().Authentication();
    // The package, its store, the token, its account and the email can each be absent. Any gap
    // gives an empty address.
    const auto token = package && package->SsoTokenStore() ? package->SsoTokenStore()->Get() : std::nullopt;
    return token && token->UserAccount && token->UserAccount->Email ? token->UserAccount->Email->Id : "";
  }
  bool HasEmail() const {
    // The setting has to be exactly "1"; any other text turns the offer off.
    return !ShouldHideEmailLogin() && !Email().empty() &&
           ModelRoot::Instance().ProtoDB->SettingAsText("fb_connect_recognize_player_interstitial") == "1";
  }
  // Without a login, nobody knows yet whether this is a guest.
  std::string TitleLocKey() const { return GetState() == 0 ? "Account_Title" : "Account_Guest_Title"; }
  std::string TextLocKey() const { return GetState() == 0 ? "Account_None_Text" : "Account_Guest_Text"; }
  // Separates players with a known address from new ones, whatever `HasEmail` says about showing
  // it.
  std::string StatClass() const { return Email().empty() ? "signup" : "existing"; }
  void OnTap_ContinueWithEmail() {
    // The sign-in starts before the screen closes, and its task belongs to the accounts, not to
    // this screen.
    OnTap_QorvaneAuth();
    OnTap_Close();
  }
  void OnTap_GoOn() {  // with the address used there
    AttachWithSsoToken();
    OnTap_Close();
  }
  void OnTap_Close() {  // also closes the screen around it
    // The search begins at the parent. If a screen is found there, closing is left to it; this
    // model closes itself only when it stands alone.
    auto* host = object().parent() ? object().parent()->above<ScreenModel>() : nullptr;
    if (host) return host->Close();
    Close();
  }
};

// One of the publisher's games, chosen by the number on its card.
class QISGameCardViewModel final : public ViewModelBase {
 public:
  // The numbers are part of the text keys: Brackwell is 1 and has the name "Game_1". A new order
  // would give the cards wrong names.
  enum Game : int32_t { Tavrin, Brackwell, Ostrel };
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    // Takes up the second argument, which a card is given but doesn't need.
    int32_t place = 0;
    // The game has to be known before the properties are announced, or the card would show the
    // name of game 0.
    ValidateArguments(models, game_, place);
    ViewModelBase::Initialize(parent, models);
    NotifyAllPropertiesChanged();
  }
  int32_t GetGame() const { return game_; }
  std::string NameLocKey() const { return "Game_" + std::to_string(game_); }

 private:
  int32_t game_ = 0;
};

class QISProfileCenterViewModel final : public SocialLoginViewModel {
 public:
  Source GetTrackSource() const override { return Source::SettingsPage; }
  // Doesn't log out by itself: it records the action and then starts the same switch of accounts
  // as `ShowLoginDialog`.
  void OnTap_Logout() {
    const auto& package = ModelRoot::Instance().ClientPackages->Sdk().Authentication();
    if (package) package->Tracking()->SettingsAction(sdk::TrackSettingsAction::Logout);
    ShowLoginDialog();
  }
  void OnTap_ChangeAddress() { editAddress(Accounts::AddressStep::Change); }
  void OnTap_ConfirmAddress() { editAddress(Accounts::AddressStep::Confirm); }
  // This page needs a full account. As soon as a change leaves the player as a guest or without a
  // login, it closes.
  void Refresh() override {
    SocialLoginViewModel::Refresh();
    // The controller is held weakly and may be gone already; then there is nothing to close.
    const auto screen = Controller.lock();
    if (screen && GetState() != static_cast<int32_t>(Accounts::State::QorvaneUserAccount)) screen->Close();
  }
  // Both lists are fixed and don't depend on the account.
  std::vector<int32_t> GetConnectedGames() const { return {QISGameCardViewModel::Tavrin}; }
  std::vector<int32_t> GetOtherGames() const { return {QISGameCardViewModel::Brackwell, QISGameCardViewModel::Ostrel}; }

 private:
  static void editAddress(Accounts::AddressStep step) {
    if (accounts()) sdk::LogExceptions(accounts()->EditAddress(step));
  }
};

void ShowProfileCenter() { ShowScreen<QISProfileCenterViewModel>({"qis_profile", GameController::HIGH}); }

}  // namespace game

// Changes are announced under these names: `SetProperty` gets "GetGold" as a text. A method that
// is renamed here must be renamed there too.
BINDABLE(SocialLoginViewModel, ScreenModel, GetState, PlayerID, GetFacebookState, NetworkLocKey, GetEmailState,
         GetEmailAddress, LoginName, GetErrorState, GetErrorLocKey, HasError, EnableAuthOptions, IsAuthWorking,
         ShouldHideEmailLogin, GetTrackSourceString, GoldHideDelaySecs, GetHasFacebookChestToClaim, GetGold,
         GetGoldAlpha, HandleFBIncentiveClaimed, HideGold, ShouldLogInitializeButtonStat, TrackView, ShowLoginDialog,
         ConnectToFacebook, ToggleConnectedToFacebook, AttachWithSsoToken, LoginUsingEmail, AttachEmail,
         OnTap_QorvaneAuth, OnTap_QisProfileCenter);
BINDABLE(AuthInterstitialViewModel, SocialLoginViewModel, Email, HasEmail, TitleLocKey, TextLocKey, StatClass,
         OnTap_ContinueWithEmail, OnTap_GoOn, OnTap_Close);
BINDABLE(QISProfileCenterViewModel, SocialLoginViewModel, OnTap_Logout, OnTap_ChangeAddress, OnTap_ConfirmAddress,
         GetConnectedGames, GetOtherGames);
BINDABLE(QISGameCardViewModel, ViewModelBase, GetGame, NameLocKey);

namespace game {

// The common base class is left out, as it is abstract and no screen can consist of it alone.
void RegisterAccountScreens() {
  engine::registerComponents<AuthInterstitialViewModel, QISProfileCenterViewModel, QISGameCardViewModel>();
}

}  // namespace game
