// The client of the identity service: one request for each operation, without caching or retries.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/identity/identity_service.h"
#include "sdk/services/package.h"

namespace sdk {

class IdentityService final : public IdentityServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Identity.IdentityService";
  explicit IdentityService(ServiceClientPtr client) : client_(std::move(client)) {}

  Task<IdentityResult<AccountCreated>> Create(LoginRequest request) override;
  Task<IdentityResult<AccountCreated>> Recover(LoginRequest request) override;
  Task<IdentityResult<AccountUpdated>> Attach(InstallCredentials install, LoginRequest request) override;
  Task<IdentityResult<AccountUpdated>> RefreshToken(InstallCredentials install, std::string token,
                                                    std::optional<SecurityLoginCredentials> security,
                                                    base::OptText ssoToken,
                                                    std::optional<CustomAttributes> attributes) override;
  Task<IdentityResult<AccountImpersonated>> Impersonate(Pid playerId) override;
  Task<IdentityResult<VerificationMethod>> RequestAuthCode(LoginCredentials login, base::OptText locale,
                                                           std::optional<AuthContext> context) override;
  Task<IdentityResult<AccountInfo>> Info(LoginCredentials login, std::optional<CustomAttributes> attributes) override;
  Task<IdentityResult<bool>> UserAccountExists(LoginCredentials login) override;
  Task<IdentityResult<bool>> GameAccountExists(LoginCredentials login) override;
  Task<IdentityResult<GameAccounts>> GameAccountsFromLoginCredentials(std::vector<LoginCredentials> logins) override;
  Task<Result<IdentityServiceError>> UpdateEmail(LoginCredentials newLogin, InstallCredentials install) override;
  Task<IdentityResult<AccountUpdated>> ConfirmUpdateEmail(LoginCredentials login, InstallCredentials install,
                                                          std::optional<CustomAttributes> attributes) override;
  Task<IdentityResult<AccountCreated>> Migrate(LoginRequest request,
                                               std::optional<std::vector<LoginCredentials>> externalLogins,
                                               bool partialFacebookMigrationEnabled) override;
  Task<IdentityResult<FolioAccount>> RollbackQISToFolio(std::string qisToken, base::OptText password) override;
  Task<IdentityResult<AccountCreated>> RecoverAndMigrate(LoginRequest request) override;

 private:
  using Operation = ServiceOperation<IdentityServiceError>;
  Operation newRequest(WebMethod method, const char* path) const;
  template <class F>
  static auto readResponse(const Operation& operation, F read);

  const ServiceClientPtr client_;
};

using IdentityPackageBase = ServicePackageBase<IdentityServiceBase>;
using IdentityPackage = ServicePackage<IdentityServiceBase, IdentityService>;

}  // namespace sdk
