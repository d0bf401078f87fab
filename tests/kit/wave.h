// A sound as the bytes of a .wav file, with 16 bits for each sample.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/sound/music/band.h"

namespace kit {

// Writes a 44-byte header and then the samples, left and right in turn; numbers go out in the
// machine's byte order, which must be little-endian, and `right` must be as long as `left`.
inline std::string asWave(const engine::Stereo& sound) {
  std::string out;
  const auto add = [&](auto value) { out.append(reinterpret_cast<const char*>(&value), sizeof value); };
  // Two channels of two bytes: 100 sample pairs give 400.
  const auto bytes = static_cast<uint32_t>(sound.left.size() * 4);
  out += "RIFF", add(36 + bytes), out += "WAVEfmt ", add(uint32_t{16});
  add(uint16_t{1}), add(uint16_t{2}), add(uint32_t{engine::kSamplesPerSecond});
  add(uint32_t{engine::kSamplesPerSecond * 4}), add(uint16_t{4}), add(uint16_t{16});
  out += "data", add(bytes);
  for (size_t i = 0; i < sound.left.size(); ++i) {
    for (const float sample : {sound.left[i], sound.right[i]})
      add(static_cast<int16_t>(std::lround(std::clamp(sample, -1.f, 1.f) * 32767)));
  }
  return out;
}

}  // namespace kit
