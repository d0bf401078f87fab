/*
 * Decides which account may log in for the city saved in `folder_`, and keeps that account's key
 * in a sealed file beside the save. The state lies in files, including two marks: one for a city
 * that is to be left, one for a city that still waits for a new account. A restart therefore
 * continues where the last run stopped. `FinishStartOver` acts on the first mark, `PrepareLogin`
 * brings the login's account store in line with the key, and `AssignTo` writes the key once an
 * account is known. Disk errors are logged here and not passed on.
 */
#include "game/account/city_account.h"

#include "base/data/json.h"
#include "base/io/files.h"
#include "base/io/sealed_file.h"
#include "game/transactions/processor/player_save.h"
#include "game/transactions/saving/flushed_copy.h"
#include "sdk/core/record_json.h"
#include "sdk/services/authentication/account_store.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using CityAccountLog = sdk::Log<CityAccount>;

namespace {
constexpr const char *kLeavingMark = "left", *kNewcomerMark = "newcomer";
constexpr const char *kKeyFile = "account.key", *kKeySecondCopy = "account.key.twin";

base::SealedFile fileAt(const std::string& path) { return {path, "account", base::ReadableBy::Owner}; }

bool isSameAccount(const sdk::AccountDetails& a, const sdk::AccountDetails& b) {
  return a.InstallCredentials == b.InstallCredentials;  // not the player id, as new services reuse the numbers
}
}  // namespace

std::string CityAccount::keyFile() const { return base::joinPath(folder_, kKeyFile); }
std::string CityAccount::newcomerMark() const { return base::joinPath(folder_, kNewcomerMark); }

bool CityAccount::HasSyncedCity() const {
  return !folder_.empty() && base::fileExists(base::joinPath(folder_, "LastSyncedBlob.json"));
}

// A missing, unreadable or incomplete key all give no account. Callers use `GameAccount` and
// `InstallCredentials` of the result without checking them, so they rely on the `IsComplete` test.
std::optional<sdk::AccountDetails> CityAccount::storedAccount() const {
  try {
    const auto stored = fileAt(keyFile()).read();
    auto account = stored ? sdk::FromJson<sdk::AccountDetails>(base::parseJson(stored->content)) : std::nullopt;
    if (account && account->IsComplete()) return account;
  } catch (const base::Error& error) {
    CityAccountLog::Error(error, "The key to the city's account cannot be read.");
  }
  return std::nullopt;
}

// A player who can log in again needs no key here, and the next player of this device must not find one.
void CityAccount::dropKey(const sdk::AccountDetails& cityAccount) const {
  fileAt(keyFile()).remove();
  accounts_.Delete(cityAccount.InstallCredentials->Identifier);
}

// The key goes to the folder for the replaced save, so that an account that no login can restore
// stays with its city.
void CityAccount::setKeyAside() const {
  try {
    const std::string replacedFolder = ReplacedFolder(folder_, PlayerSave::FileNames());
    base::makeFolder(replacedFolder);
    for (const char* key : {kKeyFile, kKeySecondCopy}) {
      const std::string path = base::joinPath(folder_, key);
      if (base::fileExists(path)) base::moveFile(path, base::joinPath(replacedFolder, key));
    }
  } catch (const base::Error& error) {
    CityAccountLog::Error(error, "The key to the city's account cannot be set aside.");
  }
}

void CityAccount::ScheduleStartOver(bool keepsAccount) const {
  try {
    // The content carries the choice to the next start: "account" keeps the current account, an
    // empty mark asks for a new one.
    base::replaceFile(base::joinPath(folder_, kLeavingMark), keepsAccount ? "account" : "");
  } catch (const base::IoError& error) {  // the player keeps the city, and can choose again
    CityAccountLog::Error(error, "The city cannot be left at the moment.");
  }
}

void CityAccount::FinishStartOver() const {
  const std::string markPath = base::joinPath(folder_, kLeavingMark), newcomerPath = newcomerMark();
  if (folder_.empty() || !base::fileExists(markPath)) return;
  const bool wantsAccount = base::readFile(markPath).empty();
  std::vector<std::string> names = PlayerSave::FileNames();
  const auto cityAccount = storedAccount();
  const bool isProved = cityAccount && cityAccount->CanBeRecovered();
  // An account that cannot be recovered has no other way back, so its key files move away together
  // with the city. Otherwise the key is dropped below.
  if (!isProved) names.insert(names.end(), {kKeyFile, kKeySecondCopy});
  try {
    MoveAside(folder_, names);
    if (isProved) dropKey(*cityAccount);
    base::removeFile(base::joinPath(folder_, FlushedCopy::kFileName));
    // Renaming turns one mark into the other in a single step, so there is no moment at which both
    // are missing.
    if (wantsAccount) return base::moveFile(markPath, newcomerPath);  // needs no space on the disk
    // The leaving mark goes last: if the game ends before that, the next start goes through these
    // steps again.
    base::removeFile(newcomerPath);
    base::removeFile(markPath);
  } catch (const base::IoError& error) {
    CityAccountLog::Error(error, "The city cannot be set aside at the moment.");
    // If nothing has been moved yet, the player keeps the city, and can choose again.
    if (base::fileExists(base::joinPath(folder_, PlayerSave::FileNames().front()))) base::removeFile(markPath);
  }
}

void CityAccount::RequireNewAccount() const {
  if (folder_.empty()) return;
  try {
    base::makeFolder(folder_);
    base::replaceFile(newcomerMark(), "");
  } catch (const base::IoError& error) {
    CityAccountLog::Error(error, "The next start may log in with an earlier account.");
  }
}

bool CityAccount::NeedsNewAccount() const {
  // A city that the services have stored already has its account, so it overrules a leftover mark.
  return !folder_.empty() && base::fileExists(newcomerMark()) && !HasSyncedCity();
}

bool CityAccount::PrepareLogin() const {
  if (!HasSyncedCity()) return true;
  const auto lastUsed = accounts_.GetLastUsedAccount();
  const auto cityAccount = storedAccount();
  // The game may have ended in the middle of a move to another city. Its key must not wait here for the next guest.
  for (const sdk::AccountDetails& other : cityAccount ? accounts_.GetAccounts() : std::vector<sdk::AccountDetails>()) {
    // Only accounts that a login can restore are deleted, and only those of other players. The
    // rest stay, as deleting them could lose them for good.
    if (other.IsComplete() && other.CanBeRecovered() &&
        other.GameAccount->PlayerId != cityAccount->GameAccount->PlayerId)
      accounts_.Delete(other.InstallCredentials->Identifier);
  }
  // Saves the city's account again if another one was used last, so that the login picks this one.
  if (cityAccount && !(lastUsed && isSameAccount(*lastUsed, *cityAccount))) accounts_.Save(*cityAccount);
  // False only if a synced city has neither a readable key nor an account used before.
  return cityAccount || lastUsed;
}

// The order matters: a wanted new account comes before the city's key, and the key before the
// account used last.
std::optional<sdk::AccountDetails> CityAccount::NextLogin() const {
  if (NeedsNewAccount()) return std::nullopt;
  const auto cityAccount = storedAccount();
  return cityAccount ? cityAccount : accounts_.GetLastUsedAccount();
}

sdk::Pid CityAccount::Player() const {
  const auto account = NextLogin();
  return account && account->GameAccount ? account->GameAccount->PlayerId : sdk::Pid();
}

bool CityAccount::IsAssignedTo(const sdk::AccountDetails& account) const {
  const auto cityAccount = storedAccount();
  return cityAccount && isSameAccount(*cityAccount, account);
}

void CityAccount::AssignTo(const sdk::AccountDetails& account) const {
  if (folder_.empty() || !account.IsComplete()) return;
  if (account.InstallCredentials->Identifier == 0) return;  // a guest session, which gives access to nothing
  try {
    const auto cityAccount = storedAccount();
    const bool isOwn = cityAccount && isSameAccount(*cityAccount, account);
    // The same account is written again only if its being recoverable has changed, as this later
    // decides between `dropKey` and `setKeyAside`.
    if (isOwn && cityAccount->CanBeRecovered() == account.CanBeRecovered()) return;
    if (cityAccount && !isOwn) {
      const bool isSamePlayer = cityAccount->GameAccount->PlayerId == account.GameAccount->PlayerId;
      // The old key is dropped if its account can be recovered, or if the new account reaches the
      // same player and can be recovered itself. A guest replaced by a different player has its
      // key set aside instead.
      if (cityAccount->CanBeRecovered() || (isSamePlayer && account.CanBeRecovered())) {
        dropKey(*cityAccount);
      } else {
        setKeyAside();
      }
    }
    base::makeFolder(folder_);
    fileAt(keyFile()).write(sdk::JsonText(sdk::ToJson(account)), base::Flush::Later);
    // Comes after the key is written: if writing fails, the mark stays and the city still waits
    // for its account.
    base::removeFile(newcomerMark());
  } catch (const base::Error& error) {
    CityAccountLog::Error(error, "The key to the city's account cannot be stored with the save.");
  }
}

}  // namespace game
