// Saves do not wait for the disk. What the device has not written when its power goes may come back empty, or as files
// of different moments; and any file may be damaged. So a second copy of the save files, all in one, follows within a
// second and has reached the disk before it takes the place of the last one.
//
// At the next start it replaces the save files where they are older or broken, and only there.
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
  static constexpr const char* kReplaced = "replaced";  // the folder for what a copy or a new player took the place of

  // Mends the save files at once, so make it before anything is loaded. `deviceStart` differs after each start of the
  // device.
  static std::shared_ptr<FlushedCopy> In(std::string folder, std::vector<std::string> names,
                                         std::string deviceStart = DeviceStart());
  ~FlushedCopy();

  static std::string DeviceStart();  // empty when it cannot be known

  // Once more what `In` has begun. False while the device cannot read the files: the copy then stays as it is.
  bool Restore();
  void Saved();  // the save files have changed
  void Flush();  // at a pause: the next moment may not come
  std::unique_lock<std::mutex> PauseCopying() { return std::unique_lock(files_); }

 private:
  FlushedCopy(std::string folder, std::vector<std::string> names, std::string deviceStart);
  void restore();
  bool mend(const FlushedSet& copy) const;
  void flushIn(base::TimeSpan delay);

  const std::string folder_;
  const std::vector<std::string> names_;
  const std::string deviceStart_;
  std::mutex files_;     // taken while the save files change
  std::mutex flushing_;  // one at a time
  FlushedFile file_;     // guarded by it, and so is the next
  bool restored_ = false;
  std::mutex state_;  // guards what follows
  bool changed_ = false;
  base::Timer timer_;
};

// Before a save is replaced as a whole: keeps its files in a folder beside it, only ever the last ones.
void SetAside(const std::string& folder, const std::vector<std::string>& names);
// The same where nothing takes their place: the files are gone from here then. That needs no room on the disk, and goes
// on where it was interrupted when it is called again.
void MoveAside(const std::string& folder, const std::vector<std::string>& names);

}  // namespace game
