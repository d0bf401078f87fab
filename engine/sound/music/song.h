// A piece of music that is computed while it plays. Its file is a score, with the "gain" that gives it its loudness.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/sound/music/limiter.h"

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
  Limiter limiter_;
};

}  // namespace engine
