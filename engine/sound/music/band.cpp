/*
 * Computes music from a score. The constructor turns the parts into one list of notes sorted by
 * their start, with times in samples and loudness for each side. `play` then delivers the music
 * piece by piece and repeats it without end, while `playOnce` delivers it whole with its last
 * echoes. Both compute notes with `mixIn` into `ringing_`, which holds the sound from `position_`
 * on, and `take` removes its front and adds the room. `seek` must leave this state as if the music
 * had just reached that place, apart from the echoes, which start anew.
 */
#include "engine/sound/music/band.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/text/number.h"
#include "engine/sound/music/score.h"

namespace engine {

using base::Value;

// Holds only a reference to the phrases, so these must outlive it.
struct Timing {
  const Phrases& phrases;
  double tempo, swing;

  // Human timing: a few thousandths of a second off, and off-beats delayed by `swing`.
  double at(double beat, base::Random& random) const {
    // The tiny addition keeps a beat that rounding left just below an eighth from counting as the
    // one before. With a swing of .3, beat 1.5 is eighth 3, which is odd, and moves to 1.65; beat
    // 1.25 lies between two eighths and stays.
    const double eighth = beat * 2, whole = std::floor(eighth + 1e-9);
    if (static_cast<long>(whole) % 2 == 1 && std::abs(eighth - whole) < 1e-6) beat += swing / 2;
    // Without swing, the timing is exact. Never below 0, as the result becomes an unsigned sample
    // index.
    return std::max(0.0, beat * 60 / tempo + (swing > 0 ? (random.unit() - .5) * .012 : 0));
  }
};

namespace {
constexpr size_t kFadeSamples = kSamplesPerSecond * 3 / 2;  // samples until the last echo is silent
constexpr double kMaxNoteSeconds = 120;                     // a single note is computed as a whole
constexpr size_t kMaxNotes = 100'000;
// `seek` relies on this: the rest of a note that rings longer would be missing after a jump.
constexpr double kRingSeconds = 3;            // a note may be heard for this time after its end
constexpr double kMaxSoundingSeconds = 1000;  // all notes heard at one moment last together

[[noreturn]] void fail(const std::string& cause) { throw base::BadFormat(cause); }
}  // namespace

// `otherwise` stands in for a null value and is not checked against the limits; a value of another
// type or out of range is refused.
double numberIn(const Value& description, std::string_view field, double otherwise, double least, double most) {
  const Value& value = description[field];
  if (value.isNull()) return otherwise;
  if (!value.isNumber() || value.asDouble() < least || value.asDouble() > most) {
    fail("\"" + std::string(field) + "\" needs a number from " + base::toText(least) + " to " + base::toText(most));
  }
  return value.asDouble();
}

// A misspelled field would otherwise go unnoticed, as its default would be used.
void refuseUnknownFields(const Value& description, std::initializer_list<std::string_view> knownFields) {
  for (const auto& [name, value] : description.asMap()) {
    if (std::find(knownFields.begin(), knownFields.end(), name.view()) == knownFields.end())
      fail("there is no field \"" + name.str() + "\"");
  }
}

double Stereo::seconds() const { return static_cast<double>(left.size()) / kSamplesPerSecond; }

Band::Band(const Value& score) {
  if (!score.isMap() || !score["parts"].isList()) fail("a sound needs \"parts\"");
  Phrases phrases;
  // The phrases are filled in only below, which works as `timing` refers to them.
  const Timing timing{phrases, numberIn(score, "tempo", 60, 20, 300), numberIn(score, "swing", 0, 0, .5)};
  room_ = static_cast<float>(numberIn(score, "room", 0, 0, 1));
  pitchFactor_ = std::exp2(numberIn(score, "raise", 0, -12, 12) / 12);  // semitones
  if (const Value* phraseTexts = score.find<base::Kind::Map>("phrases")) {
    for (const auto& [name, notes] : phraseTexts->asMap()) {
      if (!notes.isText()) fail("the phrase \"" + name.str() + "\" is not a text");
      phrases.set(name.str(), std::string(notes.asText()));
    }
  }
  double beats = 0;
  // The fixed seed gives a score the same small irregularities every time.
  base::Random random(20);
  int index = 0;
  for (const Value& part : score["parts"].asList()) {
    ++index;
    try {
      beats = std::max(beats, schedulePart(part, timing, random));
    } catch (const base::Error& error) {
      fail("part " + std::to_string(index) + ": " + error.message());
    }
  }
  if (notes_.empty()) fail("nothing is played");
  beatSeconds_ = 60 / timing.tempo;
  // The delay that `Timing::at` gives to off-beats, in seconds: at tempo 120 and swing .3, it is
  // .5 * .15 = .075.
  swing_ = beatSeconds_ * timing.swing / 2;
  const double rest = numberIn(score, "rest", 0, 0, 60);  // seconds of silence after the last note
  // At least one sample, as `play` moves on by this length each round and would otherwise never
  // get past the requested samples.
  lengthSamples_ = std::max<size_t>(1, static_cast<size_t>((beats * beatSeconds_ + rest) * kSamplesPerSecond));
  const double grows = numberIn(score, "grows", 0, 0, 12) / 20;  // louder at the end than at the beginning, in dB
  // With `grows` at 12 dB, a note at the start gets the factor 10^-.6, about .25, and one halfway
  // about .5; the end keeps its loudness. `force` does not change, so only the volume grows.
  for (ScheduledNote& note : notes_) {
    const double softer = grows * (static_cast<double>(note.at) / static_cast<double>(lengthSamples_) - 1);
    const auto loudness = static_cast<float>(std::pow(10, softer));
    note.left *= loudness;
    note.right *= loudness;
  }
  // The parts were appended one after the other, but `checkNotesAtOnce`, `play` and `seek` need
  // the notes in the order of their start.
  std::ranges::stable_sort(notes_, {}, &ScheduledNote::at);
  checkNotesAtOnce();
  for (const bool isRight : {false, true}) {
    // Lengths in samples. Those on the right are 23 longer, 1580 instead of 1557, so that the two
    // sides do not echo alike.
    for (const int line : {1557, 1617, 1491, 1422})
      reverbs_[isRight].echoes.push_back({std::vector<float>(line + 23 * isRight)});
    for (const int line : {225, 556}) reverbs_[isRight].blurs.push_back({std::vector<float>(line)});
  }
}

// Notes that are heard at the same time may all have to be computed at once.
void Band::checkNotesAtOnce() const {
  // Goes through the sorted notes and keeps those still sounding in `ends`, by their last sample.
  // A note counts with its whole length plus the ringing: of notes of 2 seconds, 200 at once make
  // 1000 and pass, one more fails.
  double soundingSeconds = 0;
  std::multimap<size_t, double> ends;
  for (const ScheduledNote& note : notes_) {
    for (; !ends.empty() && ends.begin()->first <= note.at; ends.erase(ends.begin()))
      soundingSeconds -= ends.begin()->second;
    const double lasts = note.seconds + kRingSeconds;
    soundingSeconds += lasts;
    if (soundingSeconds > kMaxSoundingSeconds) fail("too many notes sound at once");
    ends.emplace(note.at + static_cast<size_t>(lasts * kSamplesPerSecond), lasts);
  }
}

// Returns the part's length in beats.
double Band::schedulePart(const Value& part, const Timing& timing, base::Random& random) {
  refuseUnknownFields(part, {"voice", "notes", "rhythm", "volume", "pan", "repeat"});
  const Instrument voice = part["voice"].isText() ? findInstrument(part["voice"].asText()) : nullptr;
  if (!voice) {
    std::string names;
    for (const auto name : instrumentNames()) names.append(names.empty() ? "" : ", ").append(name);
    fail("\"voice\" is one of " + names);
  }
  const double lead = secondsBeforeTone(voice);
  if (!part["notes"].isText()) fail("a part needs \"notes\"");
  std::vector<Note> notes = readNotes(part["notes"].asText(), timing.phrases);
  if (part["rhythm"].isText()) notes = withRhythm(notes, part["rhythm"].asText());
  const double length = beatsOf(notes), volume = numberIn(part, "volume", 1, 0, 4),
               pan = numberIn(part, "pan", 0, -1, 1);
  const int times = static_cast<int>(numberIn(part, "repeat", 1, 1, 1000));
  // Checked before the loop, with a chord as one note. The check inside the loop counts its
  // pitches singly.
  if (notes.size() * static_cast<size_t>(times) > kMaxNotes) fail("there are too many notes");
  for (int time = 0; time < times; ++time) {
    for (const Note& note : notes) {
      const double from = timing.at(note.at + time * length, random), seconds = note.length * 60 / timing.tempo;
      if (!note.pitches.empty() && seconds > kMaxNoteSeconds) fail("a note lasts longer than two minutes");
      // Starts early by the time the instrument needs before its tone, so that the tone falls on
      // the beat. Too near the beginning it does not, as the index would be negative.
      double strum = from > lead ? -lead : 0;  // fingers reach the strings one after the other
      for (const double hz : note.pitches) {
        const double force = note.force * (timing.swing > 0 ? .88 + .12 * random.unit() : 1), loudness = volume * force;
        // The squares of both sides' factors add up to 1, so panning keeps the power: .71 each in
        // the middle, 0 and 1 at the far right. The last value is the seed for `mixIn`.
        notes_.push_back({static_cast<size_t>((from + strum) * kSamplesPerSecond),
                          static_cast<float>(hz * pitchFactor_), static_cast<float>(seconds), static_cast<float>(force),
                          static_cast<float>(loudness * std::sqrt((1 - pan) / 2)),
                          static_cast<float>(loudness * std::sqrt((1 + pan) / 2)), voice, random.next()});
        strum += .011;
      }
      if (notes_.size() > kMaxNotes) fail("there are too many notes");
    }
  }
  return length * times;
}

// A fanfare over the music is in C or F. Only the notes E and F decide which fits: each belongs to one of these chords
// and clashes with the other.
std::vector<bool> Band::beatsInF() const {
  constexpr long kOctave = 12, kE = 7, kF = 8;  // semitones above A
  const double beat = beatSeconds_ * kSamplesPerSecond;
  // One entry for each beat, including a last one that is only partly filled.
  std::vector<double> preferenceForF(static_cast<size_t>(std::ceil(static_cast<double>(lengthSamples_) / beat)));
  for (const ScheduledNote& note : notes_) {
    // The remainder is negative below A, hence the second step: 330 Hz is -5 semitones from 440
    // Hz, which becomes 7, an E.
    const long step = std::lround(kOctave * std::log2(note.hz / 440)) % kOctave, tone = (step + kOctave) % kOctave;
    if (tone != kE && tone != kF) continue;
    const double loudness = note.left + note.right, from = static_cast<double>(note.at) / beat;
    const double to = std::min(from + note.seconds / beatSeconds_, static_cast<double>(preferenceForF.size()));
    // Splits a note at the beats and weighs each piece by its length: one from 1.5 to 2.5 counts
    // half for beat 1 and half for beat 2.
    for (double position = from, next = 0; position < to; position = next) {
      next = std::min(std::floor(position) + 1, to);
      preferenceForF[static_cast<size_t>(position)] += (tone == kF ? loudness : -loudness) * (next - position);
    }
  }
  std::vector<bool> inF;
  // A tie, such as a beat with neither note, counts as C.
  for (const double preference : preferenceForF) inF.push_back(preference > 0);
  return inF;
}

// `at` counts from the start; what should have been heard before `position_` is left out.
void Band::mixIn(const ScheduledNote& note, size_t at) {
  // The note's own seed makes it sound the same in each round and after a `seek`.
  base::Random random(note.seed);
  const std::vector<float> sound = note.voice({note.hz, note.seconds, note.force}, random);
  // At most one of the two is above 0. With `position_` at 1200, a note at 1000 loses its first
  // 200 samples, and one at 1500 begins 300 samples into `ringing_`.
  const size_t skipped = at < position_ ? std::min(position_ - at, sound.size()) : 0,
               from = at > position_ ? at - position_ : 0;
  const size_t end = from + sound.size() - skipped;
  if (ringing_.left.size() < end) {
    ringing_.left.resize(end);
    ringing_.right.resize(end);
  }
  for (size_t i = skipped, to = from; i < sound.size(); ++i, ++to) {
    ringing_.left[to] += sound[i] * note.left;
    ringing_.right[to] += sound[i] * note.right;
  }
}

// Computes the notes that begin before the end of this piece. Whatever sounds beyond it stays in
// `ringing_` for later calls, also across the start of a new round.
Stereo Band::play(size_t samples) {
  for (;; ++nextNote_) {
    if (nextNote_ == notes_.size()) {
      nextNote_ = 0;
      roundStart_ += lengthSamples_;
    }
    // Swing can move a note past the end of the round. It is held within it, as it would otherwise
    // delay the first notes of the next round.
    const size_t start = roundStart_ + std::min(notes_[nextNote_].at, lengthSamples_ - 1);
    if (start >= position_ + samples) break;
    mixIn(notes_[nextNote_], start);
  }
  return take(samples);
}

// The length follows from the longest sound, not from `lengthSamples_`, so nothing is cut off.
Stereo Band::playOnce() {
  seek(0);
  for (const ScheduledNote& note : notes_) mixIn(note, note.at);
  return take(ringing_.left.size() + (room_ > 0 ? kFadeSamples : 0));
}

void Band::seek(size_t sample) {
  ringing_ = {};
  for (Reverb& reverb : reverbs_) {
    for (auto* lines : {&reverb.echoes, &reverb.blurs}) {
      for (Reverb::Echo& echo : *lines) {
        // `at` may stay where it is, as the whole line is silent.
        std::ranges::fill(echo.line, 0.0f);
        echo.dull = 0;
      }
    }
    reverb.last = reverb.out = 0;
  }
  // Must be set before the loop, as `mixIn` uses it to drop what has already passed.
  position_ = sample;
  roundStart_ = 0;
  // Computes only earlier notes that may still be heard, and leaves `nextNote_` at the first one
  // for `play`.
  for (nextNote_ = 0; nextNote_ < notes_.size() && notes_[nextNote_].at < position_; ++nextNote_) {
    const ScheduledNote& note = notes_[nextNote_];
    if (note.at + static_cast<size_t>((note.seconds + kRingSeconds) * kSamplesPerSecond) > position_)
      mixIn(note, note.at);
  }
}

// Missing samples are filled with silence. Removing the front and moving `position_` on by the
// same number keeps the start of `ringing_` at `position_`.
Stereo Band::take(size_t samples) {
  Stereo result;
  for (const bool isRight : {false, true}) {
    std::vector<float>& rings = isRight ? ringing_.right : ringing_.left;
    std::vector<float>& channel = isRight ? result.right : result.left;
    const auto end = rings.begin() + static_cast<long>(std::min(samples, rings.size()));
    channel.assign(rings.begin(), end);
    channel.resize(samples);
    rings.erase(rings.begin(), end);
    addEchoes(channel, reverbs_[isRight]);
  }
  position_ += samples;
  return result;
}

// A small room: echoes of different lengths, each a little duller.
void Band::addEchoes(std::vector<float>& channel, Reverb& reverb) const {
  const float loudness = room_ * .25f;
  for (float& sample : channel) {
    if (loudness > 0) {
      float sum = 0;
      for (Reverb::Echo& tap : reverb.echoes) {
        // The line is a ring: this value was written one line length ago and is now replaced.
        const float echo = tap.line[tap.at];
        tap.dull += .45f * (echo - tap.dull);
        // The factor .78 must stay below 1, or the echoes would never fade.
        tap.line[tap.at] = sample + .78f * tap.dull + 1e-18f;  // tiny numbers would take many times longer
        tap.at = tap.at + 1 < tap.line.size() ? tap.at + 1 : 0;
        sum += echo;
      }
      for (Reverb::Echo& blur : reverb.blurs) {  // spreads the echoes until they blur
        const float delayed = blur.line[blur.at];
        // An all-pass filter: it spreads sound in time but leaves the balance of high and low
        // tones. A single 1 comes out as -.5 at once, then .75 and .375, one line length apart.
        blur.line[blur.at] = sum + .5f * delayed;
        sum = delayed - .5f * blur.line[blur.at];
        blur.at = blur.at + 1 < blur.line.size() ? blur.at + 1 : 0;
      }
      sample += loudness * sum;
    }
    // A constant 1 comes out as 1, .9995, .999 and so on towards 0. This also runs without a room,
    // and `last` and `out` carry over to the next call, so pieces join without a step.
    reverb.out = sample - reverb.last + .9995f * reverb.out;  // an offset would click where the sound begins and ends
    reverb.last = sample;
    sample = reverb.out;
  }
}

}  // namespace engine
