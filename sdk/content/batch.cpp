/*
 * Gathers manifest files into a batch, one entry per file with the places it can come from, and
 * closes the batch once they are fetched. The group methods all go through AddFile, which refuses
 * late additions and skips duplicates. MarkComplete then turns the entries' states into one result
 * for whoever polls the batch. Separately, an entry registers its use of the file in the config's
 * ActiveFileTable, and BatchDiff compares two batches by path.
 */
#include "sdk/content/batch.h"

#include "base/text/text.h"

namespace sdk::content {

namespace {

FileRef plainCopy(const DlcFrameworkConfig& config, const ManifestFile& file) {
  const auto copy = file.MakeUncompressedFileRef(config.PersistentDataFileSystem);
  if (!copy) throw base::BadFormat("The file \"" + file.Path + "\" has no hash.");
  return *copy;
}

}  // namespace

// Members are initialised in the order batch.h declares them, so the file references read config
// before config_ moves it away. Declaring config_ ahead of them would break this.
BatchEntry::BatchEntry(DlcFrameworkConfigPtr config, const ManifestGroup& group, const ManifestFile& file,
                       bool enableCdn)
    : Group(group),
      File(file),
      UncompressedFileRef(plainCopy(*config, file)),
      CompressedFileRef(file.MakeCompressedFileRef(config->PersistentDataFileSystem)),
      StreamingAssetsFileRef(file.MakeCompressedOrUncompressedFileRef(config->StreamingAssetsFileSystem)),
      CdnFileRef(enableCdn ? file.MakeCompressedOrUncompressedFileRef(config->CdnFileSystem) : std::nullopt),
      config_(std::move(config)),
      expected_(file.Size) {}

AcquireResult BatchEntry::TryAcquire() {
  if (isAcquired_) return AcquireResult::AlreadyAcquiredByThisBatchEntry;
  const AcquireResult result = config_->ActiveFileTable->TryAcquire(File);
  // Relies on the order of AcquireResult: the two successes are 0 and 1, the refusals 2 and 3. A
  // new refusal must go after the successes.
  isAcquired_ = result <= AcquireResult::Success_RefCountIsGreaterThanOne;
  return result;
}

ReleaseResult BatchEntry::TryRelease() {
  // The flag is cleared first, so the destructor's call after an explicit release does not lower
  // the count a second time.
  if (!std::exchange(isAcquired_, false)) return ReleaseResult::NotAcquiredByThisBatchEntry;
  return config_->ActiveFileTable->TryRelease(File);
}

std::optional<FileRef> BatchEntry::GetFirstFileRefThatExists(std::initializer_list<std::optional<FileRef>> files) {
  for (const auto& file : files) {
    if (file && file->Exists()) return file;
  }
  return std::nullopt;
}

Batch::Batch(DlcFrameworkConfigPtr config, std::string name)
    : Name(std::move(name)),
      Config(config ? std::move(config) : throw base::NoObject("config")),
      manifest_(Config->Manifest) {}

BatchEntry& Batch::AddFile(const ManifestGroup& group, const ManifestFile& file, Results* results) {
  if (State() != BatchState::NotStarted) {
    constexpr const char* kTooLateMessage =
        "New entries cannot be added to a batch after it has started being fetched.";
    Error(Config->Logger, kTooLateMessage);
    throw base::BadOperation(kTooLateMessage);
  }
  // Files are told apart by address. A known file returns its existing entry, with its first group
  // and CDN choice, and is not added to results. If the constructor throws, the slot stays null
  // and a later call tries again.
  BatchEntry*& entry = byFile_[&file];
  if (entry) return *entry;
  entries_.push_back(std::make_unique<BatchEntry>(Config, group, file, EnableCDN));
  entry = entries_.back().get();
  if (results) results->push_back(entry);
  return *entry;
}

void Batch::AddGroup(const ManifestGroup& group, Results* results) {
  for (const ManifestFile& file : group.Files) {
    if (!file.IsObsolete()) AddFile(group, file, results);  // nothing fetches or loads it, and it may have no hash
  }
}

void Batch::AddGroupAndDependencies(const ManifestGroup& group, Results* results, Results* dependencies) {
  // The group goes first, so files already added with it are not listed again under dependencies.
  AddGroup(group, results);
  base::OrderedSet<const ManifestGroup*> needed;
  group.GetRecursiveDependencies(needed);
  for (const ManifestGroup* neededGroup : needed) AddGroup(*neededGroup, dependencies);
}

BatchEntry& Batch::AddFileAndDependencies(const ManifestGroup& group, const ManifestFile& file, Results* dependencies) {
  BatchEntry& entry = AddFile(group, file);
  base::OrderedSet<const ManifestGroup*> needed;
  group.GetRecursiveDependencies(needed);
  for (const ManifestGroup* neededGroup : needed) AddGroup(*neededGroup, dependencies);
  return entry;
}

TransferProgress Batch::GetProgress() const {
  TransferProgress sum;
  for (const auto& entry : entries_) sum = sum + entry->GetProgress();
  return sum;
}

void Batch::SetPriorityAndReschedule(int32_t priority) {
  if (priority == priority_) return;
  priority_ = priority;
  Trace(Config->Logger, "{0} changed priority to: {1}", Name, priority);
  PriorityChanged.raise(*this);
}

// Call it when no entry is still being fetched. With EndsWithFirstError, entries left Unknown
// count as failed: Present, FailedToFetch, Unknown completes with errors, while without the flag
// the same states throw and the batch stays incomplete.
void Batch::MarkComplete() {
  bool hasFailed = false;
  for (const auto& entry : entries_) {
    const BatchEntryState state = entry->State();
    if (state == BatchEntryState::Unknown && EndsWithFirstError) {
      hasFailed = true;
      continue;
    }
    if (state == BatchEntryState::Unknown || state == BatchEntryState::Pending) {
      throw base::BadOperation("Batch.MarkComplete was called while one or more BatchEntries were still in the " +
                               std::string(state == BatchEntryState::Unknown ? "Unknown" : "Pending") + " state!");
    }
    if (state != BatchEntryState::FailedToFetch) continue;
    Error(Config->Logger, "BatchEntry Failed: {0}", *entry);
    hasFailed = true;
  }
  if (hasFailed) {
    Error(Config->Logger, "Batch FAILED: {0}", Name);
  } else {
    Trace(Config->Logger, "Batch succeeded: {0}", Name);
  }
  // Stored before the state, so a thread that sees Complete also sees the right error flag.
  hasErrors_.store(hasFailed, std::memory_order_release);
  state_.store(BatchState::Complete, std::memory_order_release);
}

std::string BatchEntryPathComparer::Key(const BatchEntry& entry) {
  return base::lowerInvariant(entry.UncompressedFileRef.FullPath());
}

BatchDiff::BatchDiff(const Batch* left, const Batch* right) {
  using Entries = base::OrderedMap<std::string, BatchEntry*>;
  const auto entriesOf = [](const Batch* batch) {
    Entries entries;
    if (!batch) return entries;
    for (const auto& entry : batch->Entries()) entries.add(BatchEntryPathComparer::Key(*entry), entry.get());
    return entries;
  };
  const Entries leftEntries = entriesOf(left), rightEntries = entriesOf(right);
  // For left {a, b} and right {b, c}, a goes to LeftOnly, b to Intersection and c to RightOnly. A
  // null batch counts as empty, so everything lands on the other side.
  for (const auto& [path, entry] : leftEntries)
    (rightEntries.contains(path) ? Intersection : LeftOnly).push_back(entry);
  for (const auto& [path, entry] : rightEntries) {
    if (!leftEntries.contains(path)) RightOnly.push_back(entry);
  }
}

}  // namespace sdk::content
