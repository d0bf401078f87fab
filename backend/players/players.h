// The players' files, in a folder for each player id. A save that exists but cannot be read is an error, never a
// missing player: the game would start a new city over the old one.
#pragma once

#include "backend/front/service.h"
#include "backend/players/records.h"
#include "base/data/hold.h"
#include "base/io/sealed_file.h"
#include "sdk/services/storage/storage_service.h"

namespace backend {

inline constexpr size_t kMaxPlayerIdCharacters = 40;

// Names of private texts that only the services may write, as they also read them for other players.
inline constexpr const char *kChatSettings = "chat", *kProfile = "profile";

class Players : public Service {
 public:
  // Without a folder it uses a temporary one, deleted with the object. Do without flushing only in tests.
  explicit Players(const std::string& folder, base::Flush flush = base::Flush::Now);

  std::string folder() const { return folder_; }
  std::vector<sdk::Pid> all() const;

  // For a new player, the save's texts are empty.
  StoredSave readSave(sdk::Pid player) const;
  void writeSave(sdk::Pid player, const StoredSave& save);  // on the disk when it returns
  // For saves that can be made again: while it lives, nothing waits for the disk.
  base::Hold withoutFlushing();
  bool hadSave(sdk::Pid player) const;                    // true even if the save has been deleted
  void removeSave(sdk::Pid player);                       // deletes the player's save, so that they start again
  bool isForgotten(sdk::Pid player) const;                // the player's account was deleted
  void forgetPlayer(const std::string& player) override;  // all but the save, which tells devices of the deletion

  // Other texts damaged beyond repair are set aside and count as missing, as no progress depends on them. One that
  // cannot be read now throws an IoError, or the next write would replace it.
  std::optional<StoredBlob> readBlob(sdk::Pid player, sdk::BlobType type, const std::string& name) const;
  void writeBlob(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob);
  bool removeBlob(sdk::Pid player, sdk::BlobType type, const std::string& name);
  std::vector<StoredBlob> readBlobs(sdk::Pid player, sdk::BlobType type) const;  // those that can be read

 private:
  std::string folderOf(sdk::Pid player) const { return base::joinPath(folder_, std::to_string(player.Value())); }
  base::SealedFile saveFileOf(sdk::Pid player) const;
  base::SealedFile fileOf(sdk::Pid player, const std::string& key) const;
  base::SealedFile fileOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const;

  std::optional<base::TempFolder> tempFolder_;
  std::string folder_;
  base::Flush flush_;
};

}  // namespace backend
