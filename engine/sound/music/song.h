// A piece of music that is computed while it plays. Its file is a score, with the "gain" that gives it its loudness.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/sound/music/band.h"

namespace engine {

class Song {
 public:
  explicit Song(const base::Value& score);  // throws BadFormat

  const Band& band() const { return band_; }
  std::vector<int16_t> play(size_t samples);  // left and right in turn; repeats like the band
  void seek(size_t sample);

 private:
  Band band_;
  const float gain_;
  Stereo heard_;       // a hundredth of a second more than was played, to lower the volume before a peak
  float lowered_ = 1;  // factor at the last sample
};

}  // namespace engine
