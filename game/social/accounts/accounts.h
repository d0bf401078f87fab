// Changes of the account that the player makes on this device. While the player is asked something, the city can be
// played as usual. Once it is known that somebody else will play, a loading screen covers the city: the player's
// progress is sent to the server, the other account's city is loaded, and the game restarts with it.
//
// A guest keeps their city: signing in adds a login to it or, if they agree, switches to the city of that login.
#pragma once

#include "base/data/event.h"
#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "game/transactions/processor/sync_results.h"
#include "sdk/services/authentication/flow_tracking.h"

namespace sdk {
class AuthenticationFlow;
}

namespace game {

struct ModelRoot;

class Accounts {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.Accounts";
  enum class State : int32_t { None, Anonymous, QorvaneUserAccount };
  enum class EmailState : int32_t { None, Unverified, Verified };
  enum class FacebookState : int32_t { NotInitialized, Connected, Disconnected };  // at the social network
  enum class ErrorState : int32_t {
    None,
    ChannelFailedLoginFacebook,
    ChannelFailedLoginEmail,
    InvalidEmailAddress,
    AuthMethodAlreadyAttachedFacebook,
    AuthMethodAlreadyAttachedEmail,
    LoginAttachedToDifferentUserAccountFacebook,
    LoginAttachedToDifferentUserAccountEmail,
    Unknown,
    ChannelFailedLoginSso,
    AddressUnproven,
    AccountRests,
    CaptchaFailed
  };
  using Source = sdk::TrackAuthenticationPromptSource;  // the screen where it was requested

  explicit Accounts(ModelRoot& root);  // after all other parts of the session
  ~Accounts();
  static Accounts* Current();  // of the session

  State GetState() const;
  EmailState GetEmailState() const;
  std::string GetEmailAddress() const;
  FacebookState GetFacebookState();  // the first call starts the network; `Changed` follows once it has answered
  ErrorState Error() const { return error_; }
  void OnScreenOpened();  // call when a screen that shows this opens; clears old errors
  void TrackView(Source source);
  void TrackButtons(Source source);  // the screen offers the social network to a player without it
  bool IsWorking() const;
  bool ShouldHideEmailLogin() const;  // from guests, if the definitions say so

  base::Task<> SignIn(Source source);  // for a guest; asks how
  base::Task<> Switch(Source source);  // asks who will play
  base::Task<> Connect(sdk::AuthenticationMethod method, Source source);
  base::Task<> ToggleFacebook(Source source);  // connects, or disconnects after a question
  base::Task<> ChangeAddress();                // corrects or replaces it
  // The player has closed the dialog while an answer of the services is pending: nothing more is asked for this change.
  void GiveUp() { givenUp_ = IsWorking(); }
  base::Event<> Changed;  // after any change above
  base::Event<> FacebookConnectedChanged;
  base::Event<> EmailConnectedChanged;  // after each attempt

  // The first connection to the social network is rewarded with gold.
  bool IsRewardWaiting() const;
  int32_t RewardToCome() const;
  int32_t TakeReward() { return std::exchange(reward_, 0); }  // received since the last call, to be shown

 private:
  using Method = sdk::AuthenticationMethod;
  using Work = std::function<base::Task<>()>;
  sdk::AuthenticationFlow* flow() const;
  sdk::AuthenticationFlowTracking& tracking() const;
  base::Task<bool> tryBegin();
  base::Task<HardSyncResult> change(Work work);
  base::Task<bool> leaveCity();
  base::Task<> logInToOtherCity(Method method, Source source);
  base::Task<bool> leaveClosedAccount(sdk::AccountDetails oldAccount);
  base::Task<> switchTo(std::optional<Method> login, Source source);
  base::Task<> attach(Method method, Source source);
  base::Task<> recover(Method method, sdk::AttachConflict conflict);
  void setLoginError(Method method, sdk::LoginError error, Source source);
  void setError(ErrorState error);
  void finishWithError(ErrorState error);
  void finishAndShowError();
  void setWorking(bool working);
  base::Task<base::OptText> askCaptcha(std::string question);

  ModelRoot& root_;
  ErrorState error_ = ErrorState::None;  // of the latest change or login

  // ---- a change of the account ----
  enum class Phase : uint8_t {
    None,       // or the player is asked what to change
    LoggingIn,  // waits for the login of the current player, see `tryBegin`
    Changing    // `change` is running
  };
  Phase phase_ = Phase::None;
  bool givenUp_ = false;   // the player has closed the dialog of this change: nothing more is asked
  bool declined_ = false;  // the player did not answer a question for the new guest, and stays
  struct Leaving;
  std::shared_ptr<Leaving> leaving_;  // null unless another player is about to take over

  // ---- the login of the current player (current_login.cpp) ----
  base::Task<bool> logInFirst();
  base::Task<bool> logInAsKnownPlayer();
  base::Task<bool> connectAndLogIn();
  base::Task<bool> logIn();
  base::Task<bool> askToTryAgain(bool isKnown);
  base::Task<bool> loggingIn_;          // the latest `logInFirst`
  base::Task<base::OptText> question_;  // the latest of any login; ends when its dialog is gone
  // After a question that the player has not answered: whether to be asked again; if put off, the login waits until
  // `postponed_` ends.
  base::Task<std::optional<bool>> retryQuestion_;
  std::optional<base::TaskSource<>> postponed_;
  bool showsLostDialog_ = false;  // the dialog about a lost account is about to open

  // ---- the social network (network.cpp) ----
  base::Task<> startNetwork();
  void notifyFacebookChange(bool wasConnected);
  void grantReward();
  base::Task<base::OptText> askNetworkUser();
  bool startsNetwork_ = false;  // its start was requested; once is enough
  int32_t reward_ = 0;
  base::Hold inputLock_;  // no touches until the network asks for the login

  base::Life life_;  // ends first
};

}  // namespace game

template <>
struct base::Names<sdk::TrackAuthenticationPromptSource> {
  using enum sdk::TrackAuthenticationPromptSource;
  static constexpr EnumName list[] = {{"TitleScreen", TitleScreen},   {"SettingsPage", SettingsPage},
                                      {"FriendsList", FriendsList},   {"Inbox", Inbox},
                                      {"Interstitial", Interstitial}, {"LevelLeaderboard", LevelLeaderboard}};
};
template <>
struct base::Names<game::Accounts::ErrorState> {
  using enum game::Accounts::ErrorState;
  static constexpr EnumName list[] = {
      {"None", None},
      {"ChannelFailedLoginFacebook", ChannelFailedLoginFacebook},
      {"ChannelFailedLoginEmail", ChannelFailedLoginEmail},
      {"InvalidEmailAddress", InvalidEmailAddress},
      {"AuthMethodAlreadyAttachedFacebook", AuthMethodAlreadyAttachedFacebook},
      {"AuthMethodAlreadyAttachedEmail", AuthMethodAlreadyAttachedEmail},
      {"LoginAttachedToDifferentUserAccountFacebook", LoginAttachedToDifferentUserAccountFacebook},
      {"LoginAttachedToDifferentUserAccountEmail", LoginAttachedToDifferentUserAccountEmail},
      {"Unknown", Unknown},
      {"ChannelFailedLoginSso", ChannelFailedLoginSso},
      {"AddressUnproven", AddressUnproven},
      {"AccountRests", AccountRests},
      {"CaptchaFailed", CaptchaFailed}};
};
