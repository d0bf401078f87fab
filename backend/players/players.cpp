/*
 * Keeps each player's save and other texts as sealed files in a folder named by the player's
 * number. Two empty mark files beside the save answer whether there ever was one and whether the
 * player was forgotten, without reading the save itself. Other texts are found by a key made from
 * their type and a hash of their name. All stored records are written with the shared `flush_`
 * setting, which `withoutFlushing` changes for a while.
 */
#include "backend/players/players.h"

#include "backend/front/report.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/tasks/clock.h"

namespace backend {

static constexpr const char *kSaveFile = "save.bin", *kHadSaveMark = "had_save", *kForgottenMark = "forgotten";

Players::Players(const std::string& folder, base::Flush flush)
    : Service("players"), flush_(folder.empty() ? base::Flush::Never : flush) {
  // Must come before `folder_` is set, which takes its path from the temporary folder.
  if (folder.empty()) tempFolder_.emplace();
  folder_ = base::joinPath(tempFolder_ ? tempFolder_->path() : folder, "players");
  base::makeFolder(folder_);
}

std::vector<sdk::Pid> Players::all() const {
  std::vector<sdk::Pid> players;
  for (const std::string& name : base::listFolders(folder_)) {
    // Folders whose names are not numbers hold what players share, so they are no players.
    if (const auto id = numberIn(name)) players.emplace_back(*id);
  }
  return players;
}

base::SealedFile Players::saveFileOf(sdk::Pid player) const {
  return {base::joinPath(folderOf(player), kSaveFile), "save of " + player.ToString()};
}

StoredSave Players::readSave(sdk::Pid player) const {
  StoredSave save = readStored<StoredSave>(saveFileOf(player)).value_or(StoredSave());
  // A new player has neither text nor Cas. A Cas without a text therefore means a broken save,
  // which must not pass for a new player.
  if (!save.BlobText && save.Cas > 0)
    throw base::IoError(base::IoKind::Other, "The save of " + player.ToString() + " has no content.");
  return save;
}

void Players::writeSave(sdk::Pid player, const StoredSave& save) {
  base::makeFolder(folderOf(player));
  writeStored(saveFileOf(player), save, flush_);
  // Made only after the save was stored, so that a failed first write leaves no mark.
  if (!hadSave(player)) base::writeFile(base::joinPath(folderOf(player), kHadSaveMark), "");
  if (!save.IsForgotten) return;
  saveFileOf(player).removeDamaged();  // damaged copies still contain the city
  base::writeFile(base::joinPath(folderOf(player), kForgottenMark), "");
}

base::Hold Players::withoutFlushing() {
  // Puts back the earlier setting rather than a fixed one, so holds can be nested if the inner one
  // ends first. The hold uses this object and must not outlive it.
  return base::Hold([this, before = std::exchange(flush_, base::Flush::Never)] { flush_ = before; });
}

bool Players::hadSave(sdk::Pid player) const {
  return base::fileExists(base::joinPath(folderOf(player), kHadSaveMark));
}

bool Players::isForgotten(sdk::Pid player) const {
  return base::fileExists(base::joinPath(folderOf(player), kForgottenMark));
}

void Players::removeSave(sdk::Pid player) { saveFileOf(player).remove(); }

void Players::forgetPlayer(const std::string& player) {
  const std::string folder = folderOf(sdk::Pid(player));
  for (const std::string& name : base::listFiles(folder)) {
    // The save's twin stays as well, as it belongs to the save file.
    const bool isKept =
        name == kSaveFile || name == std::string(kSaveFile) + ".twin" || name == kHadSaveMark || name == kForgottenMark;
    if (!isKept) base::removeFile(base::joinPath(folder, name));
  }
  for (const std::string& name : base::listFolders(folder_)) {
    if (!numberIn(name)) removeDamagedIn(base::joinPath(folder_, name));  // what the players share
  }
}

// Names come from outside and must not choose a place on the disk.
base::SealedFile Players::fileOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  // The hash gives a name of fixed length without path characters. It cannot be turned back, so
  // the real name is stored in the blob itself.
  return fileOf(player, std::to_string(static_cast<int>(type)) + "-" + base::hex(base::sha1(name)));
}

base::SealedFile Players::fileOf(sdk::Pid player, const std::string& key) const {
  return {base::joinPath(folderOf(player), key + ".bin"), "text " + key + " of " + player.ToString()};
}

std::optional<StoredBlob> Players::readBlob(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  std::optional<StoredBlob> blob;
  try {
    blob = readStored<StoredBlob>(fileOf(player, type, name));
  } catch (const base::DamagedFile& error) {
    report(error.what());
  }
  // An expired text counts as missing, but its file stays until it is written again or removed.
  // `readBlobs` does not look at the expiry.
  if (blob && blob->Expires != 0 && blob->Expires < base::utcNow().unixSeconds()) return std::nullopt;
  return blob;
}

void Players::writeBlob(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob) {
  base::makeFolder(folderOf(player));
  writeStored(fileOf(player, type, blob.Name), blob, flush_);
}

bool Players::removeBlob(sdk::Pid player, sdk::BlobType type, const std::string& name) {
  return fileOf(player, type, name).remove();
}

std::vector<StoredBlob> Players::readBlobs(sdk::Pid player, sdk::BlobType type) const {
  std::vector<StoredBlob> found;
  for (const std::string& name : base::listFiles(folderOf(player))) {
    const std::string key = name.substr(0, name.find('.'));
    // The dash ends the number, so that type 1 does not also match the keys of type 10, such as
    // "10-ab".
    if (!name.ends_with(".bin") || !key.starts_with(std::to_string(static_cast<int>(type)) + "-")) continue;
    try {
      if (auto blob = readStored<StoredBlob>(fileOf(player, key))) found.push_back(std::move(*blob));
    } catch (const base::IoError& error) {
      // One unreadable text is left out, and the others are still returned.
      report(error.what());
    }
  }
  return found;
}

}  // namespace backend
