// A device whose player logs in at the real services, with prepared answers to the login's questions.
#pragma once

#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "backend/services/table.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/authentication/network_stand_in.h"
#include "sdk/services/identity/identity_client.h"
#include "tests/kit/connection/connection.h"

namespace sdk {

class Phone : public AuthenticationFlowCallbacksBase {
 public:
  explicit Phone(backend::Backend& backend) : backend(backend) {}

  // ---- the player's answers ----
  std::string address = "anna@example.org";
  int wrongCodes = 0;       // before the right one
  bool skipsCodes = false;  // cancels instead
  std::string networkUser;  // "name/password"; empty: cancels
  std::vector<std::string> asked;

  void start() {  // also again, with everything that the device has stored
    package.reset();
    line.emplace(backend.url(), "1");
    network = std::make_shared<FacebookWrapperStandIn>(&preferences);
    network->AskUser = [this] {
      return base::finished(networkUser.empty() ? base::OptText() : base::OptText(networkUser));
    };
    AuthenticationFlowSettings settings;
    settings.AuthFlowCallbacks = {std::shared_ptr<void>(), this};  // the phone owns the flow, not the reverse
    settings.HandleFrictionlessRecovery = [this](FrictionlessRecovery) {
      asked.push_back("recover?");
      return base::finished(recovers);
    };
    common.emplace(line->client, line->client->Settings());
    package.emplace(
        settings, *common, preferences,
        AuthenticationPackage::Needs{
            .Identity = std::make_shared<IdentityService>(line->client),
            .LoginChannels = {std::make_shared<LoginChannelFacebook>(network, LoginChannelFacebookSettings())},
            .Counts =
                [this](const std::string&, int32_t, const CountTaxonomy& names) {
                  steps.push_back(names.Kingdom.value_or("") + " " + names.Phylum.value_or("") + " " +
                                  names.Class.value_or("") + " " + names.Genus.value_or(""));
                },
            .AccountsCopy = folder.file("accounts.json")});
  }
  AuthenticationFlow& flow() { return *package->Flow(); }
  LoginResult login() { return line->wait(flow().Login(true)); }
  AttachResult attach(AuthenticationMethod method) { return line->wait(flow().Attach(method)); }
  Pid player() { return flow().Account() ? flow().Account()->GameAccount->PlayerId : Pid(); }

  std::string code(const std::string& id) {
    std::string code;
    backend.loop().call([&] { code = backend.find<backend::Accounts>()->newCode(id); });
    return code;
  }

  backend::Backend& backend;
  std::optional<kit::Connection> line;
  InMemoryPreferences preferences;
  base::TempFolder folder;
  std::shared_ptr<FacebookWrapperStandIn> network;
  std::optional<ServicesCommonPreconfiguredClientPackage> common;
  std::optional<AuthenticationPackage> package;
  std::vector<std::string> steps;
  FrictionlessRecoveryChoice recovers = FrictionlessRecoveryChoice::RecoverOrCreateAttached;

 private:
  void OnPromptUserAccountLogin(LoginFlowPtr prompt) override {
    asked.push_back("address");
    const auto submitted = prompt->SubmitIdentifier(address);
    submitted.onEnd([this, prompt, submitted] {
      if (submitted.value().IsSuccessful()) return;
      asked.push_back("refused");
      prompt->Fail(submitted.value().ErrorInfo());
    });
  }
  Task<SecurityMethodChoice> OnHandleSecurityChallenge(base::OptText, SecurityChallengeInfo) override {
    asked.push_back("challenge");
    return base::finished(SecurityMethodChoice::EmailAuth);
  }
  void OnPromptAuthCode(AuthCodeFlowPtr prompt) override {
    asked.push_back("code");
    if (skipsCodes) return prompt->Cancel();
    enterCode(prompt, wrongCodes);
  }
  void enterCode(AuthCodeFlowPtr prompt, int wrong) {
    const std::string right = code(prompt->Identifier());
    const auto submitted = prompt->SubmitCode(wrong > 0 ? "000000" : right);
    submitted.onEnd([this, prompt, submitted, wrong] {
      if (submitted.value().IsSuccessful()) return;
      asked.push_back(base::nameOf(submitted.value().ErrorInfo()->Error));
      if (wrong > 0) enterCode(prompt, wrong - 1);
    });
  }
  void OnPromptEmailChange(LoginFlowPtr prompt) override { OnPromptUserAccountLogin(prompt); }
  void OnPromptCaptcha(CaptchaChallengeFlowPtr prompt) override { prompt->Cancel(); }
};

}  // namespace sdk
