/*
 * Spreads records over files chosen by a salted hash of their key, and keeps each shard in memory
 * once it is read. `open` sets the salt and notes which files exist; reads and changes then go
 * through `loadShard`. Changes happen in memory first and mark the shard's name, and `write` saves
 * the marked ones.
 */
#include "backend/players/account_shards.h"

#include <fcntl.h>
#include <unistd.h>

#include "backend/front/report.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"

namespace backend {

static constexpr size_t kShardNameDigits = 3;  // so there are 4096

// The folder may hold other files, too.
static bool isShardFile(std::string_view name) {
  // The fourth character must be the first that is no hex digit: "0a3.bin" passes, "0a3f.bin" does
  // not. Shorter names fail here, before `substr` could throw.
  return name.find_first_not_of("0123456789abcdef") == kShardNameDigits &&
         name.substr(kShardNameDigits).starts_with(".bin");
}

void AccountShards::open(const std::string& salt, Salt kind) {
  salt_ = salt;
  if (folder_.empty()) return;
  if (kind == Salt::New && base::folderExists(folder_)) {  // accounts of a list that was lost, and with it the salt
    if (damaged_ == Damaged::Refuse) throw base::DamagedFile("The list of the accounts in " + folder_ + " is missing.");
    for (const std::string& name : base::listFiles(folder_)) {
      if (isShardFile(name)) base::removeFile(base::joinPath(folder_, name));
    }
  }
  for (const std::string& name : base::listFiles(folder_)) files_.insert(name.substr(0, kShardNameDigits));
}

std::string AccountShards::nameOf(const std::string& key) const {
  // The text "shelf" also decides where existing accounts are: keep it.
  return base::hex(base::hmacSha256(salt_, "shelf " + key)).substr(0, kShardNameDigits);
}

// Damage under `Refuse` throws before the shard is stored in memory, so the next call reads the
// file again. Under `Drop` the shard starts empty, and its next write replaces the damaged file.
AccountShards::LoadedShard& AccountShards::loadShard(const std::string& name) {
  if (const auto found = shards_.find(name); found != shards_.end()) return found->second;
  LoadedShard loaded;
  if (!folder_.empty())
    loaded.file.emplace(base::joinPath(folder_, name + ".bin"), "accounts " + name, base::ReadableBy::Owner);
  if (files_.contains(name)) {
    try {
      loaded.content = readStored<StoredShard>(*loaded.file).value_or(StoredShard());
    } catch (const base::DamagedFile& error) {
      if (damaged_ == Damaged::Refuse) throw;
      report(std::string(error.what()) + " Devices with these accounts register again.");
    }
  }
  return shards_[name] = std::move(loaded);
}

const StoredShard& AccountShards::get(const std::string& key) { return loadShard(nameOf(key)).content; }

void AccountShards::forEach(const std::function<void(const StoredShard& shard)>& visit) {
  for (const std::string& name : files_) {
    try {
      loadShard(name);
    } catch (const base::DamagedFile&) {  // concerns only the accounts there
    }
  }
  // Includes shards that have no file: without a folder there are no others.
  for (const auto& [name, shard] : shards_) visit(shard.content);
}

void AccountShards::change(const std::string& key, const Change& change) {
  changeLater(key, change);
  write();
}

void AccountShards::changeLater(const std::string& key, const Change& change) {
  const std::string name = nameOf(key);
  change(loadShard(name).content);
  if (!folder_.empty()) changed_.insert(name);
}

void AccountShards::write(base::Flush flush) {
  while (!changed_.empty()) {
    // Unmarked before it is written: after a failure this shard is not tried again, while the
    // remaining ones stay marked for the next call.
    const std::string name = std::move(changed_.extract(changed_.begin()).value());
    LoadedShard& shard = shards_.at(name);
    try {
      base::makeFolder(folder_);
      shard.file->write(game::GeneratedSerializer::Serialize(shard.content), flush);
      files_.insert(name);
    } catch (const base::IoError&) {  // drops the change from memory, too: the next call reads the file again
      shards_.erase(name);
      throw;
    }
  }
}

// Flushes all files of the folder's disk.
static void flushAll(const std::string& folder) {
  const int id = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // `errno` is kept before `close` can change it.
  const int error = id < 0 || ::syncfs(id) != 0 ? errno : 0;
  if (id >= 0) ::close(id);
  if (error != 0) throw base::IoError::fromErrno(error, "Cannot flush " + folder);
}

void AccountShards::writeAs(const std::string& folder) {
  base::makeFolder(folder_);
  // The contents must be on the disk before the folder gets its final name, or a crash could leave
  // that name on incomplete files. The second flush secures the renaming itself.
  write(base::Flush::Never);
  flushAll(folder_);
  base::moveFile(folder_, folder);
  flushAll(folder);
}

}  // namespace backend
