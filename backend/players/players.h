// The players' files, in a folder for each player id. A save that exists but cannot be read is an error, never a
// missing player: the game would start a new city over the old one.
#pragma once

#include <set>

#include "backend/front/service.h"
#include "backend/players/records.h"
#include "backend/players/save_writer.h"
#include "base/io/whole_file.h"
#include "sdk/services/storage/storage_service.h"

namespace backend {

inline constexpr size_t kLongestPlayer = 40;  // characters in the id of a player

// Each flush takes milliseconds, and hundreds of strangers may arrive at once. So after this many newcomers since the
// start, new accounts and cities are not flushed, if devices may bring back what a power cut has taken.
inline constexpr size_t kFlushedNewcomers = 20;

// Names of private texts that only the services may write, as they also read them for other players.
inline constexpr const char *kChatSettings = "chat", *kProfile = "profile";

class Players : public Service {
 public:
  // Without a folder it uses a temporary one, deleted with the object. `restored`: devices may bring back their saves.
  explicit Players(const std::string& folder, base::Flush flush = base::Flush::Data, bool restored = false);

  std::string folder() const { return folder_; }
  std::vector<sdk::Pid> all() const;

  // For a new player, the save's texts are empty.
  StoredSave save(sdk::Pid player) const;
  void keep(sdk::Pid player, const StoredSave& save);  // on the disk when it returns, but see `kFlushedNewcomers`
  // The same for calls that let others be served while the disk works: `save` returns the new one at once, but it is on
  // the disk only when `finishKeeping` returns. That waits, unless `isKeeping` is false, and throws what went wrong.
  void startKeeping(sdk::Pid player, const StoredSave& save);
  bool isKeeping(sdk::Pid player) const { return writer_.isWriting(player); }
  void finishKeeping(sdk::Pid player) { writer_.finish(player); }
  bool hadSave(sdk::Pid player) const;                    // true even if the save has been deleted
  void forget(sdk::Pid player);                           // deletes the player's save, so that they start again
  bool isForgotten(sdk::Pid player) const;                // the player's account was deleted
  Steps forgetting(const std::string& player) override;   // all but the save, which tells devices of the deletion
  void forgetPlayer(const std::string& player) override;  // and what visitors have left meanwhile

  // Other texts damaged beyond repair are set aside and count as missing, as no progress depends on them. One that
  // cannot be read now throws an IoError, or the next write would replace it.
  std::optional<StoredBlob> blob(sdk::Pid player, sdk::BlobType type, const std::string& name) const;
  void keep(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob, base::Flush flush = base::Flush::Data);
  // For what players may write at any time. Everybody waits during a flush, so only a tenth of the time is spent on
  // them: if there are too many such texts, a power cut may take those that are less than a minute old.
  void keepQuickly(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob);
  bool remove(sdk::Pid player, sdk::BlobType type, const std::string& name);
  std::vector<StoredBlob> blobs(sdk::Pid player, sdk::BlobType type) const;  // those that can be read
  size_t sizeOfTexts(sdk::Pid player) const;                                 // bytes on the disk, without the save

  // Strangers can create any number of players, and must leave room on the disk. The last 16 MB are only for cities,
  // and half of them only for players who had one when the services started.
  bool hasRoomForText(size_t bytes) const;
  void requireRoomForCity(sdk::Pid player) const;  // throws IoError
  void requireRoomForNewcomers() const;

  bool setFault(const std::string& name, const base::Value& detail) override;  // "spared": bytes instead of the 16 MB

 private:
  std::string folderOf(sdk::Pid player) const { return base::joinPath(folder_, std::to_string(player.Value())); }
  base::WholeFile saveOf(sdk::Pid player) const;
  void write(sdk::Pid player, const std::string& save, base::Flush flush, bool isForgotten) const;
  base::WholeFile fileOf(sdk::Pid player, const std::string& key) const;
  base::WholeFile fileOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const;

  std::optional<base::TempFolder> own_;
  std::string folder_;
  size_t spared_ = 16u << 20;
  std::set<sdk::Pid> newcomers_;  // whose first save was written in this run
  base::TimeSpan nextFlush_;      // of a text kept quickly
  const base::Flush flush_;       // Never: only where a power cut does not matter
  const bool restored_;
  SaveWriter writer_;  // last: it uses the others until it ends
};

}  // namespace backend
