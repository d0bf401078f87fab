// The players' files, each player in a folder of his number. A save that is there but cannot be read is an error, never
// a missing player: the game would begin a new city over the old one.
#pragma once

#include "backend/front/service.h"
#include "backend/players/records.h"
#include "base/io/whole_file.h"
#include "sdk/services/storage/storage_service.h"

namespace backend {

class Players : public Service {
 public:
  // Without a folder it has one of its own that goes with it.
  explicit Players(const std::string& folder, base::Flush flush = base::Flush::Data);

  std::string folder() const { return folder_; }
  std::vector<sdk::Pid> all() const;

  // A new player has a save without texts.
  StoredSave save(sdk::Pid player) const;
  void keep(sdk::Pid player, const StoredSave& save);    // on the disk when it returns
  bool hadSave(sdk::Pid player) const;                   // also when it is gone by now
  void forget(sdk::Pid player);                          // his save; the next one begins anew
  Steps forgetting(const std::string& player) override;  // all but his save, from which his devices learn of it

  // Other texts that are damaged beyond help are put aside and count as missing: nobody's progress hangs on them. One
  // that cannot be read now is an IoError, or the next write would begin it anew.
  std::optional<StoredBlob> blob(sdk::Pid player, sdk::BlobType type, const std::string& name) const;
  void keep(sdk::Pid player, sdk::BlobType type, const StoredBlob& blob);
  bool remove(sdk::Pid player, sdk::BlobType type, const std::string& name);

 private:
  std::string folderOf(sdk::Pid player) const { return base::joinPath(folder_, std::to_string(player.Value())); }
  base::WholeFile saveOf(sdk::Pid player) const;
  base::WholeFile fileOf(sdk::Pid player, sdk::BlobType type, const std::string& name) const;

  std::optional<base::TempFolder> own_;
  std::string folder_;
  const base::Flush flush_;  // never only where no power loss matters
};

}  // namespace backend
