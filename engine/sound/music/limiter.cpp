/*
 * Keeps a stereo stream within a peak level by delaying it and multiplying both channels by one
 * shared gain. `add` queues samples; `take` scans the queue backwards so that the gain falls ahead
 * of a peak, then forwards so that it rises slowly, and hands out the oldest samples. A few of
 * those stay at the front of the buffer, because the curve at the seam needs its neighbours. At
 * least `neededFor(n)` samples must be added before `take(n)`.
 */
#include "engine/sound/music/limiter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace engine {

namespace {

constexpr size_t kCurveSamples = 6;  // samples on each side that shape the curve between two of them
using Weights = std::array<float, 2 * kCurveSamples>;

// The curve at one, two and three quarters of the way from a sample to the next.
std::array<Weights, 3> quarters() {
  std::array<Weights, 3> weights{};
  for (size_t quarter = 0; quarter < weights.size(); ++quarter) {
    for (size_t i = 0; i < 2 * kCurveSamples; ++i) {
      // Distance from the wanted point, in samples times pi. At the first quarter i = 5 gives
      // -pi/4 and i = 6 gives 3pi/4; it is never zero, so the division below holds.
      const double away =
          std::numbers::pi * (static_cast<double>(i + 1) - kCurveSamples - static_cast<double>(quarter + 1) / 4);
      weights[quarter][i] = static_cast<float>(std::sin(away) / away * (.5 + .5 * std::cos(away / kCurveSamples)));
    }
  }
  return weights;
}

}  // namespace

Limiter::Limiter(float loudest, double lookAheadSeconds)
    : loudest_(loudest), lookAheadSamples_(static_cast<size_t>(lookAheadSeconds * kSamplesPerSecond)) {}

void Limiter::clear() {
  buffer_ = {};
  historySamples_ = 0;
  gain_ = 1;
}

void Limiter::add(const Stereo& sound, float gain) {
  for (const float sample : sound.left) buffer_.left.push_back(sample * gain);
  for (const float sample : sound.right) buffer_.right.push_back(sample * gain);
}

// The highest value from this sample to the next.
float Limiter::peakAt(const std::vector<float>& channel, size_t index) const {
  static const std::array<Weights, 3> kQuarters = quarters();
  float highest = std::abs(channel[index]);
  if (index + 1 < kCurveSamples || index + kCurveSamples >= channel.size()) return highest;
  if (std::max(highest, std::abs(channel[index + 1])) < loudest_ / 2) return highest;
  for (const Weights& weights : kQuarters) {
    float value = 0;
    for (size_t i = 0; i < weights.size(); ++i) value += weights[i] * channel[index + 1 - kCurveSamples + i];
    highest = std::max(highest, std::abs(value));
  }
  return highest;
}

Stereo Limiter::take(size_t samples) {
  const float fallPerSample = 1 / static_cast<float>(lookAheadSamples_);
  constexpr float kRisePerSample = 5.0f / kSamplesPerSecond;
  std::vector<float> factors(buffer_.left.size());
  float next = 1;
  // Backwards, so that each sample knows the factor after it. With a limit of .5, a peak of 1 gets
  // .5, the sample before it at most .5 + fallPerSample, and so on up to 1.
  for (size_t i = factors.size(); i-- > historySamples_;) {
    const float peak = std::max(peakAt(buffer_.left, i), peakAt(buffer_.right, i));
    next = factors[i] = std::min(loudest_ / std::max(peak, loudest_), next + fallPerSample);
  }
  const size_t end = historySamples_ + samples, kept = std::min(end, kCurveSamples - 1);
  for (size_t i = historySamples_; i < end; ++i) {
    // `gain_` carries over from the previous call, so the rise continues smoothly across blocks.
    factors[i] = gain_ = std::min(factors[i], gain_ + kRisePerSample);
    lowestGain_ = std::min(lowestGain_, gain_);
  }
  Stereo sound;
  for (const bool isRight : {false, true}) {
    std::vector<float>& channel = isRight ? buffer_.right : buffer_.left;
    std::vector<float>& out = isRight ? sound.right : sound.left;
    out.reserve(samples);
    for (size_t i = historySamples_; i < end; ++i) out.push_back(channel[i] * factors[i]);
    // The first take of 100 samples erases 95 and keeps 5 as history.
    channel.erase(channel.begin(), channel.begin() + static_cast<long>(end - kept));
  }
  historySamples_ = kept;
  return sound;
}

}  // namespace engine
