// Lowers the volume around peaks, so that none exceeds `loudest`: neither a sample nor the curve between two of them,
// which a sound card would cut off with a click.
#pragma once

#include "engine/sound/music/band.h"

namespace engine {

class Limiter {
 public:
  // The volume falls within `lookAheadSeconds` before a peak, and returns within a fifth of a second.
  Limiter(float loudest, double lookAheadSeconds);

  // How many samples must be added before `take(samples)`.
  size_t neededFor(size_t samples) const { return samples + lookAheadSamples_ + historySamples_ - buffer_.left.size(); }
  void add(const Stereo& sound, float gain = 1);
  Stereo take(size_t samples);
  void clear();

  float lowestGain() const { return lowestGain_; }  // the smallest factor so far

 private:
  float peakAt(const std::vector<float>& channel, size_t index) const;

  const float loudest_;
  const size_t lookAheadSamples_;
  Stereo buffer_;              // the samples that were added but not taken yet
  size_t historySamples_ = 0;  // before them in `buffer_`: samples already taken, needed to find the next peaks
  float gain_ = 1, lowestGain_ = 1;
};

}  // namespace engine
