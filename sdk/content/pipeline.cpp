/*
 * Stores a transferred file while hashing its uncompressed bytes, and finds out how much of an
 * earlier transfer can be used again. Hashing the stored bytes leaves stream and digest at the
 * same position, so that later writes continue both. With compressed transfers the plain file
 * cannot be continued on its own: it is rebuilt by unpacking the kept compressed bytes. The caller
 * must send bytes from the returned position on, or from the start after Reset.
 */
#include "sdk/content/pipeline.h"

namespace sdk::content {

// Such a file is useless, and a download that never ends would fill the disk.
static constexpr const char* kTooLong = "The file is longer than its release states.";

VerifyingPipeline::VerifyingPipeline(const char* name, LoggerPtr logger, ExpectedFile plain, bool trustsSize)
    : name_(name),
      logger_(std::move(logger)),
      plain_(std::move(plain.File)),
      verifier_(std::move(plain.Hash), plain.Size),
      trustsSize_(trustsSize) {
  if (!plain_) throw base::BadArgument("localFile");
}

TransferProgress VerifyingPipeline::GetProgress() const {
  // When the size was trusted, that check sent no bytes through the verifier, so its position says
  // nothing about the file.
  return {skipsVerification_ ? verifier_.ExpectedSize : verifier_.position(), verifier_.ExpectedSize};
}

bool VerifyingPipeline::CheckLocalFiles(const StreamCopyArgs& args, bool forceVerify) {
  skipsVerification_ = !forceVerify && trustsSize_ && plain_->length() == verifier_.ExpectedSize;
  if (skipsVerification_) {
    Trace(logger_, "{0}: Skipping hash check since file length is OK and Skip option is true.", name_);
    return true;
  }
  plain_->seek(0);
  verifier_.Reset();
  std::string piece(64 << 10, '\0');  // local files are read in larger pieces than downloads
  StreamCopyArgs local = args;
  local.Buffer = piece;
  StreamUtil::Copy(*plain_, verifier_, local);
  return verifier_.HasValidHash();
}

VerifyCopyPipeline::VerifyCopyPipeline(LoggerPtr logger, ExpectedFile plain, bool trustsSize)
    : VerifyingPipeline("VerifyCopyPipeline", std::move(logger), std::move(plain), trustsSize) {}

void VerifyCopyPipeline::write(std::string_view bytes) {
  // Tested before the piece is stored. With 100 bytes expected and 90 present, a piece of 10 is
  // accepted and one of 11 discards the whole file, not just the excess.
  if (verifier_.position() + static_cast<int64_t>(bytes.size()) > verifier_.ExpectedSize) {
    Reset();
    throw base::BadFormat(kTooLong);
  }
  plain_->write(bytes);
  verifier_.write(bytes);
}

bool VerifyCopyPipeline::CheckLocalFilesAndPrepareToResume(int64_t& resumePosition, const StreamCopyArgs& args) {
  const bool isComplete = CheckLocalFiles(args, false);
  // After a check by size alone the verifier has not read the file, so isComplete has to be tested
  // before `stored`. With 100 expected, 40 stored bytes resume at 40, while 100 with a wrong hash,
  // or 120, start again at 0.
  const int64_t stored = verifier_.position(), expected = verifier_.ExpectedSize;
  if (isComplete) {
    Trace(logger_, "Already have file locally.");
  } else if (stored == 0) {
    Trace(logger_, "VerifyCopyPipeline: No data; will attempt to get the entire file.");
  } else if (stored < expected) {
    Trace(logger_, "VerifyCopyPipeline: Incomplete file; will attempt to resume.");
  } else {
    Warn(logger_, "VerifyCopyPipeline: {0}; will attempt to get the entire file from scratch.",
         stored > expected ? "Too much data" : "Invalid hash");
    Reset();
  }
  resumePosition = plain_->position();
  return isComplete;
}

void VerifyCopyPipeline::Reset() {
  plain_->seek(0);
  plain_->truncate(0);
  verifier_.Reset();
}

// packed.Hash is not kept, since only the unpacked bytes are hashed. unpacked_ points to the
// verifier and the plain file held by the base class, which is built before it and outlives it.
VerifyDecompressCopyPipeline::VerifyDecompressCopyPipeline(LoggerPtr logger, ExpectedFile plain, ExpectedFile packed,
                                                           bool trustsSize)
    : VerifyingPipeline("VerifyDecompressCopyPipeline", std::move(logger), std::move(plain), trustsSize),
      packed_(std::move(packed.File)),
      packedSize_(packed.Size),
      unpacked_({&verifier_, plain_.get()}) {
  if (!packed_) throw base::BadArgument("compressedFile");
}

void VerifyDecompressCopyPipeline::write(std::string_view bytes) {
  if (!inflater_) startOver();
  // A release need not state the packed size. Packing makes no file much longer.
  const int64_t longest = packedSize_ > 0 ? packedSize_ : verifier_.ExpectedSize + verifier_.ExpectedSize / 1000 + 100;
  try {
    // Without a stated packed size, an expected 50000 bytes allow 50000 + 50 + 100 = 50150 packed
    // bytes.
    if (packed_->position() + static_cast<int64_t>(bytes.size()) > longest) throw base::BadFormat(kTooLong);
    packed_->write(bytes);
    inflater_->write(bytes);
  } catch (const base::BadFormat&) {
    Reset();  // if kept, these bytes would spoil every later try
    throw;
  }
}

bool VerifyDecompressCopyPipeline::CheckLocalFilesAndPrepareToResume(int64_t& resumePosition,
                                                                     const StreamCopyArgs& args) {
  resumePosition = packedSize_;
  if (CheckLocalFiles(args, false)) {
    Trace(logger_, "Already have file locally.");
    return true;
  }
  const int64_t stored = verifier_.position(), expected = verifier_.ExpectedSize;
  const bool isWhole = stored >= expected;
  if (isWhole) {
    Warn(logger_, "VerifyDecompressCopyPipeline: {0}; will attempt to get the entire file from scratch.",
         stored > expected ? "Too much data" : "Invalid hash");
  } else {
    Trace(logger_, "VerifyDecompressCopyPipeline: {0}",
          stored > 0 ? "Incomplete file; will attempt to resume." : "No data; will attempt to get the entire file.");
  }
  // A plain file of full length with a wrong hash condemns the packed bytes too. Otherwise the
  // packed bytes decide: with 400 of 1000 plain and 300 of 500 packed bytes stored, replay unpacks
  // the 300 again and the transfer resumes at 300.
  if (isWhole || !replay(args)) Reset();
  resumePosition = packed_->position();
  return HasValidHash();  // the kept bytes may have been complete
}

// Rebuilds file and digest from the compressed bytes of an earlier transfer. False if they are useless: damaged, or
// complete and yet not the expected file.
bool VerifyDecompressCopyPipeline::replay(const StreamCopyArgs& args) {
  startOver();
  packed_->seek(0);
  try {
    struct ToInflater final : WriteOnlyStream {
      explicit ToInflater(base::Inflater& to) : to(to) {}
      void write(std::string_view bytes) override { to.write(bytes); }
      base::Inflater& to;
    } inflating(*inflater_);
    StreamUtil::Copy(*packed_, inflating, args);
  } catch (const base::BadFormat& error) {
    Warn(logger_, "VerifyDecompressCopyPipeline: The stored bytes cannot be unpacked; {0}", error.message());
    return false;
  }
  // If no packed size is stated, packedSize_ is 0 and the comparison fails, so only a complete and
  // matching file is kept.
  return HasValidHash() || packed_->position() < packedSize_;
}

void VerifyDecompressCopyPipeline::startOver() {
  plain_->seek(0);
  plain_->truncate(0);
  verifier_.Reset();
  skipsVerification_ = false;
  // An interrupted zlib stream has to be decoded again from its beginning, so a new inflater goes
  // together with an emptied file and digest. The callback captures `this`; the pipeline must stay
  // at its address.
  inflater_.emplace(
      base::Packing::Zlib, [this](std::string_view piece) { unpacked_.write(piece); },
      static_cast<size_t>(verifier_.ExpectedSize));
}

void VerifyDecompressCopyPipeline::Reset() {
  packed_->seek(0);
  packed_->truncate(0);
  startOver();
}

}  // namespace sdk::content
