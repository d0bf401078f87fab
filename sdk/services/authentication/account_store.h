// All accounts that were ever used on this device, until the player logs out of them.
#pragma once

#include "base/io/files.h"
#include "sdk/core/preferences.h"
#include "sdk/services/authentication/account_details.h"

namespace sdk {

class AccountStoreBase {
 public:
  virtual ~AccountStoreBase() = default;
  virtual std::optional<AccountDetails> GetLastUsedAccount() = 0;  // only one that can be opened again
  virtual std::vector<AccountDetails> GetAccounts() = 0;           // in the order of their first save
  virtual void Save(const AccountDetails& account) = 0;            // replaces its older state
  virtual void Delete(int64_t deviceId) = 0;
  virtual void DeleteAll() = 0;
  virtual void Dispose() = 0;
};

// Stores the accounts in the preferences, with a second copy in a separate file: for a guest these few bytes are the
// only way back to the city, and the preferences may be damaged or deleted.
class AccountStorePreferences final : public AccountStoreBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Authentication.AccountStorePreferences";
  static constexpr const char* DefaultPreferencesKey = "qorvane_accounts_v2";

  // `copyPath` is the file of the second copy; if empty, there is none.
  AccountStorePreferences(PreferencesBase& preferences, const std::string& appId, std::string copyPath = {},
                          const std::string& prefix = DefaultPreferencesKey);

  std::optional<AccountDetails> GetLastUsedAccount() override;
  std::vector<AccountDetails> GetAccounts() override;
  void Save(const AccountDetails& account) override;
  void Delete(int64_t deviceId) override;
  void DeleteAll() override;
  void Dispose() override { isDisposed_ = true; }

 private:
  std::string readCopy() const;
  void storeAccounts(const std::vector<AccountDetails>& accounts, base::Flush flush = base::Flush::Later);
  void writeCopy(const std::string& text, base::Flush flush) const;

  PreferencesBase& preferences_;
  const std::string key_, copyPath_;
  bool isDisposed_ = false;
};

}  // namespace sdk
