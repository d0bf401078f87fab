// Samples out of the bytes of a sound file: WAV with 16 bits, Vorbis, or a score (engine/sound/music/song.h).
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace engine {

struct SoundFormat {
  int channels = 1, rate = 44100;
  int64_t frames = 0;          // samples of each channel
  float beat = 0, swing = 0;   // seconds: length of a beat, and by how much half beats are late; 0: not music
  std::vector<bool> beatsInF;  // of music: which beats a fanfare in F fits better than one in C
  float seconds() const { return static_cast<float>(static_cast<double>(frames) / rate); }
};

class SoundDecoder {
 public:
  virtual ~SoundDecoder() = default;
  const SoundFormat& format() const { return format_; }
  virtual int read(int16_t* to, int frames) = 0;  // fewer at the end, then 0
  virtual void seek(int64_t frame) = 0;
  virtual bool ready() { return true; }  // false: `read` would hold up the frame, so better wait for a worker

 protected:
  SoundFormat format_;
};

// The decoder keeps `bytes` alive. Throws BadFormat.
std::unique_ptr<SoundDecoder> decodeSound(std::shared_ptr<const std::string> bytes);

}  // namespace engine
