/*
 * Builds account details from the outcome of a login step and defines their JSON form and log
 * texts. The From overloads differ in what they keep of an existing account: creation and update
 * carry over its metadata, while impersonation takes nothing from it.
 */
#include "sdk/services/authentication/account_details.h"

#include "sdk/services/authentication/login_results.h"

namespace sdk {

AccountDetails AccountDetails::From(const AccountCreated& created, const AccountDetails* existing) {
  AccountDetails account;
  account.InstallCredentials = created.InstallCredentials;
  // New credentials win over existing ones. If neither are there, an empty set is created, so the
  // result has credentials in every case.
  if (!account.InstallCredentials && existing) account.InstallCredentials = existing->InstallCredentials;
  if (!account.InstallCredentials) account.InstallCredentials.emplace();
  account.GameAccount = created.GameAccount;
  account.QisToken = created.QisToken;
  account.UserAccount = created.UserAccount;
  account.SsoToken = created.SsoToken;
  account.Metadata = existing ? existing->Metadata : base::Value::map();
  return account;
}

AccountDetails AccountDetails::From(const AccountUpdated& updated, const AccountDetails& existing) {
  // The values are matched by position, so their order must follow the declaration of the members.
  return {existing.InstallCredentials, updated.GameAccount, updated.QisToken,
          updated.UserAccount,         updated.SsoToken,    existing.Metadata};
}

AccountDetails AccountDetails::From(const AccountImpersonated& impersonated) {
  AccountDetails account;
  // Empty credentials, as the impersonated account comes without any for this install.
  account.InstallCredentials.emplace();
  account.GameAccount = impersonated.GameAccount;
  account.QisToken = impersonated.Token;
  return account;
}

std::string AccountDetails::ToString() const { return LogText(*this); }

std::string LoginErrorInfo::ToString() const {
  return "LoginError: " + base::nameOf(LoginError) +
         ", LoginCredentials: " + (LoginCredentials ? LoginCredentials->ToString() : "");
}
std::string AttachConflict::ToString() const {
  return "AttachConflict: " + LoginCredentials.ToString() + ", PlayerId: " + (PlayerId ? PlayerId->ToString() : "");
}
std::string VerifyErrorInfo::ToString() const { return base::nameOf(Error) + " " + ErrMesg.value_or(""); }

}  // namespace sdk

// Null in the JSON means an empty map; missing metadata stays null.
struct MetadataForm {
  static base::Value Write(const base::Value& metadata) { return metadata; }
  static void Read(const base::Value& json, base::Value& metadata) {
    metadata = json.isNull() ? base::Value::map() : json;
  }
};
// The texts are the JSON keys, so renaming one makes JSON written earlier lose that field. The
// metadata is marked kReadsNull because MetadataForm::Read can turn a null into an empty map only
// if the null reaches it.
CITY_TABLE_OF(sdk, AccountDetails, JsonField<&T::InstallCredentials>("install_credentials"),
              JsonField<&T::GameAccount>("game_account"), JsonField<&T::QisToken>("qis_token"),
              JsonField<&T::UserAccount>("user_account"), JsonField<&T::SsoToken>("sso_token"),
              JsonField<&T::Metadata, MetadataForm>("metadata").mark(kReadsNull));
