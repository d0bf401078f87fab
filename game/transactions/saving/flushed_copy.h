// Saves do not wait for the disk. After a power loss, unwritten files may be empty or from different moments; and any
// file may be damaged. So a second copy of all save files, in a single file, is made within a second of each save. It
// is flushed to the disk before it replaces the last copy. What the city does by itself waits up to half a minute, so
// that the disk can rest.
//
// The next start restores save files from it, but only those that are older or broken.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/tasks/clock.h"
#include "game/transactions/saving/flushed_file.h"

namespace game {

class FlushedCopy : public std::enable_shared_from_this<FlushedCopy> {
 public:
  static constexpr const char* kFileName = "Flushed.bin";
  static constexpr const char* kReplacedFolder = "replaced";  // files that a copy or a new player has replaced

  // Repairs the save files at once, so make it before anything is loaded. `deviceStart` differs after each start of the
  // device.
  static std::shared_ptr<FlushedCopy> Open(std::string folder, std::vector<std::string> names,
                                           std::string deviceStart = DeviceStart());
  ~FlushedCopy();

  static std::string DeviceStart();  // empty when it cannot be known

  // Retries what `Open` has begun. False while the device cannot read the files; the copy then stays as it is.
  bool Restore();
  // Call when the save files have changed. `isRoutine`: only by what the city does by itself.
  void OnSaved(bool isRoutine = false);
  void Flush();  // call at a pause: the game may be killed next
  std::unique_lock<std::mutex> PauseCopying() { return std::unique_lock(filesMutex_); }

 private:
  FlushedCopy(std::string folder, std::vector<std::string> names, std::string deviceStart);
  void restoreFiles();
  bool repairFiles(const FlushedSet& copy) const;
  void flushIn(base::TimeSpan delay);

  const std::string folder_;
  const std::vector<std::string> names_;
  const std::string deviceStart_;
  std::mutex filesMutex_;  // locked while the save files change
  std::mutex flushMutex_;  // allows one flush at a time
  FlushedFile file_;       // guarded by `flushMutex_`, like the next two members
  bool isRestored_ = false, isFailing_ = false;
  std::mutex stateMutex_;  // guards the members below
  bool hasChanges_ = false;
  base::TimeSpan flushesAt_;
  base::Timer timer_;
};

// Where the next two functions keep a replaced save with these files. If the player keeps anything else there, or plays
// on in that folder, it stays as it is, and the save gets a folder with a number.
std::string ReplacedFolder(const std::string& folder, const std::vector<std::string>& names);
// Call before a save is replaced as a whole: copies its files to a folder beside it, which keeps only the last ones.
void CopyAside(const std::string& folder, const std::vector<std::string>& names);
// The same when nothing replaces the files: moves them away. Needs no disk space, and continues where it was
// interrupted when called again.
void MoveAside(const std::string& folder, const std::vector<std::string>& names);

}  // namespace game
