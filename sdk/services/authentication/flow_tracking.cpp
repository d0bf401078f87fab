/*
 * Turns what happens during a login into count events. The public methods translate their enum
 * arguments into texts, place these in the levels of a CountTaxonomy and pass it to send(), which
 * numbers the event and gives it to the sink. Steps of the login funnel also get a step number,
 * worked out from state and action. The channel wrapper at the end reports a submit before it
 * waits for the wrapped channel, and the outcome after.
 */
#include "sdk/services/authentication/flow_tracking.h"

#include "sdk/services/authentication/track_text.h"
#include "sdk/tasks/task.h"

namespace sdk {

namespace {

// Several methods share the text "email", so the events cannot tell these apart. The texts are
// listed by enum value, and their order has to follow the declaration of AuthenticationMethod.
std::string trackingName(AuthenticationMethod method) {
  static constexpr const char* texts[] = {"sso",        "email",         "email",      "email",
                                          "phone",      "facebook_auth", "apple_auth", "google_auth",
                                          "folio_anon", "siwa_auth",     "line"};
  return TextForTracking<AuthenticationFlowTracking>(method, texts, "AuthenticationMethod", "unknown_auth");
}
std::string trackingName(TrackFlowState state) {
  static constexpr const char* texts[] = {"refresh",
                                          "connect",
                                          "connect_frictionless",
                                          "create_confirm",
                                          "frictionless_choice",
                                          "create",
                                          "account_recovery",
                                          "logout",
                                          "verify"};
  return TextForTracking<AuthenticationFlowTracking>(state, texts, "TrackFlowState", "unknown_state");
}
std::string trackingName(TrackPromptAction action) {
  static constexpr const char* texts[] = {"view", "cancel", "submit", "success", "fail", "resend"};
  return TextForTracking<AuthenticationFlowTracking>(action, texts, "TrackPromptAction", "unknown_action");
}
std::string trackingName(TrackQisAccount account) {
  static constexpr const char* texts[] = {"game_account", "user_account"};
  return TextForTracking<AuthenticationFlowTracking>(account, texts, "TrackQisAccount", "unknown_qis_account");
}
std::string trackingName(TrackAuthCodeReason reason) {
  static constexpr const char* texts[] = {"verification", "verification_existing", "security_challenge",
                                          "email_update"};
  return TextForTracking<AuthenticationFlowTracking>(reason, texts, "TrackAuthCodeReason", "unknown_auth_code_reason");
}
std::string trackingName(TrackEmailLinkReason reason) {
  static constexpr const char* texts[] = {"verification", "manual_verification"};
  return TextForTracking<AuthenticationFlowTracking>(reason, texts, "TrackEmailLinkReason",
                                                     "unknown_email_link_reason");
}
std::string trackingName(TrackAuthenticationPromptSource source) {
  static constexpr const char* texts[] = {"title_screen", "settings_page", "friends_list",
                                          "inbox",        "interstitial",  "level_leaderboard"};
  return TextForTracking<AuthenticationFlowTracking>(source, texts, "TrackAuthenticationPromptSource",
                                                     "unknown_authentication_prompt_source");
}
std::string trackingName(TrackSettingsAction action) {
  static constexpr const char* texts[] = {"logout", "fb_disconnect", "email_verify", "email_update", "password_change"};
  return TextForTracking<AuthenticationFlowTracking>(action, texts, "TrackSettingsAction", "unknown_settings_action");
}
std::string trackingName(SecurityMethodChoice choice) {
  static constexpr const char* texts[] = {"facebook_auth", "auth_code", "password", "captcha"};
  return TextForTracking<AuthenticationFlowTracking>(choice, texts, "SecurityMethodChoice",
                                                     "unknown_security_method_choice");
}

// The step in the funnel: each state has a first step, and the action adds up to two.
std::string funnelStep(TrackFlowState state, TrackPromptAction action) {
  // A state takes three numbers, so the starts lie three apart. Connect and ConnectFrictionless
  // share a start, as do CreateConfirm and FrictionlessChoice, which puts these pairs on the same
  // funnel steps. Connect with Submit gives 3 + 1 = 4, and Verify with Fail gives 18 + 2 = 20.
  static constexpr int starts[] = {0, 3, 3, 6, 6, 9, 12, 15, 18};
  // A negative state becomes a huge number in this cast, so the one comparison below rejects
  // values on both sides of the range.
  const auto index = static_cast<size_t>(state);
  const bool isKnown = index < std::size(starts);
  if (!isKnown) Log<AuthenticationFlowTracking>::Error("Unexpected TrackFlowState: {0}", static_cast<int32_t>(state));
  const bool isSecondStep = action == TrackPromptAction::Cancel || action == TrackPromptAction::Submit;
  // An unknown state yields -9, -8 or -7, which no known state can produce, so the event is still
  // sent but stays out of the real steps. Success, Fail and Resend add 2.
  return std::to_string((isKnown ? starts[index] : -9) + (action == TrackPromptAction::View ? 0
                                                          : isSecondStep                    ? 1
                                                                                            : 2));
}

}  // namespace

// The number is used up before the sink is looked at, so it also advances when there is no sink or
// the sink throws. The first event carries 1.
void AuthenticationFlowTracking::send(const char* counter, CountTaxonomy taxonomy) {
  const int32_t value = sessionCounter_++;
  if (!sink_) return;
  try {
    sink_(counter, value, taxonomy);
  } catch (...) {  // a login must not fail because of tracking
    Log<AuthenticationFlowTracking>::Error(std::current_exception(), "A login step could not be tracked.");
  }
}

void AuthenticationFlowTracking::FlowStep(AuthenticationMethod method, TrackFlowState state, TrackPromptAction action,
                                          Text contextOrError) {
  send(CounterAuth, {trackingName(method), trackingName(state), trackingName(action), std::move(contextOrError),
                     funnelStep(state, action)});
}
// Same levels as above, with the kind of account in place of the login method. A submitted refresh
// of a game account becomes game_account, refresh, submit, no context, step 0 + 1 = 1.
void AuthenticationFlowTracking::FlowStep(TrackQisAccount account, TrackFlowState state, TrackPromptAction action,
                                          Text contextOrError) {
  send(CounterAuth, {trackingName(account), trackingName(state), trackingName(action), std::move(contextOrError),
                     funnelStep(state, action)});
}
void AuthenticationFlowTracking::AuthCode(TrackAuthCodeReason reason, TrackPromptAction action, Text contextOrError) {
  send(CounterAuth, {"auth_code", trackingName(reason), trackingName(action), std::move(contextOrError), {}});
}
void AuthenticationFlowTracking::EmailLink(TrackEmailLinkReason reason, TrackPromptAction action) {
  send(CounterAuth, {"email_link", trackingName(reason), trackingName(action), {}, {}});
}
// Without a conflict there is nothing to report, and no event number is used up.
void AuthenticationFlowTracking::RecoverPrompt(const AttachConflict* conflict, TrackPromptAction action,
                                               Text contextOrError) {
  if (!conflict) return;
  send(CounterAuth, {trackingName(conflict->LoginCredentials.Type),
                     "confirmation_switch_existing",
                     trackingName(action),
                     std::move(contextOrError),
                     {}});
}
// With a choice, the choice takes the fourth level and the context moves to the fifth. Without
// one, the context takes the fourth level and the fifth is empty.
void AuthenticationFlowTracking::SecurityChallengePrompt(TrackPromptAction action,
                                                         std::optional<SecurityMethodChoice> choice,
                                                         Text contextOrError) {
  send(CounterAuth, {"security_challenge", "todo_reason", trackingName(action),
                     choice ? Text(trackingName(*choice)) : contextOrError, choice ? contextOrError : Text()});
}
void AuthenticationFlowTracking::CaptchaChallengePrompt(TrackPromptAction action,
                                                        std::optional<CaptchaChallengeFlowError> error) {
  // The error is sent as its enum number, so renumbering the enum would change the meaning of
  // recorded events.
  const Text number = error ? Text(std::to_string(static_cast<int32_t>(*error))) : Text();
  send(CounterAuth, {"captcha", {}, trackingName(action), number, number});
}
void AuthenticationFlowTracking::AuthenticationPrompt(TrackAuthenticationPromptSource source) {
  send(CounterAuth, {"signup", {}, "view", trackingName(source), "2"});
}
// An empty method stands for a player who goes on as a guest.
void AuthenticationFlowTracking::AuthenticationPrompt(TrackAuthenticationPromptSource source,
                                                      std::optional<AuthenticationMethod> method) {
  send(CounterAuth, {"signup", method ? trackingName(*method) : "guest_login", "submit", trackingName(source), "2"});
}
void AuthenticationFlowTracking::SettingsAction(TrackSettingsAction action) {
  send(CounterUpdate, {KingdomSettings, trackingName(action), "submit", {}, "2"});
}
void AuthenticationFlowTracking::SettingsAction(TrackSettingsAction state, TrackPromptAction action,
                                                Text contextOrError) {
  send(CounterUpdate, {KingdomSettings, trackingName(state), trackingName(action), std::move(contextOrError), "2"});
}
void AuthenticationFlowTracking::EmailEditAction(TrackPromptAction action, Text contextOrError) {
  // Steps by action: View is 1, Cancel, Submit and Resend are 2, Success and Fail are 3. The table
  // follows the order of TrackPromptAction. EmailEditVerifyAction() continues with a fixed 4.
  static constexpr const char* steps[] = {"1", "2", "2", "3", "3", "2"};
  send(CounterUpdate,
       {"email_edit", "update", trackingName(action), std::move(contextOrError),
        TextForTracking<AuthenticationFlowTracking>(action, steps, "TrackPromptAction", "unknown_action")});
}
void AuthenticationFlowTracking::EmailEditVerifyAction(TrackPromptAction action, Text contextOrError) {
  send(CounterUpdate, {"email_edit", "email_updated", trackingName(action), std::move(contextOrError), "4"});
}

// Shared by login and logout. `action` points to a virtual function of the base class, so the call
// reaches the wrapped channel's override. The result goes to the caller unchanged; a failure is
// just read for the event.
template <class R>
Task<R> LoginChannelTracked::tracked(TrackFlowState state, Task<R> (LoginChannelBase::*action)()) {
  // Read before the wait and kept in a local, because the code after it must not touch a member.
  const auto method = AuthenticationMethod();
  tracking_->FlowStep(method, state, TrackPromptAction::Submit);
  const auto tracking = tracking_;  // this may be gone when the network answers
  const auto acting = (channel_.get()->*action)();
  const R result = co_await acting.inlined();
  if (result.PeekSuccessful()) {
    tracking->FlowStep(method, state, TrackPromptAction::Success);
    co_return result;
  }
  // A cancelled login has its own action and does not count as a failure: for Connect it lands on
  // step 4, a failure on step 5.
  const auto failure = result.ErrorInfo()->Error.LoginChannelFailure;
  if (failure == LoginChannelFailure::Canceled) {
    tracking->FlowStep(method, state, TrackPromptAction::Cancel);
  } else {
    tracking->FlowStep(method, state, TrackPromptAction::Fail, base::nameOf(failure));
  }
  co_return result;
}

Task<ChannelLoginResult> LoginChannelTracked::Login() {
  return tracked(TrackFlowState::Connect, &LoginChannelBase::Login);
}
Task<ChannelLoginResult> LoginChannelTracked::LoginFrictionless() {
  return tracked(TrackFlowState::ConnectFrictionless, &LoginChannelBase::LoginFrictionless);
}
Task<ChannelLogoutResult> LoginChannelTracked::Logout() {
  return tracked(TrackFlowState::Logout, &LoginChannelBase::Logout);
}

}  // namespace sdk
