// Plays a score: its instruments are computed, not recorded.
//
//   {"tempo": 76, "swing": 0.14, "room": 0.45, "phrases": {"a": "C5 E5:2"},
//    "parts": [{"voice": "guitar", "notes": "$a G5:1@.6", "rhythm": "x..x", "repeat": 2, "volume": 0.5, "pan": -0.3}]}
#pragma once

#include <string_view>
#include <vector>

#include "base/data/value.h"
#include "engine/sound/music/instruments.h"

namespace engine {

struct Stereo {
  std::vector<float> left, right;
  double seconds() const;
};

class Band {
 public:
  explicit Band(const base::Value& score);  // throws BadFormat naming the fault

  size_t length() const { return lengthSamples_; }  // samples until the end of the last note
  double beat() const { return beatSeconds_; }      // seconds
  double swing() const { return swing_; }           // seconds by which half beats are late
  std::vector<bool> beatsInF() const;               // whether a chord of F fits each beat better than one of C

  // The next samples. After the last note the first one follows, while the others still ring.
  Stereo play(size_t samples);
  Stereo playOnce();         // everything, until the last echo
  void seek(size_t sample);  // continues from there

 private:
  struct ScheduledNote {
    size_t at;  // sample
    float hz, seconds, force, left, right;
    Instrument voice;
    uint64_t seed;  // seed of its small differences from other strokes
  };
  struct Reverb {  // echoes of one channel
    struct Echo {
      std::vector<float> line;
      size_t at = 0;
      float dull = 0;
    };
    std::vector<Echo> echoes, blurs;
    float last = 0, out = 0;  // removes any offset
  };

  double schedulePart(const base::Value& part, const struct Timing& timing, base::Random& random);
  void checkNotesAtOnce() const;
  void mixIn(const ScheduledNote& note, size_t at);
  Stereo take(size_t samples);
  void addEchoes(std::vector<float>& channel, Reverb& reverb) const;

  std::vector<ScheduledNote> notes_;  // by time
  size_t lengthSamples_ = 1, nextNote_ = 0;
  size_t position_ = 0, roundStart_ = 0;  // samples since the start, and at the start of the current round
  double beatSeconds_ = 1, swing_ = 0, pitchFactor_ = 1;
  float room_ = 0;
  Stereo ringing_;  // notes mixed in advance: the samples from `position_` on
  Reverb reverbs_[2];
};

// A number of a description, or `otherwise` if it has none.
double numberIn(const base::Value& description, std::string_view field, double otherwise, double least, double most);
void refuseUnknownFields(const base::Value& description, std::initializer_list<std::string_view> knownFields);

}  // namespace engine
