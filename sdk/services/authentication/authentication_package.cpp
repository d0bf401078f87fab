#include "sdk/services/authentication/authentication_package.h"

namespace sdk {

AuthenticationPackage::AuthenticationPackage(const AuthenticationFlowSettings& settings,
                                             const ServicesCommonPackageBase& common, PreferencesBase& preferences,
                                             Needs needs) {
  const std::string appId = common.Settings()->QorvaneAppId.value_or("");
  accountStore_ = std::make_shared<AccountStorePreferences>(preferences, appId, needs.AccountsCopy);
  // No platform of ours has a store that the maker's apps share; the one of this app stands in for it.
  std::shared_ptr<SsoTokenStoreBase> tokens = std::make_shared<SsoTokenStoreNoOp>();
  if (!settings.DisableSso) tokens = std::make_shared<SsoTokenStorePreferences>(preferences, appId);
  tokenStore_ = std::make_shared<SingularSsoTokenStore>(tokens);
  tracking_ = std::make_shared<AuthenticationFlowTracking>(std::move(needs.Counts));
  flow_ = std::make_shared<AuthenticationFlow>(
      AuthenticationFlow::Parts{settings, accountStore_, tokenStore_, tracking_, needs.Identity, common.Client(),
                                std::move(needs.LoginChannels), std::move(needs.Consent)});
  migrationFlow_ = std::make_shared<sdk::MigrationFlow>(settings, needs.Identity, flow_);
}

void AuthenticationPackage::Dispose() {
  migrationFlow_->Dispose();
  flow_->Dispose();
  tokenStore_->Dispose();
  accountStore_->Dispose();
}

}  // namespace sdk
