// Keeps unsent jobs on disk: a file for each batch, a line for each job. No job is lost if the program is killed: a job
// is safe when `Store` returns, and files of an earlier run are deleted only when their jobs have been loaded and
// stored again.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "base/io/persistent_buffer.h"
#include "base/tasks/life.h"
#include "sdk/net/stored_jobs.h"
#include "sdk/tasks/batcher.h"
#include "sdk/tasks/single_thread_dispatcher.h"

namespace sdk {

struct FileJobStorageLog {
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Common.FileJobStorageLog";
};

namespace detail {

// Handles the files, independently of the type of job. Works on its own thread, and reports on the main thread.
class JobFiles : public std::enable_shared_from_this<JobFiles> {
 public:
  // Parses a line and returns a function that passes the job on; throws for a bad line.
  using ReadLine = std::function<std::function<void()>(std::string_view line)>;

  JobFiles(std::shared_ptr<ThreadDispatcherBase> mainThread, std::string jobPath, std::string path,
           std::string fileName, std::shared_ptr<BatcherSettings> settings);

  void Register();  // ends another storage for the same folder
  void Init(ReadLine read, bool inParts);
  void LoadMore();
  void Store(const std::function<std::string()>& line, std::function<void()> full);
  int BeginBatch();
  void EndBatch(int id);
  void Dispose();
  bool IsReady() const { return isInitialized_ && !isDisposed_; }
  bool IsDisposed() const { return isDisposed_; }
  int QueuedLines() const { return queuedLineCount_; }
  std::function<void()> onFull;  // called for errors that do not concern a single job

 private:
  class Writer;
  struct Line {
    std::string text;
    std::exception_ptr error;  // set if there is no text
    std::function<void()> full;
  };
  using Lines = std::vector<Line>;
  struct Leftovers {  // left by an earlier run and not yet passed on
    std::vector<std::string> files;
    std::deque<std::string> lines;  // of the last file
    int64_t unstored = 0;           // the counter when the file was opened
  };

  std::string fileOf(int id) const;
  void writeLines(const std::shared_ptr<Lines>& lines);
  std::string putAside(const std::string& file, const std::string& name) const;
  void createBackup();
  void findLeftovers();
  void readNextLeftover();
  void sendNextJobs();
  void deleteWhenStored(std::string file, int64_t unstoredBefore);
  void openBatchFile(int id);
  void deleteBatchFile(int id);
  void reportFailure(std::string text, const std::function<void()>& full);
  void close();

  const std::shared_ptr<ThreadDispatcherBase> mainThread_;
  const std::string jobPath_, path_, fileName_;
  const std::shared_ptr<BatcherSettings> settings_;
  SingleThreadDispatcher worker_{1000};
  std::shared_ptr<Writer> writer_;  // worker thread only
  Leftovers leftovers_;             // worker thread only
  ReadLine readLine_;
  bool loadsInParts_ = false, hasMore_ = false;
  std::atomic<bool> isCurrentBatchEmpty_{true}, isDisposed_{false};
  bool isInitialized_ = false;
  BatchIds ids_;

  std::mutex lock_;                                 // guards the members below
  std::shared_ptr<Lines> arrivingLines_;            // lines that the worker will write next
  std::unique_ptr<base::PersistentBuffer> backup_;  // copy of lines that are not in a batch file yet
  std::atomic<int> queuedLineCount_{0};
};

}  // namespace detail

template <class T>
class FileJobStorage : public IBatchedJobStorage<T> {
 public:
  FileJobStorage(std::shared_ptr<ThreadDispatcherBase> mainThreadDispatcher, std::string jobPath, std::string path,
                 std::string fileName, std::shared_ptr<BatcherSettings> batcherSettings,
                 std::shared_ptr<IJobSerializer<T>> serializer) {
    MultiPreconditions checks;
    checks.NotNull(mainThreadDispatcher, "mainThreadDispatcher");
    checks.False(path.empty(), "!string.IsNullOrEmpty(path)");
    checks.False(fileName.empty(), "!string.IsNullOrEmpty(fileName)");
    checks.NotNull(batcherSettings, "batcherSettings");
    checks.NotNull(serializer, "serializer");
    if (!checks.IsSuccessful()) return;
    serializer_ = std::move(serializer);
    files_ = std::make_shared<detail::JobFiles>(std::move(mainThreadDispatcher), std::move(jobPath), std::move(path),
                                                std::move(fileName), std::move(batcherSettings));
    files_->onFull = [this, alive = life_.ref()] {
      if (alive) this->OnInsufficientJobStorage.raise(nullptr);
    };
    files_->Register();
  }
  ~FileJobStorage() override { Dispose(); }

  bool IsDisposed() const override { return !files_ || files_->IsDisposed(); }
  int QueuedCount() const { return files_ ? files_->QueuedLines() : 0; }

  void Init() override { Init(false); }
  // With `inParts`, only the first part of the jobs of an earlier run is loaded; call `LoadMore` for each further one.
  void Init(bool inParts) {
    if (!Preconditions::True(files_ && !files_->IsReady() && !files_->IsDisposed(), "!initialized && !disposed"))
      return;
    files_->Init(
        [this, alive = life_.ref(), serializer = serializer_](std::string_view line) {
          return [this, alive, job = ReadStoredJob(*serializer, line)] {
            if (alive) this->OnJobLoaded.raise(job);
          };
        },
        inParts);
  }
  void LoadMore() {
    if (files_) files_->LoadMore();
  }

  void Store(const T& job) override {
    const bool isValid = IsValidJob(job, "!jobCall.Equals(default(TJob))");
    if (!ready() || !isValid) return;
    files_->Store([&] { return serializer_->Serialize(job); },
                  [this, alive = life_.ref(), job] {
                    if (alive) this->OnInsufficientJobStorage.raise(&job);
                  });
  }
  int BeginBatch() override { return ready() ? files_->BeginBatch() : 0; }
  void EndBatch(int batchId) override {
    if (ready()) files_->EndBatch(batchId);
  }
  void Dispose() override {
    if (files_) files_->Dispose();
  }

 private:
  bool ready() const {
    return static_cast<bool>(Preconditions::True(files_ && files_->IsReady(), "initialized && !disposed"));
  }
  std::shared_ptr<IJobSerializer<T>> serializer_;
  std::shared_ptr<detail::JobFiles> files_;
  base::Life life_;
};

}  // namespace sdk
