#include "game/shell/erased_player.h"

#include <algorithm>

#include "base/io/files.h"
#include "engine/device/preferences.h"
#include "game/shell/player_prefs.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
struct Erasing {
  static constexpr std::string_view FullName = "Tallmast.Erasing";
};
constexpr const char* kMark = "erased";

// The lock of the running program, and the services that this machine runs for the game: they decide for themselves what
// they keep.
bool isSpared(const std::string& name) { return name == "lock" || name == "services" || name == kMark; }

void empty(const std::string& folder) {
  engine::preferences().removeAll();
  PlayerPrefsUtils::Save("deleteAllUserData");
  const auto each = [&](const std::vector<std::string>& names, auto remove) {
    for (const std::string& name : names) {
      try {
        if (!isSpared(name)) remove(base::joinPath(folder, name));
      } catch (const base::Error& error) {
        sdk::Log<Erasing>::Error(error, "{0} cannot be deleted.", name);
      }
    }
  };
  each(base::listFolders(folder), base::removeFolder);
  each(base::listFiles(folder), base::removeFile);
}
}  // namespace

void ErasePlayer(const std::string& folder) {
  if (folder.empty()) return;
  try {
    base::writeFile(base::joinPath(folder, kMark), "");
  } catch (const base::Error& error) {  // a full disk has room again afterwards
    sdk::Log<Erasing>::Warn("The next start will not look for leftovers: {0}", error.message());
  }
  empty(folder);
}

void FinishErasing(const std::string& folder) {
  if (folder.empty() || !base::fileExists(base::joinPath(folder, kMark))) return;
  empty(folder);
  base::removeFile(base::joinPath(folder, kMark));
}

}  // namespace game
