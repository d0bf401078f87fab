#include "sdk/services/identity/identity_client.h"

#include "sdk/core/time_util.h"
#include "sdk/core/unknown_keys.h"
#include "sdk/services/envelope.h"
#include "sdk/services/identity/private_address.h"

namespace sdk {

using base::Value;
using enum IdentityServiceErrorCategory;

namespace {

using IdentityLog = Log<IdentityService>;

// If a category has several codes, the first is used for writing.
constexpr IdentityErrorCode kErrors[] = {
    {"qis.request.invalidAppId", InvalidAppId},
    {"qis.auth.malformed", AuthMalformed},
    {"qis.auth.extLoginNotAttached", ExternalLoginNotAttached},
    {"qis.auth.accountSecure", Secure},
    {"qis.auth.invalidExtToken", InvalidExtToken},
    {"qis.auth.codeInvalid", InvalidAuthCode},
    {"qis.account.accountNotFound", NotFound},
    {"qis.auth.accountInactive", Inactive},
    {"qis.account.extLoginAttachedToDifferentAccount", ExtLoginAttachedToDifferentAccount},
    {"v6.account.extLogin.attached.to.other.account", ExtLoginAttachedToDifferentAccount},
    {"qis.account.sameProviderExtLoginAlreadyAttached", AuthMethodAlreadyAttached},
    {"qis.userAccount.facebookAlreadyAttached", AuthMethodAlreadyAttached},
    {"qis.server.internalError", ServerInternal},
    {"qis.request.malformed", MalformedRequest},
    {"qis.auth.securityChallenge", SecurityChallenge},
    {"qis.qua.loginAttachedToDifferentUserAccount", LoginAttachedToDifferentUserAccount},
    {"qis.migration.failed", MigrationFailed},
    {"qis.userAccount.invalidEmailAddress", InvalidEmailAddress},
    {"qis.auth.invalidToken", InvalidAuthToken},
    {"qis.qua.exists", AccountAlreadyExists},
    {"qis.userAccount.emailUpdateRequestExpired", EmailUpdateRequestExpired},
    {"qis.auth.invalidCaptcha", InvalidCaptcha},
    {"qis.request.denied", RequestDenied},
    {"qis.auth.invalidAccountCredentials", InvalidInstallCredentials},
    {"qis.server.externalServiceFailure", ExternalServiceFailure}};

struct CategoryText {
  static Value Write(IdentityServiceErrorCategory category) {
    for (const IdentityErrorCode& row : kErrors) {
      if (row.category == category) return row.code;
    }
    return "unknown";
  }
  static void Read(const Value& json, IdentityServiceErrorCategory& category) {
    for (const IdentityErrorCode& row : kErrors) {
      if (json.asText() == row.code) category = row.category;
    }
    if (category == Unknown) IdentityLog::Warn("Unknown IdentityServiceError type: {0}", json.asText());
  }
};
struct DetailText {
  static Value Write(const base::OptText& detail) { return detail; }
  static void Read(const Value& json, base::OptText& detail) {
    detail = json.isText() ? std::string(json.asText()) : JsonText(json);
  }
};

// Requests contain passwords, codes and tokens, so without encryption they may only go to this machine.
constexpr const char* kInsecureAddress =
    "The services' address must begin with https://, or with http:// on this computer.";
bool mayReceiveSecrets(const ServiceClientBase& client) {
  const auto settings = client.Settings();
  return settings && IsEncryptedOrLocal(settings->QorvaneServiceUrl);
}

Value listOf(const AdvertisementIds& ids) {
  Value list = Value::list();
  for (const auto& [kind, id] : ids)
    list.asList().push_back(Value::map({{"type", IdentityServiceUtils::ToServiceString(kind)}, {"id", id}}));
  return list;
}

// Throws if the response lacks the account.
template <class T>
T account(const Value& data) {
  auto read = FromJson<T>(data);
  if (!read || !read->GameAccount || !read->QisToken || read->QisToken->Token.empty())
    throw base::BadFormat("The response has no account.");
  return std::move(*read);
}
template <class T>
T requiredRecord(const Value& data) {
  auto read = FromJson<T>(data);
  if (!read) throw base::BadFormat("The response has no data.");
  return std::move(*read);
}
void logUnknown(const Value& data, std::string_view knownKey, const char* record) {
  if (data.isMap()) LogUnknownKeys<IdentityService>(data, record, {knownKey});
}
auto flag(const char* name, const char* record) {
  return [name, record](const Value& data) {
    logUnknown(data, name, record);
    const Value& value = data[name];
    return !value.isNull() && value.asBool();
  };
}

}  // namespace

std::span<const IdentityErrorCode> IdentityErrorCodes() { return kErrors; }

std::string IdentityServiceError::ToString() const { return JsonText(ToJson(*this)); }

IdentityService::Operation IdentityService::newRequest(WebMethod method, const char* path) const {
  Operation operation(client_, method, "qis/v2/app/{app}/{}", RawPathPart{path});
  if (client_) operation.Needs(mayReceiveSecrets(*client_), kInsecureAddress);
  return operation;
}

template <class F>
auto IdentityService::readResponse(const Operation& operation, F read) {
  IdentityLog::Trace("Service Call Url : {0}, Method : {1}, Payload : {2}", operation.Path(),
                     base::nameOf(operation.Method()), operation.LogText());
  const auto makeError = [](CallFailure failure, std::string text) {
    if (failure == CallFailure::Refused) return IdentityServiceError{1, PreconditionFailure, std::move(text), {}};
    return IdentityServiceError{0, failure == CallFailure::NoResponse ? NoConnection : Unknown, std::move(text), {}};
  };
  return ReadEnvelope<IdentityServiceError>(operation, std::move(read), makeError, MissingData::IsError);
}

namespace {

// Adds the members that most requests share.
template <class O>
O& fill(O&& operation, const LoginRequest& request) {
  operation.With("login", request.Login)
      .With("security_challenge_login", request.Security)
      .With("locale", request.Locale)
      .With("marketing_opt_in", request.MarketingOptIn);
  if (request.AdvertisementIdentifiers) operation.With("adv_metadata", listOf(*request.AdvertisementIdentifiers));
  return operation;
}

}  // namespace

Task<IdentityResult<AccountCreated>> IdentityService::Create(LoginRequest request) {
  return readResponse(fill(newRequest(WebMethod::Post, "account/create").WithoutSession(), request)
                          .With("custom_attributes", request.CustomAttributes),
                      account<AccountCreated>);
}

Task<IdentityResult<AccountCreated>> IdentityService::Recover(LoginRequest request) {
  return readResponse(
      fill(newRequest(WebMethod::Post, "account/recover").WithoutSession().Needs(request.Login, "loginCredentials"),
           request)
          .With("custom_attributes", request.CustomAttributes),
      account<AccountCreated>);
}

Task<IdentityResult<AccountUpdated>> IdentityService::Attach(InstallCredentials install, LoginRequest request) {
  request.AdvertisementIdentifiers.reset();
  return readResponse(
      fill(newRequest(WebMethod::Put, "account/attach").NeedsPlayer().Needs(request.Login, "loginCredentials"), request)
          .With("install_credentials", install)
          .With("custom_attributes", request.CustomAttributes),
      account<AccountUpdated>);
}

Task<IdentityResult<AccountUpdated>> IdentityService::RefreshToken(InstallCredentials install, std::string token,
                                                                   std::optional<SecurityLoginCredentials> security,
                                                                   base::OptText ssoToken,
                                                                   std::optional<CustomAttributes> attributes) {
  return readResponse(newRequest(WebMethod::Post, "token/refresh")
                          .WithoutSession()
                          .With("install_credentials", install)
                          .With("security_challenge_login", security)
                          .With("sso_token", ssoToken)
                          .With("token", token)
                          .With("custom_attributes", attributes),
                      account<AccountUpdated>);
}

Task<IdentityResult<AccountImpersonated>> IdentityService::Impersonate(Pid playerId) {
  Operation operation(client_, WebMethod::Post, "qis/v1/token/impersonate");
  const auto settings = client_ ? client_->Settings() : nullptr;
  if (client_) operation.Needs(mayReceiveSecrets(*client_), kInsecureAddress);
  operation.With("app_id", settings ? settings->QorvaneAppId : base::OptText()).With("qid", playerId);
  return readResponse(operation, [](const Value& data) {
    const Value &account = data["account"], &token = data["token"];
    AccountImpersonated result;
    result.GameAccount.Active = true;
    result.GameAccount.Logins.emplace();
    result.GameAccount.AppId = static_cast<int32_t>(CollectionsUtil::GetNullableInt(account, "app_id").value_or(0));
    if (const Value& id = account["id"]; id.isText() || id.isNumber())
      result.GameAccount.PlayerId = id.isText() ? Pid(id.asText()) : Pid(id.asInt());
    const Value& expires = token["expires_at"];
    int64_t seconds = expires.isNumber() ? detail::ClampedWholeNumber(expires, 0, INT64_MAX) : 0;
    if (expires.isText() && !detail::ParseWholeNumber(expires, seconds)) seconds = 0;
    result.Token.Token = token["token"].isText() ? std::string(token["token"].asText()) : "";
    result.Token.ExpiresAt = TimeUtil::TimestampToDateTime(static_cast<double>(seconds));
    result.Token.IssuedAt = TimeUtil::TimestampToDateTime(static_cast<double>(seconds) - 7200);
    return result;
  });
}

Task<IdentityResult<VerificationMethod>> IdentityService::RequestAuthCode(LoginCredentials login, base::OptText locale,
                                                                          std::optional<AuthContext> context) {
  return readResponse(newRequest(WebMethod::Post, "auth_code/request")
                          .WithoutSession()
                          .With("login", login)
                          .With("locale", locale)
                          .With("context", context),
                      [](const Value& data) {
                        logUnknown(data, "method", "RequestAuthCode response");
                        const Value& method = data["method"];
                        return method.isNull() ? VerificationMethod::Code
                                               : IdentityServiceUtils::StringToVerificationMethod(method.asText());
                      });
}

Task<IdentityResult<AccountInfo>> IdentityService::Info(LoginCredentials login,
                                                        std::optional<CustomAttributes> attributes) {
  return readResponse(newRequest(WebMethod::Put, "account/info")
                          .WithoutSession()
                          .With("login", login)
                          .With("custom_attributes", attributes),
                      requiredRecord<AccountInfo>);
}

Task<IdentityResult<bool>> IdentityService::UserAccountExists(LoginCredentials login) {
  return readResponse(newRequest(WebMethod::Put, "user_account/exists").WithoutSession().With("login", login),
                      flag("user_account_exists", "UserAccountExists"));
}

Task<IdentityResult<bool>> IdentityService::GameAccountExists(LoginCredentials login) {
  return readResponse(newRequest(WebMethod::Put, "account/game_account/exists").WithoutSession().With("login", login),
                      flag("game_account_exists", "GameAccountExists response"));
}

Task<IdentityResult<IdentityService::GameAccounts>> IdentityService::GameAccountsFromLoginCredentials(
    std::vector<LoginCredentials> logins) {
  Value loginList = Value::list();
  for (const LoginCredentials& login : logins) {  // without their secrets
    loginList.asList().push_back(
        Value::map({{"type", IdentityServiceUtils::ToServiceString(login.Type)}, {"id", login.Identifier}}));
  }
  return readResponse(newRequest(WebMethod::Post, "accounts")
                          .NeedsPlayerOrApp()
                          .Needs(logins, "loginCredentials")
                          .With("logins", loginList),
                      [logins](const Value& data) {
                        GameAccounts accounts;
                        size_t next = 0;  // the response has the order of the request
                        for (const Value& item : data.asList())
                          accounts.set(logins.at(next++), FromJson<GameAccount>(item));
                        return accounts;
                      });
}

Task<Result<IdentityServiceError>> IdentityService::UpdateEmail(LoginCredentials newLogin, InstallCredentials install) {
  const auto updateTask = readResponse(newRequest(WebMethod::Put, "user_account/email/update")
                                           .NeedsPlayer()
                                           .With("login", newLogin)
                                           .With("install_credentials", install),
                                       [](const Value& data) {
                                         if (!data.isNull()) throw base::BadFormat("The response should be empty.");
                                         return true;
                                       });
  const auto result = co_await updateTask.inlined();
  co_return result.IsSuccessful() ? Result<IdentityServiceError>::Success()
                                  : Result<IdentityServiceError>::Error(result.ErrorInfo());
}

Task<IdentityResult<AccountUpdated>> IdentityService::ConfirmUpdateEmail(LoginCredentials login,
                                                                         InstallCredentials install,
                                                                         std::optional<CustomAttributes> attributes) {
  return readResponse(newRequest(WebMethod::Post, "user_account/email/confirm_update")
                          .NeedsPlayer()
                          .With("login", login)
                          .With("install_credentials", install)
                          .With("custom_attributes", attributes),
                      account<AccountUpdated>);
}

Task<IdentityResult<AccountCreated>> IdentityService::Migrate(
    LoginRequest request, std::optional<std::vector<LoginCredentials>> externalLogins,
    bool partialFacebookMigrationEnabled) {
  Operation operation = newRequest(WebMethod::Post, "migrate").Needs(request.Login, "loginCredentials");
  operation.With("auth_login", request.Login).With("locale", request.Locale);
  if (externalLogins) {
    Value list = Value::list();
    for (const LoginCredentials& login : *externalLogins) {
      list.asList().push_back(
          Value::map({{"type", IdentityServiceUtils::ToServiceString(login.Type)}, {"secret", login.Secret}}));
    }
    operation.With("external_logins", list);
  }
  return readResponse(operation.With("partial_facebook_migration_enabled", partialFacebookMigrationEnabled)
                          .With("security_challenge_login", request.Security)
                          .With("custom_attributes", request.CustomAttributes),
                      account<AccountCreated>);
}

Task<IdentityResult<FolioAccount>> IdentityService::RollbackQISToFolio(std::string qisToken, base::OptText password) {
  return readResponse(newRequest(WebMethod::Post, "rollback")
                          .Needs(qisToken, "qisToken")
                          .With("token", qisToken)
                          .With("password", Value(password)),
                      requiredRecord<FolioAccount>);
}

Task<IdentityResult<AccountCreated>> IdentityService::RecoverAndMigrate(LoginRequest request) {
  return readResponse(newRequest(WebMethod::Post, "recoverAndMigrate")
                          .Needs(request.Login, "loginCredentials")
                          .With("login", request.Login)
                          .With("locale", request.Locale)
                          .With("security_challenge_login", request.Security)
                          .With("custom_attributes", request.CustomAttributes),
                      account<AccountCreated>);
}

}  // namespace sdk

CITY_TABLE_OF(sdk, IdentityServiceError, JsonField<&T::Code>("code").mark(kWriteNull),
              JsonField<&T::Category, CategoryText>("category"), JsonField<&T::Message>("message").mark(kWriteNull),
              JsonField<&T::Detail, DetailText>("detail").mark(kWriteNull));
