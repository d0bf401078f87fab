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
  std::array<Weights, 3> all{};
  for (size_t quarter = 0; quarter < all.size(); ++quarter) {
    for (size_t i = 0; i < 2 * kCurveSamples; ++i) {
      const double away =
          std::numbers::pi * (static_cast<double>(i + 1) - kCurveSamples - static_cast<double>(quarter + 1) / 4);
      all[quarter][i] = static_cast<float>(std::sin(away) / away * (.5 + .5 * std::cos(away / kCurveSamples)));
    }
  }
  return all;
}

}  // namespace

Limiter::Limiter(float loudest, double lookAheadSeconds)
    : loudest_(loudest), lookAheadSamples_(static_cast<size_t>(lookAheadSeconds * kSamplesPerSecond)) {}

void Limiter::clear() {
  buffer_ = {};
  historySamples_ = 0;
  gain_ = 1;
}

void Limiter::add(const Stereo& more, float gain) {
  for (const float sample : more.left) buffer_.left.push_back(sample * gain);
  for (const float sample : more.right) buffer_.right.push_back(sample * gain);
}

// The highest value from this sample to the next.
float Limiter::peakAt(const std::vector<float>& channel, size_t at) const {
  static const std::array<Weights, 3> kQuarters = quarters();
  float highest = std::abs(channel[at]);
  if (at + 1 < kCurveSamples || at + kCurveSamples >= channel.size()) return highest;
  if (std::max(highest, std::abs(channel[at + 1])) < loudest_ / 2) return highest;
  for (const Weights& weights : kQuarters) {
    float between = 0;
    for (size_t i = 0; i < weights.size(); ++i) between += weights[i] * channel[at + 1 - kCurveSamples + i];
    highest = std::max(highest, std::abs(between));
  }
  return highest;
}

Stereo Limiter::take(size_t samples) {
  const float fallPerSample = 1 / static_cast<float>(lookAheadSamples_);
  constexpr float kRisePerSample = 5.0f / kSamplesPerSecond;
  std::vector<float> factors(buffer_.left.size());
  float next = 1;
  for (size_t i = factors.size(); i-- > historySamples_;) {
    const float peak = std::max(peakAt(buffer_.left, i), peakAt(buffer_.right, i));
    next = factors[i] = std::min(loudest_ / std::max(peak, loudest_), next + fallPerSample);
  }
  const size_t end = historySamples_ + samples, kept = std::min(end, kCurveSamples - 1);
  for (size_t i = historySamples_; i < end; ++i) {
    factors[i] = gain_ = std::min(factors[i], gain_ + kRisePerSample);
    lowestGain_ = std::min(lowestGain_, gain_);
  }
  Stereo taken;
  for (const bool right : {false, true}) {
    std::vector<float>& all = right ? buffer_.right : buffer_.left;
    std::vector<float>& out = right ? taken.right : taken.left;
    out.reserve(samples);
    for (size_t i = historySamples_; i < end; ++i) out.push_back(all[i] * factors[i]);
    all.erase(all.begin(), all.begin() + static_cast<long>(end - kept));
  }
  historySamples_ = kept;
  return taken;
}

}  // namespace engine
