/*
 * Takes written bytes and checks them against an expected size and SHA-1, copies them to several
 * targets, or passes them on at a limited speed. The base class refuses reading, seeking and
 * truncating. Targets are held as plain pointers, so the caller must keep them alive while bytes
 * are written.
 */
#include "sdk/content/write_only_streams.h"

#include "sdk/content/hash_util.h"

namespace sdk::content {

static base::BadOperation onlyWritten() { return base::BadOperation("This stream can only be written."); }
size_t WriteOnlyStream::read(char*, size_t) { throw onlyWritten(); }
void WriteOnlyStream::seek(int64_t) { throw onlyWritten(); }
int64_t WriteOnlyStream::position() const { throw onlyWritten(); }
int64_t WriteOnlyStream::length() const { throw onlyWritten(); }
void WriteOnlyStream::truncate(int64_t) { throw onlyWritten(); }

void Sha1VerifierStream::write(std::string_view bytes) {
  // An empty write after the last expected byte would otherwise finish the hash a second time,
  // over no bytes, and lose the valid result.
  if (bytes.empty()) return;
  position_ += static_cast<int64_t>(bytes.size());
  isValid_ = false;
  // With 10 bytes expected, writes of 6 and 4 reach the comparison below; 6 and 5 make 11 and stay
  // invalid until Reset.
  if (position_ > ExpectedSize) return;
  sha1_.add(bytes);
  if (position_ < ExpectedSize) return;
  digest_ = sha1_.finish();
  isValid_ = HashUtil::HashesAreEquivalent(ExpectedHash, digest_);
}

void Sha1VerifierStream::Reset() {
  sha1_.finish();            // also resets it
  digest_ = sha1_.finish();  // of no bytes
  position_ = 0;
  isValid_ = ExpectedSize == 0 && HashUtil::HashesAreEquivalent(ExpectedHash, digest_);
}

base::OptText Sha1VerifierStream::Hash() const {
  return position_ == ExpectedSize && position_ > 0 ? base::OptText(HashUtil::BytesToString(digest_)) : std::nullopt;
}

ForkStream::ForkStream(std::vector<base::Stream*> streams) : streams_(std::move(streams)) {
  for (size_t i = 0; i < streams_.size(); ++i) {
    const std::string name = "streams[" + std::to_string(i) + "]";
    if (!streams_[i]) throw base::BadArgument(name);
    if (!streams_[i]->canWrite()) throw base::BadArgument(name + " must be writable.");
  }
}

void ForkStream::check() const {
  if (streams_.empty()) throw base::BadOperation("You must add one or more Streams to a ForkStream before using it.");
}

void ForkStream::write(std::string_view bytes) {
  check();
  // If one stream throws, those before it already have the bytes and those after it don't get
  // them.
  for (base::Stream* stream : streams_) stream->write(bytes);
}

void ForkStream::flush() {
  check();
  for (base::Stream* stream : streams_) stream->flush();
}

base::Stream& RateLimiterStream::target() const {
  if (!Stream) throw base::BadOperation("RateLimiterStream.Stream must be assigned.");
  return *Stream;
}

void RateLimiterStream::flush() { target().flush(); }

void RateLimiterStream::write(std::string_view bytes) {
  base::Stream& stream = target();
  if (!startedAt_) startedAt_ = base::steadyNow();
  stream.write(bytes);
  written_ += static_cast<int64_t>(bytes.size());
  // Holds the writer until the average is back at the limit: 500 bytes at 1000 per second return
  // about 0.5 seconds after the first write. Idle time counts too, so a pause allows a burst
  // later.
  for (;;) {
    const double seconds = (base::steadyNow() - *startedAt_).totalSeconds();
    if (seconds > 0) bytesPerSecond_ = static_cast<int64_t>(static_cast<double>(written_) / seconds);
    if (LimitToBytesPerSecond <= 0 || bytesPerSecond_ <= LimitToBytesPerSecond) return;
    base::sleepFor(0.001);
  }
}

}  // namespace sdk::content
