/*
 * Packs and unpacks zlib, gzip and raw deflate data. Packing is one call into a buffer sized
 * beforehand. Unpacking runs through Inflater, which keeps its zlib state between writes and hands
 * each piece of output to a target; unpack() is the same with a string as the target and all input
 * in one write.
 */
#include "base/data/compress.h"

#include <zlib.h>

#include "base/error/error.h"

namespace base {
namespace {

// In zlib, 15 is the largest window (32 KB), 16 more selects the gzip format, and a negative
// number means raw data without header or checksum.
int windowBits(Packing packing) { return packing == Packing::Gzip ? 15 + 16 : packing == Packing::Zlib ? 15 : -15; }

}  // namespace

std::string pack(std::string_view bytes, Packing packing, int level) {
  z_stream stream{};
  if (deflateInit2(&stream, level, Z_DEFLATED, windowBits(packing), 8, Z_DEFAULT_STRATEGY) != Z_OK) {
    throw BadOperation("The compression could not be started.");
  }
  // deflateBound gives the largest possible result, so a single deflate call with Z_FINISH can
  // complete the stream.
  std::string out(deflateBound(&stream, bytes.size()) + 32, '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = static_cast<uInt>(bytes.size());
  stream.next_out = reinterpret_cast<Bytef*>(out.data());
  stream.avail_out = static_cast<uInt>(out.size());
  const int end = deflate(&stream, Z_FINISH);
  out.resize(stream.total_out);
  deflateEnd(&stream);
  if (end != Z_STREAM_END) throw BadOperation("The data could not be compressed.");
  return out;
}

struct Inflater::State {
  z_stream stream{};
  std::function<void(std::string_view)> target;
  // Counts over all writes and all gzip members, so many small members cannot exceed the limit
  // together.
  size_t limit, written = 0;
  bool hasEnded = false, isGzip = false;

  // Concatenated gzip members count as one stream, and the next member may only arrive with later bytes.
  bool continueWithNextMember() {
    if (!hasEnded) return true;
    // 0x1f is the first byte of a gzip header. Other bytes after the end are ignored. The reset
    // keeps the input position, so reading goes on at the next member.
    if (!isGzip || stream.avail_in == 0 || *stream.next_in != 0x1f || inflateReset(&stream) != Z_OK) return false;
    hasEnded = false;
    return true;
  }
};

Inflater::Inflater(Packing packing, std::function<void(std::string_view)> target, size_t limit)
    : state_(std::make_unique<State>()) {
  state_->target = std::move(target);
  state_->limit = limit;
  state_->isGzip = packing == Packing::Gzip;
  if (inflateInit2(&state_->stream, windowBits(packing)) != Z_OK)
    throw BadOperation("The decompression could not be started.");
}

Inflater::~Inflater() { inflateEnd(&state_->stream); }
bool Inflater::ended() const { return state_->hasEnded; }

void Inflater::write(std::string_view bytes) {
  State& s = *state_;
  s.stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  s.stream.avail_in = static_cast<uInt>(bytes.size());
  char buffer[32 * 1024];
  while (s.continueWithNextMember()) {
    s.stream.next_out = reinterpret_cast<Bytef*>(buffer);
    s.stream.avail_out = sizeof buffer;
    const int result = inflate(&s.stream, Z_NO_FLUSH);
    const size_t outputBytes = sizeof buffer - s.stream.avail_out;
    // Z_BUF_ERROR only means that no progress was possible, as after an empty write; the next
    // write can continue.
    if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR)
      throw BadFormat("The compressed data is damaged.");
    // Checked before the piece is passed on, so the target never gets more than the limit. Exactly
    // the limit is allowed.
    if ((s.written += outputBytes) > s.limit) throw BadFormat("The decompressed data is larger than allowed.");
    if (outputBytes > 0) s.target({buffer, outputBytes});
    s.hasEnded = result == Z_STREAM_END;
    // A full buffer may mean that more output is waiting, even with all input read. For 40 KB of
    // output, the first round fills 32 KB and the second leaves room after 8 KB, which ends the
    // write.
    if (!s.hasEnded && (outputBytes == 0 || (s.stream.avail_in == 0 && s.stream.avail_out > 0))) return;
  }
}

std::string unpack(std::string_view bytes, Packing packing, size_t limit) {
  std::string out;
  Inflater inflater(
      packing, [&](std::string_view piece) { out.append(piece); }, limit);
  inflater.write(bytes);
  // Also thrown for empty input, and for a further gzip member that was begun but not finished.
  if (!inflater.ended()) throw BadFormat("The compressed data is cut off.");
  return out;
}

}  // namespace base
