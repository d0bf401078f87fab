#include "sdk/services/authentication/authentication_package.h"

namespace sdk {

AuthenticationPackage::AuthenticationPackage(const AuthenticationFlowSettings& settings,
                                             const ServicesCommonPackageBase& common, PreferencesBase& preferences,
                                             Needs needs) {
  const std::string appId = common.Settings()->QorvaneAppId.value_or("");
  accountStore_ = std::make_shared<AccountStorePreferences>(preferences, appId, needs.AccountsCopy);
  tokenStore_ = std::make_shared<SingularSsoTokenStore>(
      AuthenticationPackage::CreateTokenStore(preferences, appId, settings.DisableSso));
  tracking_ = std::make_shared<AuthenticationFlowTracking>(std::move(needs.Counts));
  flow_ = std::make_shared<AuthenticationFlow>(
      AuthenticationFlow::Needs{settings, accountStore_, tokenStore_, tracking_, needs.Identity, common.Client(),
                                std::move(needs.LoginChannels), std::move(needs.Consent)});
  migrationFlow_ = std::make_shared<sdk::MigrationFlow>(settings, needs.Identity, flow_);
}

std::shared_ptr<SsoTokenStoreBase> AuthenticationPackage::CreateTokenStore(PreferencesBase& preferences,
                                                                           const std::string& appId, bool disableSso) {
  if (disableSso) return std::make_shared<SsoTokenStoreNoOp>();
  const auto shared = std::make_shared<SsoTokenStoreAndroid>();
  if (shared->IsAvailable()) return shared;
  return std::make_shared<SsoTokenStorePreferences>(preferences, appId);  // on other platforms
}

void AuthenticationPackage::Dispose() {
  migrationFlow_->Dispose();
  flow_->Dispose();
  tokenStore_->Dispose();
  accountStore_->Dispose();
}

}  // namespace sdk
