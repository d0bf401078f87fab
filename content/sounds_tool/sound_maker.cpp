/*
 * Turns a description into finished samples or, for a song, into a shorter description for later
 * playing. Both ways refuse unknown fields, let a Band play, and measure the result to find the
 * gain that reaches the wanted level. makeSound applies this gain to the samples and tidies the
 * end, while makeSong only writes it into the text.
 */
#include "content/sounds_tool/sound_maker.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/data/json.h"

namespace content {

using base::Value;
using engine::Band;
using engine::kSamplesPerSecond;
using engine::Stereo;

namespace {

// How the ear weighs a sound (ITU-R BS.1770): deep ones count little, high ones a bit more.
std::vector<double> weightedByEar(const std::vector<float>& samples) {
  // Remembers the last two inputs and outputs, so samples must come in order and each channel
  // needs fresh stages.
  struct Stage {
    double b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    double operator()(double x) {
      const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = std::exchange(x1, x);
      y2 = std::exchange(y1, y);
      return y;
    }
  };
  // Such coefficients hold for one sample rate only: another kSamplesPerSecond needs new ones.
  Stage head{1.5308412, -2.6509800, 1.1690791, -1.6636551, 0.7125954}, deep{1, -2, 1, -1.9891696, 0.9891992};
  std::vector<double> out;
  out.reserve(samples.size());
  for (const float sample : samples) out.push_back(deep(head(sample)));
  return out;
}

bool has(const Value& description, std::string_view field) {
  const Value& value = description[field];
  return !value.isNull() && value.asBool();
}

// The factor that makes the sound as loud as its description says.
double gainOf(const Stereo& sound, const Value& description) {
  // With a level of -20 and a measured loudness of -26, this is 10^(6/20), about 2.
  return std::pow(10, (engine::numberIn(description, "level", -20, -60, -6) - loudness(sound)) / 20);
}

void check(const Value& description) {
  if (description.isMap())
    engine::refuseUnknownFields(description, {"tempo", "swing", "room", "raise", "grows", "rest", "loop", "song", "inF",
                                              "level", "phrases", "parts"});
}

}  // namespace

double loudness(const Stereo& sound) {
  const std::vector<double> l = weightedByEar(sound.left), r = weightedByEar(sound.right);
  constexpr size_t window = kSamplesPerSecond * 4 / 10;
  // The small start value keeps the logarithm finite for silence.
  double sum = 0, most = 1e-12;
  for (size_t i = 0; i < l.size(); ++i) {
    sum += l[i] * l[i] + r[i] * r[i];
    // The sum covers the last 0.4 seconds. A shorter sound is still divided by the full window, so
    // 0.1 seconds of steady noise count about 6 dB less than 0.4.
    if (i >= window) sum -= l[i - window] * l[i - window] + r[i - window] * r[i - window];
    most = std::max(most, sum);
  }
  return 10 * std::log10(most / window) - .691;
}

Stereo makeSound(const Value& description) {
  check(description);
  Band band(description);
  const bool loops = has(description, "loop");
  if (loops) band.play(band.length());  // what still rings at the end is heard at the beginning of the next round
  Stereo sound = loops ? band.play(band.length()) : band.playOnce();
  const auto gain = static_cast<float>(gainOf(sound, description));
  for (auto* channel : {&sound.left, &sound.right}) {
    for (float& sample : *channel) {
      sample *= gain;
      // Up to .6 nothing changes; above, tanh bends the curve so that it stays within .88. A
      // sample of 1 becomes about .85.
      const float excess = std::abs(sample) - .6f;  // the highest peaks are rounded
      if (excess > 0) sample = std::copysign(.6f + .28f * std::tanh(excess / .28f), sample);
    }
  }
  // A loop keeps its exact length and its end, which has to join its beginning.
  if (loops) return sound;
  const auto endsSilent = [&](const std::vector<float>& channel) { return std::abs(channel.back()) < 4e-4f; };
  // The size is tested first, so back() is not called on an empty channel. Both channels are cut
  // together to stay equally long.
  while (sound.left.size() > kSamplesPerSecond / 100 && endsSilent(sound.left) && endsSilent(sound.right)) {
    sound.left.pop_back();
    sound.right.pop_back();
  }
  const size_t size = sound.left.size(), fades = std::min<size_t>(size, 220);
  // Counts back from the end: the last sample becomes 0, the one 110 before it is halved. This
  // avoids a click.
  for (size_t i = 0; i < fades; ++i) {
    for (auto* channel : {&sound.left, &sound.right}) (*channel)[size - 1 - i] *= static_cast<float>(i) / 220;
  }
  return sound;
}

bool isSong(const Value& description) { return description.isMap() && has(description, "song"); }

bool hasVersionInF(const Value& description) { return description.isMap() && has(description, "inF"); }

Value inFMajor(const Value& description) {
  base::ValueMap raised = description.asMap();
  raised.set("raise", Value(5));
  return Value(std::move(raised));
}

std::string makeSong(const Value& description) {
  check(description);
  Band band(description);
  base::ValueMap song;
  // "level" is dropped because "gain" replaces it. check refuses "gain" in a source, so the two
  // cannot collide.
  for (const auto& [name, value] : description.asMap()) {
    if (name.view() != "song" && name.view() != "level") song.set(name, value);
  }
  song.set("gain", Value(gainOf(band.play(band.length()), description)));
  return base::writeJson(Value(std::move(song)));
}

}  // namespace content
