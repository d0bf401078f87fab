// The instruments and noises of the city, each computed from its physics: struck wood, plucked strings, rustling paper.
#pragma once

#include <string_view>
#include <vector>

#include "base/data/random.h"

namespace engine {

constexpr int kSamplesPerSecond = 44100;

struct Stroke {
  double hz;       // pitch, or how bright a noise is
  double seconds;  // how long it is held; it may ring on
  double force;    // 0 to 1
};

using Instrument = std::vector<float> (*)(const Stroke& stroke, base::Random& random);

Instrument findInstrument(std::string_view name);  // null for an unknown name
// How many seconds an instrument is heard before its tone: a finger touches the string first.
double secondsBeforeTone(Instrument instrument);
std::vector<std::string_view> instrumentNames();

}  // namespace engine
