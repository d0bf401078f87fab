// Who plays on this device, as far as the player changes it himself. What he has done goes to the server before, and
// the other player's city comes after; the game then starts again with it. Actions wait meanwhile, so each of these
// ends whatever the player does with its dialogs.
//
// A guest keeps his city: signing in adds a login to it, or leads to the city that the login belongs to, if he says so.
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
    AccountRests
  };
  using Source = sdk::TrackAuthenticationPromptSource;  // the screen from which it was asked for

  explicit Accounts(ModelRoot& root);  // of the session, which has everything else by now
  ~Accounts();
  static Accounts* Current();  // of this session

  State GetState() const;
  EmailState GetEmailState() const;
  std::string GetEmailAddress() const;
  FacebookState GetFacebookState();  // the first question starts the network; `Changed` comes when it knows
  ErrorState Error() const { return error_; }
  void Opened();  // a screen that shows all this: what went wrong before is forgotten
  void TrackView(Source source);
  void TrackButtons(Source source);  // it offers the social network to somebody who has not added it
  bool IsWorking() const;
  bool ShouldHideEmailLogin() const;  // from guests, where the definitions say so

  base::Task<> SignIn(Source source);  // a guest: asks how
  base::Task<> Switch(Source source);  // asks who shall play
  base::Task<> Connect(sdk::AuthenticationMethod method, Source source);
  base::Task<> ToggleFacebook(Source source);  // signs out there, if he means it, or adds it
  base::Task<> ChangeAddress();                // he has mistyped it, or has another one now
  base::Event<> Changed;                       // any of the above
  base::Event<> FacebookConnectedChanged;
  base::Event<> EmailConnectedChanged;  // after each attempt

  // Whoever connects the social network for the first time is thanked with gold.
  bool ThanksWait() const;
  int32_t ThanksToCome() const;
  int32_t TakeThanks() { return std::exchange(thanks_, 0); }  // what he has got since the last call, to be shown

 private:
  using Method = sdk::AuthenticationMethod;
  using Work = std::function<base::Task<>()>;
  sdk::AuthenticationFlow* flow() const;
  sdk::AuthenticationFlowTracking& tracking() const;
  base::Task<HardSyncResult> change(Work work);
  base::Task<> switchTo(std::optional<Method> login, Source source);
  base::Task<> attach(Method method, Source source);
  base::Task<> recover(Method method, sdk::AttachConflict conflict);
  void fail(Method method, sdk::LoginError error, Source source);
  void setError(ErrorState error);
  void end();
  void setWorking(bool working);
  base::Task<> startNetwork();
  void facebookMayHaveChanged(bool wasConnected);
  void thank();
  base::Task<base::OptText> askNetworkUser();

  ModelRoot& root_;
  ErrorState error_ = ErrorState::None;
  bool startsNetwork_ = false;
  int32_t thanks_ = 0;
  base::Hold untouchable_;  // while the social network logs him in
  base::Life life_;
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
      {"AccountRests", AccountRests}};
};
