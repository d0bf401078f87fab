// Reports each step of a login as a count event, to show where players give up.
#pragma once

#include <functional>

#include "sdk/services/authentication/login_channel.h"
#include "sdk/services/authentication/login_results.h"

namespace sdk {

// The values index the tables of texts and of funnel steps in flow_tracking.cpp. A new state has
// to be added to both at the same position, or events get the wrong text or step.
enum class TrackFlowState : int32_t {
  Refresh,
  Connect,
  ConnectFrictionless,
  CreateConfirm,
  FrictionlessChoice,
  Create,
  AccountRecovery,
  Logout,
  Verify
};
// The order counts twice: for the texts and for the step numbers of EmailEditAction().
enum class TrackPromptAction : int32_t { View, Cancel, Submit, Success, Fail, Resend };
// Used for steps that concern an account and no login method, such as a token refresh.
enum class TrackQisAccount : int32_t { GameAccount, UserAccount };
enum class TrackAuthCodeReason : int32_t { OptionalVerification, LoginExisting, SecurityChallenge, UpdateEmail };
enum class TrackEmailLinkReason : int32_t { OptionalVerification, ManualVerification };
enum class TrackAuthenticationPromptSource : int32_t {
  TitleScreen,
  SettingsPage,
  FriendsList,
  Inbox,
  Interstitial,
  LevelLeaderboard
};
enum class TrackSettingsAction : int32_t { Logout, FacebookDisconnect, EmailVerify, EmailUpdate, PasswordChange };

// The levels by which an event is counted, from the most general on.
struct CountTaxonomy {
  // Filled by position, from Kingdom to Genus; a level left empty has nothing to tell for that
  // event.
  base::OptText Kingdom, Phylum, Class, Family, Genus;
  friend bool operator==(const CountTaxonomy&, const CountTaxonomy&) = default;
};
using CountSink = std::function<void(const std::string& counter, int32_t value, const CountTaxonomy& taxonomy)>;

class AuthenticationFlowTracking {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.AuthenticationFlowTracking";
  // Logins, prompts and challenges go to CounterAuth. Changes in the settings and of the email
  // address go to CounterUpdate, with KingdomSettings as the first level for the settings.
  static constexpr const char *CounterAuth = "qis_auth", *CounterUpdate = "qis_update",
                              *KingdomSettings = "settings_manage";

  // `sink` receives the events; it may be empty.
  explicit AuthenticationFlowTracking(CountSink sink) : sink_(std::move(sink)) {}

  using Text = base::OptText;
  void FlowStep(AuthenticationMethod method, TrackFlowState state, TrackPromptAction action, Text contextOrError = {});
  void FlowStep(TrackQisAccount account, TrackFlowState state, TrackPromptAction action, Text contextOrError = {});
  void AuthCode(TrackAuthCodeReason reason, TrackPromptAction action, Text contextOrError = {});
  void EmailLink(TrackEmailLinkReason reason, TrackPromptAction action);
  void RecoverPrompt(const AttachConflict* conflict, TrackPromptAction action, Text contextOrError = {});
  void SecurityChallengePrompt(TrackPromptAction action, std::optional<SecurityMethodChoice> choice = {},
                               Text contextOrError = {});
  void CaptchaChallengePrompt(TrackPromptAction action, std::optional<CaptchaChallengeFlowError> error = {});
  // The prompt was shown; the overload with a method reports that the player chose something in
  // it.
  void AuthenticationPrompt(TrackAuthenticationPromptSource source);
  void AuthenticationPrompt(TrackAuthenticationPromptSource source, std::optional<AuthenticationMethod> method);
  // Reports the action as submitted, for settings without further steps.
  void SettingsAction(TrackSettingsAction action);
  void SettingsAction(TrackSettingsAction state, TrackPromptAction action, Text contextOrError = {});
  void EmailEditAction(TrackPromptAction action, Text contextOrError = {});
  void EmailEditVerifyAction(TrackPromptAction action, Text contextOrError = {});

 private:
  void send(const char* counter, CountTaxonomy taxonomy);
  const CountSink sink_;
  // Number of the next event; it runs across both counters and starts again with a new tracking
  // object.
  int32_t sessionCounter_ = 1;
};
using FlowTrackingPtr = std::shared_ptr<AuthenticationFlowTracking>;

// Reports the logins and logouts of another channel.
class LoginChannelTracked final : public LoginChannelBase {
 public:
  // Both pointers must be set, as they are used without a check.
  LoginChannelTracked(std::shared_ptr<LoginChannelBase> channel, FlowTrackingPtr tracking)
      : channel_(std::move(channel)), tracking_(std::move(tracking)) {}
  // The return type needs its sdk:: prefix, since inside the class the plain name means this
  // method.
  sdk::AuthenticationMethod AuthenticationMethod() const override { return channel_->AuthenticationMethod(); }
  bool SupportsFrictionless() const override { return channel_->SupportsFrictionless(); }
  bool IsAuthenticated() const override { return channel_->IsAuthenticated(); }
  Task<ChannelLoginResult> Login() override;
  Task<ChannelLoginResult> LoginFrictionless() override;
  Task<ChannelLogoutResult> Logout() override;
  void KeepLoginFor(Pid player) override { channel_->KeepLoginFor(player); }
  Pid LoginKeptFor() const override { return channel_->LoginKeptFor(); }

 private:
  // Defined in the .cpp file, so it can be instantiated just there.
  template <class R>
  Task<R> tracked(TrackFlowState state, Task<R> (LoginChannelBase::*action)());
  const std::shared_ptr<LoginChannelBase> channel_;
  // Shared, so that a login still running can report its outcome after this wrapper is gone.
  const FlowTrackingPtr tracking_;
};

}  // namespace sdk
