// What the login takes from the game: its screens, and a few choices.
#pragma once

#include "sdk/services/authentication/prompts.h"

namespace sdk {

struct ConfirmCreateResult {
  bool Confirmed = false;
  std::optional<bool> OptIn;  // to the maker's mails; none when the player was not asked
};

// Credentials of somebody who has played before were found on this device.
struct FrictionlessRecovery {
  sdk::AuthenticationMethod AuthenticationMethod;
};
enum class FrictionlessRecoveryChoice : int32_t { RecoverOrCreateAttached, Cancel };

// The prompts return at once; their screens finish the given flow later.
class AuthenticationFlowCallbacksBase {
 public:
  virtual ~AuthenticationFlowCallbacksBase() = default;
  virtual void OnPromptUserAccountLogin(LoginFlowPtr loginFlow) = 0;
  virtual Task<SecurityMethodChoice> OnHandleSecurityChallenge(base::OptText identifier,
                                                               SecurityChallengeInfo challenge) = 0;
  virtual void OnPromptAuthCode(AuthCodeFlowPtr authCodeFlow) = 0;
  virtual void OnPromptEmailChange(LoginFlowPtr loginFlow) = 0;
  virtual void OnPromptCaptcha(CaptchaChallengeFlowPtr flow) = 0;
  virtual Task<ConfirmCreateResult> OnConfirmCreateAccount(std::string, bool /*displayOptIn*/) {
    return base::finished(ConfirmCreateResult{true, std::nullopt});
  }
  virtual Task<> OnVerificationLinkSent(std::string) { return base::finished(); }
};
using FlowCallbacksPtr = std::shared_ptr<AuthenticationFlowCallbacksBase>;

// For a game without screens of its own: whatever needs the player is cancelled, with a word in the log.
class AuthenticationFlowCallbacksNoOp : public AuthenticationFlowCallbacksBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.AuthenticationFlowCallbacksNoOp";
  void OnPromptUserAccountLogin(LoginFlowPtr loginFlow) override;
  Task<SecurityMethodChoice> OnHandleSecurityChallenge(base::OptText identifier,
                                                       SecurityChallengeInfo challenge) override;
  void OnPromptAuthCode(AuthCodeFlowPtr authCodeFlow) override;
  void OnPromptEmailChange(LoginFlowPtr loginFlow) override;
  void OnPromptCaptcha(CaptchaChallengeFlowPtr flow) override;
  Task<ConfirmCreateResult> OnConfirmCreateAccount(std::string emailAddress, bool displayOptIn) override;
  Task<> OnVerificationLinkSent(std::string emailAddress) override;
};

struct AuthenticationFlowSettings {
  FlowCallbacksPtr AuthFlowCallbacks;
  // Asked when credentials were found; none: they are not looked for.
  std::function<Task<FrictionlessRecoveryChoice>(FrictionlessRecovery)> HandleFrictionlessRecovery =
      [](FrictionlessRecovery) { return base::finished(FrictionlessRecoveryChoice::RecoverOrCreateAttached); };
  std::string Locale = "en_US";
  bool DisableSso = false;
  std::optional<sdk::CustomAttributes> CustomAttributes;
  bool VerifyOnCreate = true;                                                // the services decide that today
  std::function<Task<bool>(std::string emailAddress)> ConfirmCreateAccount;  // the callbacks are asked instead
};

// Where the maker's messages go. Parts of the SDK that send mail fill it in; without them nobody is asked.
struct EmailConsent {
  std::function<Task<std::optional<bool>>(std::string address)> ShouldShowConsentPrompt;  // none: it cannot be told
  std::function<void(std::string address, std::string locale, std::optional<bool> optIn)> SaveEmailContact;
};

}  // namespace sdk
