// A set of files that must be on the device together. It is filled on the main thread, handed to the download scheduler
// (batch_prioritization_system.h), and from then on only read:
//
//   const auto batch = std::make_shared<Batch>(config, "Startup");
//   batch->AddGroupAndDependencies(*config->Manifest->GetGroupByName("Baseline"));
//   downloads.AddBatch(batch);
//   while (batch->State() != BatchState::Complete) …      // check once per frame
//   if (batch->EncounteredErrors()) …
#pragma once

#include <atomic>
#include <unordered_map>

#include "base/data/event.h"
#include "sdk/content/framework_config.h"
#include "sdk/content/transfer_progress.h"

namespace sdk::content {

enum class BatchState { NotStarted, Pending, Complete };
enum class BatchEntryState { Unknown, Pending, Present, FailedToFetch, Obsolete };

// One file of a batch: its sources and its progress.
class BatchEntry {
 public:
  BatchEntry(DlcFrameworkConfigPtr config, const ManifestGroup& group, const ManifestFile& file, bool enableCdn);
  ~BatchEntry() { TryRelease(); }
  BatchEntry(const BatchEntry&) = delete;

  const ManifestGroup& Group;
  const ManifestFile& File;
  const FileRef UncompressedFileRef;                    // the plain copy on this device; names the content
  const std::optional<FileRef> CompressedFileRef;       // the packed copy, while it arrives
  const std::optional<FileRef> StreamingAssetsFileRef;  // the copy that came with the game
  const std::optional<FileRef> CdnFileRef;              // the copy on the content host

  BatchEntryState State() const { return state_.load(std::memory_order_acquire); }
  TransferProgress GetProgress() const { return {received_.load(), expected_.load()}; }
  // The error of the last try; null if it has not failed. Read it when the batch is complete.
  const std::exception_ptr& FetchException() const { return error_; }
  // What the loaders open, once the file is present.
  const std::optional<FileRef>& LoadableFileRef() const { return loadable_; }

  const DlcFrameworkConfigPtr& Config() const { return config_; }
  AcquireResult TryAcquire();
  ReleaseResult TryRelease();
  static std::optional<FileRef> GetFirstFileRefThatExists(std::initializer_list<std::optional<FileRef>> files);
  friend std::string toText(const BatchEntry& entry) { return entry.UncompressedFileRef.FullPath(); }

 private:
  friend class BatchEntryFetcher;
  friend class PipelineFactory;
  friend class PipelineFactoryWebGL;
  const DlcFrameworkConfigPtr config_;
  std::atomic<BatchEntryState> state_{BatchEntryState::Unknown};
  std::atomic<int64_t> received_{0}, expected_;
  std::exception_ptr error_;
  std::optional<FileRef> loadable_;
  bool isAcquired_ = false;
};

class Batch {
 public:
  Batch(DlcFrameworkConfigPtr config, std::string name);
  const std::string Name;
  const DlcFrameworkConfigPtr Config;
  bool EnableCDN = true;            // for entries that are added from now on
  bool EndsWithFirstError = false;  // set it if the files are only of use together

  using Results = std::vector<BatchEntry*>;  // receives the new entries
  // All of these throw BadOperation if the batch has been started, and BadFormat for a file that cannot be fetched
  // safely.
  BatchEntry& AddFile(const ManifestGroup& group, const ManifestFile& file, Results* results = nullptr);
  void AddGroup(const ManifestGroup& group, Results* results = nullptr);
  void AddGroupAndDependencies(const ManifestGroup& group, Results* results = nullptr, Results* dependencies = nullptr);
  BatchEntry& AddFileAndDependencies(const ManifestGroup& group, const ManifestFile& file,
                                     Results* dependencies = nullptr);

  const std::vector<std::unique_ptr<BatchEntry>>& Entries() const { return entries_; }  // as they are fetched
  TransferProgress GetProgress() const;
  BatchState State() const { return state_.load(std::memory_order_acquire); }
  bool Complete() const { return State() == BatchState::Complete; }
  bool EncounteredErrors() const { return hasErrors_.load(std::memory_order_acquire); }

  int32_t Priority() const { return priority_; }  // higher ones go first
  void SetPriorityAndReschedule(int32_t priority);
  base::Event<const Batch&> PriorityChanged;

  // For the queues that work on it.
  void MarkPending() { state_.store(BatchState::Pending, std::memory_order_release); }
  void MarkComplete();

 private:
  const ManifestPtr manifest_;  // keeps the files alive
  std::vector<std::unique_ptr<BatchEntry>> entries_;
  std::unordered_map<const ManifestFile*, BatchEntry*> byFile_;
  std::atomic<int32_t> priority_{0};
  std::atomic<BatchState> state_{BatchState::NotStarted};
  std::atomic<bool> hasErrors_{false};
};
using BatchPtr = std::shared_ptr<Batch>;

// Entries are the same when their files are: the path holds the hash. Letter case does not count.
struct BatchEntryPathComparer {
  static std::string Key(const BatchEntry& entry);
  static int Compare(const BatchEntry& a, const BatchEntry& b) { return Key(a).compare(Key(b)); }
  static bool Equals(const BatchEntry& a, const BatchEntry& b) { return Compare(a, b) == 0; }
};

// The difference between two batches; either may be null.
struct BatchDiff {
  BatchDiff(const Batch* left, const Batch* right);
  std::vector<BatchEntry*> LeftOnly, Intersection, RightOnly;  // Intersection: the left batch's entries
  bool Changes() const { return !LeftOnly.empty() || !RightOnly.empty(); }
};

}  // namespace sdk::content
