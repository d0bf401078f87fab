#include "game/account/erased_player.h"

#include <unistd.h>

#include <algorithm>

#include "base/io/files.h"
#include "engine/device/preferences.h"
#include "game/account/client_packages.h"
#include "game/reports/local_crash_reporter.h"
#include "game/shell/player_prefs.h"
#include "game/transactions/processor/player_save.h"
#include "game/transactions/saving/flushed_copy.h"
#include "sdk/services/authentication/account_store.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
struct Erasing {
  static constexpr std::string_view FullName = "Tallmast.Erasing";
};
constexpr const char* kErasedMark = "erased";  // file with the deleted player's id

// Players may choose a folder that holds other files, so only files that the game has written are deleted, by their
// names. Kept: the running program's lock; the local services, which decide for themselves what to keep; the downloaded
// content ("DLC"), which the game may be reading at that moment; and the accounts, as other players need theirs.
bool isOwnFile(std::string_view name) {
  for (const std::string_view ending : {".damaged", ".temp", ".twin"}) {
    if (name.ends_with(ending)) name.remove_suffix(ending.size());
  }
  constexpr std::string_view kNames[] = {"account.key",
                                         "cachedCatalog.json",
                                         "game.log",
                                         "installation",
                                         "left",
                                         "newcomer",
                                         "passthrough_data_repository.json",
                                         "preferences.json",
                                         "purchase_requests.json",
                                         FlushedCopy::kFileName,
                                         LocalCrashReporter::kFile};
  return std::ranges::count(kNames, name) > 0 || std::ranges::count(PlayerSave::FileNames(), name) > 0;
}
bool isUnsentReport(std::string_view name) {
  constexpr std::string_view kBeginnings[] = {"LogCalls", "TrackCalls", "logCalls.safe", "trackCalls.safe"};
  return std::ranges::any_of(kBeginnings, [&](std::string_view beginning) { return name.starts_with(beginning); });
}
bool isPicture(std::string_view name) {
  return name.size() == 16 && name.find_first_not_of("0123456789ABCDEFabcdef") == std::string_view::npos;
}
bool isOverride(std::string_view name) { return name.starts_with("com.qorvane.wardling."); }

struct OwnFolder {
  const char* path;
  bool (*isOwn)(std::string_view name);
};
constexpr OwnFolder kOwnFolders[] = {
    // inner ones first
    {"leaving", isOwnFile},
    {"IAP", isOwnFile},
    {"shared", isOverride},
    {"socialimages", isPicture},
    {"trackCallsHigh/trackCalls", isUnsentReport},
    {"trackCallsHigh", isUnsentReport},
    {"trackCallsNormal/trackCalls", isUnsentReport},
    {"trackCallsNormal", isUnsentReport},
    {"logService/logCalls/logCalls", isUnsentReport},
    {"logService/logCalls", isUnsentReport},
    {"logService/queuedCalls/logCalls", isUnsentReport},
    {"logService/queuedCalls", isUnsentReport},
    {"logService", isUnsentReport},
    {"", isOwnFile},
};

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

void deleteFiles(const std::string& folder, bool (*isOwn)(std::string_view name)) {
  if (!base::folderExists(folder)) return;
  for (const std::string& name : base::listFiles(folder)) {
    try {
      if (isOwn(name)) base::removeFile(base::joinPath(folder, name));
    } catch (const base::Error& error) {
      sdk::Log<Erasing>::Error(error, "{0} cannot be deleted.", name);
    }
  }
}

void deletePlayerData(const std::string& folder, const std::string& player) {
  forgetAccount(folder, player);
  engine::preferences().removeAll();
  PlayerPrefsUtils::Save("deleteAllUserData");
  for (const std::string& name : base::listFolders(folder)) {
    const std::string replaced = base::joinPath(folder, name);
    const bool isPlayedOn = base::fileExists(base::joinPath(replaced, "installation"));  // with another account
    if (!name.starts_with(FlushedCopy::kReplacedFolder) || isPlayedOn) continue;
    deleteFiles(replaced, isOwnFile);
    ::rmdir(replaced.c_str());  // fails if the player has other files there
  }
  for (const auto& [path, isOwn] : kOwnFolders) {
    const std::string ownFolder = base::joinPath(folder, path);
    deleteFiles(ownFolder, isOwn);
    if (*path) ::rmdir(ownFolder.c_str());
  }
}

// Empty if the game has not written the file.
std::string playerIn(const std::string& markPath) {
  const std::string player = base::fileExists(markPath) ? base::readFile(markPath) : "";
  return player.find_first_not_of("0123456789") == std::string::npos ? player : "";
}
}  // namespace

void ErasePlayer(const std::string& folder, sdk::Pid player) {
  if (folder.empty()) return;
  const std::string markPath = base::joinPath(folder, kErasedMark);
  try {
    if (!base::fileExists(markPath) || !playerIn(markPath).empty()) base::replaceFile(markPath, player.ToString());
  } catch (const base::Error& error) {  // a full disk has space again after the deletion
    sdk::Log<Erasing>::Warn("The next start will not search for leftover data: {0}", error.message());
  }
  deletePlayerData(folder, player.ToString());
}

void FinishErasing(const std::string& folder) {
  const std::string markPath = base::joinPath(folder, kErasedMark), player = folder.empty() ? "" : playerIn(markPath);
  if (player.empty()) return;
  deletePlayerData(folder, player);
  base::removeFile(markPath);
}

}  // namespace game
