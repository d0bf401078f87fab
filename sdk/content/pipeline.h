// Brings one file onto the device. What is written into a pipeline is stored in the content folder and checked against
// the manifest's sizes and hashes. First, the pipeline looks at what is already there:
//
//   int64_t from = 0;
//   if (!pipeline->CheckLocalFilesAndPrepareToResume(from, args)) {
//     source->seek(from);                         // where that fails: pipeline->Reset()
//     StreamUtil::Copy(*source, *pipeline, args);
//   }
//   return pipeline->HasValidHash();
//
// One thread at a time.
#pragma once

#include "base/data/compress.h"
#include "sdk/content/loggers.h"
#include "sdk/content/transfer_progress.h"
#include "sdk/content/write_only_streams.h"

namespace sdk::content {

class Pipeline : public WriteOnlyStream {
 public:
  virtual TransferProgress GetProgress() const = 0;  // in uncompressed bytes
  virtual bool HasValidHash() const = 0;             // the file is there and intact
  virtual bool CanCheckLocalFiles() const { return false; }
  // Whether the stored file is intact. With `forceVerify` the right size alone is not enough.
  virtual bool CheckLocalFiles(const StreamCopyArgs&, bool /*forceVerify*/) { return false; }
  // True: nothing left to do. False: the source is needed from `resumePosition` on.
  virtual bool CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs& args) = 0;
  virtual void Reset() = 0;  // forgets and deletes what was stored
};
using PipelinePtr = std::unique_ptr<Pipeline>;

// What the manifest says of one stored form of a file.
struct ExpectedFile {
  StreamPtr File;
  std::string Hash;
  int64_t Size = 0;
};

// Checks the uncompressed file, in whatever form it arrives: by its hash, or by its size alone where that is enough.
class VerifyingPipeline : public Pipeline {
 public:
  TransferProgress GetProgress() const override;
  bool HasValidHash() const override { return skipsVerification_ || verifier_.HasValidHash(); }
  bool CanCheckLocalFiles() const override { return true; }
  bool CheckLocalFiles(const StreamCopyArgs& args, bool forceVerify) override;

 protected:
  VerifyingPipeline(const char* name, LoggerPtr logger, ExpectedFile plain, bool trustsSize);
  const char* const name_;  // for the log
  const LoggerPtr logger_;
  const StreamPtr plain_;
  Sha1VerifierStream verifier_;
  bool skipsVerification_ = false;

 private:
  const bool trustsSize_;
};

// Stores the bytes as they come.
class VerifyCopyPipeline final : public VerifyingPipeline {
 public:
  VerifyCopyPipeline(LoggerPtr logger, ExpectedFile plain, bool trustsSize);
  void write(std::string_view bytes) override;
  void flush() override { plain_->flush(); }
  bool CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs& args) override;
  void Reset() override;
};

// Gets a compressed file: keeps the compressed bytes, so that a later start can resume, and stores the unpacked file.
class VerifyDecompressCopyPipeline final : public VerifyingPipeline {
 public:
  VerifyDecompressCopyPipeline(LoggerPtr logger, ExpectedFile plain, ExpectedFile packed, bool trustsSize);
  void write(std::string_view bytes) override;
  void flush() override { plain_->flush(); }
  bool CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs& args) override;
  void Reset() override;

 private:
  void startOver();
  bool replay(const StreamCopyArgs& args);
  const StreamPtr packed_;
  const int64_t packedSize_;
  ForkStream unpacked_;
  std::optional<base::Inflater> inflater_;
};

// For files that are used in place: nothing is stored.
class DoNotCopyPipeline final : public Pipeline {
 public:
  explicit DoNotCopyPipeline(int64_t fileLength) : length_(fileLength) {}
  void write(std::string_view) override {}
  TransferProgress GetProgress() const override { return {length_, length_}; }
  bool HasValidHash() const override { return true; }
  bool CheckLocalFiles(const StreamCopyArgs&, bool) override { return true; }
  bool CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs&) override {
    resumePosition = length_;
    return true;
  }
  void Reset() override {}

 private:
  const int64_t length_;
};

// Checks the bytes without storing them.
class VerifyOnlyPipeline final : public Pipeline {
 public:
  VerifyOnlyPipeline(std::string expectedHash, int64_t expectedSize)
      : verifier_(std::move(expectedHash), expectedSize) {}
  void write(std::string_view bytes) override { verifier_.write(bytes); }
  TransferProgress GetProgress() const override { return {verifier_.position(), verifier_.ExpectedSize}; }
  bool HasValidHash() const override { return verifier_.HasValidHash(); }
  bool CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs&) override {
    resumePosition = 0;
    return false;
  }
  void Reset() override { verifier_.Reset(); }

 private:
  Sha1VerifierStream verifier_;
};

}  // namespace sdk::content
