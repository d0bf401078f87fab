// Everything that logs a player in and remembers them on this device.
#pragma once

#include "sdk/net/services_common_package.h"
#include "sdk/services/authentication/migration_flow.h"

namespace sdk {

class AuthenticationPackage {
 public:
  struct Needs {
    std::shared_ptr<IdentityServiceBase> Identity;
    std::vector<std::shared_ptr<LoginChannelBase>> LoginChannels;
    CountSink Counts;          // from the tracking service; if empty, steps are not counted
    EmailConsent Consent;      // from the messaging service
    std::string AccountsCopy;  // the file of the second copy of all accounts
  };
  AuthenticationPackage(const AuthenticationFlowSettings& settings, const ServicesCommonPackageBase& common,
                        PreferencesBase& preferences, Needs needs);

  // The store shared by the publisher's apps, or else one for this app; stores nothing if single sign-on is disabled.
  static std::shared_ptr<SsoTokenStoreBase> CreateTokenStore(PreferencesBase& preferences, const std::string& appId,
                                                             bool disableSso);

  const std::shared_ptr<AccountStoreBase>& AccountStore() const { return accountStore_; }
  const std::shared_ptr<SingularSsoTokenStore>& SsoTokenStore() const { return tokenStore_; }
  const FlowTrackingPtr& Tracking() const { return tracking_; }
  const std::shared_ptr<AuthenticationFlow>& Flow() const { return flow_; }
  const std::shared_ptr<sdk::MigrationFlow>& MigrationFlow() const { return migrationFlow_; }
  void Dispose();

 private:
  std::shared_ptr<AccountStoreBase> accountStore_;
  std::shared_ptr<SingularSsoTokenStore> tokenStore_;
  FlowTrackingPtr tracking_;
  std::shared_ptr<AuthenticationFlow> flow_;
  std::shared_ptr<sdk::MigrationFlow> migrationFlow_;
};

}  // namespace sdk
