#include "sdk/net/file_job_storage.h"

#include <deque>
#include <filesystem>
#include <fstream>
#include <map>

#include "base/error/error_as.h"
#include "base/io/files.h"
#include "base/io/stream.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "sdk/net/log_text.h"

namespace sdk::detail {
namespace {

using StorageLog = Log<FileJobStorageLog>;

struct Registry {
  std::mutex lock;
  std::map<std::string, std::weak_ptr<JobFiles>> byFolder;
};
Registry& registry() {
  static auto* instance = new Registry;
  return *instance;
}

constexpr const char* kBackupSuffix = ".safe";
constexpr size_t kBackupBytes = 256 * 1024;  // some hundred jobs: what may arrive while the disk is slow
constexpr size_t kJobsPerFrame = 100;
// Limit for files of earlier runs: a device offline for weeks must not fill its disk, and each start reads all files.
// The newest is kept whatever its size.
constexpr int64_t kMaxLeftoverBytes = 1 << 20;
constexpr size_t kMaxLeftoverFiles = 100;

// Jobs that could not be written to a file, in all storages.
std::atomic<int64_t> unstoredJobs{0};

std::vector<std::shared_ptr<JobFiles>> allStorages() {
  std::vector<std::shared_ptr<JobFiles>> storages;
  const std::lock_guard guard(registry().lock);
  for (const auto& [folder, weak] : registry().byFolder) {
    if (auto storage = weak.lock()) storages.push_back(std::move(storage));
  }
  return storages;
}

bool isFull(const std::exception_ptr& error) {
  const auto* failure = base::errorAs<base::IoError>(error);
  return failure && failure->kind() == base::IoKind::NoSpace;
}

// Cuts off the unused space at the end of the file.
void trim(const std::string& backup) {
  const std::string bytes = base::readFile(backup);
  if (const size_t end = bytes.find('\0'); end != std::string::npos) std::filesystem::resize_file(backup, end);
}

// The last `most` lines of the file.
std::deque<std::string> linesOf(const std::string& file, size_t most) {
  std::ifstream text(file, std::ios::binary);
  if (!text) throw base::IoError::fromErrno(errno, "Cannot open " + file);
  std::deque<std::string> lines;  // never holds more than `most`, however long the file is
  size_t dropped = 0;
  for (std::string line; std::getline(text, line);) {
    if (line.empty()) continue;
    if (line.front() == '\0') break;  // unused space
    if (text.eof()) {                 // the program was killed while writing this line
      StorageLog::Error("Error while deserializing saved call from line: {0} in file {1} -- skipping line.",
                        line.substr(0, line.find('\0')), file);
      break;
    }
    lines.push_back(std::move(line));
    if (lines.size() <= most) continue;
    lines.pop_front();
    ++dropped;
  }
  if (dropped > 0) StorageLog::Info("Dropped {0} calls from {1} due to queue size limits.", dropped, file);
  return lines;
}

}  // namespace

class JobFiles::Writer : public base::FileStream {
 public:
  explicit Writer(const std::string& file) : FileStream(file, base::FileOpen::Create) {}
};

JobFiles::JobFiles(std::shared_ptr<ThreadDispatcherBase> mainThread, std::string jobPath, std::string path,
                   std::string fileName, std::shared_ptr<BatcherSettings> settings)
    : mainThread_(std::move(mainThread)),
      jobPath_(std::move(jobPath)),
      path_(base::joinPath(path, jobPath_)),
      fileName_(std::move(fileName)),
      settings_(std::move(settings)) {}

void JobFiles::Register() {
  std::shared_ptr<JobFiles> existing;
  {
    const std::lock_guard guard(registry().lock);
    existing = registry().byFolder[path_].lock();
  }
  if (existing && !existing->isDisposed_) {
    StorageLog::Warn(
        "Creating a file job storage for {0} that already exists in memory.  Make sure you are properly disposing the "
        "FileJobStorage (e.g., through TrackPackage.Dispose or BatchedTrackServiceBase.Dispose or "
        "BatchedLogService.Dispose) "
        "before creating another instance for the same path.",
        path_);
    existing->Dispose();
  }
  const std::lock_guard guard(registry().lock);
  registry().byFolder[path_] = weak_from_this();
}

std::string JobFiles::fileOf(int id) const { return base::joinPath(path_, fileName_ + std::to_string(id) + ".txt"); }

void JobFiles::Init(ReadLine read, bool inParts) {
  StorageLog::Trace("Initialized called.");
  isInitialized_ = true;
  readLine_ = std::move(read);
  loadsInParts_ = inParts;
  createBackup();  // immediately: the program may be killed before the worker has started
  worker_.Invoke([this] { findLeftovers(); });
  worker_.Invoke([this] { openBatchFile(0); });
  worker_.Invoke([this] { readNextLeftover(); });
}

// Renames a file of an earlier run, so that this and later runs recognise it.
std::string JobFiles::putAside(const std::string& file, const std::string& name) const {
  std::string target = base::joinPath(path_, name + ".old");
  for (int n = 2; base::fileExists(target); ++n)
    target = base::joinPath(path_, name + "." + std::to_string(n) + ".old");
  base::moveFile(file, target);
  return target;
}

// Finds the files of earlier runs. They are only deleted after their jobs have been stored again.
void JobFiles::findLeftovers() {
  StorageLog::Trace("Loading track calls from file storage.");
  base::makeFolder(path_);
  std::vector<std::tuple<std::filesystem::file_time_type, size_t, std::string>> found;
  for (const std::string& name : base::listFiles(path_)) {
    if (!name.starts_with(fileName_)) continue;
    std::string file = base::joinPath(path_, name);
    try {
      if (!name.ends_with(".old")) file = putAside(file, name);
      if (base::fileSize(file) == static_cast<int64_t>(kBackupBytes)) trim(file);
      if (base::fileSize(file) > 0)
        found.emplace_back(std::filesystem::last_write_time(file), file.size(), file);
      else
        base::removeFile(file);
    } catch (...) {
      StorageLog::Error(std::current_exception(), "Could not take over {0}", file);
    }
  }
  // The oldest last, as they are taken from the end; a shorter name has the smaller number.
  std::ranges::sort(found, std::greater());
  int64_t bytes = 0;
  for (auto& [time, length, file] : found) {
    bytes += base::fileSize(file);
    if (leftovers_.files.empty() || (bytes <= kMaxLeftoverBytes && leftovers_.files.size() < kMaxLeftoverFiles)) {
      leftovers_.files.push_back(std::move(file));
    } else {
      StorageLog::Info("Dropped {0}: the queue is full.", file);
      base::removeFile(file);
    }
  }
  // Jobs that had no batch file when the program was killed come after all batches.
  const std::string backup = base::joinPath(path_, fileName_ + kBackupSuffix);
  std::stable_partition(leftovers_.files.begin(), leftovers_.files.end(),
                        [&](const std::string& file) { return file.starts_with(backup); });
}

void JobFiles::readNextLeftover() {
  while (leftovers_.lines.empty() && !leftovers_.files.empty()) {
    const std::string& file = leftovers_.files.back();
    leftovers_.unstored = unstoredJobs;
    try {
      StorageLog::Info("Loading jobs from file {0}.", file);
      leftovers_.lines = linesOf(file, static_cast<size_t>(std::max(settings_->MaxQueuedJobs, 0)));
      StorageLog::Info("Loaded {0} calls from {1}.", leftovers_.lines.size(), file);
      if (!leftovers_.lines.empty()) break;
      deleteWhenStored(file, leftovers_.unstored);
    } catch (...) {
      StorageLog::Error(std::current_exception(),
                        "Error while loading track calls from file: {0} -- skipping remainder of file after line #{1}",
                        file, 0);
    }
    leftovers_.files.pop_back();
  }
  if (!leftovers_.lines.empty()) sendNextJobs();
}

// Only some per frame, as each job causes work for its listeners.
void JobFiles::sendNextJobs() {
  std::vector<std::function<void()>> jobs;
  const std::string file = leftovers_.files.back();
  for (; !leftovers_.lines.empty() && jobs.size() < kJobsPerFrame; leftovers_.lines.pop_front()) {
    try {
      jobs.push_back(readLine_(leftovers_.lines.front()));
    } catch (...) {
      StorageLog::Error(std::current_exception(),
                        "Error while deserializing saved call from line: {0} in file {1} -- skipping line.",
                        leftovers_.lines.front(), file);
    }
  }
  const bool isFileDone = leftovers_.lines.empty();
  if (isFileDone) leftovers_.files.pop_back();
  const bool hasMore = !isFileDone || !leftovers_.files.empty();
  mainThread_->Invoke(
      [weak = weak_from_this(), jobs = std::move(jobs), file, isFileDone, hasMore, before = leftovers_.unstored] {
        const auto self = weak.lock();
        if (!self || self->isDisposed_) return;  // the next run reads them once more
        for (const auto& job : jobs) job();
        if (self->isDisposed_) return;
        if (isFileDone) self->deleteWhenStored(file, before);
        self->hasMore_ = hasMore;
        if (!self->loadsInParts_) self->LoadMore();
      });
}

void JobFiles::LoadMore() {
  if (!isDisposed_ && std::exchange(hasMore_, false)) worker_.Invoke([this] { readNextLeftover(); });
}

// Other storages may have taken over the jobs, so each first writes what it has been given. Then the last reference
// removes the file, unless a job could not be stored elsewhere.
void JobFiles::deleteWhenStored(std::string file, int64_t unstoredBefore) {
  const std::shared_ptr<void> removal(nullptr, [file = std::move(file), unstoredBefore](void*) {
    if (unstoredJobs != unstoredBefore) return;
    try {
      base::removeFile(file);
    } catch (const base::IoError& error) {
      StorageLog::Error(error, "Could not delete {0}", file);
    }
  });
  for (const auto& storage : allStorages()) storage->worker_.Invoke([removal] {});
}

void JobFiles::openBatchFile(int id) {
  StorageLog::Trace("Open file {0}/{1}{2}.txt", path_, fileName_, id);
  if (!backup_) createBackup();  // the disk may have been full before
  try {
    base::makeFolder(path_);
    writer_ = std::make_shared<Writer>(fileOf(id));
    using std::filesystem::perms;  // readable only by the player
    std::filesystem::permissions(fileOf(id), perms::owner_read | perms::owner_write);
  } catch (...) {
    reportFailure("Error while opening stream for new batch: " + std::to_string(id), onFull);
  }
}

void JobFiles::createBackup() {
  const std::string file = path_ + kBackupSuffix;
  try {
    base::makeFolder(path_);
    if (base::fileExists(file)) putAside(file, fileName_ + kBackupSuffix);  // left by a killed program
    auto backup = std::make_unique<base::PersistentBuffer>(file, kBackupBytes);
    const std::lock_guard guard(lock_);
    backup_ = std::move(backup);
    if (!arrivingLines_) return;
    for (const Line& line : *arrivingLines_) backup_->add(line.text);
  } catch (const base::Error& error) {  // jobs are then safe only once the worker has written them
    StorageLog::Info("Jobs are not backed up before they are written: {0}", error.message());
  }
}

// The worker is called once for all lines that arrive in the meantime. If the program is killed, the lines are still in
// the backup file; the next run may find some of them twice.
void JobFiles::Store(const std::function<std::string()>& text, std::function<void()> full) {
  Line line{.full = std::move(full)};
  try {
    line.text = base::toValidUtf8(text());
    StorageLog::Trace("Storing job call: {0}", ForLog(line.text));
    line.text += "\n";
    if (line.text.find_first_of("\r\n") != line.text.size() - 1)
      throw base::BadFormat("A stored job must be a single line.");
  } catch (...) {
    line.error = std::current_exception();
  }
  std::shared_ptr<Lines> newLines;
  {
    const std::lock_guard guard(lock_);
    ++queuedLineCount_;
    if (backup_ && !line.error) backup_->add(line.text);
    if (!arrivingLines_) newLines = arrivingLines_ = std::make_shared<Lines>();
    arrivingLines_->push_back(std::move(line));
  }
  if (newLines) worker_.Invoke([this, newLines] { writeLines(newLines); });
}

void JobFiles::writeLines(const std::shared_ptr<Lines>& lines) {
  // Waits for further lines of the same frame: waking the worker for each would cost the main thread more than the
  // line.
  if (!isDisposed_) base::sleepFor(0.001);
  {
    const std::lock_guard guard(lock_);
    if (arrivingLines_ == lines) arrivingLines_ = nullptr;
  }
  for (const Line& line : *lines) {
    if (!writer_) {  // switched off until the next batch
      ++unstoredJobs;
      continue;
    }
    try {
      if (line.error) std::rethrow_exception(line.error);
      writer_->write(line.text);
      isCurrentBatchEmpty_ = false;
    } catch (...) {
      writer_ = nullptr;
      ++unstoredJobs;
      reportFailure("Could not write job to a file for backup, disabling future writes for the remainder of the batch.",
                    line.full);
    }
  }
  const std::lock_guard guard(lock_);
  queuedLineCount_ -= static_cast<int>(lines->size());
  if (queuedLineCount_ == 0 && backup_) backup_->clear();
}

void JobFiles::reportFailure(std::string text, const std::function<void()>& full) {
  mainThread_->Invoke([error = std::current_exception(), text = std::move(text), full] {
    if (!isFull(error)) return StorageLog::Error(error, text);
    StorageLog::Info(error, "Disk is full. {0}", text);
    if (full) full();
  });
}

int JobFiles::BeginBatch() {
  StorageLog::Trace("Beginning batch #{0}", ids_.Current());
  const int endedBatch = ids_.Next(settings_->MaxConcurrentBatches);
  isCurrentBatchEmpty_ = true;
  {
    const std::lock_guard guard(lock_);
    arrivingLines_ = nullptr;  // later lines belong to the next batch
  }
  worker_.Invoke([this, id = ids_.Current()] {
    writer_ = nullptr;
    openBatchFile(id);
  });
  StorageLog::Trace("Current batch switched to #{0}", ids_.Current());
  return endedBatch;
}

void JobFiles::EndBatch(int id) {
  StorageLog::Trace("Ending batch #{0}", id);
  ids_.End(id);
  worker_.Invoke([this, id] { deleteBatchFile(id); });
}

void JobFiles::deleteBatchFile(int id) {
  StorageLog::Trace("Deleting file {0}/{1}{2}.txt", path_, fileName_, id);
  try {
    base::removeFile(fileOf(id));
  } catch (const base::IoError& error) {
    const bool isUsual = error.kind() == base::IoKind::Denied || error.kind() == base::IoKind::NotFound;
    StorageLog::LogLevel(isUsual ? LogLevel::Info : LogLevel::Error, error, "Could not delete batchId {0}", id);
  }
}

void JobFiles::Dispose() {
  if (isDisposed_.exchange(true)) return;
  StorageLog::Trace("Disposing FileJobStorage.");
  worker_.Dispose();
  StorageLog::Trace("File I/O thread dispatcher disposed, waiting for jobs to finish...");
  worker_.WaitToFinish();
  StorageLog::Trace("File I/O thread jobs finished.");
  try {
    close();
  } catch (...) {
    StorageLog::Error(std::current_exception(), "Error while closing stream.");
  }
  const std::lock_guard guard(registry().lock);
  const auto found = registry().byFolder.find(path_);
  if (found != registry().byFolder.end() && (found->second.expired() || found->second.lock().get() == this))
    registry().byFolder.erase(found);
}

void JobFiles::close() {
  if (std::exchange(writer_, nullptr))
    StorageLog::Trace("Closing stream {0}/{1}{2}.txt", path_, fileName_, ids_.Current());
  if (std::exchange(backup_, nullptr)) base::removeFile(path_ + kBackupSuffix);
  if (!isInitialized_ || !isCurrentBatchEmpty_) return;
  StorageLog::Trace("Deleting empty file {0}/{1}{2}.txt", path_, fileName_, ids_.Current());
  base::removeFile(fileOf(ids_.Current()));
  if (base::folderExists(path_) && base::listFiles(path_).empty() && base::listFolders(path_).empty())
    base::removeFolder(path_);
}

}  // namespace sdk::detail
