// Downloaded bytes are written once and land in several places at once: a file, a digest, an unpacker. These are the
// pieces such a chain is made of.
#pragma once

#include "base/data/hash.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "sdk/content/file_system.h"

namespace sdk::content {

class WriteOnlyStream : public base::Stream {
 public:
  void write(std::string_view bytes) override = 0;
  size_t read(char* to, size_t count) override;
  void seek(int64_t position) override;
  int64_t position() const override;
  int64_t length() const override;
  void truncate(int64_t length) override;
  bool canRead() const override { return false; }
  bool canWrite() const override { return true; }
  bool canSeek() const override { return false; }
};

// Checks the written bytes by size and SHA-1: valid from the last expected byte until a further one is written.
class Sha1VerifierStream final : public WriteOnlyStream {
 public:
  Sha1VerifierStream(std::string expectedHash, int64_t expectedSize)
      : ExpectedHash(std::move(expectedHash)), ExpectedSize(expectedSize) {
    Reset();
  }
  void write(std::string_view bytes) override;
  int64_t position() const override { return position_; }
  void Reset();

  bool HasValidHash() const { return isValid_; }
  base::OptText Hash() const;  // of the written bytes, once they have the expected size
  const std::string ExpectedHash;
  const int64_t ExpectedSize;

 private:
  base::RunningHash sha1_{base::RunningHash::Kind::Sha1};
  int64_t position_ = 0;
  bool isValid_ = false;
  std::string digest_;
};

// Writes the same bytes to several streams, in order. Does not close them.
class ForkStream final : public WriteOnlyStream {
 public:
  explicit ForkStream(std::vector<base::Stream*> streams);
  void write(std::string_view bytes) override;
  void flush() override;

 private:
  void check() const;
  const std::vector<base::Stream*> streams_;
};

// Passes on what it gets, measures the speed, and slows the writer down above a limit.
class RateLimiterStream final : public WriteOnlyStream {
 public:
  base::Stream* Stream = nullptr;     // the target; not closed
  int64_t LimitToBytesPerSecond = 0;  // on average since the first write; 0: no limit
  void write(std::string_view bytes) override;
  void flush() override;
  int64_t AmountWritten() const { return written_; }
  int64_t CurrentBytesPerSecond() const { return bytesPerSecond_; }

 private:
  base::Stream& target() const;
  std::optional<base::TimeSpan> startedAt_;
  int64_t written_ = 0, bytesPerSecond_ = 0;
};

}  // namespace sdk::content
