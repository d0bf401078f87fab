#include "backend/players/players.h"

#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/tasks/clock.h"

namespace backend {

static constexpr const char *kSave = "save.bin", *kHadSave = "had_save", *kForgotten = "forgotten";

Players::Players(const std::string& folder, base::Flush flush, bool restored)
    : Service("players"), flush_(folder.empty() ? base::Flush::Never : flush), restored_(restored) {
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

base::WholeFile Players::saveOf(sdk::Pid player) const {
  return {base::joinPath(folderOf(player), kSave), "save of " + player.ToString()};
}

StoredSave Players::save(sdk::Pid player) const {
  const std::string* unfinished = writer_.unfinished(player);
  StoredSave save = unfinished ? game::GeneratedSerializer::Deserialize<StoredSave>(*unfinished)
                               : readStored<StoredSave>(saveOf(player)).value_or(StoredSave());
  if (!save.User && save.Cas > 0)
    throw base::IoError(base::IoKind::Other, "The save of " + player.ToString() + " has no content.");
  return save;
}

void Players::keep(sdk::Pid player, const StoredSave& save) {
  startKeeping(player, save);
  finishKeeping(player);
}

void Players::startKeeping(sdk::Pid player, const StoredSave& save) {
  const bool isFounded = save.Cas == 1;
  const bool mayBeLost = restored_ && isFounded && newcomers_.size() >= kFlushedNewcomers;
  const base::Flush flush = mayBeLost ? base::Flush::Never : flush_;
  if (!hadSave(player)) newcomers_.insert(player);
  writer_.start(player, game::GeneratedSerializer::Serialize(save),
                [this, player, flush, isForgotten = save.IsForgotten](const std::string& bytes) {
                  write(player, bytes, flush, isForgotten);
                });
}

// Also runs on other threads.
void Players::write(sdk::Pid player, const std::string& save, base::Flush flush, bool isForgotten) const {
  base::makeFolder(folderOf(player));
  saveOf(player).write(save, flush);
  if (!hadSave(player)) base::writeFile(base::joinPath(folderOf(player), kHadSave), "");
  if (!isForgotten) return;
  saveOf(player).removeDamaged();  // they still hold the city
  base::writeFile(base::joinPath(folderOf(player), kForgotten), "");
}

bool Players::hadSave(sdk::Pid player) const { return base::fileExists(base::joinPath(folderOf(player), kHadSave)); }

bool Players::isForgotten(sdk::Pid player) const {
  return base::fileExists(base::joinPath(folderOf(player), kForgotten));
}

void Players::forget(sdk::Pid player) {
  finishKeeping(player);
  saveOf(player).remove();
}

Steps Players::forgetting(const std::string& player) {
  const std::string folder = folderOf(sdk::Pid(player));
  std::vector<std::string> names = base::listFiles(folder);
  std::erase_if(names, [](const std::string& name) {
    return name == kSave || name == std::string(kSave) + ".twin" || name == kHadSave || name == kForgotten;
  });
  return inSteps([folder, names = std::move(names)]() mutable {
    if (names.empty()) return false;
    base::removeFile(base::joinPath(folder, names.back()));
    names.pop_back();
    return true;
  });
}

void Players::forgetPlayer(const std::string& player) {
  for (const Steps rest = forgetting(player); !rest();) {
  }
  for (const std::string& name : base::listFolders(folder_)) {
    if (!numberIn(name)) removeDamagedIn(base::joinPath(folder_, name));  // what the players share
  }
}

// Names come from outside and must not choose a place on the disk.
base::WholeFile Players::fileOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  return fileOf(player, std::to_string(static_cast<int>(type)) + "-" + base::hex(base::sha1(name)));
}

base::WholeFile Players::fileOf(sdk::Pid player, const std::string& key) const {
  return {base::joinPath(folderOf(player), key + ".bin"), "text " + key + " of " + player.ToString()};
}

std::optional<StoredBlob> Players::blob(sdk::Pid player, sdk::BlobType type, const std::string& name) const {
  std::optional<StoredBlob> blob;
  try {
    blob = readStored<StoredBlob>(fileOf(player, type, name));
  } catch (const base::DamagedFile& error) {
    std::fprintf(stderr, "backend: %s\n", error.what());
  }
  if (blob && blob->Expires != 0 && blob->Expires < base::utcNow().unixSeconds()) return std::nullopt;
  return blob;
}

void Players::keep(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob, base::Flush flush) {
  base::makeFolder(folderOf(player));
  writeStored(fileOf(player, type, blob.Name), blob, std::min(flush, flush_));
}

void Players::keepQuickly(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob) {
  const base::TimeSpan begin = base::steadyNow();
  const bool flushes = begin >= nextFlush_;
  keep(player, type, blob, flushes ? base::Flush::Data : base::Flush::Never);
  const base::TimeSpan end = base::steadyNow();
  if (flushes) nextFlush_ = end + (end - begin) * 9;
}

bool Players::remove(sdk::Pid player, sdk::BlobType type, const std::string& name) {
  return fileOf(player, type, name).remove();
}

std::vector<StoredBlob> Players::blobs(sdk::Pid player, sdk::BlobType type) const {
  std::vector<StoredBlob> found;
  for (const std::string& name : base::listFiles(folderOf(player))) {
    const std::string key = name.substr(0, name.find('.'));
    if (!name.ends_with(".bin") || !key.starts_with(std::to_string(static_cast<int>(type)) + "-")) continue;
    try {
      if (auto blob = readStored<StoredBlob>(fileOf(player, key))) found.push_back(std::move(*blob));
    } catch (const base::IoError& error) {
      std::fprintf(stderr, "backend: %s\n", error.what());
    }
  }
  return found;
}

bool Players::hasRoomForText(size_t bytes) const {
  return base::freeSpace(folder_) > static_cast<int64_t>(spared_ + bytes);
}

void Players::requireRoomForCity(sdk::Pid player) const {
  if (!hadSave(player) || newcomers_.contains(player)) requireRoomForNewcomers();
}

void Players::requireRoomForNewcomers() const {
  if (base::freeSpace(folder_) < static_cast<int64_t>(spared_ / 2))
    throw base::IoError(base::IoKind::NoSpace, "The rest of the disk is for players who were here before.");
}

bool Players::setFault(const std::string& name, const base::Value& detail) {
  if (name != "spared") return false;
  spared_ = static_cast<size_t>(detail.asInt());
  return true;
}

size_t Players::sizeOfTexts(sdk::Pid player) const {
  constexpr int64_t kLeast = 4096;  // what a file takes at least
  size_t size = 0;
  for (const std::string& name : base::listFiles(folderOf(player))) {
    if (!name.starts_with(kSave) && name != kHadSave && name != kForgotten)
      size += static_cast<size_t>(std::max(kLeast, base::fileSize(base::joinPath(folderOf(player), name))));
  }
  return size;
}

}  // namespace backend
