#include "sdk/services/authentication/account_store.h"

#include "sdk/core/json_reader.h"
#include "sdk/core/preconditions.h"

namespace sdk {

using base::Value;

namespace {

using StoreLog = Log<AccountStorePreferences>;

struct Reading {
  std::vector<AccountDetails> accounts;
  bool isDamaged = false;
};

// Reads all undamaged accounts in the text.
Reading read(const std::string& text) {
  Reading reading;
  if (text.empty()) return reading;
  try {
    JsonReader reader(text);
    if (!reader.ReadArrayStart()) return reading;
    for (bool hasMore = reader.ReadArrayInitial(); hasMore; hasMore = reader.ReadArrayNext()) {
      const Value element = reader.ReadObject(true);
      try {
        if (auto account = FromJson<AccountDetails>(element)) reading.accounts.push_back(std::move(*account));
      } catch (const base::Error& error) {
        reading.isDamaged = true;
        StoreLog::Error("An account of this device cannot be read: {0}", error.message());
      }
    }
  } catch (const base::Error& error) {
    reading.isDamaged = true;
    StoreLog::Error("The accounts of this device are damaged: {0}", error.name());
  }
  return reading;
}

bool isForDevice(const AccountDetails& account, int64_t deviceId) {
  return account.InstallCredentials && account.InstallCredentials->Identifier == deviceId;
}

}  // namespace

AccountStorePreferences::AccountStorePreferences(PreferencesBase& preferences, const std::string& appId,
                                                 std::string copyPath, const std::string& prefix)
    : preferences_(preferences), key_(prefix + "_" + appId), copyPath_(std::move(copyPath)) {
  Preconditions::NotNullOrEmpty(appId, "appId");
  Preconditions::NotNullOrEmpty(prefix, "preferencesKey");
}

std::string AccountStorePreferences::readCopy() const {
  try {
    return !copyPath_.empty() && base::fileExists(copyPath_) ? base::readFile(copyPath_) : "";
  } catch (const base::Error& error) {
    StoreLog::Error("The second copy of this device's accounts cannot be read: {0}", error.message());
    return "";
  }
}

std::vector<AccountDetails> AccountStorePreferences::GetAccounts() {
  if (!Preconditions::False(isDisposed_, "isDisposed")) return {};
  const std::string text = preferences_.HasKey(key_) ? preferences_.GetString(key_) : "";
  Reading firstCopy = read(text);
  const auto hasCompleteAccount = [](const Reading& reading) {
    return std::any_of(reading.accounts.begin(), reading.accounts.end(), std::mem_fn(&AccountDetails::IsComplete));
  };
  if (!firstCopy.isDamaged && !text.empty() && (firstCopy.accounts.empty() || hasCompleteAccount(firstCopy)))
    return std::move(firstCopy.accounts);
  if (firstCopy.isDamaged) {  // kept for a later repair
    preferences_.SetString(key_ + "_damaged", text);
    preferences_.Save();
  }
  Reading copy = read(readCopy());
  if (copy.accounts.size() < firstCopy.accounts.size() && !(hasCompleteAccount(copy) && !hasCompleteAccount(firstCopy)))
    return std::move(firstCopy.accounts);
  if (!copy.accounts.empty()) StoreLog::Warn("The accounts of this device were taken from their second copy.");
  return std::move(copy.accounts);
}

std::optional<AccountDetails> AccountStorePreferences::GetLastUsedAccount() {
  // Issue times are not reliable: the services' clock may be set back, and two logins may share a second.
  const int64_t lastUsedId = preferences_.HasKey(key_ + "_last") ? preferences_.GetLong(key_ + "_last") : 0;
  std::optional<AccountDetails> last;
  for (AccountDetails& account : GetAccounts()) {
    if (!account.IsComplete()) continue;  // incomplete: it cannot be opened, but stays stored
    if (lastUsedId != 0 && isForDevice(account, lastUsedId)) return account;
    // A player who has only put off verifying an address can also return by that address. A guest cannot.
    const auto rank = [](const AccountDetails& a) {
      return std::pair(!a.UserAccount || a.CanBeRecovered(), a.QisToken->IssuedAt);
    };
    if (!last || rank(account) > rank(*last)) last = std::move(account);
  }
  return last;
}

void AccountStorePreferences::Save(const AccountDetails& account) {
  MultiPreconditions checks;
  checks.NotNullStruct(account.InstallCredentials, "accountToSave");
  checks.False(isDisposed_, "isDisposed");
  if (!checks.IsSuccessful()) return;
  std::vector<AccountDetails> accounts = GetAccounts();
  const auto found = std::find_if(accounts.begin(), accounts.end(), [&](const AccountDetails& entry) {
    return isForDevice(entry, account.InstallCredentials->Identifier);
  });
  const bool isNew = found == accounts.end();
  if (isNew) {
    accounts.push_back(account);
  } else {
    *found = account;
  }
  preferences_.SetLong(key_ + "_last", account.InstallCredentials->Identifier);
  storeAccounts(accounts, isNew ? base::Flush::Later : base::Flush::Never);  // most changes are only new tokens
}

void AccountStorePreferences::Delete(int64_t deviceId) {
  if (!Preconditions::False(isDisposed_, "isDisposed")) return;
  std::vector<AccountDetails> accounts = GetAccounts();
  std::erase_if(accounts, [&](const AccountDetails& account) { return isForDevice(account, deviceId); });
  storeAccounts(accounts);
}

void AccountStorePreferences::DeleteAll() {
  if (!Preconditions::False(isDisposed_, "isDisposed")) return;
  writeCopy("[]", base::Flush::Now);
  preferences_.DeleteKey(key_);
  preferences_.Save();
}

// Writes the copy first: if the two differ, the newer version must not be the one that gets lost.
void AccountStorePreferences::storeAccounts(const std::vector<AccountDetails>& accounts, base::Flush flush) {
  const std::string text = JsonText(ToJson(accounts));
  // After a player has deleted their account, only the copy still holds those of the others.
  const bool isOnlyCopy = !preferences_.HasKey(key_) && !read(readCopy()).accounts.empty();
  writeCopy(text, isOnlyCopy ? base::Flush::Now : flush);
  preferences_.SetString(key_, text);
  preferences_.Save();
}

void AccountStorePreferences::writeCopy(const std::string& text, base::Flush flush) const {
  if (copyPath_.empty()) return;
  try {
    base::makeFolder(std::string(base::folderOf(copyPath_)));
    base::replaceFile(copyPath_, text, flush, base::ReadableBy::Owner);
  } catch (const base::Error& error) {
    StoreLog::Error("The second copy of this device's accounts cannot be written: {0}", error.message());
  }
}

}  // namespace sdk
