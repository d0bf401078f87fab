// One attempt to fetch one file: check what exists, transfer the rest, verify it, clean up.
#pragma once

#include "sdk/content/pipeline_factory.h"

namespace sdk::content {

// No source has the file.
class NoDataSourceException : public base::Error {
 public:
  using Error::Error;
  std::string_view name() const noexcept override { return "NoDataSourceException"; }
};

class OutOfDiskSpaceException : public base::Error {
 public:
  OutOfDiskSpaceException(int64_t bytesRequired, int64_t bytesFree, std::string message, std::exception_ptr inner = {});
  std::string_view name() const noexcept override { return "OutOfDiskSpaceException"; }
  const int64_t BytesRequired, BytesFree;
};

class BatchEntryFetcher {
 public:
  BatchEntryFetcher(const DlcFrameworkConfig& config, BatchEntry& entry) : config_(config), entry_(entry) {}
  // Bytes of the disk that downloads leave free: the player's city must be saved, too.
  static constexpr int64_t kReservedDiskBytes = 16 << 20;

  // The entry ends as Present, Obsolete or FailedToFetch; errors are stored there and rethrown. A partial file is kept
  // for the next try, unless the disk is full.
  void Fetch(const StreamCopyArgs& args);

  RateLimiterStream RateLimiter;  // everything passes through it

 private:
  void runPipeline(StreamCopyArgs args);
  void transfer(Pipeline& pipeline, int64_t resumePosition, const StreamCopyArgs& args);
  FileRef source() const;
  int64_t missingBytes() const;
  PipelinePtr readBack(const StreamCopyArgs& args);
  void publishProgress(const Pipeline& pipeline);
  [[noreturn]] void fail(const std::exception_ptr& error);
  void deleteEmptyFiles();
  void deleteFile(const FileRef& file, const char* reason) const;

  const DlcFrameworkConfig& config_;
  BatchEntry& entry_;
};

}  // namespace sdk::content
