/*
 * Runs a band through a limiter and turns the result into 16-bit samples, left and right in turn.
 */
#include "engine/sound/music/song.h"

#include <cmath>

namespace engine {

static constexpr float kLoudestMusic = .5f;  // leaves room for the effects

Song::Song(const base::Value& score)
    : band_(score), gain_(static_cast<float>(numberIn(score, "gain", 1, 0, 1000))), limiter_(kLoudestMusic, .01) {
  if (band_.length() < kSamplesPerSecond) throw base::BadFormat("the music is shorter than a second");
}

void Song::seek(size_t sample) {
  band_.seek(sample);
  // Samples queued from the old position must not sound at the new one.
  limiter_.clear();
}

std::vector<int16_t> Song::play(size_t samples) {
  // The first call fetches more than `samples`, as the limiter looks ahead; later calls only top
  // it up.
  limiter_.add(band_.play(limiter_.neededFor(samples)), gain_);
  const Stereo sound = limiter_.take(samples);
  std::vector<int16_t> played;
  played.reserve(2 * samples);
  for (size_t i = 0; i < samples; ++i) {
    for (const float sample : {sound.left[i], sound.right[i]})
      played.push_back(static_cast<int16_t>(std::lround(sample * 32767)));
  }
  return played;
}

}  // namespace engine
