#include "backend/players/players.h"

#include "base/data/hash.h"
#include "base/tasks/clock.h"
#include "game/data/wire/generated_serializer.h"

namespace backend {

namespace {
// Trouble of our own, so that nobody takes the player for a new one.
template <class T>
T readStored(const std::string& path) {
  try {
    return game::GeneratedSerializer::Deserialize<T>(base::readFile(path));
  } catch (const base::BadFormat& error) {
    throw base::IoError(base::IoKind::Other, "Cannot read " + path + ": " + error.message());
  }
}
}  // namespace

Players::Players(const std::string& folder) : Service("players") {
  if (folder.empty()) own_.emplace();
  folder_ = base::joinPath(own_ ? own_->path() : folder, "players");
  base::makeFolder(folder_);
}

std::vector<sdk::Pid> Players::all() const {
  std::vector<sdk::Pid> players;
  for (const std::string& name : base::listFolders(folder_)) {
    if (const auto id = numberIn(name)) players.emplace_back(*id);
  }
  return players;
}

StoredSave Players::save(sdk::Pid player) const {
  const std::string path = base::joinPath(folderOf(player), "save.bin");
  return base::fileExists(path) ? readStored<StoredSave>(path) : StoredSave();
}

void Players::keep(sdk::Pid player, const StoredSave& save) {
  base::makeFolder(folderOf(player));
  base::replaceFile(base::joinPath(folderOf(player), "save.bin"), game::GeneratedSerializer::Serialize(save));
}

// Names come from outside and must not choose a place on the disk.
std::string Players::pathOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  return base::joinPath(folderOf(player),
                        std::to_string(static_cast<int>(type)) + "-" + base::hex(base::sha1(name)) + ".bin");
}

std::optional<StoredBlob> Players::blob(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  const std::string path = pathOf(player, type, name);
  if (!base::fileExists(path)) return std::nullopt;
  StoredBlob blob = readStored<StoredBlob>(path);
  if (blob.Expires != 0 && blob.Expires < base::utcNow().unixSeconds()) return std::nullopt;
  return blob;
}

void Players::keep(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob) {
  base::makeFolder(folderOf(player));
  base::replaceFile(pathOf(player, type, blob.Name), game::GeneratedSerializer::Serialize(blob));
}

bool Players::remove(sdk::Pid player, sdk::BlobType type, const std::string& name) {
  return base::removeFile(pathOf(player, type, name));
}

}  // namespace backend
