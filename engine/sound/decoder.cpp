/*
 * Turns the bytes of a sound file into 16-bit samples, choosing a decoder by the first bytes. The
 * constructors of the WAV and Vorbis decoders read the headers and fill `format_`, or throw
 * BadFormat, so `read` needs no further setup. Both hold the file's bytes through a shared pointer
 * but have a position of their own, which `read` moves on and `seek` sets. WAV samples are copied
 * straight out of the bytes, while vorbisfile fetches its compressed data through callbacks.
 */
#include "engine/sound/decoder.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>

#include "base/error/error.h"
#include "engine/sound/song_decoder.h"

namespace engine {

namespace {

using Bytes = std::shared_ptr<const std::string>;

// Copies the bytes, as a number in a file may not be aligned for its type. The caller checks that
// it lies within the file.
template <class T>
T numberAt(const std::string& bytes, size_t offset) {
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

class WaveDecoder final : public SoundDecoder {
 public:
  explicit WaveDecoder(Bytes bytes) : bytes_(std::move(bytes)) {
    const std::string& file = *bytes_;
    bool hasFormat = false;
    // After the 12 bytes of the RIFF header come chunks: 4 bytes of name, 4 of size, then the
    // content. Unknown ones are skipped.
    for (size_t offset = 12; offset + 8 <= file.size();) {
      const size_t size = numberAt<uint32_t>(file, offset + 4), begin = offset + 8;
      const std::string_view name(file.data() + offset, 4);
      if (name == "fmt " && size >= 16 && begin + 16 <= file.size()) {
        if (numberAt<uint16_t>(file, begin) != 1 || numberAt<uint16_t>(file, begin + 14) != 16) {
          throw base::BadFormat("only uncompressed 16-bit samples can be played");
        }
        format_.channels = numberAt<uint16_t>(file, begin + 2);
        format_.rate = numberAt<int32_t>(file, begin + 4);
        // While this is false, a `data` chunk is passed over, so a file with three channels ends
        // in the error about missing samples.
        hasFormat = (format_.channels == 1 || format_.channels == 2) && format_.rate > 0;
      } else if (name == "data" && hasFormat) {
        begin_ = begin;
        if (begin + size > file.size()) throw base::BadFormat("the sound is cut off");
        // 400 bytes of stereo are 100 frames of 4 bytes; an incomplete last frame is dropped.
        format_.frames = static_cast<int64_t>(size) / (2 * format_.channels);
        return;
      }
      // Chunks begin at even offsets: one of 5 bytes is followed by a filler byte.
      offset = begin + size + size % 2;
    }
    throw base::BadFormat("the sound has no samples");
  }

  int read(int16_t* to, int frames) override {
    const int count = static_cast<int>(std::min<int64_t>(frames, format_.frames - at_));
    const size_t size = static_cast<size_t>(format_.channels) * 2;
    std::memcpy(to, bytes_->data() + begin_ + static_cast<size_t>(at_) * size, static_cast<size_t>(count) * size);
    at_ += count;
    return count;
  }
  // Clamped, as `read` subtracts `at_` from the length and must not get a negative count.
  void seek(int64_t frame) override { at_ = std::clamp<int64_t>(frame, 0, format_.frames); }

 private:
  Bytes bytes_;
  size_t begin_ = 0;
  int64_t at_ = 0;
};

class VorbisDecoder final : public SoundDecoder {
 public:
  explicit VorbisDecoder(Bytes bytes) : bytes_(std::move(bytes)) {
    // There is no callback for closing, as `bytes_` owns the data. The others get `this`, so the
    // decoder must stay at its address.
    const ov_callbacks callbacks = {&readSome, &seekTo, nullptr, &tell};
    if (ov_open_callbacks(this, &file_, nullptr, 0, callbacks) != 0) throw base::BadFormat("this is not a Vorbis file");
    isOpen_ = true;
    const vorbis_info* info = ov_info(&file_, -1);
    format_.channels = info->channels;
    format_.rate = static_cast<int>(info->rate);
    format_.frames = ov_pcm_total(&file_, -1);
    if (format_.channels < 1 || format_.channels > 2 || format_.frames <= 0) {
      throw base::BadFormat("only sounds with one or two channels can be played");
    }
    // It decides whether a sound is short, and thus unpacked as a whole.
    if (format_.rate < 1 || format_.rate > 192'000) throw base::BadFormat("the sample rate is impossible");
  }
  ~VorbisDecoder() override {
    if (isOpen_) ov_clear(&file_);
  }

  int read(int16_t* to, int frames) override {
    const int size = 2 * format_.channels;
    int framesRead = 0;
    while (framesRead < frames) {
      int section = 0;
      // One call may return far less than was asked for, hence the loop. 0, 2, 1 mean
      // little-endian, two bytes a sample, signed.
      const long bytesRead = ov_read(&file_, reinterpret_cast<char*>(to) + framesRead * size,
                                     (frames - framesRead) * size, 0, 2, 1, &section);
      if (bytesRead == OV_HOLE) continue;  // damaged page: continue after it
      if (bytesRead <= 0) break;
      framesRead += static_cast<int>(bytesRead) / size;
    }
    return framesRead;
  }
  void seek(int64_t frame) override { ov_pcm_seek(&file_, std::clamp<int64_t>(frame, 0, format_.frames)); }

 private:
  static size_t readSome(void* to, size_t size, size_t count, void* self) {
    auto& decoder = *static_cast<VorbisDecoder*>(self);
    const size_t bytes = std::min(size * count, decoder.bytes_->size() - decoder.at_);
    std::memcpy(to, decoder.bytes_->data() + decoder.at_, bytes);
    decoder.at_ += bytes;
    return size ? bytes / size : 0;
  }
  // Like fseek. The end itself is a valid target, but nothing beyond it: `readSome` subtracts
  // `at_` from the size, which must not wrap around.
  static int seekTo(void* self, ogg_int64_t offset, int whence) {
    auto& decoder = *static_cast<VorbisDecoder*>(self);
    const auto size = static_cast<ogg_int64_t>(decoder.bytes_->size());
    const ogg_int64_t from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? static_cast<ogg_int64_t>(decoder.at_) : size;
    if (from + offset < 0 || from + offset > size) return -1;
    decoder.at_ = static_cast<size_t>(from + offset);
    return 0;
  }
  static long tell(void* self) { return static_cast<long>(static_cast<VorbisDecoder*>(self)->at_); }

  Bytes bytes_;
  // In bytes of the compressed file, not in frames as in WaveDecoder.
  size_t at_ = 0;
  OggVorbis_File file_{};
  bool isOpen_ = false;
};

}  // namespace

std::unique_ptr<SoundDecoder> decodeSound(Bytes bytes) {
  if (bytes->starts_with("RIFF")) return std::make_unique<WaveDecoder>(std::move(bytes));
  if (bytes->starts_with("OggS")) return std::make_unique<VorbisDecoder>(std::move(bytes));
  if (bytes->starts_with("{")) return decodeSong(*bytes);
  throw base::BadFormat("this is not a sound file");
}

}  // namespace engine
