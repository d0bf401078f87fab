// An account that was used on this device, with everything needed to open it again.
#pragma once

#include "sdk/services/identity/records.h"

namespace sdk {

struct AccountDetails {
  std::optional<sdk::InstallCredentials> InstallCredentials;
  std::optional<sdk::GameAccount> GameAccount;
  std::optional<sdk::QisToken> QisToken;
  std::optional<sdk::UserAccount> UserAccount;
  std::optional<sdk::SsoToken> SsoToken;
  base::Value Metadata;  // custom data of the game

  // Only the install credentials lead to this player: if they are lost, so is the city.
  bool IsAnonymous() const { return (!GameAccount->Logins || GameAccount->Logins->empty()) && !UserAccount; }
  // Whether a login can find this player again. An unverified email address does not count: it may be mistyped, and a
  // stranger would get the code.
  bool CanBeRecovered() const {
    if (!UserAccount) return !IsAnonymous();
    return !UserAccount->Email || UserAccount->Email->Verified || UserAccount->Facebook || UserAccount->Siwa;
  }
  bool IsComplete() const { return InstallCredentials && GameAccount && QisToken; }

  static AccountDetails From(const AccountCreated& created, const AccountDetails* existing);
  static AccountDetails From(const AccountUpdated& updated, const AccountDetails& existing);
  static AccountDetails From(const AccountImpersonated& impersonated);

  std::string ToString() const;  // without secrets
  friend bool operator==(const AccountDetails&, const AccountDetails&) = default;
};

}  // namespace sdk

template <>
struct base::Fields<sdk::AccountDetails> {
  static constexpr bool confidential = true;
  struct Table;
  static const std::span<const base::Entry> list;
};
