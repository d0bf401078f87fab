#include "sdk/net/file_job_storage.h"

#include <deque>
#include <filesystem>
#include <fstream>
#include <map>

#include "base/io/files.h"
#include "base/io/stream.h"
#include "base/text/text.h"

namespace sdk::detail {
namespace {

using StorageLog = Log<FileJobStorageLog>;

struct Registry {
  std::mutex lock;
  std::map<std::string, std::weak_ptr<JobFiles>> byFolder;
};
Registry& registry() {
  static auto* one = new Registry;
  return *one;
}

// Of all storages: jobs that no file has taken.
std::atomic<int64_t> unstored{0};

std::vector<std::shared_ptr<JobFiles>> everyStorage() {
  std::vector<std::shared_ptr<JobFiles>> all;
  const std::lock_guard guard(registry().lock);
  for (const auto& [folder, weak] : registry().byFolder) {
    if (auto storage = weak.lock()) all.push_back(std::move(storage));
  }
  return all;
}

bool isFull(const std::exception_ptr& error) {
  try {
    std::rethrow_exception(error);
  } catch (const base::IoError& io) {
    return io.kind() == base::IoKind::NoSpace;
  } catch (...) {
    return false;
  }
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
  std::shared_ptr<JobFiles> other;
  {
    const std::lock_guard guard(registry().lock);
    other = registry().byFolder[path_].lock();
  }
  if (other && !other->disposed_) {
    StorageLog::Warn(
        "Creating a file job storage for {0} that already exists in memory.  Make sure you are properly disposing the "
        "FileJobStorage (e.g., through TrackPackage.Dispose or BatchedTrackServiceBase.Dispose or "
        "BatchedLogService.Dispose) "
        "before creating another instance for the same path.",
        path_);
    other->Dispose();
  }
  const std::lock_guard guard(registry().lock);
  registry().byFolder[path_] = weak_from_this();
}

std::string JobFiles::fileOf(int id) const { return base::joinPath(path_, fileName_ + std::to_string(id) + ".txt"); }

void JobFiles::Init(ReadLine read) {
  StorageLog::Trace("Initialized called.");
  initialized_ = true;
  worker_.Invoke([this, read = std::move(read)] { load(read); });
  worker_.Invoke([this] { open(0); });
}

// The files of the earlier run get other names, which this and every later run knows as theirs, and go behind the jobs
// that their lines become.
void JobFiles::load(const ReadLine& read) {
  StorageLog::Trace("Loading track calls from file storage.");
  std::vector<std::string> done;
  const int64_t unstoredBefore = unstored;
  for (const std::string& name : base::listFiles(path_)) {
    if (!name.starts_with(fileName_)) continue;
    std::string file = base::joinPath(path_, name);
    try {
      if (!name.ends_with(".old")) {
        std::string aside = file + ".old";
        for (int n = 2; base::fileExists(aside); ++n) aside = file + "." + std::to_string(n) + ".old";
        base::moveFile(file, aside);
        file = aside;
      }
      loadFile(file, read);
      done.push_back(file);
    } catch (...) {
      StorageLog::Error(std::current_exception(),
                        "Error while loading track calls from file: {0} -- skipping remainder of file after line #{1}",
                        file, 0);
    }
  }
  if (done.empty()) return;
  mainThread_->Invoke([weak = weak_from_this(), done, unstoredBefore] {
    const auto self = weak.lock();
    if (!self || self->disposed_) return;  // the next run reads them once more
    // Whoever was handed a job may keep it in another storage: every one of them first writes what it was given until
    // now. The last to let go removes the files, unless they are still the only copy of a job.
    const std::shared_ptr<void> removal(nullptr, [done, unstoredBefore](void*) {
      if (unstored != unstoredBefore) return;
      for (const std::string& file : done) {
        try {
          base::removeFile(file);
        } catch (const base::IoError& error) {
          StorageLog::Error(error, "Could not delete {0}", file);
        }
      }
    });
    for (const auto& storage : everyStorage()) storage->worker_.Invoke([removal] {});
  });
}

void JobFiles::loadFile(const std::string& file, const ReadLine& read) {
  StorageLog::Info("Loading jobs from file {0}.", file);
  std::ifstream text(file, std::ios::binary);
  if (!text) throw base::IoError::fromErrno(errno, "Cannot open " + file);
  const size_t most = static_cast<size_t>(std::max(settings_->MaxQueuedJobs, 0));
  std::deque<std::string> lines;  // never more than are wanted, however long the file is
  size_t dropped = 0;
  for (std::string line; std::getline(text, line);) {
    if (line.empty()) continue;
    if (text.eof()) {  // the program ended in the middle of it
      StorageLog::Error("Error while deserializing saved call from line: {0} in file {1} -- skipping line.", line, file);
      break;
    }
    lines.push_back(std::move(line));
    if (lines.size() <= most) continue;
    lines.pop_front();
    ++dropped;
  }
  if (dropped > 0) StorageLog::Info("Dropped {0} calls from {1} due to queue size limits.", dropped, file);
  for (const std::string& line : lines) {
    try {
      mainThread_->Invoke(read(line));
    } catch (...) {
      StorageLog::Error(std::current_exception(),
                        "Error while deserializing saved call from line: {0} in file {1} -- skipping line.", line, file);
    }
  }
  StorageLog::Info("Loaded {0} calls from {1}.", lines.size(), file);
}

void JobFiles::open(int id) {
  StorageLog::Trace("Open file {0}/{1}{2}.txt", path_, fileName_, id);
  try {
    base::makeFolder(path_);
    writer_ = std::make_shared<Writer>(fileOf(id));
    using std::filesystem::perms;  // what is logged concerns only the player
    std::filesystem::permissions(fileOf(id), perms::owner_read | perms::owner_write);
  } catch (...) {
    failed("Error while opening stream for new batch: " + std::to_string(id), onFull);
  }
}

void JobFiles::Store(std::function<std::string()> line, std::function<void()> full) {
  ++queued_;
  worker_.Invoke([this, line = std::move(line), full = std::move(full)] {
    const base::Hold done([this] { --queued_; });
    if (!writer_) return void(++unstored);  // switched off until the next batch
    try {
      const std::string text = line();
      if (text.find_first_of("\r\n") != std::string::npos) throw base::BadFormat("A stored job is one line.");
      writer_->write(base::outward(text) + "\n");
      currentEmpty_ = false;
    } catch (...) {
      writer_ = nullptr;
      ++unstored;
      failed("Could not write job to a file for backup, disabling future writes for the remainder of the batch.", full);
    }
  });
}

void JobFiles::failed(std::string text, const std::function<void()>& full) {
  mainThread_->Invoke([error = std::current_exception(), text = std::move(text), full] {
    if (!isFull(error)) return StorageLog::Error(error, text);
    StorageLog::Info(error, "Disk is full. {0}", text);
    if (full) full();
  });
}

int JobFiles::BeginBatch() {
  StorageLog::Trace("Beginning batch #{0}", ids_.Current());
  const int ended = ids_.Next(settings_->MaxConcurrentBatches);
  currentEmpty_ = true;
  worker_.Invoke([this, id = ids_.Current()] {
    writer_ = nullptr;
    open(id);
  });
  StorageLog::Trace("Current batch switched to #{0}", ids_.Current());
  return ended;
}

void JobFiles::EndBatch(int id) {
  StorageLog::Trace("Ending batch #{0}", id);
  ids_.End(id);
  worker_.Invoke([this, id] { remove(id); });
}

void JobFiles::remove(int id) {
  StorageLog::Trace("Deleting file {0}/{1}{2}.txt", path_, fileName_, id);
  try {
    base::removeFile(fileOf(id));
  } catch (const base::IoError& error) {
    const bool usual = error.kind() == base::IoKind::Denied || error.kind() == base::IoKind::NotFound;
    StorageLog::LogLevel(usual ? LogLevel::Info : LogLevel::Error, error, "Could not delete batchId {0}", id);
  }
}

void JobFiles::Dispose() {
  if (disposed_.exchange(true)) return;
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
  writer_ = nullptr;
  if (!initialized_ || !currentEmpty_) return;
  StorageLog::Trace("Deleting empty file {0}/{1}{2}.txt", path_, fileName_, ids_.Current());
  base::removeFile(fileOf(ids_.Current()));
  if (base::folderExists(path_) && base::listFiles(path_).empty() && base::listFolders(path_).empty())
    base::removeFolder(path_);
}

}  // namespace sdk::detail
