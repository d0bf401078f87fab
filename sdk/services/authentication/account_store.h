// All accounts that were ever used on this device, until they are left.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/services/authentication/account_details.h"

namespace sdk {

class AccountStoreBase {
 public:
  virtual ~AccountStoreBase() = default;
  virtual std::optional<AccountDetails> GetLastUsedAccount() = 0;  // that can be opened again
  virtual std::vector<AccountDetails> GetAccounts() = 0;           // as first saved
  virtual void Save(const AccountDetails& account) = 0;            // in place of an older state of it
  virtual void Delete(int64_t deviceId) = 0;
  virtual void DeleteAll() = 0;
  virtual void Dispose() = 0;
};

// In the preferences, and a second time in a file of their own: these few bytes are a guest's only key to his city, and
// the preferences may be damaged or wiped.
class AccountStorePreferences final : public AccountStoreBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.AccountStorePreferences";
  static constexpr const char* DefaultPreferencesKey = "qorvane_accounts_v2";

  // `copyPath`: the file; without one there is no second copy.
  AccountStorePreferences(PreferencesBase& preferences, const std::string& appId, std::string copyPath = {},
                          const std::string& prefix = DefaultPreferencesKey);

  std::optional<AccountDetails> GetLastUsedAccount() override;
  std::vector<AccountDetails> GetAccounts() override;
  void Save(const AccountDetails& account) override;
  void Delete(int64_t deviceId) override;
  void DeleteAll() override;
  void Dispose() override { disposed_ = true; }

 private:
  std::string copied() const;
  void keep(const std::vector<AccountDetails>& accounts);
  void keepCopy(const std::string& text) const;

  PreferencesBase& preferences_;
  const std::string key_, copyPath_;
  bool disposed_ = false;
};

}  // namespace sdk
