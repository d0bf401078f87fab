/*
 * Reads the save files into one flushed set and, at the next start, repairs the folder from that
 * set. A save only marks a change and arms a timer; the timer, a pause or the destructor then runs
 * the flush, which reads the files and hands them to `file_`. Flushing does nothing until a
 * restore has finished, because it would overwrite the copy that the restore still needs. Where
 * locks nest, `flushMutex_` is taken first. The free functions keep the files of a save that is
 * about to be replaced.
 */
#include "game/transactions/saving/flushed_copy.h"

#include <algorithm>

#include "base/io/files.h"
#include "game/transactions/saving/save_seal.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<FlushedCopy>;

namespace {
constexpr base::TimeSpan kCopyDelay{base::TimeSpan::kSecond}, kRoutineDelay{30 * base::TimeSpan::kSecond};
constexpr std::string_view kPendingActions = "TransactionBatchList.bin";
constexpr const char* kAccountKeys[] = {"account.key", "account.key.twin"};  // see game/account/city_account.h
constexpr base::TimeSpan kRetryDelay{5 * base::TimeSpan::kSecond};           // after a failed write

// True if the folder may be deleted without losing anything foreign: it is absent, or has no
// subfolders and only files of a save. A plain file under that name counts as foreign.
bool holdsOnlySave(const std::string& folder, const std::vector<std::string>& names) {
  const auto isOfSave = [&](const std::string& name) {
    return std::ranges::count(names, name) > 0 || std::ranges::count(kAccountKeys, name) > 0 ||
           name == FlushedCopy::kFileName;
  };
  if (!base::folderExists(folder)) return !base::fileExists(folder);
  return base::listFolders(folder).empty() && std::ranges::all_of(base::listFiles(folder), isOfSave);
}
}  // namespace

// Tries "replaced", then "replaced-2", "replaced-3" and so on. The names with ".new" and ".old"
// must be free too, since `CopyAside` deletes those folders: a foreign file in "replaced.old" is
// enough to move on to "replaced-2".
std::string ReplacedFolder(const std::string& folder, const std::vector<std::string>& names) {
  const std::string first = base::joinPath(folder, FlushedCopy::kReplacedFolder);
  std::string path = first;
  for (int number = 2;
       !holdsOnlySave(path, names) || !holdsOnlySave(path + ".new", names) || !holdsOnlySave(path + ".old", names);
       ++number)
    path = first + "-" + std::to_string(number);
  return path;
}

// Builds the new set in the ".new" folder and swaps it in by renaming. An error is logged and not
// thrown, so the caller goes on to replace the save even if the old one could not be kept.
void CopyAside(const std::string& folder, const std::vector<std::string>& names) {
  try {
    const std::string aside = ReplacedFolder(folder, names), copies = aside + ".new";
    // The last call was interrupted before this step.
    if (!base::folderExists(aside) && base::folderExists(copies)) base::moveFile(copies, aside);
    base::removeFolder(copies);
    base::makeFolder(copies);
    for (const std::string& name : names) {
      const std::string file = base::joinPath(folder, name);
      if (base::fileExists(file)) base::writeFile(base::joinPath(copies, name), base::readFile(file));
    }
    // The previous folder is deleted below, so keys that exist only there would be lost if they
    // were not carried over.
    for (const char* name : kAccountKeys) {  // of this save, if its successor did not fit on the disk at first
      const std::string key = base::joinPath(aside, name);
      if (!base::fileExists(key)) continue;
      base::replaceFile(base::joinPath(copies, name), base::readFile(key), base::Flush::Now, base::ReadableBy::Owner);
    }
    const std::string older = aside + ".old";  // `aside` must always be whole
    base::removeFolder(older);
    // Between these two moves `aside` does not exist, but `copies` is complete by then. If the
    // program stops here, the next call finds that state and finishes the move.
    if (base::folderExists(aside)) base::moveFile(aside, older);
    base::moveFile(copies, aside);
    base::removeFolder(older);
    Log::Warn("The save is being replaced; the old one is in {0}.", aside);
  } catch (const base::Error& error) {
    Log::Error(error, "The save is being replaced, but the old one cannot be kept.");
  }
}

// Collects the files in "leaving" first and renames that folder as a whole at the end. After an
// interruption some files are in "leaving" already; the next call adds the rest to them.
void MoveAside(const std::string& folder, const std::vector<std::string>& names) {
  const std::string leaving = base::joinPath(folder, "leaving");
  for (const std::string& name : names) {
    const std::string file = base::joinPath(folder, name);
    if (!base::fileExists(file)) continue;
    base::makeFolder(leaving);
    base::moveFile(file, base::joinPath(leaving, name));
  }
  // Nothing was there to move, now or from an interrupted call, so the save that was kept last is
  // not deleted for nothing.
  if (!base::folderExists(leaving)) return;
  const std::string aside = ReplacedFolder(folder, names);
  base::removeFolder(aside);
  base::moveFile(leaving, aside);
}

std::shared_ptr<FlushedCopy> FlushedCopy::Open(std::string folder, std::vector<std::string> names,
                                               std::string deviceStart) {
  std::shared_ptr<FlushedCopy> copy(new FlushedCopy(std::move(folder), std::move(names), std::move(deviceStart)));
  // Not done in the constructor: it arms a timer through `weak_from_this`, which is empty until a
  // shared pointer owns the object.
  copy->Restore();
  return copy;
}

FlushedCopy::FlushedCopy(std::string folder, std::vector<std::string> names, std::string deviceStart)
    : folder_(std::move(folder)),
      names_(std::move(names)),
      deviceStart_(std::move(deviceStart)),
      file_(base::joinPath(folder_, kFileName)) {}

// Writes what still waits for the timer. The timer itself can no longer do it, as its weak pointer
// cannot be locked once destruction has begun.
FlushedCopy::~FlushedCopy() { Flush(); }

std::string FlushedCopy::DeviceStart() {
  try {
    // Linux makes a new random id at each boot and keeps it until the next one.
    return base::readFile("/proc/sys/kernel/random/boot_id");
  } catch (const base::IoError&) {
    return {};
  }
}

void FlushedCopy::OnSaved(bool isRoutine) { flushIn(isRoutine ? kRoutineDelay : kCopyDelay); }

// Keeps the earliest time that was asked for. A routine save at 0 s plans the flush for 30 s; a
// player's save at 10 s moves it to 11 s; another routine save at 10.5 s changes nothing.
void FlushedCopy::flushIn(base::TimeSpan delay) {
  const std::lock_guard lock(stateMutex_);
  const base::TimeSpan at = base::steadyNow() + delay;
  if (std::exchange(hasChanges_, true) && flushesAt_ <= at) return;
  flushesAt_ = at;
  timer_ = base::Timer::after(delay, [self = weak_from_this()] {
    if (const auto copy = self.lock()) copy->Flush();
  });
}

void FlushedCopy::Flush() {
  const std::lock_guard flushLock(flushMutex_);
  {
    const std::lock_guard lock(stateMutex_);
    // Cleared before the files are read, so a save that comes in meanwhile sets it again and gets
    // a flush of its own.
    if (!std::exchange(hasChanges_, false)) return;
  }
  // The change that was just cleared is not lost, because `Restore` calls `OnSaved` when it
  // succeeds.
  if (!isRestored_) return;
  try {
    FlushedSet set{deviceStart_, {}, {}, {}};
    {
      // Held only while reading, so that all files are from one moment, yet saving need not wait
      // for the slow flush below.
      const std::lock_guard lock(filesMutex_);
      for (const std::string& name : names_) {
        const std::string path = base::joinPath(folder_, name);
        if (!base::fileExists(path)) continue;
        const std::string bytes = base::readFile(path);
        set.Files.set(name, std::vector<uint8_t>(bytes.begin(), bytes.end()));
      }
    }
    // If no file is there, the last copy is kept rather than replaced by an empty one, which
    // `FlushedFile::Read` would reject.
    if (!set.Files.empty()) file_.Write(set);
    isFailing_ = false;
  } catch (const base::Error& error) {
    // Logged only for the first failure in a row; a success resets the flag.
    if (!std::exchange(isFailing_, true)) Log::Warn(error, "The save cannot be copied; trying again until it can.");
    flushIn(kRetryDelay);
  }
}

// Restores single files from the copy. False if the whole copy must be restored.
bool FlushedCopy::repairFiles(const FlushedSet& copy) const {
  SaveFiles files;
  // This also completes an interrupted commit, so files whose temporary version is intact are not
  // taken for broken ones below.
  const std::optional<SaveSeal> folderSeal = SaveSeal::Open(files, folder_);
  const auto seal = copy.Bytes(SaveSeal::kFileName);
  const std::optional<SaveSeal> copySeal = seal ? SaveSeal::Parse(*seal) : std::nullopt;
  // Without seals their age is unknown. After a restart of the device they may be what a power loss has left.
  if (!folderSeal || !copySeal) return copy.DeviceStart == deviceStart_;
  if (folderSeal->Save != copySeal->Save) {  // one seal belongs to another save: drop the one that fits fewer files
    // On a tie the folder keeps its seal. The other files stay in either case, since the copy may
    // hold another save's content.
    if (copySeal->FindMismatches(files, folder_).size() < folderSeal->FindMismatches(files, folder_).size())
      base::removeFile(base::joinPath(folder_, SaveSeal::kFileName));
    return true;
  }
  // With 7 in the folder and 8 in the copy, everything is restored. With 6 in the copy, only
  // broken files are, and only if their bytes still fit seal 7.
  if (copySeal->Number > folderSeal->Number) return false;
  const std::vector<std::string> broken = folderSeal->FindMismatches(files, folder_);
  const auto fits = [&](const std::string& name) { return folderSeal->Fits(name, copy.Bytes(name)); };
  for (const std::string& name : broken) {
    if (name == kPendingActions && !fits(name)) return false;  // all other files can be rebuilt from it
  }
  if (!broken.empty()) CopyAside(folder_, names_);
  for (const std::string& name : broken) {
    const auto bytes = copy.Bytes(name);
    if (bytes && fits(name)) base::replaceFile(base::joinPath(folder_, name), *bytes);
    Log::Error("{0} was damaged. {1}", name, fits(name) ? "It was restored from its copy." : "Its copy is older.");
  }
  return true;
}

void FlushedCopy::restoreFiles() {
  if (!base::fileExists(base::joinPath(folder_, kFileName))) return;
  FlushedSet copy = file_.Read();
  if (repairFiles(copy)) return;
  CopyAside(folder_, names_);
  for (const std::string& name : names_) {
    const std::string file = base::joinPath(folder_, name);
    if (const auto bytes = copy.Bytes(name)) {
      base::replaceFile(file, *bytes);
    } else {
      // A file that the copy lacks did not exist at that moment; leaving it would mix two states.
      base::removeFile(file);
    }
  }
  copy.DeviceStart = deviceStart_;  // last, so that an interrupted restore starts again
  file_.Write(copy);
}

bool FlushedCopy::Restore() {
  {
    const std::lock_guard flushLock(flushMutex_);
    if (isRestored_) return true;
    try {
      restoreFiles();
    } catch (const base::Error& error) {
      Log::Error(error, "The copy of the save cannot be used; the save stays as it is.");
      const auto* io = dynamic_cast<const base::IoError*>(&error);
      // The device may be able to read later, so `isRestored_` stays false and no flush touches
      // the copy. Any other error, a full disk included, ends the attempt, and the next flush may
      // replace the copy.
      if (io && io->kind() != base::IoKind::NoSpace) return false;
    }
    isRestored_ = true;
  }
  OnSaved();  // the last session may have been killed before its last save was copied
  return true;
}

}  // namespace game
