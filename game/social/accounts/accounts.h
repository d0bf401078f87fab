// Changes of the account that the player makes on this device. While the player is asked something, the city can be
// played as usual. Once it is known that somebody else will play, a loading screen covers the city: the player's
// progress is sent to the server, the other account's city is loaded, and the game restarts with it.
//
// A guest keeps their city: signing in adds a login to it or, if they agree, switches to the city of that login.
#pragma once

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "game/account/incentive_chest.h"
#include "game/social/accounts/account_status.h"
#include "game/social/accounts/current_login.h"
#include "game/transactions/processor/sync_results.h"
#include "sdk/services/authentication/flow_tracking.h"

namespace game {

class IProtoDatabase;
class LoadingScreenSystem;

class Accounts : public AccountStatus {
 public:
  static constexpr std::string_view FullName = "Tallmast.Social.Accounts";
  enum class FacebookState : int32_t { NotInitialized, Connected, Disconnected };  // at the social network
  using Source = sdk::TrackAuthenticationPromptSource;                             // the screen where it was requested

  // All must outlive this. `cover` hides the city while another player takes over.
  Accounts(ClientPackages& packages, ClientTransactionProcessor& processor, SocialManager& friends,
           LoadingScreenSystem& cover);
  ~Accounts();
  static Accounts* Current();  // of the session

  FacebookState GetFacebookState();  // the first call starts the network; `Changed` follows once it has answered
  // Whose city this is, and who can come back to it: a login or "a guest on this device". For texts with {owner}.
  std::string Owner();
  void OnScreenOpened();  // call when a screen that shows this opens; clears old errors
  void TrackView(Source source);
  void TrackButtons(Source source);   // the screen offers the social network to a player without it
  bool ShouldHideEmailLogin() const;  // from guests, if the definitions say so

  base::Task<> SignIn(Source source);  // for a guest; asks how
  base::Task<> Switch(Source source);  // asks who will play
  base::Task<> Connect(sdk::AuthenticationMethod method, Source source);
  base::Task<> ToggleFacebook(Source source);            // connects, or disconnects after a question
  enum class AddressStep : uint8_t { Confirm, Change };  // asks for its code; corrects or replaces it
  base::Task<> EditAddress(AddressStep step);
  // Asks for the code if only an unverified address leads back to this city. False if none does afterwards.
  base::Task<bool> ProveAddress();
  base::Event<> FacebookConnectedChanged;
  base::Event<> EmailConnectedChanged;  // after each attempt

  // The first connection to the social network is rewarded with gold.
  bool IsRewardWaiting() const { return rewardChest_.IsWaiting(); }
  int32_t TakeReward() { return std::exchange(reward_, 0); }  // received since the last call, to be shown

 private:
  using Method = sdk::AuthenticationMethod;
  using Work = std::function<base::Task<>()>;
  sdk::AuthenticationFlowTracking& tracking() const;
  const IProtoDatabase& db() const;
  base::Task<bool> tryBegin();
  base::Task<HardSyncResult> change(Work work);
  base::Task<HardSyncResult> finishPlayerChange(sdk::Pid oldPlayer, std::optional<sdk::AccountDetails> oldAccount);
  base::Task<> returnTo(sdk::AccountDetails oldAccount);
  base::Task<bool> leaveCity();
  base::Task<> logInToOtherCity(Method method, Source source);
  base::Task<bool> leaveClosedAccount(sdk::AccountDetails oldAccount);
  base::Task<> switchTo(std::optional<Method> login, Source source);
  base::Task<> attach(Method method, Source source);
  base::Task<> recover(Method method, sdk::AttachConflict conflict);
  void setLoginError(Method method, sdk::LoginError error, Source source);
  base::Task<base::OptText> askCaptcha(std::string question);

  ClientTransactionProcessor& processor_;
  LoadingScreenSystem& cover_;
  CurrentLogin login_;

  enum class Phase : uint8_t {
    None,       // or the player is asked what to change
    LoggingIn,  // waits for the login of the current player, see `tryBegin`
    Changing    // `change` is running
  };
  Phase phase_ = Phase::None;
  bool hasDeclined_ = false;  // the player did not answer a question for the new guest, and stays
  struct Leaving;
  std::shared_ptr<Leaving> leaving_;  // null unless another player is about to take over

  // ---- the social network (network.cpp) ----
  base::Task<> startNetwork();
  void notifyFacebookChange(FacebookState before);
  void grantReward();
  static std::string newLoginText(const std::string& networkUser);
  base::Task<base::OptText> askNetworkUser();
  bool hasRequestedNetwork_ = false;  // its start was requested; once is enough
  const IncentiveChest rewardChest_;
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
