/*
 * Brings one content file to the disk and proves it by its hash. Fetch clears the entry's state
 * and hands over to runPipeline, which resumes from local files where it can, copies the rest
 * through RateLimiter into a pipeline and reads the result back. A bad hash only sets
 * FailedToFetch, while an exception goes through fail, which may turn it into
 * OutOfDiskSpaceException, and is then stored and rethrown by Fetch. Callers must therefore check
 * the state even when Fetch returns normally.
 */
#include "sdk/content/batch_entry_fetcher.h"

#include "base/io/http_stream.h"

namespace sdk::content {

OutOfDiskSpaceException::OutOfDiskSpaceException(int64_t bytesRequired, int64_t bytesFree, std::string message,
                                                 std::exception_ptr inner)
    : Error(std::move(message), inner ? std::vector{std::move(inner)} : std::vector<std::exception_ptr>()),
      BytesRequired(bytesRequired),
      BytesFree(bytesFree) {}

void BatchEntryFetcher::Fetch(const StreamCopyArgs& args) {
  Trace(config_.Logger, "BatchEntryFetcher.Fetch({0})", entry_.File.Path);
  entry_.state_ = BatchEntryState::Pending;
  // A retry uses the same entry, so the error of the last try must not outlive it.
  entry_.error_ = nullptr;
  if (entry_.File.IsObsolete()) {
    Trace(config_.Logger, "BatchEntryFetcher.Fetch ignored obsolete file: {0}", entry_.File.Path);
    entry_.state_ = BatchEntryState::Obsolete;
    return;
  }
  try {
    runPipeline(args);
  } catch (...) {
    entry_.error_ = std::current_exception();
    entry_.state_ = BatchEntryState::FailedToFetch;
    throw;
  }
}

void BatchEntryFetcher::runPipeline(StreamCopyArgs args) {
  Trace(config_.Logger, "BatchEntryFetcher.RunPipeline for: {0}", entry_.File.Path);
  if (!config_.PipelineFactory) throw base::NoObject("DlcFrameworkConfig.PipelineFactory needs to be initialized!");
  bool isValid = false;
  std::exception_ptr error;
  try {
    PipelinePtr pipeline = config_.PipelineFactory->CreatePipeline(entry_);
    // Runs after each piece written. It holds pipeline by reference, so it must not run while that
    // pointer is empty; readBack, which is called in just that state, drops the callback.
    const std::function<void()> copied = [&] { publishProgress(*pipeline); };
    args.PieceCopied = &copied;
    int64_t resumePosition = 0;
    if (!pipeline->CheckLocalFilesAndPrepareToResume(resumePosition, args)) {
      transfer(*pipeline, resumePosition, args);
      if (pipeline->HasValidHash() && pipeline->CanCheckLocalFiles()) {
        pipeline.reset();  // closes the file
        pipeline = readBack(args);
      }
      if (!pipeline->HasValidHash()) pipeline->Reset();  // must not be taken for complete
    }
    isValid = pipeline->HasValidHash();
    publishProgress(*pipeline);
  } catch (...) {
    error = std::current_exception();
  }
  // Success and failure both pass here after the pipeline is destroyed, so the pointer to it that
  // transfer stored must go.
  RateLimiter.Stream = nullptr;
  if (error) {
    deleteEmptyFiles();
    fail(error);
  }
  if (isValid) {
    Trace(config_.Logger, "{0}: Pipeline complete with valid hash.", entry_);
  } else {
    Error(config_.Logger, "{0}: Pipeline complete with INVALID HASH!", entry_);
  }
  if (isValid && entry_.CompressedFileRef) {
    deleteFile(*entry_.CompressedFileRef, "Fetch succeeded; no longer need compressed file");
  }
  if (!isValid) deleteEmptyFiles();
  // The state is written last: if deleting the compressed file throws, Present is not set and
  // Fetch records a failure.
  entry_.state_ = isValid ? BatchEntryState::Present : BatchEntryState::FailedToFetch;
}

// Local streaming assets win over the CDN. The space check applies to the CDN alone, and its
// NoSpace error makes fail delete the partial files. With 35 MiB missing, less than 51 MiB of free
// space is refused.
FileRef BatchEntryFetcher::source() const {
  if (entry_.StreamingAssetsFileRef && entry_.StreamingAssetsFileRef->Exists()) {
    Trace(config_.Logger, "Using StreamingAssets: {0}", *entry_.StreamingAssetsFileRef);
    return *entry_.StreamingAssetsFileRef;
  }
  if (!entry_.CdnFileRef) throw NoDataSourceException("No data source available for: " + entry_.File.Path);
  Trace(config_.Logger, "Using CDN: {0}", *entry_.CdnFileRef);
  const auto& disk = entry_.UncompressedFileRef.FileSystem();
  if (disk->CanGetFreeDiskSpace() && disk->GetFreeDiskSpace() < missingBytes() + kReservedDiskBytes)
    throw base::IoError(base::IoKind::NoSpace, "The download would fill the disk.");
  return *entry_.CdnFileRef;
}

// Both copies count, because the compressed file stays until the plain one is verified. With sizes
// 100 and 40 and a compressed part of 25 bytes on the disk, 115 bytes are missing.
int64_t BatchEntryFetcher::missingBytes() const {
  int64_t missing = entry_.File.Size + entry_.File.CompressedSize;
  for (const auto& file : {std::optional(entry_.UncompressedFileRef), entry_.CompressedFileRef}) {
    if (file && file->Exists()) missing -= file->Length();
  }
  return missing;
}

void BatchEntryFetcher::transfer(Pipeline& pipeline, int64_t resumePosition, const StreamCopyArgs& args) {
  Trace(config_.Logger, "BatchEntryFetcher.GetFileFromStreamingAssetsOrCDN for: {0}, resumePosition: {1}",
        entry_.File.Path, resumePosition);
  const FileRef file = source();
  const StreamPtr from = file.Open(FileMode::Open, FileAccess::Read, FileShare::None);
  // Where the source cannot start at resumePosition, its bytes arrive from the first one on, so
  // the pipeline has to drop what it resumed from; otherwise old and new data would be joined.
  if (!file.FileSystem()->CanSeek()) {
    Trace(config_.Logger,
          "Stream does not support seeking; starting at the beginning of the file instead of resuming.");
    pipeline.Reset();
  } else {
    Trace(config_.Logger, "Stream may support seeking; attempting to seek to resumePosition ({0}).", resumePosition);
    try {
      from->seek(resumePosition);
      Trace(config_.Logger, "Seeking succeeded.");
    } catch (const base::SeekFailed&) {
      Trace(config_.Logger,
            "Seeking to resumePosition failed; starting at the beginning of the file instead of resuming.");
      pipeline.Reset();
    }
  }
  Trace(config_.Logger, "Transferring data...");
  RateLimiter.Stream = &pipeline;
  StreamUtil::Copy(*from, RateLimiter, args);
  pipeline.flush();  // the next start trusts any file of the right size, even after a power cut
  Trace(config_.Logger, "Done.");
}

// Verifies the written file by reading it from the device.
PipelinePtr BatchEntryFetcher::readBack(const StreamCopyArgs& args) {
  PipelinePtr written = config_.PipelineFactory->CreatePipeline(entry_);
  Trace(config_.Logger, "Reverifying written data for: {0}", entry_.File.Path);
  StreamCopyArgs quiet = args;
  quiet.PieceCopied = nullptr;
  bool isIntact = false;
  try {
    isIntact = written->CheckLocalFiles(quiet, true);
  } catch (const base::IoError&) {
    written->Reset();  // the next try would believe its size
    throw;
  }
  Trace(config_.Logger, "Written data {0}: {1}", isIntact ? "verified successfully for" : "failed verification for",
        entry_.File.Path);
  // Returned even if the check failed; runPipeline then finds the hash invalid and resets the
  // pipeline.
  return written;
}

void BatchEntryFetcher::publishProgress(const Pipeline& pipeline) {
  const TransferProgress progress = pipeline.GetProgress();
  // Relaxed order is enough for plain counters, but a reader may pair a new received value with an
  // old expected one.
  entry_.received_.store(progress.ReceivedBytes, std::memory_order_relaxed);
  entry_.expected_.store(progress.ExpectedBytes, std::memory_order_relaxed);
}

// Sorts the error by rethrowing it. Control exceptions leave unchanged and unlogged, as
// FetchThread reads the requested state from them. Otherwise the disk counts as full on a NoSpace
// error, or if fewer bytes are free than missing: with 115 missing and 110 free it is full,
// whatever the error was.
void BatchEntryFetcher::fail(const std::exception_ptr& error) {
  bool isDiskFull = false;  // for a quota that is used up while the disk has free space
  try {
    std::rethrow_exception(error);
  } catch (const AsyncControlException&) {
    throw;
  } catch (const base::IoError& failure) {
    isDiskFull = failure.kind() == base::IoKind::NoSpace;
  } catch (...) {
  }
  Error(config_.Logger, "{0}: RunPipeline encountered an exception; {1}", entry_, base::describe(error));
  const FileRef& file = entry_.UncompressedFileRef;
  const int64_t required = entry_.File.Size + entry_.File.CompressedSize;
  const int64_t free = file.FileSystem()->GetFreeDiskSpace();
  if (!isDiskFull && free >= missingBytes()) std::rethrow_exception(error);
  // Gives the space of the partial files back. The next try then needs the full size, which is
  // what the error reports as required.
  for (const auto& part : {std::optional(file), entry_.CompressedFileRef}) {
    if (part) deleteFile(*part, "Disk is full");
  }
  throw OutOfDiskSpaceException(
      required, free,
      base::format("Out of disk space while fetching {0}: {1} bytes required, {2} available.", file, required, free),
      error);
}

// Deletes empty files; partial ones are kept for the next try.
void BatchEntryFetcher::deleteEmptyFiles() {
  const auto deleteEmpty = [this](const FileRef& file, const char* reason) {
    if (file.Exists() && file.Length() == 0) deleteFile(file, reason);
  };
  if (entry_.CompressedFileRef)
    deleteEmpty(*entry_.CompressedFileRef, "Fetch failed and compressed file is zero-length");
  deleteEmpty(entry_.UncompressedFileRef, "Fetch failed and uncompressed file is zero-length");
}

// A missing file is no error. A failed deletion is logged and rethrown, so it also ends the
// caller's work.
void BatchEntryFetcher::deleteFile(const FileRef& file, const char* reason) const {
  if (!file.Exists()) return;
  try {
    file.Delete();
    Trace(config_.Logger, "{0} deleted (reason: {1})", file, reason);
  } catch (const base::Error& error) {
    Error(config_.Logger, "Failed to delete file: {0} (reason for attempted delete: {1}); {2}", file, reason,
          error.message());
    throw;
  }
}

}  // namespace sdk::content
