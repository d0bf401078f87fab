#include "game/account/erased_player.h"

#include "base/io/files.h"
#include "engine/device/preferences.h"
#include "game/account/client_packages.h"
#include "game/shell/player_prefs.h"
#include "sdk/services/authentication/account_store.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
struct Erasing {
  static constexpr std::string_view FullName = "Tallmast.Erasing";
};
constexpr const char* kErasedMark = "erased";  // file with the deleted player's id

// Kept: the running program's lock; the local services, which decide for themselves what to keep; and the downloaded
// content ("DLC"), which the game may be reading at that moment.
bool isSpared(const std::string& name) {
  return name == "lock" || name == "services" || name == "DLC" || name == kErasedMark ||
         name == ClientPackages::AccountsFile;
}

// The preferences hold the same accounts and are emptied; this copy restores those of other players.
void forgetAccount(const std::string& folder, const std::string& player) {
  sdk::InMemoryPreferences emptyPreferences;
  sdk::AccountStorePreferences accounts(emptyPreferences, ClientPackages::AppId,
                                        base::joinPath(folder, ClientPackages::AccountsFile));
  for (const sdk::AccountDetails& account : accounts.GetAccounts()) {
    if (account.InstallCredentials && account.GameAccount && account.GameAccount->PlayerId.ToString() == player)
      accounts.Delete(account.InstallCredentials->Identifier);
  }
}

void deletePlayerData(const std::string& folder, const std::string& player) {
  forgetAccount(folder, player);
  engine::preferences().removeAll();
  PlayerPrefsUtils::Save("deleteAllUserData");
  const auto removeEach = [&](const std::vector<std::string>& names, auto remove) {
    for (const std::string& name : names) {
      try {
        if (!isSpared(name)) remove(base::joinPath(folder, name));
      } catch (const base::Error& error) {
        sdk::Log<Erasing>::Error(error, "{0} cannot be deleted.", name);
      }
    }
  };
  removeEach(base::listFolders(folder), base::removeFolder);
  removeEach(base::listFiles(folder), base::removeFile);
}
}  // namespace

void ErasePlayer(const std::string& folder, sdk::Pid player) {
  if (folder.empty()) return;
  try {
    base::writeFile(base::joinPath(folder, kErasedMark), player.ToString());
  } catch (const base::Error& error) {  // a full disk has space again after the deletion
    sdk::Log<Erasing>::Warn("The next start will not search for leftover data: {0}", error.message());
  }
  deletePlayerData(folder, player.ToString());
}

void FinishErasing(const std::string& folder) {
  const std::string markPath = base::joinPath(folder, kErasedMark);
  if (folder.empty() || !base::fileExists(markPath)) return;
  deletePlayerData(folder, base::readFile(markPath));
  base::removeFile(markPath);
}

}  // namespace game
