// Writes saves on threads of their own: a flush takes milliseconds, and nobody may wait while somebody else's save is
// flushed. Several are written at the same time, so that the disk can serve them with one flush.
#pragma once

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <string>

#include "sdk/net/player_ids.h"

namespace backend {

class SaveWriter {
 public:
  SaveWriter();
  // Waits for the writes in progress and drops the others: no player was told yet that those saves are on the disk.
  ~SaveWriter();
  SaveWriter(const SaveWriter&) = delete;

  // Writes one save of a player after another. Call `finish` for each of them. Throws if an earlier one, not
  // finished yet, could not be written, as this one contains its changes.
  using Write = std::function<void(const std::string& save)>;  // runs on another thread
  void start(sdk::Pid player, std::string save, Write write);
  bool isWriting(sdk::Pid player) const;
  void finish(sdk::Pid player);  // waits until the save is on the disk; throws if it could not be written
  // The save that `finish` has not been called for: the file may still be an older one. Null: there is none.
  const std::string* unfinished(sdk::Pid player) const;

 private:
  struct Unfinished {
    std::shared_ptr<const std::string> save;
    std::shared_future<void> written;
  };
  struct Queue;
  void writeNow(sdk::Pid player);  // if it still waits behind the saves of others
  std::map<sdk::Pid, Unfinished> unfinished_;
  const std::shared_ptr<Queue> queue_;
};

}  // namespace backend
