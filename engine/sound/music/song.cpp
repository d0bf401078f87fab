#include "engine/sound/music/song.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {
constexpr size_t kEarly = kRate / 100;
constexpr float kLoudest = .5f;  // leaves room for the effects
}  // namespace

Song::Song(const base::Value& score) : band_(score), gain_(static_cast<float>(numberIn(score, "gain", 1, 0, 1000))) {
  if (band_.length() < kRate) throw base::BadFormat("the music is shorter than a second");
}

void Song::seek(size_t sample) {
  band_.seek(sample);
  heard_ = {};
  lowered_ = 1;
}

std::vector<int16_t> Song::play(size_t samples) {
  const size_t before = heard_.left.size();
  const Stereo more = band_.play(samples + kEarly - before);
  for (const bool right : {false, true}) {
    std::vector<float>& all = right ? heard_.right : heard_.left;
    for (const float sample : right ? more.right : more.left) all.push_back(sample * gain_);
  }
  // Around a peak the volume falls within a hundredth of a second, and returns within a fifth.
  constexpr float kFalls = 1.0f / kEarly, kRises = 5.0f / kRate;
  std::vector<float> factors(heard_.left.size());
  float next = 1;
  for (size_t i = factors.size(); i-- > 0;) {
    const float peak = std::max(std::abs(heard_.left[i]), std::abs(heard_.right[i]));
    next = factors[i] = std::min(kLoudest / std::max(peak, kLoudest), next + kFalls);
  }
  std::vector<int16_t> played;
  played.reserve(2 * samples);
  for (size_t i = 0; i < samples; ++i) {
    lowered_ = std::min(factors[i], lowered_ + kRises);
    for (const float sample : {heard_.left[i], heard_.right[i]})
      played.push_back(static_cast<int16_t>(std::lround(sample * lowered_ * 32767)));
  }
  for (auto* channel : {&heard_.left, &heard_.right})
    channel->erase(channel->begin(), channel->begin() + static_cast<long>(samples));
  return played;
}

}  // namespace engine
