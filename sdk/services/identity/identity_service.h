// The accounts kept by the publisher's services: creates, finds, secures and opens them.
#pragma once

#include <span>

#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/services/identity/records.h"

namespace sdk {

using base::Task;

enum class IdentityServiceErrorCategory : int32_t {
  Unknown,
  PreconditionFailure,  // nothing was sent
  InvalidAppId,
  AuthMalformed,
  ExternalLoginNotAttached,
  InvalidExtToken,
  InvalidAuthToken,
  Secure,
  NotFound,
  Inactive,
  ExtLoginAttachedToDifferentAccount,
  AuthMethodAlreadyAttached,
  ServerInternal,
  MalformedRequest,
  RequestParseException,
  SecurityChallenge,
  LoginAttachedToDifferentUserAccount,
  NoConnection,
  MigrationFailed,
  InvalidEmailAddress,
  InvalidAuthCode,
  AccountAlreadyExists,
  EmailUpdateRequestExpired,
  InvalidCaptcha,
  RequestDenied,
  InvalidInstallCredentials,
  ExternalServiceFailure
};

struct IdentityServiceError {
  int32_t Code = 0;
  IdentityServiceErrorCategory Category = IdentityServiceErrorCategory::Unknown;
  base::OptText Message;
  base::OptText Detail;  // a text, or JSON whose format depends on the category
  std::string ToString() const;
  friend bool operator==(const IdentityServiceError&, const IdentityServiceError&) = default;
};
inline std::string toText(const IdentityServiceError& error) { return error.ToString(); }

// The service's code for an error.
struct IdentityErrorCode {
  const char* code;
  IdentityServiceErrorCategory category;
};
std::span<const IdentityErrorCode> IdentityErrorCodes();

template <class T>
using IdentityResult = Result<T, IdentityServiceError>;

// The data of a login request; leave out what does not apply.
struct LoginRequest {
  std::optional<sdk::LoginCredentials> Login;
  base::OptText Locale;
  std::optional<bool> MarketingOptIn;
  std::optional<AdvertisementIds> AdvertisementIdentifiers;
  std::optional<SecurityLoginCredentials> Security;  // the answer to a challenge
  std::optional<sdk::CustomAttributes> CustomAttributes;
};

class IdentityServiceBase {
 public:
  virtual ~IdentityServiceBase() = default;
  virtual Task<IdentityResult<AccountCreated>> Create(LoginRequest request) = 0;  // without a login: a guest
  virtual Task<IdentityResult<AccountCreated>> Recover(LoginRequest request) = 0;
  virtual Task<IdentityResult<AccountUpdated>> Attach(InstallCredentials install, LoginRequest request) = 0;
  virtual Task<IdentityResult<AccountUpdated>> RefreshToken(InstallCredentials install, std::string token,
                                                            std::optional<SecurityLoginCredentials> security,
                                                            base::OptText ssoToken,
                                                            std::optional<CustomAttributes> attributes) = 0;
  virtual Task<IdentityResult<AccountImpersonated>> Impersonate(Pid playerId) = 0;
  virtual Task<IdentityResult<VerificationMethod>> RequestAuthCode(LoginCredentials login, base::OptText locale,
                                                                   std::optional<AuthContext> context) = 0;
  virtual Task<IdentityResult<AccountInfo>> Info(LoginCredentials login,
                                                 std::optional<CustomAttributes> attributes) = 0;
  virtual Task<IdentityResult<bool>> UserAccountExists(LoginCredentials login) = 0;
  virtual Task<IdentityResult<bool>> GameAccountExists(LoginCredentials login) = 0;
  using GameAccounts = base::OrderedMap<LoginCredentials, std::optional<GameAccount>>;
  virtual Task<IdentityResult<GameAccounts>> GameAccountsFromLoginCredentials(std::vector<LoginCredentials> logins) = 0;
  virtual Task<Result<IdentityServiceError>> UpdateEmail(LoginCredentials newLogin, InstallCredentials install) = 0;
  virtual Task<IdentityResult<AccountUpdated>> ConfirmUpdateEmail(LoginCredentials login, InstallCredentials install,
                                                                  std::optional<CustomAttributes> attributes) = 0;
  // These convert from and to the publisher's older accounts.
  virtual Task<IdentityResult<AccountCreated>> Migrate(LoginRequest request,
                                                       std::optional<std::vector<LoginCredentials>> externalLogins,
                                                       bool partialFacebookMigrationEnabled) = 0;
  virtual Task<IdentityResult<FolioAccount>> RollbackQISToFolio(std::string qisToken, base::OptText password) = 0;
  virtual Task<IdentityResult<AccountCreated>> RecoverAndMigrate(LoginRequest request) = 0;
};

}  // namespace sdk

template <>
struct base::Names<sdk::IdentityServiceErrorCategory> {
  using enum sdk::IdentityServiceErrorCategory;
  static constexpr EnumName list[] = {{"Unknown", Unknown},
                                      {"PreconditionFailure", PreconditionFailure},
                                      {"InvalidAppId", InvalidAppId},
                                      {"AuthMalformed", AuthMalformed},
                                      {"ExternalLoginNotAttached", ExternalLoginNotAttached},
                                      {"InvalidExtToken", InvalidExtToken},
                                      {"InvalidAuthToken", InvalidAuthToken},
                                      {"Secure", Secure},
                                      {"NotFound", NotFound},
                                      {"Inactive", Inactive},
                                      {"ExtLoginAttachedToDifferentAccount", ExtLoginAttachedToDifferentAccount},
                                      {"AuthMethodAlreadyAttached", AuthMethodAlreadyAttached},
                                      {"ServerInternal", ServerInternal},
                                      {"MalformedRequest", MalformedRequest},
                                      {"RequestParseException", RequestParseException},
                                      {"SecurityChallenge", SecurityChallenge},
                                      {"LoginAttachedToDifferentUserAccount", LoginAttachedToDifferentUserAccount},
                                      {"NoConnection", NoConnection},
                                      {"MigrationFailed", MigrationFailed},
                                      {"InvalidEmailAddress", InvalidEmailAddress},
                                      {"InvalidAuthCode", InvalidAuthCode},
                                      {"AccountAlreadyExists", AccountAlreadyExists},
                                      {"EmailUpdateRequestExpired", EmailUpdateRequestExpired},
                                      {"InvalidCaptcha", InvalidCaptcha},
                                      {"RequestDenied", RequestDenied},
                                      {"InvalidInstallCredentials", InvalidInstallCredentials},
                                      {"ExternalServiceFailure", ExternalServiceFailure}};
};
CITY_FIELDS_OF(sdk, IdentityServiceError);
