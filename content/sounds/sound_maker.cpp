/*
 * Makes a stereo sound from its description. makeSound lets play() mix the parts one after the
 * other into shared Channels, then adds the room, folds a loop's tail back and has finish() set
 * the level. The order matters: the echoes must be there before the loop is closed, and the
 * loudness is measured on the complete mix. A single random generator with a fixed seed serves the
 * parts in turn, so timing and force come out the same on each run.
 */
#include "content/sounds/sound_maker.h"

#include <algorithm>
#include <cmath>

#include "base/text/number.h"
#include "content/sounds/score.h"
#include "content/sounds/voices.h"

namespace content {
namespace {

using base::Value;

[[noreturn]] void fail(const std::string& cause) { throw base::BadFormat(cause); }

// A missing or null field gives `otherwise`, which is not checked against the limits. Both limits
// are allowed values.
double number(const Value& in, std::string_view field, double otherwise, double least, double most) {
  const Value& value = in[field];
  if (value.isNull()) return otherwise;
  if (!value.isNumber() || value.asDouble() < least || value.asDouble() > most) {
    fail("\"" + std::string(field) + "\" needs a number from " + base::toText(least) + " to " + base::toText(most));
  }
  return value.asDouble();
}

// Without this, a misspelt optional field would silently get its default.
void onlyFields(const Value& in, std::initializer_list<std::string_view> known) {
  for (const auto& [name, value] : in.asMap()) {
    if (std::find(known.begin(), known.end(), name.view()) == known.end())
      fail("there is no field \"" + name.str() + "\"");
  }
}

// Both sides have the same length while parts are mixed, and grow with silence as later notes need
// it.
struct Channels {
  std::vector<float> left, right;
  // Panning keeps the power, as the squares of both factors add up to that of the volume: 0 gives
  // each side about .71, and -1 gives the left all of it.
  void add(const std::vector<float>& voice, size_t from, double volume, double pan) {
    if (left.size() < from + voice.size()) left.resize(from + voice.size()), right.resize(from + voice.size());
    const auto l = static_cast<float>(volume * std::sqrt((1 - pan) / 2)),
               r = static_cast<float>(volume * std::sqrt((1 + pan) / 2));
    for (size_t i = 0; i < voice.size(); ++i) {
      left[from + i] += voice[i] * l;
      right[from + i] += voice[i] * r;
    }
  }
};

// Human timing: a few thousandths of a second off, and off-beats delayed by `swing`.
double timeOf(double beat, double tempo, double swing, base::Random& random) {
  // Counts in half beats. Beat 1.5 is the third of them, an odd one, so with a swing of .2 it
  // moves to 1.6, which is .8 seconds at tempo 120. The tiny addition keeps 2.9999999999 from
  // being taken for 2; notes between the half beats are not moved.
  const double eighth = beat * 2, whole = std::floor(eighth + 1e-9);
  if (static_cast<long>(whole) % 2 == 1 && std::abs(eighth - whole) < 1e-6) beat += swing / 2;
  // The result must not fall below zero, as play() turns it into an unsigned position.
  return std::max(0.0, beat * 60 / tempo + (swing > 0 ? (random.unit() - .5) * .012 : 0));
}

void play(const Value& part, const Phrases& phrases, double tempo, double swing, Channels& mix, double& beats,
          base::Random& random) {
  onlyFields(part, {"voice", "notes", "rhythm", "volume", "pan", "repeat"});
  // A missing voice and an unknown one both end up as null and get the same message.
  const Voice voice = part["voice"].isText() ? findVoice(part["voice"].asText()) : nullptr;
  if (!voice) {
    std::string names;
    for (const auto name : voiceNames()) names.append(names.empty() ? "" : ", ").append(name);
    fail("\"voice\" is one of " + names);
  }
  if (!part["notes"].isText()) fail("a part needs \"notes\"");
  std::vector<Note> notes = readNotes(part["notes"].asText(), phrases);
  if (part["rhythm"].isText()) notes = struck(notes, part["rhythm"].asText());
  const double length = beatsOf(notes), volume = number(part, "volume", 1, 0, 4), pan = number(part, "pan", 0, -1, 1);
  // Fractions are cut off: 2.7 plays twice.
  const int times = static_cast<int>(number(part, "repeat", 1, 1, 1000));
  for (int time = 0; time < times; ++time) {
    for (const Note& note : notes) {
      // Repeats are played anew instead of copied, so with swing they differ slightly in timing
      // and force.
      const double from = timeOf(note.at + time * length, tempo, swing, random);
      double strum = 0;  // fingers reach the strings one after the other
      for (const double hz : note.pitches) {
        const double force = note.force * (swing > 0 ? .88 + .12 * random.unit() : 1);
        // Beats become seconds here: a note of 2 beats lasts one second at tempo 120. The pitches
        // of a chord start .011 seconds apart.
        mix.add(voice({hz, note.length * 60 / tempo, force}, random), static_cast<size_t>((from + strum) * kRate),
                volume * force, pan);
        strum += .011;
      }
    }
  }
  // The longest part decides the length, which makeSound needs for loops.
  beats = std::max(beats, length * times);
}

// A small room: echoes of different lengths, each a little duller.
void addRoom(Channels& mix, double amount) {
  if (amount <= 0) return;
  // One and a half seconds of silence, in which the echoes can fade after the last note.
  const size_t tail = kRate * 3 / 2;
  mix.left.resize(mix.left.size() + tail);
  mix.right.resize(mix.right.size() + tail);
  const auto wet = [&](const std::vector<float>& in, std::initializer_list<int> lengths) {
    std::vector<float> out(in.size());
    for (const int length : lengths) {
      std::vector<float> line(length);
      float dull = 0;
      // `at` runs round the line, so it reads what was stored one length of the line ago.
      for (size_t i = 0, at = 0; i < in.size(); ++i, at = at + 1 < line.size() ? at + 1 : 0) {
        const float echo = line[at];
        // `dull` follows the echo slowly, which takes away high tones first. It goes back in at
        // .78, and a factor below 1 is what makes the echoes die out.
        dull += .45f * (echo - dull);
        line[at] = in[i] + .78f * dull + 1e-18f;  // fading to nothing is slow: tiny numbers take many times longer
        out[i] += echo;
      }
    }
    // Feeding the line both ways with the same factor leaves the strength of all tones as it is
    // and only smears them in time.
    for (const int length : {225, 556}) {  // spreads the echoes until they blur
      std::vector<float> line(length);
      for (size_t i = 0, at = 0; i < out.size(); ++i, at = at + 1 < line.size() ? at + 1 : 0) {
        const float held = line[at];
        line[at] = out[i] + .5f * held;
        out[i] = held - .5f * line[at];
      }
    }
    return out;
  };
  // The lines on the right are 23 samples longer than those on the left, so the sides echo
  // differently and the room sounds wide.
  const auto left = wet(mix.left, {1557, 1617, 1491, 1422}), right = wet(mix.right, {1580, 1640, 1514, 1445});
  for (size_t i = 0; i < mix.left.size(); ++i) {
    mix.left[i] += static_cast<float>(amount * .25) * left[i];
    mix.right[i] += static_cast<float>(amount * .25) * right[i];
  }
}

// What still rings after the end is added to the beginning, for the next round of the loop.
void closeLoop(Channels& mix, size_t length) {
  // A tail longer than the loop wraps several times: with a length of 100, sample 250 is added to
  // sample 50. A mix that is too short is filled with silence. The length must not be 0, which
  // makeSound ensures.
  for (auto* channel : {&mix.left, &mix.right}) {
    for (size_t i = length; i < channel->size(); ++i) (*channel)[i % length] += (*channel)[i];
    channel->resize(length);
  }
}

// How the ear weighs a sound (ITU-R BS.1770): deep ones count little, high ones a bit more.
std::vector<double> heard(const std::vector<float>& samples) {
  // A filter that remembers its last two inputs and outputs, so samples must pass in order and
  // each channel needs fresh ones.
  struct Stage {
    double b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    double operator()(double x) {
      const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1, x1 = x, y2 = y1, y1 = y;
      return y;
    }
  };
  // Such coefficients hold for one sample rate, so a different kRate would need others.
  Stage head{1.5308412, -2.6509800, 1.1690791, -1.6636551, 0.7125954}, deep{1, -2, 1, -1.9891696, 0.9891992};
  std::vector<double> out;
  out.reserve(samples.size());
  for (const float sample : samples) out.push_back(deep(head(sample)));
  return out;
}

// Lowers a loop around peaks above `most`: within a hundredth of a second, and back within a fifth.
void limit(Channels& mix, float most) {
  constexpr float kFalls = 100.f / kRate, kRises = 5.f / kRate;
  std::vector<float> gain(mix.left.size());
  // The gain that brings the louder side down to `most`, and 1 where nothing is too loud: a peak
  // of .8 gives .625 for a limit of .5. Both sides share it, so a sound keeps its place between
  // them.
  for (size_t i = 0; i < gain.size(); ++i)
    gain[i] = most / std::max({std::abs(mix.left[i]), std::abs(mix.right[i]), most});
  float last = 1;
  for (int round = 0; round < 2; ++round)  // twice, as a loop begins with the gain of its end
    for (float& now : gain) last = now = std::min(now, last + kRises);
  last = 1;
  // Going backwards lets the gain fall before a peak arrives. Both passes can only lower it, so
  // the peaks stay within the limit.
  for (int round = 0; round < 2; ++round)
    for (auto now = gain.rbegin(); now != gain.rend(); ++now) last = *now = std::min(*now, last + kFalls);
  for (size_t i = 0; i < gain.size(); ++i) mix.left[i] *= gain[i], mix.right[i] *= gain[i];
}

void finish(Channels& mix, double level, bool loops) {
  for (auto* channel : {&mix.left, &mix.right}) {
    // Removes any offset, as it would click at both ends.
    float last = 0, out = 0;
    for (float& sample : *channel) {
      out = sample - last + .9995f * out;
      last = sample;
      sample = out;
    }
  }
  // Levels are in decibels: 6 more is about twice the amplitude. Peaks are lowered after this, so
  // a sound with strong ones may end up a little below `level`.
  const auto gain = static_cast<float>(std::pow(10, (level - loudness(mix.left, mix.right)) / 20));
  for (auto* channel : {&mix.left, &mix.right}) {
    for (float& sample : *channel) {
      sample *= gain;
      // A loop must keep its length and join up with its beginning, so it is not trimmed or faded,
      // and limit() handles its peaks.
      if (loops) continue;
      const float high = std::abs(sample) - .6f;  // the highest peaks are rounded
      // The curve approaches .88 but does not pass it: a sample of 1 becomes about .85.
      if (high > 0) sample = std::copysign(.6f + .28f * std::tanh(high / .28f), sample);
    }
    if (loops) continue;
    while (channel->size() > kRate / 100 && std::abs(channel->back()) < 4e-4f) channel->pop_back();
  }
  constexpr float kMusic = .5f;  // leaves room for the effects
  if (loops) limit(mix, kMusic);
  // The sides are trimmed separately and may differ by now; both get the longer length again.
  const size_t size = std::max(mix.left.size(), mix.right.size());
  mix.left.resize(size);
  mix.right.resize(size);
  // Fades the last 220 samples, down to exactly zero at the end, so that the sound does not stop
  // with a click.
  for (size_t i = 0; !loops && i < std::min<size_t>(size, 220); ++i) {
    mix.left[size - 1 - i] *= static_cast<float>(i) / 220;
    mix.right[size - 1 - i] *= static_cast<float>(i) / 220;
  }
}

}  // namespace

// The loudest stretch of .4 seconds counts, not the average, so a short sound with a long tail is
// not taken for a quiet one. Both sides must have the same length.
double loudness(const std::vector<float>& left, const std::vector<float>& right) {
  const std::vector<double> l = heard(left), r = heard(right);
  constexpr size_t window = kRate * 4 / 10;
  // The start value keeps the logarithm finite for silence.
  double sum = 0, most = 1e-12;
  for (size_t i = 0; i < l.size(); ++i) {
    sum += l[i] * l[i] + r[i] * r[i];
    // The sum moves along with the window: the newest square is added and the one that leaves is
    // taken away, so long sounds need no inner loop.
    if (i >= window) sum -= l[i - window] * l[i - window] + r[i - window] * r[i - window];
    most = std::max(most, sum);
  }
  return 10 * std::log10(most / window) - .691;
}

double Recording::seconds() const { return static_cast<double>(left.size()) / kRate; }

Recording makeSound(const Value& description) {
  if (!description.isMap() || !description["parts"].isList()) fail("a sound needs \"parts\"");
  onlyFields(description, {"tempo", "swing", "room", "loop", "level", "phrases", "parts"});
  const double tempo = number(description, "tempo", 60, 20, 300), swing = number(description, "swing", 0, 0, .5);
  Phrases phrases;
  if (const Value* given = description.find<base::Kind::Map>("phrases")) {
    for (const auto& [name, notes] : given->asMap()) phrases.set(name.str(), std::string(notes.asText()));
  }
  Channels mix;
  double beats = 0;
  base::Random random(20);
  int index = 0;
  for (const Value& part : description["parts"].asList()) {
    // Counted from 1, as it appears in the message.
    ++index;
    try {
      play(part, phrases, tempo, swing, mix, beats, random);
    } catch (const base::Error& error) {
      fail("part " + std::to_string(index) + ": " + error.message());
    }
  }
  if (mix.left.empty()) fail("nothing is played");
  addRoom(mix, number(description, "room", 0, 0, 1));
  const bool loops = !description["loop"].isNull() && description["loop"].asBool();
  // The length follows the beats and not the samples played, so the loop repeats in time: 8 beats
  // at tempo 120 are 4 seconds. At least one sample remains, as closeLoop divides by it.
  if (loops) closeLoop(mix, std::max<size_t>(1, static_cast<size_t>(beats * 60 / tempo * kRate)));
  finish(mix, number(description, "level", -20, -60, -6), loops);
  // Loops also tell the seconds per beat and the delay of their off-beats, the same as in timeOf:
  // tempo 120 and a swing of .2 give .5 and .05. Both are 0 for other sounds.
  const auto beat = static_cast<float>(loops ? 60 / tempo : 0);
  return {std::move(mix.left), std::move(mix.right), loops, beat, beat * static_cast<float>(swing) / 2};
}

}  // namespace content
