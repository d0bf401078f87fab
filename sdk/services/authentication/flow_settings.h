// What the game provides for logging in: its screens, and some settings.
#pragma once

#include "sdk/services/authentication/prompts.h"

namespace sdk {

struct ConfirmCreateResult {
  bool Confirmed = false;
  std::optional<bool> OptIn;  // for the publisher's emails; empty if the player was not asked
};

// A login of an earlier player was found on this device.
struct FrictionlessRecovery {
  sdk::AuthenticationMethod AuthenticationMethod;
};
enum class FrictionlessRecoveryChoice : int32_t { RecoverOrCreateAttached, Cancel };

// The `OnPrompt` functions return immediately; their screens complete the given flow later.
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

// For a game without its own screens: everything that needs the player is cancelled and logged.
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
  // Called if a login was found on the device; if empty, none is searched for.
  std::function<Task<FrictionlessRecoveryChoice>(FrictionlessRecovery)> HandleFrictionlessRecovery =
      [](FrictionlessRecovery) { return base::finished(FrictionlessRecoveryChoice::RecoverOrCreateAttached); };
  std::string Locale = "en_US";
  bool DisableSso = false;
  std::optional<sdk::CustomAttributes> CustomAttributes;
  bool VerifyOnCreate = true;                                                // ignored: the services decide this
  std::function<Task<bool>(std::string emailAddress)> ConfirmCreateAccount;  // ignored: the callbacks are used instead
};

// Set by the parts of the SDK that send the publisher's emails; without them the player is not asked for consent.
struct EmailConsent {
  std::function<Task<std::optional<bool>>(std::string address)> ShouldShowConsentPrompt;  // empty: unknown
  std::function<void(std::string address, std::string locale, std::optional<bool> optIn)> SaveEmailContact;
};

}  // namespace sdk
